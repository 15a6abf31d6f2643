/// What recording a draw call costs through the renderer's GPU interface beside the same commands given to Vulkan
/// itself. Both are measured in turns within one run. Ends with an error when the interface costs clearly more than it
/// may.
#include "renderer/gpu/vulkan/vulkan_buffer.hpp"
#include "renderer/gpu/vulkan/vulkan_command_list.hpp"
#include "renderer/gpu/vulkan/vulkan_descriptor_set.hpp"
#include "renderer/gpu/vulkan/vulkan_framebuffer.hpp"
#include "renderer/gpu/vulkan/vulkan_interface.hpp"
#include "renderer/gpu/vulkan/vulkan_pipeline.hpp"

#include <algorithm>
#include <cstdio>
#include <ctime>

using namespace Ulvo;

// Records the same 2,000 draws once through the interface and once with plain Vulkan calls, and
// compares the processor time of the two. Both ways share one skeleton that decides when buffers,
// state and constants change, and they use the same pipeline, buffer, descriptor set and
// framebuffer, so what differs is the path of the calls. The command lists are only recorded and
// never submitted. The medians over 400 rounds give the ratio that decides the exit status.
static constexpr uint32_t vertexShaderWords[] = {
#include "shaders/bench_colour_vert.inc"
};

static constexpr int rounds = 400, draws = 2000; // in each round
// A ratio above 1.15 is only visible in the output; above 1.3 the program returns 1.
static constexpr double allowed = 1.15, alarming = 1.3;

// Counts only the processor time of the calling thread, so pauses in which the system runs
// something else don't lengthen a round. Work that is handed to other threads wouldn't be seen
// either.
static double nanosecondsOfThread() {
    timespec time;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return double(time.tv_sec) * 1e9 + double(time.tv_nsec);
}

// Most draws of a frame differ from the one before in their constants alone; some have another pipeline, scissor and
// textures, a few other vertices.
template <class Bindings, class State, class Draw> static void recordFrame(Bindings bind, State setState, Draw draw) {
    // At i = 0 both conditions hold, so buffers and state are set before the first draw. In 2,000
    // draws the buffers are bound 63 times and the state is set 500 times. The argument of
    // setState is a multiple of 4 from 0 to 60, which leaves a scissor in a target 64 wide at
    // least 4 pixels.
    for (uint32_t i = 0; i < draws; ++i) {
        if (i % 32 == 0) bind();
        if (i % 4 == 0) setState(int32_t(i % 64));
        draw(i);
    }
}

// The cost of beginning and ending the list is spread over the draws too, on both sides alike.
template <class Record> static double measure(Record record) {
    const double start = nanosecondsOfThread();
    record();
    return (nanosecondsOfThread() - start) / draws;
}

// Reorders the values it is given, which does no harm here because rounds aren't compared in
// pairs, and a second call finds the same value. For 400 values it takes index 200, the upper of
// the two in the middle. The vector must not be empty.
static double median(std::vector<double>& values) {
    std::ranges::nth_element(values, values.begin() + std::ssize(values) / 2);
    return values[values.size() / 2];
}

