/// The threads that draw and show frames, and what they need.
#pragma once

#include "renderer/frame/present_queue.hpp"
#include "renderer/frame/workload_queue.hpp"
#include "renderer/shaders/raster_shader_cache.hpp"

/// Stands for the console: rectangles are drawn into images of 320 by 240 pixels, and the screen shows them.
class Queues {
public:
    // A rectangle in quarter pixels; by default it covers 320 by 240.
    struct Fill {
        uint32_t color; // the pixel twice
        Ulvo::FixedRect rect{0, 0, 320 * 4, 240 * 4};
    };

    // The order counts: the texture cache, the raster shaders and the queues take pointers to what
    // was set up before them. The queues also keep pointers to members, and the overlay callback
    // keeps this, so the object has to stay where it is.
    Queues(Ulvo::RenderInterface& interface, Ulvo::RenderDevice& device, Ulvo::RenderSwapChain& swapChain,
           const Ulvo::RenderMultisampling& multisampling = {}, bool hardwareResolve = false)
        : shaders(false, hardwareResolve),
          drawing(&device, "Drawing", Ulvo::RenderCommandListType::DIRECT),
          painting(&device, "Painting", Ulvo::RenderCommandListType::DIRECT),
          showing(&device, "Showing", Ulvo::RenderCommandListType::DIRECT) {
        shaders.setupCommonShaders(interface, device);
        shaders.setupMultisamplingShaders(interface, device, multisampling);
        textures.emplace(&painting, &painting, &shaders);
        rasterShaders.setup(interface, device, shaders, multisampling);
        // Drawing starts with a finished ubershader, so that results don't depend on how fast
        // pipelines are compiled.
        rasterShaders.getUbershader()->waitForPipelineCreation();
        shared.renderTargetManager.setMultisampling(multisampling);
        workloads.emplace(Ulvo::WorkloadQueueBindings{&drawing, &shaders, &rasterShaders, &textures.value(), &shared});
        presents.emplace(Ulvo::PresentQueueBindings{.device = &device,
                                                    .swapChain = &swapChain,
                                                    .worker = &showing,
                                                    .shaders = &shaders,
                                                    .textureCache = &textures.value(),
                                                    .sharedResources = &shared,
                                                    .displayRate = [] { return 0; },
                                                    .drawOverlay =
                                                        [this](auto&, auto&) {
                                                            if (pictureDrawn) pictureDrawn();
                                                        }});
    }
    ~Queues() {
        // Both queues are stopped before either is destroyed, because they work on the same shared
        // resources and textures. Those are members and outlive the two resets below.
        workloads->stop();
        presents->stop();
        shared.stop();
        presents.reset();
        workloads.reset();
    }

    /// Six pictures a second, of which the game makes fewer.
    void showFramesBetween() {
        // To be called before the first frame is handed over, as the queues' threads read these
        // settings. A workload with a source rate of 2 then gets 6 / 2 = 3 pictures.
        shared.userConfig.refreshRate = Ulvo::RefreshRateMode::Manual;
        shared.userConfig.refreshRateTarget = 6;
    }

