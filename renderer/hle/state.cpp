/*
 * Holds what the two graphics processors share while display lists are recorded, and starts, marks
 * and resets that recording. Until setup, draw data goes into a recording that the State owns;
 * from then on it goes into the one at the workload queue's cursor, so setup needs a core that has
 * a queue. startRecording drops the draw call under construction, so a caller that wants to keep
 * it has to flush it first.
 */
#include "renderer/hle/state.hpp"

#include <algorithm>
#include <utility>

#include "renderer/common/console_memory.hpp"
#include "renderer/frame/workload_queue.hpp"
#include "renderer/hle/display_list_interpreter.hpp"
#include "renderer/shaders/raster_shader.hpp"

namespace Ulvo {

State::State(uint8_t* consoleMemory, uint32_t* miInterruptRegister, std::function<void()> checkInterrupts)
    : rdram(consoleMemory),
      miInterruptRegister(miInterruptRegister),
      checkInterrupts(std::move(checkInterrupts)),
      rsp(*this),
      rdp(*this),
      ownRecording(std::make_unique<WorkloadDrawData>()),
      recording(ownRecording.get()) {
    reset();
}

State::~State() = default;

void State::setup(const ApplicationCore& applicationCore) {
    core = applicationCore;
    startRecording(core.workloadQueue->ring.current().drawData);
}

void State::reset() {
    taskValue = 0;
    displayListCount = 0;
    checkFramebuffersPending = true;
    frameCounter = 0;
    drawCallMarker.textureHash = 0;
    returnStack.clear();
    rsp.reset();
    rdp.reset();
    resetDrawCall();
}

void State::resetDrawCall() {
    drawCall = {};
    changeBits = 0x0FFFFFFF; // so that the next one takes everything
}

void State::startRecording(WorkloadDrawData& next) {
    recording = &next;
    recording->begin(frameCounter);
    rsp.startRecording();
    rdp.colorImageChanged = rdp.depthImageChanged = true;
    resetDrawCall(); // its tiles and loads were the old recording's
}

// The bit is ORed in so that other pending interrupts stay set, and checkInterrupts runs after the
// write so that it can see the new bit.
void State::raiseDPInterrupt() {
    *miInterruptRegister |= 0x20;
    checkInterrupts();
}

void State::raiseSPInterrupt() {
    *miInterruptRegister |= 0x01;
    checkInterrupts();
}

uint8_t* State::rdramAddress(uint32_t address, uint32_t length) const {
    return isInConsoleMemory(address, length) ? rdram + address : nullptr;
}

uint32_t State::drawableBytes(uint32_t address) const {
    if (address >= consoleMemorySize) return 0;
    // Caps the callback's answer at the end of memory: 256 bytes before the end, an answer of 4096
    // becomes 256.
    const uint32_t reachable = consoleMemorySize - address;
    return core.drawableBytes ? std::min(core.drawableBytes(address), reachable) : reachable;
}

void State::pushReturnAddress(Cursor cursor) { returnStack.push_back(cursor); }

Cursor State::popReturnAddress() {
    if (returnStack.empty()) return nullptr;
    const Cursor cursor = returnStack.back();
    returnStack.pop_back();
    return cursor;
}

void State::setExtendedCommandByte(uint8_t byte) {
    if (core.interpreter) core.interpreter->extendedCommandByte = byte;
}

void State::resetTaskOverrides() {
    refreshRateOverride = NoRefreshRate;
    renderToRamOverride = NoRenderToRamOverride;
    ditherNoiseStrength = 1;
    extendedAddressing = false;
    rsp.resetExtendedState();
    rdp.resetExtendedState();
}

void State::beginDrawCallMarker(uint64_t textureHash) {
    if (textureHash == drawCallMarker.textureHash) return;
    // The draw call under construction belongs to what came before this marker, so it is closed
    // first.
    flushDrawCall();
    drawCallMarker = {.textureHash = textureHash};
}

void State::endDrawCallMarker() {
    if (!drawCallMarker.textureHash) return;
    // The open draw call still belongs to the marker, so it is closed before count is read and the
    // hash cleared.
    flushDrawCall();
    if (drawCallMarker.count > 0) recording->drawCallMarkers.push_back(drawCallMarker);
    drawCallMarker.textureHash = 0;
}

} // namespace Ulvo