int main() {
    const auto interface = CreateVulkanInterface();
    const auto device = interface ? interface->createDevice() : nullptr;
    // Without a Vulkan device the exit status is 1 as well, but nothing is printed.
    if (!device) return 1;

    const RenderFormat format = RenderFormat::R8G8B8A8_UNORM;
    // Offset and size must agree with the direct call of vkCmdPushConstants further down, which
    // repeats both as 16.
    const RenderPushConstantRange constants{.offset = 16, .size = 16, .stageFlags = RenderShaderStageFlags::VERTEX};
    const RenderDescriptorRange range{.type = RenderDescriptorRangeType::CONSTANT_BUFFER};
    const RenderDescriptorSetDesc setDesc{&range, 1};
    const auto layout = device->createPipelineLayout({&constants, 1, &setDesc, 1});
    const auto shader =
        device->createShader(vertexShaderWords, sizeof vertexShaderWords, "main", RenderShaderFormat::SPIRV);
    const RenderInputSlot slot{0, 32, RenderInputSlotClassification::PER_VERTEX_DATA};
    const RenderInputElement elements[] = {{"POSITION", 0, 0, RenderFormat::R32G32B32A32_FLOAT, 0, 0},
                                           {"COLOR", 0, 1, RenderFormat::R32G32B32A32_FLOAT, 0, 16}};
    RenderGraphicsPipelineDesc pipelineDesc{.pipelineLayout = layout.get(), .vertexShader = shader.get()};
    pipelineDesc.renderTargetFormat[0] = format;
    pipelineDesc.renderTargetCount = 1;
    pipelineDesc.inputSlots = &slot;
    pipelineDesc.inputSlotsCount = 1;
    pipelineDesc.inputElements = elements;
    pipelineDesc.inputElementsCount = 2;
    const auto pipeline = device->createGraphicsPipeline(pipelineDesc);

    // One buffer serves as vertices, indices and constants. It is never filled, as no draw is
    // executed.
    const auto buffer = device->createBuffer(
        {.size = 4096, .flags = RenderBufferFlags::VERTEX | RenderBufferFlags::INDEX | RenderBufferFlags::CONSTANT});
    const auto set = device->createDescriptorSet(setDesc);
    set->setBuffer(0, buffer.get());
    const auto texture = device->createTexture(
        {.width = 64, .height = 64, .format = format, .flags = RenderTextureFlags::RENDER_TARGET});
    // The framebuffer's description takes a pointer to an array of texture pointers, so the single
    // pointer needs a variable of its own.
    RenderTexture* const attachment = texture.get();
    const auto framebuffer = device->createFramebuffer({.colorAttachments = &attachment, .colorAttachmentsCount = 1});
    const auto queue = device->createCommandQueue(RenderCommandListType::DIRECT);
    const auto list = queue->createCommandList(RenderCommandListType::DIRECT);
    // A second list from the same queue, so that the direct way has a command buffer to itself.
    const auto directList = queue->createCommandList(RenderCommandListType::DIRECT);

    // 4 + 8 + 4 = 16 bytes, exactly the push constant range. The last float isn't named when the
    // struct is filled and so becomes zero.
    struct DrawConstants {
        uint32_t index;
        float halfPixel[2], unused;
    };
    const RenderViewport viewport{0, 0, 64, 64};

    const auto recordThroughInterface = [&] {
        RenderCommandList& commands = *list;
        commands.begin();
        commands.setFramebuffer(framebuffer.get());
        commands.setGraphicsPipelineLayout(layout.get());
        recordFrame(
            [&] {
                const RenderVertexBufferView vertices{{buffer.get()}, 4096};
                const RenderIndexBufferView indices{{buffer.get()}, 4096, RenderFormat::R32_UINT};
                commands.setVertexBuffers(0, &vertices, 1, &slot);
                commands.setIndexBuffer(&indices);
            },
            [&](int32_t left) {
                const RenderRect scissor{left, 0, 64, 64};
                commands.setPipeline(pipeline.get());
                commands.setViewports(&viewport, 1);
                commands.setScissors(&scissor, 1);
                commands.setGraphicsDescriptorSet(set.get(), 0);
            },
            [&](uint32_t i) {
                const DrawConstants drawConstants{i, {1 / 64.0f, -1 / 64.0f}};
                commands.setGraphicsPushConstants(0, &drawConstants);
                commands.drawIndexedInstanced(3, 1, i * 3, 0, 0);
            });
        commands.end();
    };

    // The casts hold because the device comes from CreateVulkanInterface. The handles still belong
    // to the interface's objects, which must live until the last round.
    const VkCommandBuffer commands = static_cast<VulkanCommandList&>(*directList).handle;
    const auto& vulkanFramebuffer = static_cast<const VulkanFramebuffer&>(*framebuffer);
    const VkPipeline vulkanPipeline = static_cast<const VulkanPipeline&>(*pipeline).handle;
    const VkPipelineLayout vulkanLayout = static_cast<const VulkanPipelineLayout&>(*layout).handle;
    const VkDescriptorSet vulkanSet = static_cast<const VulkanDescriptorSet&>(*set).handle;
    const VkBuffer vulkanBuffer = static_cast<const VulkanBuffer&>(*buffer).handle;
    const auto recordDirectly = [&] {
        // The same command buffer is recorded anew in each round, so the previous recording has to
        // go first.
        vkResetCommandBuffer(commands, 0);
        const VkCommandBufferBeginInfo beginInfo{.sType = VK_STRUCTURE_TYPE_COMMAND_BUFFER_BEGIN_INFO};
        vkBeginCommandBuffer(commands, &beginInfo);
        const VkRenderPassBeginInfo passInfo{.sType = VK_STRUCTURE_TYPE_RENDER_PASS_BEGIN_INFO,
                                             .renderPass = vulkanFramebuffer.renderPass,
                                             .framebuffer = vulkanFramebuffer.handle,
                                             .renderArea = {.extent = {64, 64}}};
        vkCmdBeginRenderPass(commands, &passInfo, VK_SUBPASS_CONTENTS_INLINE);
        recordFrame(
            [&] {
                const VkDeviceSize offset = 0;
                vkCmdBindVertexBuffers(commands, 0, 1, &vulkanBuffer, &offset);
                vkCmdBindIndexBuffer(commands, vulkanBuffer, 0, VK_INDEX_TYPE_UINT32);
            },
            [&](int32_t left) {
                const VkViewport vulkanViewport{0, 0, 64, 64, 0, 1};
                // Vulkan wants a width where the interface's rectangle has a right edge: for left
                // = 60 that is 64 - 60 = 4.
                const VkRect2D scissor{{left, 0}, {uint32_t(64 - left), 64}};
                vkCmdBindPipeline(commands, VK_PIPELINE_BIND_POINT_GRAPHICS, vulkanPipeline);
                vkCmdSetViewport(commands, 0, 1, &vulkanViewport);
                vkCmdSetScissor(commands, 0, 1, &scissor);
                vkCmdBindDescriptorSets(commands, VK_PIPELINE_BIND_POINT_GRAPHICS, vulkanLayout, 0, 1, &vulkanSet, 0,
                                        nullptr);
            },
            [&](uint32_t i) {
                const DrawConstants drawConstants{i, {1 / 64.0f, -1 / 64.0f}};
                vkCmdPushConstants(commands, vulkanLayout, VK_SHADER_STAGE_VERTEX_BIT, 16, 16, &drawConstants);
                vkCmdDrawIndexed(commands, 3, 1, i * 3, 0, 0);
            });
        vkCmdEndRenderPass(commands);
        vkEndCommandBuffer(commands);
    };

    std::vector<double> through, direct;
    // Taking turns lets a change of the processor's speed during the run fall on both ways, rather
    // than on one alone.
    for (int i = 0; i < rounds; ++i) {
        through.push_back(measure(recordThroughInterface));
        direct.push_back(measure(recordDirectly));
    }
    // A few rounds disturbed by interrupts or cold caches hardly move a median, while they would
    // shift a mean.
    const double ratio = median(through) / median(direct);
    std::printf(
        "a draw call recorded through the interface: %.1f ns, on Vulkan directly: %.1f ns; %.2f times, %.2f allowed\n",
        median(through), median(direct), ratio, allowed);
    return ratio > alarming;
}
