/*
 * Tests how textures of 4 by 4 texels get replaced by larger images from packs, which are folders
 * or archives with a list of hashes and image paths. A test uploads textures with show, writes its
 * packs below the working directory, loads them through the cache's replacements and asks scaleOf
 * which image is in place. The scale is the image's side divided by 4, so images of different
 * sides tell the packs and entries apart. Images load in the background, so most tests call
 * waitForImages before they look; those about stalling or small images leave that out on purpose.
 */
#include "platform/json.hpp"
#include "renderer/shaders/shader_library.hpp"
#include "renderer/textures/low_mip_cache.hpp"
#include "renderer/textures/texture_cache.hpp"
#include "renderer/textures/texture_hash.hpp"
#include "tests/support/gpu.hpp"
#include "tests/support/zip_file.hpp"

#include <array>
#include <fstream>

using namespace Ulvo;
using nlohmann::json;
namespace fs = std::filesystem;

namespace {

/// Textures of 4 by 4 texels, and packs with larger images for them.
class TexturePacks : public GpuTest {
protected:
    // The tests share one packs folder, so what an earlier one wrote has to go first. The cache
    // comes last because it is given pointers to the workers and the shader library.
    void SetUp() override {
        GpuTest::SetUp();
        fs::remove_all("packs");
        library.setupCommonShaders(*interface, *device);
        copyWorker = std::make_unique<RenderWorker>(device.get(), "Copy", RenderCommandListType::COPY);
        directWorker = std::make_unique<RenderWorker>(device.get(), "Direct", RenderCommandListType::DIRECT);
        cache = std::make_unique<TextureCache>(directWorker.get(), copyWorker.get(), &library);
    }
    // The cache goes while the workers and the library it points to still exist.
    void TearDown() override { cache.reset(); }

    /// Its hash depends on the number.
    uint64_t textureHash(uint8_t number) {
        // The number stays in the whole texture memory afterwards; show uploads from there.
        memory.fill(number);
        return hashTmemTexture(memory, tile, 4, 4, 0);
    }
    uint64_t show(uint8_t number) {
        // The hash has to be made first, since this also fills the memory that queueUpload reads.
        const uint64_t hash = textureHash(number);
        cache->queueUpload(hash, 0, memory, 4, 4, 0, tile, true);
        // This waits for the texture only. An image that replaces it may still be loading on
        // return.
        cache->waitForUploads();
        return hash;
    }

    static void writeFile(const fs::path& path, std::span<const uint8_t> bytes) {
        fs::create_directories(path.parent_path());
        // The stream is a temporary, so the file is closed and complete when this statement ends.
        std::ofstream(path, std::ios::binary)
            .write(reinterpret_cast<const char*>(bytes.data()), std::streamsize(bytes.size()));
    }
    static void writeImage(const fs::path& path, uint32_t side) {
        // Four bytes for each pixel, so a side of 8 takes 256 bytes.
        writeFile(path, encodePng(std::vector<uint8_t>(side * side * 4, 100), side, side));
    }
    // The path goes without its extension: "first" finds first.png.
    static json entry(const std::string& path, uint64_t hash, const std::string& operation = "auto") {
        return {{"path", path}, {"hashes", {{"ulvo", formatTextureHash(hash)}}}, {"operation", operation}};
    }
    static void writeList(const fs::path& pack, const std::vector<json>& textures) {
        fs::create_directories(pack);
        std::ofstream(pack / "ulvo.json") << json{{"textures", textures}};
    }

    // The given packs take the place of all that were loaded before, and later ones win over
    // earlier ones. Loading counts as a success even when a pack's list can't be parsed, but not
    // when a pack is missing.
    void load(std::vector<fs::path> packs) {
        EXPECT_TRUE(cache->replacements.loadReplacements(std::move(packs)));
        cache->replacements.waitForImages();
    }
    /// How much larger than the texture what shows is.
    float scaleOf(uint64_t hash) {
        // 1 means that the texture itself shows. An image with a side of 16 gives 16 / 4 = 4.
        TextureUse use;
        EXPECT_TRUE(cache->useTexture(hash, frame, use));
        return use.scale.x;
    }

