/// cartridge_digest_of DUMP: prints the digest by which the program knows this cartridge, whatever its byte order.
/// cartridge_digest_of DUMP HEADER [DIGEST]: writes it, or the digest given, as a C++ header.
#include "cartridge/image.hpp"
#include "game/function_table.hpp"
#include "libtrelix/games.hpp"

#include "platform/files.hpp"

#include <algorithm>
#include <cstdio>
#include <string>

/// Other releases have their code and data in other places: with them the program would only crash.
static bool is_usa_release(std::span<const u8> image) {
    constexpr size_t country = 0x3E; // in the header
    return image.size() > country && image[country] == 'E';
}

/// Whether the dump reaches the last place that the game reads from.
static bool is_whole(std::span<const u8> image) {
    const auto last = std::ranges::max(cartridge::assets, {}, &cartridge::Asset::offset);
    return image.size() > last.offset.value;
}

int main(int argc, char** argv) {
    if (argc < 2 || argc > 4) {
        std::fprintf(stderr, "usage: cartridge_digest_of DUMP [HEADER [DIGEST]]\n");
        return 2;
    }
    std::string digest;
    if (argc == 4) {
        digest = argv[3];
        if (digest.size() != 16 || digest.find_first_not_of("0123456789abcdefABCDEF") != std::string::npos) {
            std::fprintf(stderr, "\"%s\" is no digest: 16 hex digits are wanted\n", digest.c_str());
            return 1;
        }
    } else {
        const auto image = trelix::read_cartridge_file(argv[1]);
        if (!image) {
            std::fprintf(stderr, "%s: not a cartridge dump\n", argv[1]);
            return 1;
        }
        if (!trelix::has_internal_name(*image, game::internal_name)) {
            std::fprintf(stderr, "%s: a cartridge, but of another game\n", argv[1]);
            return 1;
        }
        if (!is_usa_release(*image)) {
            std::fprintf(stderr, "%s: the game, but not its USA release, which is needed\n", argv[1]);
            return 1;
        }
        if (!is_whole(*image)) {
            std::fprintf(stderr, "%s: the dump was cut off; it has only %zu bytes\n", argv[1], image->size());
            return 1;
        }
        char text[17];
        std::snprintf(text, sizeof text, "%016llx", static_cast<unsigned long long>(trelix::cartridge_digest(*image)));
        digest = text;
    }
    if (argc == 2) {
        std::puts(digest.c_str());
        return 0;
    }

    const std::string header = "#pragma once\n\n#include <cstdint>\n\nnamespace kestrun {\n"
                               "inline constexpr std::uint64_t cartridge_digest = 0x" +
                               digest + ";\n}\n";
    if (platform::write_file(argv[2], {reinterpret_cast<const unsigned char*>(header.data()), header.size()})) return 0;
    std::perror(argv[2]);
    return 1;
}
