/// Makes a shader of its own for every state that the game draws with, on threads that take only spare time. Until one
/// is ready the ubershader draws its state.
#pragma once

#include "renderer/shaders/raster_ubershader.hpp"
#include "renderer/shaders/spirv_specialiser.hpp"

#include <atomic>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <unordered_map>
#include <unordered_set>

namespace Ulvo {

class RasterWarmUp;

class RasterShaderCache {
public:
    RasterShaderCache(uint32_t compileThreadCount, uint32_t pipelineThreadCount);
    ~RasterShaderCache();

    /// Again after a change of the render targets' samples, when nothing draws and after destroyShaders.
    void setup(RenderInterface& renderInterface, RenderDevice& device, const ShaderLibrary& library,
               const RenderMultisampling& multisampling);

    /// Has a shader made, the first time that it is called for a state.
    void submit(const RenderParams& params) { submit({params, false}); }

    /// Null until the state's shader is ready. Draws with images of texture packs have shaders of their own, which show
    /// more of them; until one is made, the state's other shader does.
    const RasterShader* find(const RenderParams& params, bool showsReplacements = false);

    RasterShaderUber* getUbershader() const { return ubershader.get(); }

    /// Returns when every state that was submitted has its shader.
    void waitForShaders();

    /// Forgets the states that nobody works on yet, which aren't made later either, and waits for the others.
    void cancelPendingAndWait();

    /// To be made again when they are submitted again.
    void destroyShaders();

    uint32_t specializedShaderCount();

private:
    struct Variant {
        RenderParams params;
        bool showsReplacements;

        uint64_t hash() const { return params.hash() ^ -uint64_t(showsReplacements); }
    };

    void submit(const Variant& variant);
    void compileLoop(uint32_t threadIndex);
    std::unique_ptr<RasterShader> compile(const Variant& variant, std::unique_ptr<RasterWarmUp>& warmUp);

    // Set up before anything is submitted.
    RenderInterface* renderInterface = nullptr;
    RenderDevice* device = nullptr;
    RenderMultisampling multisampling;
    bool usesHDR = false;
    std::unique_ptr<RasterShaderUber> ubershader;
    std::array<SpirvShader, 2> vertexTemplates, pixelTemplates, replacedTemplates; // without and with a flat colour
    std::vector<std::unique_ptr<RasterWarmUp>> warmUps; // of the compile threads, where they are needed

    std::mutex submittedMutex;
    std::unordered_set<uint64_t> submitted; // hashes of states

    std::mutex queueMutex; // guards what follows
    std::condition_variable queueCondition, idleCondition;
    std::deque<Variant> compileQueue;
    uint32_t activeThreadCount = 0;
    bool running = true;

    std::mutex shadersMutex;
    std::unordered_map<uint64_t, std::unique_ptr<RasterShader>> shaders;

    const uint32_t pipelineThreadCount;
    std::vector<std::thread> compilerThreads;
};

} // namespace Ulvo
