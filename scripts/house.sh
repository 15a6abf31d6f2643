# What ./run and ./test share. Sourced from the top folder.

digest= # of the cartridge that the program is built for; none: the sample's

# install_packages [MORE...]: installs what packages.txt lists and the machine lacks.
install_packages() {
    command -v apt-get >/dev/null || return 0 # if something is missing, the build says so
    local missing as_root=()
    mapfile -t missing < <(comm -23 <({ cat packages.txt; printf '%s\n' "$@"; } | grep '^[a-z]' | sort) \
        <(dpkg-query -W -f '${db:Status-Status} ${Package}\n' | sed -n 's/^installed //p' | sort))
    ((${#missing[@]})) || return 0

    if ((EUID)); then
        command -v sudo >/dev/null || {
            echo "Packages are missing, and there is no sudo to install them with. Please do it as root:" >&2
            echo "  apt-get update && apt-get install --no-install-recommends ${missing[*]}" >&2
            return 1
        }
        as_root=(sudo)
    fi
    echo "Installing ${missing[*]}"
    # Other installations are waited for: fresh machines often update themselves first.
    "${as_root[@]}" sh -c '
        apt-get update -qq
        DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends \
            -o DPkg::Lock::Timeout=600 "$@" >/dev/null' install "${missing[@]}"
}

# build PRESET [TARGET...]: configures and builds; says only what goes wrong.
build() {
    local preset=$1 log=build/$1.log
    shift
    mkdir -p build
    local configure=(cmake --preset "$preset" -DKESTRUN_CARTRIDGE_DIGEST="$digest")
    {
        { "${configure[@]}" || "${configure[@]}" --fresh; } && # afresh when the checkout has moved
            cmake --build --preset "$preset" ${1:+--target "$@"}
    } >"$log" 2>&1 && return
    grep -m 1 -A 60 -E '^(FAILED|CMake Error)' "$log" >&2 || tail "$log" >&2
    echo "The build failed; all it said is in $log" >&2
    command -v apt-get >/dev/null || {
        echo "If something is missing, it is one of these; this system may have other names for them:" >&2
        grep '^[a-z]' packages.txt | paste -sd ' ' | fold -s >&2
    }
    return 1
}

# with_screen COMMAND...: runs it on a screen of its own, which ends with this script. Ctrl-C doesn't reach the screen, so
# that programs can end before it.
with_screen() {
    local number
    coproc SCREEN {
        exec setsid setpriv --pdeathsig TERM Xvfb -displayfd 1 -noreset -screen 0 1280x960x24 -nolisten tcp 2>/dev/null
    }
    read -r -t 60 number <&"${SCREEN[0]}" || { echo "Xvfb doesn't start" >&2; return 1; }
    DISPLAY=:$number SDL_VIDEODRIVER=x11 "$@"
}
