# What ./run and ./test share. Sourced from the top folder.

# Installs what packages.txt lists and the machine lacks.
install_packages() {
    local wanted missing=() package as_root=()
    mapfile -t wanted < <(grep -vE '^(#|$)' packages.txt)
    local installed
    installed=" $(dpkg-query -W -f='${db:Status-Status}:${Package} ' 2>/dev/null || true)"
    for package in "${wanted[@]}"; do
        [[ $installed == *" installed:$package "* ]] || missing+=("$package")
    done
    ((${#missing[@]})) || return 0

    echo "Installing ${missing[*]}"
    ((EUID == 0)) || as_root=(sudo)
    "${as_root[@]}" apt-get update -qq
    "${as_root[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends \
        "${missing[@]}" >/dev/null
}

# build PRESET [CMAKE OPTION...] -- [TARGET...]: configures and builds with all cores; says only what goes wrong.
build() {
    local preset=$1 options=() log
    shift
    while (($#)) && [[ $1 != -- ]]; do options+=("$1") && shift; done
    (($#)) && shift
    mkdir -p build
    log=build/$preset.log
    if ! { cmake --preset "$preset" "${options[@]}" && cmake --build --preset "$preset" ${1:+--target "$@"}; } >"$log" 2>&1
    then
        grep -E -A8 'error|FAILED' "$log" | head -n 60 >&2
        echo "The build failed; all it said is in $log" >&2
        return 1
    fi
}

# with_screen COMMAND...: runs it on a screen of its own, which ends with it.
with_screen() {
    local number server status=0
    coproc SCREEN { exec Xvfb -displayfd 1 -screen 0 1280x960x24 -nolisten tcp 2>/dev/null; }
    server=$SCREEN_PID
    read -r -t 20 number <&"${SCREEN[0]}" || { echo "Xvfb doesn't start" >&2; return 1; }
    DISPLAY=:$number SDL_VIDEODRIVER=x11 "$@" || status=$?
    kill "$server" 2>/dev/null || true
    wait "$server" 2>/dev/null || true
    return $status
}