    // Fills in the ring's current record as the game's commands would, uploads its data, and hands
    // it over. It returns before anything is drawn; wait is for that.
    void draw(uint32_t image, std::initializer_list<Fill> fills, uint32_t sourceRate = 0,
              Ulvo::DebugStop debugStop = {}, int32_t rows = 240) {
        using namespace Ulvo;
        WorkloadRecord& record = workloads->ring.current();
        WorkloadDrawData& data = record.drawData;
        data.begin(++workloadId);
        data.startFramebufferPair(image, 0, 2, 320, image + 0x200000);
        FramebufferPair& pair = data.currentFramebufferPair();
        // Also the scissor of every call below: with 200 rows a rectangle down to 960 is cut off
        // at 800, which is row 200.
        pair.drawnColorRect = {0, 0, 320 * 4, rows * 4};
        pair.usesDepthCompare = true;
        for (const Fill& fill : fills) {
            pair.addProjection(0, ProjectionType::Rectangle);
            // The index is taken and the count raised in one go, so calls are numbered from 0 in
            // the order of the fills.
            pair.addDrawCall({.callIndex = data.drawCallCount++,
                              .triangleCount = 2,
                              .rect = fill.rect,
                              .scissor = pair.drawnColorRect,
                              .otherMode = uint64_t(CycleType::Fill) << 52,
                              .fillColor = fill.color});
            // Both lists get one entry for each draw call and so keep step with its index.
            data.rdpParams.emplace_back();
            data.renderParams.emplace_back();
        }
        if (isDrawnAlready)
            data.drawnImages.add(&painting, {image, 320, 2, ImageUsage::Color}, {0, ImageUsage::Color, {}, false});
        // The counts are taken once all calls are in, and before the uploads.
        data.snapshotCounts();
        data.submitUploads(&painting, uploader);
        data.ensureOutputBuffers(&painting);
        uploader.submit(&painting, {data.viewProjTransforms.uploadJob(RenderBufferFlags::STORAGE),
                                    data.worldTransforms.uploadJob(RenderBufferFlags::STORAGE)});
        // The buffers must be filled before the drawing thread gets the record, as nothing after
        // this waits for the uploads.
        uploader.waitForIdle();
        record.sourceRate = sourceRate;
        record.debugStop = debugStop;
        record.workloadId = workloadId;
        // The last present handed over so far; show raises the number only afterwards.
        record.presentId = presentId;
        workloads->handOver();
    }

    /// With or without something that the processor painted on the image.
    void show(uint32_t image, bool painted = false) {
        using namespace Ulvo;
        PresentRecord& record = presents->ring.current();
        record.isPainted = painted;
        if (painted) {
            // The queues' threads use the painted pixels too, so the lock is held from getting the
            // texture until the operation that names it is added.
            const std::lock_guard lock(shared.paintedPixels.mutex);
            const uint64_t texture = shared.paintedPixels.textures.get(&painting, false, 320, 240, false).id;
            // Filed under the last workload's number, which ties the painting to the frame it lies
            // on.
            shared.paintedPixels.add(std::array<FramebufferOperation, 1>{RamUploadOperation{image, texture}},
                                     workloadId);
        }
        // The origin is one row into the image: 320 pixels of two bytes are 640. hStart holds both
        // ends of the picture, 0x2EC - 0x6C = 640 columns, and a step of 0x200 / 0x400, half a
        // pixel, makes 320 pixels of them.
        record.vi = {.status = 2, .origin = image + 640, .width = 320, .hStart = 0x006C02EC, .vStart = 0x002501FF};
        record.vi.xScale = 0x200;
        record.vi.yScale = 0x400;
        record.workloadId = workloadId;
        record.presentId = ++presentId;
        presents->handOver();
    }

    /// Returns when all of it has been drawn and shown.
    void wait() {
        // First the latest numbers have to be reported as done, then both threads have to run out
        // of work. After that a test can read what its callback wrote without a lock.
        shared.drawnWorkloads.waitFor(workloadId);
        shared.shownPresents.waitFor(presentId);
        workloads->waitForIdle();
        presents->waitForIdle();
    }

    std::function<void()> pictureDrawn; // on a thread of the queues
    bool isDrawnAlready = false;        // for console memory, as it is to look on the screen
    Ulvo::ShaderLibrary shaders;
    Ulvo::RenderWorker drawing, painting, showing;
    std::optional<Ulvo::TextureCache> textures;
    Ulvo::RasterShaderCache rasterShaders{1, 1};
    Ulvo::SharedResources shared;
    Ulvo::BufferUploader uploader;
    // Optional, since they can be made only after the constructor's body has set up the shaders.
    std::optional<Ulvo::WorkloadQueue> workloads;
    std::optional<Ulvo::PresentQueue> presents;
    // Raised before use, so the first workload and the first present are number 1.
    uint64_t workloadId = 0, presentId = 0;
};
