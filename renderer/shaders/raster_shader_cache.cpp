/*
 * Turns render states into pipelines on background threads by filling specialization constants
 * into SPIR-V templates. submit drops a state whose hash it has seen and queues the rest; a
 * compile thread takes one, compiles it without holding a lock and stores the result in the map
 * that find reads. Three mutexes split the shared state: one for the hashes seen, one for the
 * queue with its counters, one for the finished shaders. The templates, device and ubershader have
 * no lock, so setup may run only while the compile threads are idle.
 */
#include "renderer/shaders/raster_shader_cache.hpp"

#include "platform/report_once.hpp"
#include "renderer/common/threads.hpp"
#include "renderer/shaders/raster_shader_text.hpp"
#include "renderer/shaders/raster_warm_up.hpp"
#include "renderer/shaders/shader_compiler.hpp"
#include "renderer/shaders/shader_library.hpp"

#include "shaders/raster_templates.hpp"

#include <exception>

namespace Ulvo {

// All threads count as active from the start, and each takes itself off when it first reaches the
// wait in compileLoop. With two threads the count goes 2, 1, 0, so waitForShaders can't return
// before both have got there.
RasterShaderCache::RasterShaderCache(uint32_t compileThreadCount, uint32_t pipelineThreadCount)
    : warmUps(compileThreadCount), activeThreadCount(compileThreadCount), pipelineThreadCount(pipelineThreadCount) {
    for (uint32_t i = 0; i < compileThreadCount; i++) compilerThreads.emplace_back([this, i] { compileLoop(i); });
}

RasterShaderCache::~RasterShaderCache() {
    {
        // The flag changes under the queue's mutex, so a thread can't miss it between testing the
        // condition and going to sleep. States still queued are dropped, while a compile under way
        // is finished before the join.
        const std::lock_guard lock(queueMutex);
        running = false;
        queueCondition.notify_all();
    }
    for (std::thread& thread : compilerThreads) thread.join();
}

void RasterShaderCache::setup(RenderInterface& newInterface, RenderDevice& newDevice, const ShaderLibrary& library,
                              const RenderMultisampling& newMultisampling) {
    using namespace Shaders;
    renderInterface = &newInterface;
    device = &newDevice;
    multisampling = newMultisampling;
    usesHDR = library.usesHDR;
    // These hold render targets with the former sample count; compile makes new ones when it next
    // needs them.
    for (auto& warmUp : warmUps) warmUp.reset();
    ubershader.reset(); // its threads end before the new one's start
    const RenderShaderFormat format = newInterface.getCapabilities().shaderFormat;
    ubershader = std::make_unique<RasterShaderUber>(newDevice, format, multisampling, library, pipelineThreadCount);
    if (format != RenderShaderFormat::SPIRV) return;

    const auto parse = [](std::array<SpirvShader, 2>& templates, std::span<const uint32_t> smooth,
                          std::span<const uint32_t> flat) {
        templates[0].parse(smooth.data(), smooth.size_bytes());
        templates[1].parse(flat.data(), flat.size_bytes());
    };
    // Index 0 holds the smooth template and 1 the flat one, which compile picks with its `flat`
    // bool.
    parse(vertexTemplates, RasterVS, RasterFlatVS);
    const bool multisampled = multisampling.sampleCount >= 2;
    if (newDevice.getCapabilities().descriptorIndexing) {
        if (multisampled) parse(pixelTemplates, RasterMSPS, RasterFlatMSPS);
        else parse(pixelTemplates, RasterPS, RasterFlatPS);
        if (multisampled) parse(replacedTemplates, RasterReplacedMSPS, RasterFlatReplacedMSPS);
        else parse(replacedTemplates, RasterReplacedPS, RasterFlatReplacedPS);
    } else {
        if (multisampled) parse(pixelTemplates, RasterBoundMSPS, RasterFlatBoundMSPS);
        else parse(pixelTemplates, RasterBoundPS, RasterFlatBoundPS);
        if (multisampled) parse(replacedTemplates, RasterReplacedBoundMSPS, RasterFlatReplacedBoundMSPS);
        else parse(replacedTemplates, RasterReplacedBoundPS, RasterFlatReplacedBoundPS);
    }
}

void RasterShaderCache::submit(const Variant& variant) {
    {
        const std::lock_guard lock(submittedMutex);
        // The hash stays here even when the compile fails or the state is cancelled, so neither is
        // tried again until destroyShaders clears the set.
        if (!submitted.insert(variant.hash()).second) return;
    }
    const std::lock_guard lock(queueMutex);
    compileQueue.push_back(variant);
    queueCondition.notify_one();
}

const RasterShader* RasterShaderCache::find(const RenderParams& params, bool showsReplacements) {
    // Only the first of these calls gets past the set of hashes. The state without replacements
    // isn't submitted here, so the fallback below needs the public submit to have been called for
    // it.
    if (showsReplacements) submit({params, true});
    const std::lock_guard lock(shadersMutex);
    auto found = showsReplacements ? shaders.find(Variant{params, true}.hash()) : shaders.end();
    // Showing replacements flips all 64 bits of the hash, so the key of the plain variant is
    // params.hash() itself.
    if (found == shaders.end()) found = shaders.find(params.hash());
    // The pointer outlives the lock, because later insertions don't move the shader that the
    // unique_ptr owns. It ends with destroyShaders.
    return found != shaders.end() ? found->second.get() : nullptr;
}

void RasterShaderCache::waitForShaders() {
    std::unique_lock lock(queueMutex);
    idleCondition.wait(lock, [this] { return compileQueue.empty() && activeThreadCount == 0; });
}

void RasterShaderCache::cancelPendingAndWait() {
    std::unique_lock lock(queueMutex);
    compileQueue.clear();
    idleCondition.wait(lock, [&] { return activeThreadCount == 0; });
}

void RasterShaderCache::destroyShaders() {
    {
        const std::lock_guard lock(shadersMutex);
        shaders.clear();
    }
    const std::lock_guard lock(submittedMutex);
    submitted.clear();
}

void RasterShaderCache::compileLoop(uint32_t threadIndex) {
    setCurrentThreadName("Ulvo Shader");
    setCurrentThreadPriority(0);
    std::unique_lock lock(queueMutex);
    while (true) {
        if (--activeThreadCount == 0) idleCondition.notify_all();
        queueCondition.wait(lock, [&] { return !running || !compileQueue.empty(); });
        // Counted before the lock is released, so no waiter sees an empty queue and a count of
        // zero while this thread holds a state.
        activeThreadCount++;
        if (!running) return;

        const Variant variant = compileQueue.front();
        compileQueue.pop_front();
        lock.unlock();
        try {
            if (auto shader = compile(variant, warmUps[threadIndex])) {
                const std::lock_guard shadersLock(shadersMutex);
                shaders[variant.hash()] = std::move(shader);
            }
        } catch (const std::exception& error) { // the ubershader goes on drawing this state
            platform::report_once(error.what());
        }
        lock.lock();
    }
}

std::unique_ptr<RasterShader> RasterShaderCache::compile(const Variant& variant,
                                                         std::unique_ptr<RasterWarmUp>& warmUp) {
    const RenderParams& params = variant.params;
    const RenderShaderFormat format = renderInterface->getCapabilities().shaderFormat;
    if (format != RenderShaderFormat::SPIRV) {
        ShaderCompiler().compile(generateShaderText(params).pixel, "PSMain", "lib_6_3", format);
        return nullptr;
    }

    // The numbers are the constant IDs in the templates, with omL and omH before ccL and ccH.
    const SpirvSpecConstant constants[] = {
        {0, {params.omL}}, {1, {params.omH}}, {2, {params.ccL}}, {3, {params.ccH}}, {4, {params.flags}}};
    static thread_local std::vector<uint32_t> vertexWords, pixelWords;
    const bool flat = !(params.flags & RenderFlag::SmoothShading);
    const SpirvShader& pixelTemplate = (variant.showsReplacements ? replacedTemplates : pixelTemplates)[flat];
    if (!specializeSpirv(vertexTemplates[flat], constants, vertexWords, true) ||
        !specializeSpirv(pixelTemplate, constants, pixelWords, true))
        return nullptr;

    const RasterPipelineSetup pipelineSetup(params, multisampling);
    // Has to come before the pipeline is handed out, or the first frame that draws with it would
    // wait for the driver. The object belongs to this thread's slot, so it needs no lock.
    if (RasterWarmUp::isNeeded(*device)) {
        if (!warmUp) warmUp = std::make_unique<RasterWarmUp>(*renderInterface, usesHDR, multisampling);
        warmUp->draw(vertexWords, pixelWords, pipelineSetup);
    }

    const auto createShader = [&](std::span<const uint32_t> words, const char* entry) {
        return device->createShader(words.data(), words.size_bytes(), entry, format);
    };
    const auto vertexShader = createShader(vertexWords, "VSMain"), pixelShader = createShader(pixelWords, "PSMain");
    auto pipeline = createRasterPipeline(*device, ubershader->pipelineLayout.get(), vertexShader.get(),
                                         pixelShader.get(), pipelineSetup);
    if (!pipeline->isValid()) return nullptr;
    return std::make_unique<RasterShader>(params, std::move(pipeline));
}

uint32_t RasterShaderCache::specializedShaderCount() {
    const std::lock_guard lock(shadersMutex);
    return uint32_t(shaders.size());
}

} // namespace Ulvo
