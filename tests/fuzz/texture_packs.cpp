/// A fuzzer for texture packs, their lists, images and small images, and for preset libraries; scripts/fuzz builds and
/// runs it.
#include "platform/json.hpp"
#include "renderer/presets/draw_call_presets.hpp"
#include "renderer/presets/presets.hpp"
#include "renderer/replacement/file_system_zip.hpp"
#include "renderer/replacement/replacement_database.hpp"
#include "renderer/textures/low_mip_cache.hpp"
#include "tests/support/fake_gpu.hpp"

#include <sys/mman.h>
#include <unistd.h>

using namespace Ulvo;

// The descriptor is opened once and serves later runs too, so it is emptied before it is written:
// a short input after a long one would otherwise keep the long one's tail. The path leads code
// that opens files by name to the same memory.
static std::string fileWith(std::span<const uint8_t> bytes) {
    static const int file = memfd_create("pack", 0);
    if (ftruncate(file, 0) != 0 || pwrite(file, bytes.data(), bytes.size(), 0) != ssize_t(bytes.size())) abort();
    return "/proc/self/fd/" + std::to_string(file);
}

static void readImage(std::span<const uint8_t> bytes) {
    static fake::Device device;
    device.capabilities.maxTextureSize = 4096;
    static RenderWorker worker(&device, "Fuzz", RenderCommandListType::DIRECT);
    // The size is asked for first, so that no memory goes into pictures of 1 << 22 pixels or more:
    // 2048 x 2047 is tried, 2048 x 2048 isn't. Two large sides are multiplied in 64 bits.
    const auto size = readImageSize(bytes);
    if (size && uint64_t(size->width) * size->height < 1 << 22)
        for (const bool inGame : {false, true}) loadReplacementTexture(worker, bytes, inGame);
    for (const LowMipImage& image : readLowMipCache(bytes).value_or(std::vector<LowMipImage>()))
        uploadImage(worker, image.format, image.width, image.height, image.levels, true);
}

static void readArchive(std::span<const uint8_t> bytes) {
    const auto files = FileSystemZip::create(fileWith(bytes));
    if (!files) return;
    ReplacementDatabase list;
    list.textures.push_back({.path = "a/b", .hashes = {.ulvo = "1"}});
    list.resolvePaths(*files, 0);
    for (const auto file = files->begin(); !file->equals(*files->end()); file->increment()) {
        // The size comes from the archive, which may claim anything, so the buffer has 1 MiB at
        // most.
        std::vector<uint8_t> content(std::min<uint64_t>(files->getSize(file->value()), 1 << 20));
        files->load(file->value(), content.data(), content.size());
    }
}

// What was read is written again, so that odd values that passed the reader meet the writer too.
// By default dump throws at strings that aren't UTF-8; the handler puts a substitute there.
template <class Library> static void readPresets(const nlohmann::json& json) {
    Library library;
    library.readJson(json);
    nlohmann::json written;
    library.writeJson(written);
    written.dump(4, ' ', false, nlohmann::json::error_handler_t::replace);
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    const std::span bytes(data, size);
    if (size == 0) return 0;
    // The first byte picks the reader: zip archives begin with P, JSON objects with a brace, and
    // the rest is tried as an image.
    if (data[0] == 'P') {
        readArchive(bytes);
    } else if (data[0] != '{') {
        readImage(bytes);
    } else {
        const auto json = nlohmann::json::parse(data, data + size, nullptr, false);
        if (json.is_discarded()) return 0;
        for (void (*const read)(const nlohmann::json&) :
             {+[](const nlohmann::json& list) { replacementDatabaseToJson(replacementDatabaseFromJson(list)); },
              readPresets<PresetLibrary<PresetMaterial>>, readPresets<PresetLibrary<PresetLights>>,
              readPresets<PresetLibrary<PresetScene>>, readPresets<PresetDrawCallLibrary>})
            try {
                read(json);
            } catch (const nlohmann::json::exception&) {
            } catch (const std::invalid_argument&) {
            } // those are how they say no
    }
    return 0;
}
