/*
 * Checks on a GPU device that a specialised raster shader is made once for each state, however
 * often and from however many threads the state is submitted. Shaders come some time after the
 * submission, so the tests either poll the cache's count or end its work and then look. The
 * fixture sets up the shader library first, because the caches are set up with it.
 */
#include "tests/support/gpu.hpp"

#include "renderer/shaders/raster_shader_cache.hpp"
#include "renderer/shaders/shader_library.hpp"

#include <chrono>

using namespace Ulvo;

namespace {

class ShaderCache : public GpuTest {
protected:
    void SetUp() override {
        GpuTest::SetUp();
        library.setupCommonShaders(*interface, *device);
    }

    static RenderParams state(uint32_t number) {
        return {.ccL = number, .ccH = number * 7, .flags = RenderFlag::SmoothShading};
    }

    static bool waitForCount(RasterShaderCache& cache, uint32_t count) {
        // Gives up after 3000 waits of 10 ms, about 30 seconds. The comparison after the loop is
        // for equality, so one shader too many fails as well.
        for (int i = 0; i < 3000 && cache.specializedShaderCount() < count; i++)
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
        return cache.specializedShaderCount() == count;
    }

    ShaderLibrary library{false, false};
};

TEST_F(ShaderCache, MakesAShaderOnceForEachState) {
    RasterShaderCache cache(3, 2);
    cache.setup(*interface, *device, library, {});
    EXPECT_EQ(cache.find(state(1)), nullptr);
    constexpr uint32_t states = 12;
    std::vector<std::thread> submitters;
    // Four threads submit 600 times each, 2400 in all for 12 states, so equal states can reach the
    // cache at the same time.
    for (int thread = 0; thread < 4; thread++)
        submitters.emplace_back([&] {
            for (uint32_t i = 0; i < states * 50; i++) cache.submit(state(i % states));
        });
    for (std::thread& thread : submitters) thread.join();
    ASSERT_TRUE(waitForCount(cache, states));
    for (uint32_t i = 0; i < states; i++) {
        ASSERT_NE(cache.find(state(i)), nullptr);
        EXPECT_EQ(cache.find(state(i))->params, state(i));
    }

    cache.cancelPendingAndWait();
    cache.destroyShaders();
    EXPECT_EQ(cache.specializedShaderCount(), 0);
    cache.submit(state(1));
    EXPECT_TRUE(waitForCount(cache, 1)) << "forgotten states are made again";

    // For targets with other samples everything starts anew.
    cache.cancelPendingAndWait();
    cache.destroyShaders();
    cache.setup(*interface, *device, library, {.sampleCount = 4});
    cache.submit(state(1));
    EXPECT_TRUE(waitForCount(cache, 1));
}

TEST_F(ShaderCache, EndsAtAnyMoment) {
    for (int i = 0; i < 10; i++) RasterShaderCache cache(4, 1);

    RasterShaderCache cache(2, 8);
    cache.setup(*interface, *device, library, {});
    for (uint32_t i = 0; i < 200; i++) cache.submit(state(i));
    // After this the count must stand still, or it couldn't be compared with the one after the
    // second round.
    cache.cancelPendingAndWait();
    const uint32_t made = cache.specializedShaderCount();
    EXPECT_LT(made, 200u);
    for (uint32_t i = 0; i < 200; i++) cache.submit(state(i));
    cache.cancelPendingAndWait();
    EXPECT_EQ(cache.specializedShaderCount(), made) << "dropped states stay dropped";
}

} // namespace
