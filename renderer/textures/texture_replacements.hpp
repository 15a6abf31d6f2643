/// Images of texture packs in place of the game's textures. They are read and uploaded on threads of their own; until
/// one is there, the game's texture shows.
#pragma once

#include "renderer/gpu/render_worker.hpp"
#include "renderer/replacement/replacement_database.hpp"
#include "renderer/textures/texture_map.hpp"

#include <condition_variable>
#include <filesystem>
#include <map>
#include <mutex>
#include <optional>
#include <thread>

namespace Ulvo {

struct ReplacementStats { // bytes
    uint64_t usedMemory = 0, totalMemory = 0, memoryLimit = 0;
    double averageStreamTime = 0; // milliseconds that an image took
};

/// What developers see of the packs that are loaded.
struct ReplacementStatus {
    std::vector<std::filesystem::path> sources;
    std::filesystem::path editedFolder; // empty when the packs can't be changed: it takes a single, readable folder
    ReplacementConfiguration config;    // that folder's
    bool hasUnreadList = false;         // why a single folder can't be changed
};

class TextureReplacements {
public:
    TextureReplacements(RenderDevice& device, TextureMap& map, std::mutex& mapMutex);
    ~TextureReplacements();
    TextureReplacements(const TextureReplacements&) = delete;

    /// Takes the images of these packs, folders or archives, in place of all that were loaded, as soon as their lists
    /// are read and what is to be there from the start has come. Of two images for one texture, the later pack's shows.
    /// False when one of them can't be opened; then nothing changes.
    bool loadReplacements(const std::vector<std::filesystem::path>& paths);
    /// The packs in this folder, in the order of their names. Nothing happens when there are none.
    void loadAllIn(const std::filesystem::path& folder);
    void clearReplacements() { loadReplacements({}); }
    void waitForImages(); // until nothing is being loaded

    /// Images that no texture needs go when there is more than this.
    void setReplacementMemoryLimit(uint64_t bytes);
    ReplacementStats getReplacementStats();
    bool hashInLoadedMaps(uint64_t hash); // and its image can be used, as far as that is known

    // For whoever puts textures into the map.
    /// Loads the image if the frame is to wait for it. It stays as long as the caller holds it.
    std::shared_ptr<Texture> prepare(uint64_t hash, const Texture& texture);
    void attach(uint64_t hash); // with the map's mutex held, when the texture is there
    void evictIdle();           // images beyond the limit, once the textures have theirs

    ReplacementStatus status();
    /// The list's entry for a texture; empty when there is none.
    ReplacementTexture findReplacement(uint64_t hash);

    // Editing, which takes a single folder. Everything else does nothing.
    bool addReplacement(uint64_t hash, const std::string& relativePath, ReplacementShift shift);
    void setReplacementShift(uint64_t hash, ReplacementShift shift);
    void setReplacementOperation(uint64_t hash, ReplacementOperation operation);
    void setReplacementDefaultShift(ReplacementShift shift);
    void setReplacementDefaultOperation(ReplacementOperation operation);
    void removeUnusedReplacements();
    bool saveReplacementDatabase();

private:
    struct Source {
        std::filesystem::path path;
        std::shared_ptr<const FileSystem> files;
        ReplacementDatabase database;
        ResolvedReplacements resolved;
        bool hasUnreadList = false; // whoever saved would lose it
    };
    struct Image {
        enum State { Unknown, Requested, Loaded, Failed } state = Unknown;
        std::shared_ptr<Texture> texture;
        bool isPreloaded = false;
        std::vector<uint64_t> waiting; // textures in the map
    };
    using Key = std::pair<uint32_t, std::string>; // source, path in it
    /// All that was loaded together. Late images of an older one do no harm.
    struct Pack {
        std::vector<Source> sources;
        std::map<Key, Image> images;
        std::map<std::string, std::shared_ptr<Texture>> previews; // by their images' paths
        uint64_t totalMemory = 0;
        double streamTime = 0; // milliseconds for all that were streamed
        uint32_t streamCount = 0;
    };
    struct Request {
        std::shared_ptr<Pack> pack;
        Key key;
    };

    void load(std::vector<Source> sources);
    void start();
    void loaderLoop();
    void streamLoop();
    static void readDatabase(Source& source, uint32_t index);
    static void loadPreviews(Pack& pack, const Source& source, RenderWorker& worker);
    static std::shared_ptr<Texture> loadImage(const Pack& pack, const Key& key, RenderWorker& worker);

    // With the map's mutex held.
    const ResolvedReplacement* resolve(const Texture& texture, uint64_t hash) const;
    void attach(uint64_t hash, const Texture& texture);
    void attachAll();
    void store(Pack& into, const Key& key, std::shared_ptr<Texture> texture);
    std::vector<std::shared_ptr<Texture>> takeIdle(); // beyond the limit; to be destroyed without the mutex
    void request(const Key& key);
    Source* editedSource();
    template <class Change> void edit(uint64_t hash, Change change);

    RenderDevice& device;
    TextureMap& map;
    std::mutex& mapMutex; // guards the pack as well; taken before the one of the requests
    std::shared_ptr<Pack> pack = std::make_shared<Pack>();
    uint64_t memoryLimit;

    std::mutex requestMutex;
    std::condition_variable requestsChanged, workDone;
    std::vector<Request> requests; // the last one is served first
    uint32_t activeThreads = 0;
    std::optional<std::vector<Source>> wantedSources;
    bool isLoading = false;
    bool isRunning = true;

    std::mutex waitingWorkerMutex;
    std::unique_ptr<RenderWorker> waitingWorker; // for images that somebody waits for
    std::vector<std::thread> threads;
};

} // namespace Ulvo