    // Moved on by tests that want textures to grow old enough for eviction.
    uint64_t frame = 1;
    std::array<uint8_t, tmemSize> memory;
    // Corners are in quarters of a texel, so 12 means the fourth one: 12 / 4 + 1 = 4. Four texels
    // of 16 bits fill one line of 8 bytes.
    const TileDescriptor tile{.siz = Size16Bit, .line = 1, .lrs = 12, .lrt = 12};
    ShaderLibrary library{false, false};
    std::unique_ptr<RenderWorker> copyWorker, directWorker;
    // Declared after the workers and the library, so that it is also destroyed before them.
    std::unique_ptr<TextureCache> cache;
};

} // namespace

TEST_F(TexturePacks, ReplaceWhatShowsAndWhatComes) {
    // The second texture is only hashed, not uploaded, so the pack is loaded before that texture
    // comes.
    const uint64_t early = show(1), late = textureHash(2), other = show(3);
    writeImage("packs/a/first.png", 8);
    writeImage("packs/a/second.png", 16);
    writeList("packs/a", {entry("first", early), entry("second", late)});
    writeImage("packs/b/better.png", 32);
    writeList("packs/b", {entry("better", early, "preload")});

    load({"packs/a"});
    EXPECT_EQ(scaleOf(early), 2);
    EXPECT_EQ(scaleOf(other), 1);
    // The list alone makes the hash known, without a texture that has it.
    EXPECT_TRUE(cache->replacements.hashInLoadedMaps(late));
    show(2);
    // Uploading the texture sets off the loading of its image, so there is something to wait for
    // again.
    cache->replacements.waitForImages();
    EXPECT_EQ(scaleOf(late), 4);

    // Both packs have an image for the first texture: 8 / 4 = 2 from a, 32 / 4 = 8 from b. The
    // second texture is only in a and keeps its image.
    load({"packs/a", "packs/b"});
    EXPECT_EQ(scaleOf(early), 8) << "the later pack's";
    EXPECT_EQ(scaleOf(late), 4);
    // One missing pack fails the whole call. Had a been loaded by itself, the scale would fall
    // back to 2.
    EXPECT_FALSE(cache->replacements.loadReplacements({"packs/a", "packs/missing"}));
    EXPECT_EQ(scaleOf(early), 8) << "nothing changes";
    // Loading no packs unloads the others, and the texture itself shows again.
    load({});
    EXPECT_EQ(scaleOf(early), 1);
}

TEST_F(TexturePacks, CanBeArchives) {
    const uint64_t hashes[]{show(1), show(2), show(3)};
    const auto text = [](const std::vector<uint8_t>& bytes) { return std::string(bytes.begin(), bytes.end()); };
    const auto image = [&](uint32_t side) {
        return text(encodePng(std::vector<uint8_t>(side * side * 4, 9), side, side));
    };
    // Both archives get this list. Its paths differ from the names in the archives in their
    // slashes and in upper and lower case, and have to be found all the same.
    const std::string list =
        json{{"textures", {entry("art\\stored", hashes[0]), entry("art/packed", hashes[1]), entry("z", hashes[2])}}}
            .dump();
    ZipFile atTop, inFolder;
    // The three images are packed in three ways: stored, by the default method and with Zstandard.
    atTop.add("ulvo.json", list).add("art/stored.png", image(8), ZipFile::Stored);
    atTop.add("Art\\Packed.PNG", image(16)).add("z.png", image(32), ZipFile::Zstandard);
    // Here the list lies in a folder, and its paths count from there: "z" has to mean the image of
    // 64, not the one of 8 at the top.
    inFolder.add("my pack/ulvo.json", list).add("my pack/z.png", image(64)).add("z.png", image(8));
    writeFile("packs/a.ulz", atTop.bytes());
    writeFile("packs/b.ZIP", inFolder.bytes());
    // One byte less than the 22 that the end record of a zip file takes, so this can't be an
    // archive.
    writeFile("packs/c.zip", std::array<uint8_t, 21>{});
    writeFile("packs/empty.zip", {});
    writeFile("packs/readme.txt", {});

    // Images are opened in the background, so the capture lasts until they have all been waited
    // for.
    testing::internal::CaptureStderr();
    // Takes the archives by their extensions, whatever the case, and b after a. The text file is
    // passed over without a message.
    cache->replacements.loadAllIn("packs");
    cache->replacements.waitForImages();
    const std::string said = testing::internal::GetCapturedStderr();
    EXPECT_NE(said.find("packs/c.zip"), std::string::npos) << said;
    EXPECT_NE(said.find("failed with error 22.\n"), std::string::npos) << said << "why the empty one can't be opened";
    EXPECT_EQ(said.find("readme"), std::string::npos) << said;
    EXPECT_EQ(scaleOf(hashes[0]), 2);
    EXPECT_EQ(scaleOf(hashes[1]), 4);
    EXPECT_EQ(scaleOf(hashes[2]), 16) << "the later pack's";
    // Without b the image of 32 shows: 32 / 4 = 8.
    load({"packs/a.ulz"});
    EXPECT_EQ(scaleOf(hashes[2]), 8);
    EXPECT_FALSE(cache->replacements.saveReplacementDatabase()) << "archives can't be edited";
}

