/*
 * Loads texture packs and puts their images in place of the game's textures in the map. A loader
 * thread reads the lists, previews and preloaded images of a new set of packs, then swaps it in
 * whole. Stream threads load single images that `attach` has asked for, and `store` attaches them
 * to the textures waiting for them. `mapMutex` guards the map and the current pack, `requestMutex`
 * the queue and the thread states. The second may be taken while the first is held, not the other
 * way round. Images in no use are dropped once memory exceeds its limit.
 */
#include "renderer/textures/texture_replacements.hpp"

#include "platform/files.hpp"
#include "platform/json.hpp"
#include "renderer/common/file_system.hpp"
#include "renderer/common/threads.hpp"
#include "renderer/common/timing.hpp"
#include "renderer/replacement/file_system_zip.hpp"
#include "renderer/textures/image_files.hpp"
#include "renderer/textures/low_mip_cache.hpp"
#include "renderer/textures/texture_hash.hpp"

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstring>
#include <ranges>
#include <set>

namespace Ulvo {

// 512 MiB.
static constexpr uint64_t leastMemory = 512 << 20;

TextureReplacements::TextureReplacements(RenderDevice& d, TextureMap& m, std::mutex& mutex)
    : device(d), map(m), mapMutex(mutex), memoryLimit(leastMemory) {
    const RenderDeviceDescription& description = device.getDescription();
    // Two thirds of the video memory, but not below the minimum: 6 GiB gives 4 GiB, while 512 MiB
    // would give 341 MiB and is raised to 512. A processor that draws keeps the minimum.
    if (!description.isProcessor) memoryLimit = std::max(leastMemory, description.dedicatedVideoMemory / 3 * 2);
}

TextureReplacements::~TextureReplacements() {
    {
        // Without the mutex, a thread that has just checked `isRunning` but doesn't sleep yet
        // would miss the wake-up, and `join` would wait for ever.
        const std::lock_guard lock(requestMutex);
        isRunning = false;
    }
    requestsChanged.notify_all();
    // The loader may be waiting for the stream threads on this one.
    workDone.notify_all();
    for (std::thread& thread : threads) thread.join();
}

/// Who has no texture packs needs no threads.
void TextureReplacements::start() {
    // Called with `requestMutex` held, so the new threads can't look at the requests before `load`
    // has set them.
    if (!threads.empty()) return;
    threads.emplace_back([this] { loaderLoop(); });
    const bool drawingNeedsCores = device.getDescription().isProcessor;
    // A quarter of the cores, at least one: 16 give 4 threads. `hardware_concurrency` may return 0
    // when it doesn't know, which also gives one.
    const uint32_t streams = drawingNeedsCores ? 1 : std::max(std::thread::hardware_concurrency() / 4, 1u);
    for (uint32_t i = 0; i < streams; ++i) threads.emplace_back([this] { streamLoop(); });
}

// Loading

static std::shared_ptr<const FileSystem> openPack(const std::filesystem::path& path) {
    // With an error code, a path that can't be examined counts as neither folder nor file instead
    // of throwing.
    std::error_code error;
    if (std::filesystem::is_directory(path, error)) return std::make_shared<FileSystemDirectory>(path);
    if (!std::filesystem::is_regular_file(path, error)) {
        std::fprintf(stderr, "Failed to identify what type of filesystem the path is.\n");
    } else if (auto archive = FileSystemZip::create(path)) {
        return archive;
    } else {
        std::fprintf(stderr, "Failed to load file system as a pack for replacements.\n");
    }
    std::fprintf(stderr, "The texture pack %s can't be read.\n", path.c_str());
    return nullptr;
}

// All or nothing: if one pack can't be opened, those loaded before stay. True means that the packs
// could be opened; their lists are read later by the loader.
bool TextureReplacements::loadReplacements(const std::vector<std::filesystem::path>& paths) {
    std::vector<Source> sources;
    for (const std::filesystem::path& path : paths) {
        sources.push_back({.path = path, .files = openPack(path)});
        if (!sources.back().files) return false;
    }
    load(std::move(sources));
    return true;
}

// Unlike `loadReplacements`, leaves out packs that can't be opened and loads the rest.
void TextureReplacements::loadAllIn(const std::filesystem::path& folder) {
    std::vector<std::filesystem::path> paths;
    std::error_code error; // of a folder that isn't there
    for (const auto& entry : std::filesystem::directory_iterator(folder, error)) {
        std::string extension = entry.path().extension();
        std::ranges::transform(extension, extension.begin(), [](char c) { return c >= 'A' && c <= 'Z' ? c + 32 : c; });
        if (entry.is_directory(error) || extension == ".ulz" || extension == ".zip") paths.push_back(entry.path());
    }
    // A folder is listed in no certain order. Since later packs take precedence, sorting lets the
    // names decide which one wins.
    std::ranges::sort(paths);
    std::vector<Source> sources;
    for (const std::filesystem::path& path : paths)
        if (auto files = openPack(path)) sources.push_back({.path = path, .files = std::move(files)});
    load(std::move(sources));
}

void TextureReplacements::load(std::vector<Source> sources) {
    const std::lock_guard lock(requestMutex);
    // An empty set is passed on if there are threads, as it unloads the current packs.
    if (threads.empty() && sources.empty()) return;
    start();
    // Takes the place of a set that the loader hasn't begun yet, which is then skipped.
    wantedSources = std::move(sources);
    requestsChanged.notify_all();
}

void TextureReplacements::waitForImages() {
    std::unique_lock lock(requestMutex);
    // Each condition covers one stage: a set not yet begun, one being loaded, images in the queue,
    // and images that a thread has taken out of it. The end of the program also ends the wait.
    workDone.wait(lock, [this] {
        return !isRunning || (!wantedSources && !isLoading && requests.empty() && activeThreads == 0);
    });
}

/// Nothing when it can't be read, or is larger than it may be.
static std::vector<uint8_t> readFile(const FileSystem& files, const std::string& path, uint64_t limit = 1 << 30) {
    const uint64_t size = files.getSize(path);
    if (size > limit) return {};
    std::vector<uint8_t> bytes(size);
    return files.load(path, bytes.data(), size) ? bytes : std::vector<uint8_t>();
}

void TextureReplacements::readDatabase(Source& source, uint32_t index) {
    constexpr uint64_t largestList = 256 << 20;
    // Assumed unreadable until it has been read to the end. `editedSource` refuses such a pack, so
    // a list that is damaged or too new isn't overwritten by a save. A pack without a list can
    // still be edited.
    source.hasUnreadList = source.files->getSize(replacementDatabaseName) > 0;
    const std::vector<uint8_t> text = readFile(*source.files, replacementDatabaseName, largestList);
    if (text.empty()) {
        std::fprintf(stderr, "The texture pack %s has no list %s that can be read.\n", source.path.c_str(),
                     replacementDatabaseName);
        return;
    }
    try {
        ReplacementDatabase database = replacementDatabaseFromJson(platform::parse_json(text));
        if (database.config.hashVersion > int32_t(currentTextureHashVersion)) {
            std::fprintf(stderr, "The texture pack %s is for a newer version.\n", source.path.c_str());
            return;
        }
        // `index` has to be the source's place in `Pack::sources`, because `loadImage` finds the
        // files by it. The database is moved away just after, so the paths are resolved first.
        source.resolved = database.resolvePaths(*source.files, index);
        source.database = std::move(database);
        source.hasUnreadList = false;
    } catch (const std::exception& error) {
        std::fprintf(stderr, "JSON parsing error: %s\nThe texture pack %s can't be read.\n", error.what(),
                     source.path.c_str());
    }
}

// Previews are small versions to show until the image itself is loaded. They are found by path
// alone, across packs, and count towards the memory, though `takeIdle` doesn't release them.
void TextureReplacements::loadPreviews(Pack& into, const Source& source, RenderWorker& worker) {
    if (!source.files->exists(lowMipCacheName)) return;
    const std::vector<uint8_t> file = readFile(*source.files, lowMipCacheName);
    const auto images = readLowMipCache(file);
    if (!images)
        std::fprintf(stderr, "Failed to load low mip cache.\nThe texture pack %s has it.\n", source.path.c_str());
    for (const LowMipImage& image : images.value_or(std::vector<LowMipImage>())) {
        std::shared_ptr<Texture>& preview = into.previews[pathKey(image.path)];
        // The packs come in reverse, so what is there already takes precedence. An upload that
        // failed leaves null, which an earlier pack can still fill.
        if (preview) continue; // a later pack's
        preview = uploadImage(worker, image.format, image.width, image.height, image.levels, true);
        if (preview) into.totalMemory += preview->memorySize;
    }
}

// Builds the new set aside while the old one is still drawn, and swaps it in when its preloaded
// images are done.
void TextureReplacements::loaderLoop() {
    setCurrentThreadName("Ulvo Packs");
    RenderWorker worker(&device, "Ulvo Packs Worker", RenderCommandListType::DIRECT);
    std::unique_lock lock(requestMutex);
    while (true) {
        requestsChanged.wait(lock, [this] { return wantedSources || !isRunning; });
        if (!isRunning) return;
        // Set under the same lock that takes the sources, so `waitForImages` can't find a moment
        // in between when nothing seems to be going on.
        isLoading = true;
        const auto next = std::make_shared<Pack>();
        next->sources = *std::exchange(wantedSources, std::nullopt);
        lock.unlock();

        // Several textures can share an image; as a set, it is loaded once.
        std::set<Key> preloaded;
        for (uint32_t index = 0; index < next->sources.size(); ++index) {
            Source& source = next->sources[index];
            readDatabase(source, index);
            for (const auto& [hash, replacement] : source.resolved)
                if (replacement.resolvedOperation == ReplacementOperation::Preload)
                    preloaded.emplace(index, replacement.relativePath);
        }
        for (const Source& source : std::views::reverse(next->sources)) loadPreviews(*next, source, worker);
        // Marked as requested in advance, so `attach` won't queue them a second time after the
        // swap. Other threads don't know this pack yet, so no lock is needed.
        for (const Key& key : preloaded) next->images[key] = {.state = Image::Requested, .isPreloaded = true};

        lock.lock();
        requests.clear(); // the old pack's
        for (const Key& key : preloaded) requests.push_back({next, key});
        requestsChanged.notify_all();
        // Also waits for images of the old pack that are being loaded or were asked for meanwhile.
        workDone.wait(lock, [this] { return !isRunning || (requests.empty() && activeThreads == 0); });
        lock.unlock();
        std::shared_ptr<Pack> old; // destroyed without the mutex, as it can take long
        {
            // `requestMutex` had to be released first: `attachAll` takes it within `mapMutex`.
            const std::lock_guard mapLock(mapMutex);
            old = std::exchange(pack, next);
            map.clearReplacements();
            // The map has lost all its images just before, so each texture in it is looked up in
            // the new packs.
            attachAll();
        }
        old.reset();
        lock.lock();
        isLoading = false;
        workDone.notify_all();
    }
}

// Runs without `mapMutex`, as reading and unpacking take long. Null when the file is missing or
// isn't a usable image.
std::shared_ptr<Texture> TextureReplacements::loadImage(const Pack& pack, const Key& key, RenderWorker& worker) {
    const auto& [source, path] = key;
    const std::vector<uint8_t> file = readFile(*pack.sources[source].files, path);
    std::shared_ptr<Texture> image = loadReplacementTexture(worker, file, true);
    if (!image) std::fprintf(stderr, "The texture pack's image %s can't be used.\n", path.c_str());
    return image;
}

void TextureReplacements::streamLoop() {
    setCurrentThreadName("Ulvo Stream");
    RenderWorker worker(&device, "Ulvo Unpack", RenderCommandListType::DIRECT);
    worker.bePatient();
    std::unique_lock lock(requestMutex);
    while (true) {
        requestsChanged.wait(lock, [this] { return !requests.empty() || !isRunning; });
        if (!isRunning) return;
        // The newest request first, as its texture was seen last.
        const Request request = std::move(requests.back());
        requests.pop_back();
        // Counted before the mutex is released; otherwise the queue could look empty and finished
        // while this image is still to come.
        ++activeThreads;
        lock.unlock();

        const Timestamp start = now();
        std::shared_ptr<Texture> image = loadImage(*request.pack, request.key, worker);
        std::vector<std::shared_ptr<Texture>> idle;
        {
            const std::lock_guard mapLock(mapMutex);
            request.pack->streamTime += elapsedMilliseconds(start);
            // Time and count belong to the pack, so the average starts afresh with each new set.
            ++request.pack->streamCount;
            store(*request.pack, request.key, std::move(image));
            idle = takeIdle();
        }
        idle.clear(); // nobody has to wait for that
        lock.lock();
        --activeThreads;
        workDone.notify_all();
    }
}

// The map's images

void TextureReplacements::store(Pack& into, const Key& key, std::shared_ptr<Texture> texture) {
    Image& image = into.images[key];
    image.state = texture ? Image::Loaded : Image::Failed;
    if (texture) into.totalMemory += texture->memorySize;
    image.texture = std::move(texture);
    const std::vector<uint64_t> waiting = std::exchange(image.waiting, {});
    // The pack may have been replaced meanwhile, or not be swapped in yet. Then the map is left
    // alone; `attachAll` does the rest at the swap.
    if (&into != pack.get()) return;
    for (const uint64_t hash : waiting) attach(hash);
}

// Later packs win. Each pack may name its textures by another version of the hash, so the name is
// worked out anew for each from the texture memory kept with the texture; without that, the given
// hash has to do. The result points into the pack and holds just while `mapMutex` is held.
const ResolvedReplacement* TextureReplacements::resolve(const Texture& texture, uint64_t hash) const {
    for (auto source = pack->sources.rbegin(); source != pack->sources.rend(); ++source) {
        if (source->resolved.empty()) continue;
        // The map may know a texture by another hash, when two have the same.
        const uint64_t name = texture.decodeTMEM && texture.bytesTMEM.size() == tmemSize
                                  ? hashTmemTexture(TMEM(texture.bytesTMEM), texture.loadTile, texture.width,
                                                    texture.height, texture.tlut, source->database.config.hashVersion)
                                  : hash;
        if (const auto found = source->resolved.find(name); found != source->resolved.end()) return &found->second;
    }
    return nullptr;
}

void TextureReplacements::attach(uint64_t hash) {
    if (pack->sources.empty()) return;
    // The texture may have been evicted while its image was loading.
    if (const Texture* texture = map.find(hash)) attach(hash, *texture);
}

// Shows the best there is at the moment: the image, else its preview, and otherwise asks for the
// image and waits. `mapMutex` must be held, as the map and the pack's images change.
void TextureReplacements::attach(uint64_t hash, const Texture& texture) {
    const ResolvedReplacement* replacement = resolve(texture, hash);
    // Also takes away an image that an edit or another pack no longer gives to this texture.
    if (!replacement) return map.replace(hash, nullptr, false);
    const Key key{replacement->fileSystemIndex, replacement->relativePath};
    const bool isShifted = replacement->resolvedShift == ReplacementShift::Half;
    Image& image = pack->images[key];
    if (image.state == Image::Loaded) return map.replace(hash, image.texture, isShifted);
    const auto preview = pack->previews.find(pathKey(key.second));
    if (preview != pack->previews.end()) map.replace(hash, preview->second, isShifted);
    else if (image.state == Image::Failed) map.replace(hash, nullptr, false);
    if (image.state == Image::Failed) return;
    // The hash can get in twice when `attachAll` runs during the wait. That does no harm, since
    // `TextureMap::replace` ignores an image that is there already.
    image.waiting.push_back(hash);
    // Just the first texture asks; later ones join the waiting list.
    if (image.state == Image::Unknown) request(key);
}

void TextureReplacements::attachAll() {
    if (pack->sources.empty()) return;
    for (uint32_t i = 0; i < map.textures.size(); ++i)
        if (map.textures[i]) attach(map.hashOf(i), *map.textures[i]);
}

void TextureReplacements::request(const Key& key) {
    pack->images[key].state = Image::Requested;
    const std::lock_guard lock(requestMutex);
    // The request holds on to its pack, so the files stay open even if another set is swapped in
    // before it is done.
    requests.push_back({pack, key});
    // Wakes all, because the loader sleeps on the same condition: a single wake-up could reach it
    // and be lost to the stream threads.
    requestsChanged.notify_all();
}

// Drops images until memory is within the limit, those drawn longest ago first. The caller gets
// them, to destroy them after releasing `mapMutex`.
std::vector<std::shared_ptr<Texture>> TextureReplacements::takeIdle() {
    std::vector<std::shared_ptr<Texture>> idle;
    while (pack->totalMemory > memoryLimit) {
        auto oldest = pack->images.end();
        for (auto image = pack->images.begin(); image != pack->images.end(); ++image) {
            // A count of one means that just the pack holds the image: neither the map nor a frame
            // under way has it. An entry without a texture has a count of zero and is passed over.
            const bool isIdle = image->second.texture.use_count() == 1 && !image->second.isPreloaded;
            if (isIdle && (oldest == pack->images.end() ||
                           image->second.texture->creationFrame < oldest->second.texture->creationFrame))
                oldest = image;
        }
        // All the rest is in use, preloaded or a preview, so the limit can stay exceeded.
        if (oldest == pack->images.end()) break;
        pack->totalMemory -= oldest->second.texture->memorySize;
        idle.push_back(std::move(oldest->second.texture));
        // With its entry gone the image counts as unknown, so the next texture that needs it
        // requests it again.
        pack->images.erase(oldest);
    }
    return idle;
}

// Loads an image at once, on the calling thread, when the texture can't be drawn without it or its
// entry doesn't allow streaming. Null means that there is nothing to wait for, or nothing to be
// had yet.
std::shared_ptr<Texture> TextureReplacements::prepare(uint64_t hash, const Texture& texture) {
    std::shared_ptr<Pack> from;
    Key key;
    {
        const std::lock_guard lock(mapMutex);
        const ResolvedReplacement* replacement = pack->sources.empty() ? nullptr : resolve(texture, hash);
        const bool canWait = !texture.bytesTMEM.empty(); // else there is nothing to show meanwhile
        if (!replacement || (canWait && replacement->resolvedOperation == ReplacementOperation::Stream)) return nullptr;
        key = {replacement->fileSystemIndex, replacement->relativePath};
        Image& image = pack->images[key];
        // Null if a stream thread has the image in work or if it failed; it isn't loaded a second
        // time here.
        if (image.state != Image::Unknown) return image.texture;
        image.state = Image::Requested;
        // Keeps the pack alive while the image is loaded without `mapMutex`.
        from = pack;
    }
    // One image at a time, as they share the worker. This mutex comes before `mapMutex`, so it
    // must not be taken while that one is held.
    const std::lock_guard workerLock(waitingWorkerMutex);
    if (!waitingWorker)
        waitingWorker = std::make_unique<RenderWorker>(&device, "Ulvo Stall Worker", RenderCommandListType::DIRECT);
    std::shared_ptr<Texture> image = loadImage(*from, key, *waitingWorker);
    const std::lock_guard lock(mapMutex);
    store(*from, key, image);
    return image;
}

void TextureReplacements::evictIdle() {
    // Declared before the lock and therefore destroyed after it is released, so freeing the images
    // holds up nobody.
    std::vector<std::shared_ptr<Texture>> idle;
    const std::lock_guard lock(mapMutex);
    idle = takeIdle();
}

// A lower limit takes effect at once, as far as there are idle images to drop.
void TextureReplacements::setReplacementMemoryLimit(uint64_t bytes) {
    std::vector<std::shared_ptr<Texture>> idle;
    const std::lock_guard lock(mapMutex);
    memoryLimit = bytes;
    idle = takeIdle();
}

ReplacementStats TextureReplacements::getReplacementStats() {
    const std::lock_guard lock(mapMutex);
    ReplacementStats stats{.totalMemory = pack->totalMemory,
                           .memoryLimit = memoryLimit,
                           .averageStreamTime = pack->streamTime / std::max(pack->streamCount, 1u)};
    for (const auto& [key, image] : pack->images)
        if (image.texture && (image.isPreloaded || image.texture.use_count() > 1))
            stats.usedMemory += image.texture->memorySize;
    for (const auto& [path, preview] : pack->previews)
        if (preview) stats.usedMemory += preview->memorySize;
    return stats;
}

// True as well for an image that hasn't been asked for yet; one that failed doesn't count. The
// hash is looked up as given, without converting it to a pack's version.
bool TextureReplacements::hashInLoadedMaps(uint64_t hash) {
    const std::lock_guard lock(mapMutex);
    if (!map.replacementMapEnabled) return false;
    return std::ranges::any_of(pack->sources, [&](const Source& source) {
        const auto found = source.resolved.find(hash);
        if (found == source.resolved.end()) return false;
        const auto image = pack->images.find({found->second.fileSystemIndex, found->second.relativePath});
        return image == pack->images.end() || image->second.state != Image::Failed;
    });
}

ReplacementStatus TextureReplacements::status() {
    const std::lock_guard lock(mapMutex);
    ReplacementStatus status;
    for (const Source& source : pack->sources) status.sources.push_back(source.path);
    if (const Source* const source = editedSource()) {
        status.editedFolder = source->path;
        status.config = source->database.config;
    }
    status.hasUnreadList = pack->sources.size() == 1 && pack->sources[0].hasUnreadList;
    return status;
}

ReplacementTexture TextureReplacements::findReplacement(uint64_t hash) {
    const std::lock_guard lock(mapMutex);
    for (auto source = pack->sources.rbegin(); source != pack->sources.rend(); ++source) {
        ReplacementTexture entry = source->database.getReplacement(hash);
        // An entry without a hash means that this pack doesn't have the texture.
        if (!entry.hashes.ulvo.empty()) return entry;
    }
    return {};
}

// Editing

TextureReplacements::Source* TextureReplacements::editedSource() {
    if (pack->sources.size() != 1 || pack->sources[0].hasUnreadList) return nullptr;
    std::error_code error;
    return std::filesystem::is_directory(pack->sources[0].path, error) ? &pack->sources[0] : nullptr;
}

bool TextureReplacements::addReplacement(uint64_t hash, const std::string& relativePath, ReplacementShift shift) {
    std::string path = relativePath;
    std::ranges::replace(path, '\\', '/');
    const std::lock_guard lock(mapMutex);
    Source* source = editedSource();
    // Checked before anything changes: a file that isn't a readable image leaves the pack as it
    // was.
    if (!source || !readImageSize(readFile(*source->files, path))) return false;
    // The list names images without their ending: "a/b.png" becomes "a/b". The resolved entry
    // below keeps the whole path, by which the file is opened.
    const std::string stem = path.ends_with(".dds") || path.ends_with(".png") ? path.substr(0, path.size() - 4) : path;
    source->database.addReplacement({.path = stem, .hashes = {.ulvo = formatTextureHash(hash)}, .shift = shift});
    source->resolved[hash] = {.relativePath = path,
                              .resolvedOperation = source->database.resolveOperation(path, ReplacementOperation::Auto),
                              .operation = ReplacementOperation::Auto,
                              .resolvedShift = source->database.resolveShift(path, shift),
                              .shift = shift};
    // The one pack that is edited has index 0. Without its entry the image is unknown again, and
    // `attachAll` requests it anew.
    if (const auto image = pack->images.find({0, path});
        image != pack->images.end() && image->second.state == Image::Failed)
        pack->images.erase(image); // it may have been mended
    attachAll();
    return true;
}

// Changes a copy of the list's entry and puts it back. The resolved entry has its own operation
// and shift, which must be updated before `resolveAgain` works out the effective ones from them
// and the pack's defaults. A texture that isn't in the list is ignored.
template <class Change> void TextureReplacements::edit(uint64_t hash, Change change) {
    const std::lock_guard lock(mapMutex);
    Source* source = editedSource();
    if (!source) return;
    ReplacementTexture entry = source->database.getReplacement(hash);
    if (entry.hashes.ulvo.empty()) return;
    change(entry);
    source->database.addReplacement(entry);
    if (const auto found = source->resolved.find(hash); found != source->resolved.end()) {
        found->second.operation = entry.operation;
        found->second.shift = entry.shift;
    }
    source->database.resolveAgain(source->resolved);
    attachAll();
}

void TextureReplacements::setReplacementShift(uint64_t hash, ReplacementShift shift) {
    edit(hash, [shift](ReplacementTexture& entry) { entry.shift = shift; });
}

void TextureReplacements::setReplacementOperation(uint64_t hash, ReplacementOperation operation) {
    edit(hash, [operation](ReplacementTexture& entry) { entry.operation = operation; });
}

void TextureReplacements::setReplacementDefaultShift(ReplacementShift shift) {
    const std::lock_guard lock(mapMutex);
    Source* source = editedSource();
    if (!source) return;
    source->database.config.defaultShift = shift;
    source->database.resolveAgain(source->resolved);
    // The images stay the same, but `TextureMap::replace` takes over the new shift even then.
    attachAll();
}

void TextureReplacements::setReplacementDefaultOperation(ReplacementOperation operation) {
    const std::lock_guard lock(mapMutex);
    Source* source = editedSource();
    if (!source) return;
    source->database.config.defaultOperation = operation;
    // Nothing is attached again: the operation decides how images get loaded, not which one is
    // drawn.
    source->database.resolveAgain(source->resolved);
}

// Removes entries that have no path of their own and for which no image was found either.
void TextureReplacements::removeUnusedReplacements() {
    const std::lock_guard lock(mapMutex);
    Source* source = editedSource();
    if (!source) return;
    std::erase_if(source->database.textures, [source](const ReplacementTexture& entry) {
        return entry.path.empty() && !source->resolved.contains(parseHashString(entry.hashes.ulvo));
    });
    // The index was made for the list as it was before, so lookups need a new one.
    source->database.indexHashes();
}

// The text is made under the mutex and written after its release, so a slow disk doesn't hold up
// drawing.
bool TextureReplacements::saveReplacementDatabase() {
    std::filesystem::path path;
    std::string text;
    {
        const std::lock_guard lock(mapMutex);
        const Source* source = editedSource();
        if (!source) return false;
        path = source->path / replacementDatabaseName;
        // Invalid UTF-8, for example in a path, is replaced; by default `dump` would throw.
        text =
            replacementDatabaseToJson(source->database).dump(4, ' ', false, nlohmann::json::error_handler_t::replace) +
            '\n';
    }
    std::error_code error;
    std::filesystem::path backup = path;
    // An existing list is first copied to the same name with ".old" added. If that fails, the list
    // isn't touched; if there is none yet, the copy is skipped.
    const bool isSaved = (!std::filesystem::exists(path, error) || platform::copy_and_flush(path, backup += ".old")) &&
                         platform::write_file(path, {reinterpret_cast<const uint8_t*>(text.data()), text.size()});
    if (!isSaved) std::fprintf(stderr, "%s: %s\n", path.c_str(), std::strerror(errno));
    return isSaved;
}

} // namespace Ulvo
