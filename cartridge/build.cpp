/// build_cartridge IMAGE: writes the sample cartridge.
#include "cartridge/image.hpp"

#include "platform/files.hpp"

#include <cstdio>
#include <exception>

int main(int argc, char** argv) {
    if (argc != 2) {
        std::fprintf(stderr, "usage: build_cartridge IMAGE\n");
        return 2;
    }
    try {
        // The image is built in full before write_file is called, so an exception while building
        // leaves a file of that name as it was. Both kinds of failure end in 1.
        if (platform::write_file(argv[1], cartridge::build_image(cartridge::initialised_data, cartridge::assets)))
            return 0;
        std::perror(argv[1]);
    } catch (const std::exception& error) {
        std::fprintf(stderr, "build_cartridge: %s\n", error.what());
    }
    return 1;
}