TEST_F(TexturePacks, ShowSmallImagesUntilTheOthersHaveCome) {
    const uint64_t whole = show(1), damaged = show(2), missing = show(3);
    writeImage("packs/a/Whole.png", 2048); // takes its time
    // Four zero bytes are no image. The third entry has no file at all, nor a small image below.
    writeFile("packs/a/damaged.png", std::array<uint8_t, 4>{});
    writeList("packs/a", {entry("whole", whole), entry("damaged", damaged), entry("missing", missing)});

    // These are the bytes of the file of small images. The name hides the fixture's cache, which
    // is why this->cache is used further down.
    std::vector<uint8_t> cache;
    // Appends each number as four bytes, lowest first: 16 becomes 16, 0, 0, 0.
    const auto put = [&cache](std::initializer_list<uint32_t> numbers) {
        for (const uint32_t number : numbers)
            for (int i = 0; i < 4; ++i) cache.push_back(uint8_t(number >> 8 * i));
    };
    // Appends one entry: seven words, the byte size of each level, the row size of each level, the
    // path, and then the levels themselves.
    const auto add = [&](const std::string& path, uint32_t version, uint32_t levels) {
        // 16 by 8 texels of four bytes, whose rows take 256.
        put({0x434D4F4C, version, 16, 8, 28, levels, uint32_t(path.size())});
        // Each level has half the rows of the one before, but at least one: 8 * 256 = 2048 bytes,
        // then 4 * 256 = 1024.
        for (uint32_t i = 0; i < levels; ++i) put({std::max(8u >> i, 1u) * 256});
        for (uint32_t i = 0; i < levels; ++i) put({256});
        cache.insert(cache.end(), path.begin(), path.end());
        for (uint32_t i = 0; i < levels; ++i) {
            // Levels begin at multiples of 512, counted from the start of the file. The first
            // entry has 28 + 16 + 9 = 53 bytes before its pixels, so these begin at 512.
            cache.resize((cache.size() + 511) / 512 * 512);
            cache.resize(cache.size() + std::max(8u >> i, 1u) * 256, 7);
        }
    };
    // Versions 1 and 3 can both be read. The second path differs from the list's in case only.
    add("whole.png", 3, 2);
    add("DAMAGED.png", 1, 1);
    const std::vector<uint8_t> good = cache;
    EXPECT_EQ(readLowMipCache(good).value().size(), 2u);
    // A file cut short is refused, unless the cut falls just behind the first entry, at 512 + 2048
    // + 1024 = 3584. What is left there is a whole file with one entry.
    for (size_t size = 1; size < good.size(); ++size)
        EXPECT_EQ(readLowMipCache(std::span(good).first(size)).has_value(), size == 512 + 8 * 256 + 4 * 256) << size;
    // The two good entries before it don't help: one of an unknown version has the whole file
    // refused.
    add("x", 4, 1);
    EXPECT_FALSE(readLowMipCache(cache)) << "a newer version";

    writeFile("packs/a/ulvo-low-mip-cache.bin", good);
    TextureReplacements& replacements = this->cache->replacements;
    // Not by load, which would wait for the large image, and the small one would go unseen. The
    // loop polls until something replaces the texture.
    EXPECT_TRUE(replacements.loadReplacements({"packs/a"}));
    while (scaleOf(whole) == 1) std::this_thread::yield();
    // First the small image, 16 / 4 = 4, and after the wait the large one, 2048 / 4 = 512.
    EXPECT_EQ(scaleOf(whole), 4);
    replacements.waitForImages();
    EXPECT_EQ(scaleOf(whole), 512);
    EXPECT_EQ(scaleOf(damaged), 4) << "there is nothing better";
    EXPECT_EQ(scaleOf(missing), 1);
}

TEST_F(TexturePacks, HaveTheFrameWaitWhereTheySaySo) {
    // Neither texture is uploaded before the pack is loaded.
    const uint64_t stalls = textureHash(1), streams = textureHash(2);
    writeImage("packs/a/x.png", 64);
    writeImage("packs/a/large.png", 2048); // takes its time
    writeList("packs/a", {entry("x", stalls, "stall"), entry("large", streams)});
    load({"packs/a"});
    cache->replacements.setReplacementMemoryLimit(1);
    // There is no waitForImages between this and the check: the entry's "stall" has to do the
    // waiting.
    show(1);
    EXPECT_EQ(scaleOf(stalls), 16) << "without another word, however little memory there is";

    // The pack is loaded already, so its loading can't fetch this image any more. The texture has
    // to wait for it as with "stall".
    cache->replacements.setReplacementOperation(streams, ReplacementOperation::Preload);
    show(2);
    EXPECT_EQ(scaleOf(streams), 512) << "too late to come with the pack";
}

TEST_F(TexturePacks, LeaveTheTextureWhenTheyAreDamaged) {
    const uint64_t hashes[]{show(1), show(2), show(3)};
    writeFile("packs/a/broken.png", std::array<uint8_t, 4>{1, 2, 3, 4});
    writeImage("packs/a/good.png", 8);
    // Two textures name the broken image, so that its message could come twice.
    writeList("packs/a", {entry("broken", hashes[0]), entry("good", hashes[1]), entry("broken", hashes[2])});
    // The start of a JSON text that can't be parsed. The other pack has to load regardless.
    writeFile("packs/b/ulvo.json", std::array<uint8_t, 2>{'{', '['});
    testing::internal::CaptureStderr();
    load({"packs/a", "packs/b"});
    const std::string said = testing::internal::GetCapturedStderr();
    EXPECT_EQ(scaleOf(hashes[0]), 1);
    EXPECT_EQ(scaleOf(hashes[1]), 2);
    EXPECT_NE(said.find("packs/b"), std::string::npos) << said;
    // The first and the last place are the same when the name appears once, but also when it is
    // absent, which the next check rules out.
    EXPECT_EQ(said.find("broken.png"), said.rfind("broken.png")) << "told once";
    EXPECT_NE(said.find("broken.png"), std::string::npos) << said;

    load({"packs/b"});
    EXPECT_FALSE(cache->replacements.saveReplacementDatabase()) << "an empty list would take the damaged one's place";
    EXPECT_TRUE(cache->replacements.status().hasUnreadList);
}

TEST_F(TexturePacks, StayWithinTheirMemory) {
    std::vector<json> list;
    // All images have the same size, so memory can be counted in images.
    for (uint8_t i = 0; i < 8; ++i) {
        writeImage("packs/a/" + std::to_string(i) + ".png", 64);
        list.push_back(entry(std::to_string(i), textureHash(i)));
    }
    writeList("packs/a", list);
    load({"packs/a"});
    uint64_t limit = 0;
    // Each round shows one texture, then lets it grow old and be evicted. Its image is no longer
    // needed but stays in memory until the limit asks for room.
    for (uint8_t i = 0; i < 8; ++i) {
        const uint64_t hash = show(i);
        cache->replacements.waitForImages();
        EXPECT_EQ(scaleOf(hash), 16) << int(i);
        const uint64_t total = cache->replacements.getReplacementStats().totalMemory;
        // The size of one image in memory is only known once it is loaded, so the limit of three
        // is set in the first round.
        if (i == 0) cache->replacements.setReplacementMemoryLimit(limit = 3 * total);
        // The total grows to one, two and three images and then stays at three, as an older one
        // goes for each that comes.
        EXPECT_EQ(total, std::min<uint64_t>(i + 1, 3) * limit / 3);
        frame += 200; // and the texture is gone
        std::vector<uint64_t> gone;
        cache->incrementLock();
        EXPECT_TRUE(cache->evictTextures(frame, gone));
        cache->decrementLock();
    }
    // No texture is left that uses an image, though the total still counts three.
    EXPECT_EQ(cache->replacements.getReplacementStats().usedMemory, 0u);

    // Room for one image, while two textures are shown. Images in use stay even above the limit.
    cache->replacements.setReplacementMemoryLimit(limit / 3);
    for (uint8_t i = 0; i < 2; ++i) show(i);
    cache->replacements.waitForImages();
    EXPECT_EQ(cache->replacements.getReplacementStats().totalMemory, 2 * limit / 3) << "both are needed";
    std::vector<uint64_t> gone;
    cache->incrementLock();
    // Both textures are old enough to go by then, so neither image is needed any longer.
    cache->evictTextures(frame + 200, gone);
    cache->decrementLock();
    show(9); // which has no image
    EXPECT_EQ(cache->replacements.getReplacementStats().totalMemory, limit / 3);
}

TEST_F(TexturePacks, CanBeEdited) {
    const uint64_t first = show(1), second = show(2);
    writeImage("packs/a/first.png", 8);
    writeImage("packs/a/second.png", 16);
    // Nothing shows hash 77, so removeUnusedReplacements has an entry to drop: of three, two are
    // written in the end.
    writeList("packs/a", {entry("first", first), entry("", 77)});
    TextureReplacements& replacements = cache->replacements;
    EXPECT_FALSE(replacements.addReplacement(second, "second.png", ReplacementShift::None)) << "there is no pack";
    load({"packs/a"});
    // A file that exists but can't be decoded has to be refused like a missing one.
    std::ofstream("packs/a/text.png") << "no image";
    for (const char* path : {"missing.png", "text.png"})
        EXPECT_FALSE(replacements.addReplacement(second, path, ReplacementShift::None)) << path;
    EXPECT_EQ(replacements.findReplacement(second).hashes.ulvo, "");
    EXPECT_TRUE(replacements.addReplacement(second, "second.png", ReplacementShift::None));
    replacements.waitForImages();
    EXPECT_EQ(scaleOf(second), 4);

    TextureUse use;
    // The list says nothing about a shift, and the half shift is what it gets then. Setting
    // another takes effect at the next useTexture, without loading the pack again.
    cache->useTexture(first, frame, use);
    EXPECT_TRUE(use.halfShift);
    replacements.setReplacementShift(first, ReplacementShift::None);
    cache->useTexture(first, frame, use);
    EXPECT_FALSE(use.halfShift);
    // Changed only in memory; saving has to carry it into the list.
    replacements.setReplacementOperation(first, ReplacementOperation::Preload);
    replacements.removeUnusedReplacements();
    EXPECT_TRUE(replacements.saveReplacementDatabase());
    // The list as it was before is kept beside the new one.
    EXPECT_TRUE(fs::exists("packs/a/ulvo.json.old"));

    const json written = json::parse(std::ifstream("packs/a/ulvo.json"));
    EXPECT_EQ(written["textures"].size(), 2u);
    EXPECT_EQ(written["textures"][0]["operation"], "preload");
    // Unloading first makes sure that the added image is found through the written list, not
    // through what was still in memory.
    load({});
    load({"packs/a"});
    EXPECT_EQ(scaleOf(second), 4);
}
