/*
 * Tests how arrays get into GPU buffers: how much room a buffer gets, which elements a job copies,
 * and whether the data arrives intact over many frames of changing sizes. In the tests of contents
 * a job is submitted to an uploader, copyOn records the copies and waits, and then the buffers are
 * read back and compared.
 */
#include "tests/support/gpu.hpp"

#include <array>
#include <numeric>
#include <random>

using namespace Ulvo;

class Uploads : public GpuTest {
protected:
    BufferUploadJob jobFor(const std::vector<uint32_t>& data, UploadBufferPair& pair, uint64_t begin = 0) const {
        // The job only points at the array and the pair, so both must stay in place until its
        // uploader is idle. Begin and end count elements, while the stride counts bytes.
        return {.data = data.data(),
                .begin = begin,
                .end = data.size(),
                .stride = sizeof(uint32_t),
                .bufferFlags = RenderBufferFlags::FORMATTED,
                .formats = {RenderFormat::R32_UINT, RenderFormat::R8G8B8A8_UNORM},
                .destination = &pair};
    }

    void copyOn(std::vector<std::unique_ptr<BufferUploader>>& uploaders) {
        const RenderWorkerExecution execution(worker.get());
        // All uploaders do one step before any does the next, so the barriers lie around the whole
        // group of copies and not between them.
        for (const auto& uploader : uploaders) uploader->recordCopyBarriers(worker.get());
        for (const auto& uploader : uploaders) uploader->recordCopies(worker.get());
        for (const auto& uploader : uploaders) uploader->recordReadBarriers(worker.get());
        for (const auto& uploader : uploaders) uploader->waitForIdle();
    }
};

TEST_F(Uploads, BuffersHaveRoomToGrow) {
    BufferUploader uploader;
    uploader.waitForIdle(); // nothing was submitted
    const std::vector<uint8_t> bytes(1000);
    // The sizes fit half as much room again, rounded up to a multiple of 256: 171 gives 256, 172
    // gives 258 and so 512, 1000 gives 1500 and so 1536. An empty array still gets a buffer.
    const struct { uint64_t size, allocatedSize; } cases[]{{0, 256}, {171, 256}, {172, 512}, {1000, 1536}};
    for (const auto& [size, allocatedSize] : cases) {
        UploadBufferPair pair;
        uploader.submit(worker.get(), {{.data = bytes.data(), .end = size, .stride = 1, .destination = &pair}});
        uploader.waitForIdle();
        EXPECT_EQ(pair.allocatedSize, allocatedSize) << size;
        EXPECT_TRUE(pair.defaultBuffer) << size;
    }
}

TEST_F(Uploads, OnlyWhatChangedIsCopied) {
    std::vector<std::unique_ptr<BufferUploader>> uploaders;
    uploaders.push_back(std::make_unique<BufferUploader>());
    UploadBufferPair pair;
    std::vector<uint32_t> data(64, 1);
    const auto upload = [&](uint64_t begin) {
        uploaders[0]->submit(worker.get(), {jobFor(data, pair, begin)});
        copyOn(uploaders);
        return readBuffer<uint32_t>(pair.defaultBuffer.get(), data.size());
    };
    EXPECT_EQ(upload(10), data) << "a new buffer gets everything";
    EXPECT_EQ(pair.views.size(), 2u);
    data.assign(64, 2);
    std::vector<uint32_t> expected(64, 1);
    // The first ten elements keep their old value, as the job begins at 10 and the buffer is kept.
    std::fill(expected.begin() + 10, expected.end(), 2);
    EXPECT_EQ(upload(10), expected);
    // 1000 elements take 4000 bytes, more than the 64 before were given, so begin 999 no longer
    // limits the copy.
    data.assign(1000, 3);
    EXPECT_EQ(upload(999), data) << "and so does one that has grown";
}

TEST_F(Uploads, NothingIsLostUnderLoad) {
    struct Array {
        std::vector<uint32_t> data;
        UploadBufferPair pair;
    };
    std::vector<std::unique_ptr<BufferUploader>> uploaders;
    for (int i = 0; i < 6; ++i) uploaders.push_back(std::make_unique<BufferUploader>());
    // The pairs outlive the frames, so a buffer made in one frame is used again or outgrown in a
    // later one.
    std::vector<std::array<Array, 2>> arrays(uploaders.size());

    std::mt19937 random(1);
    for (int frame = 0; frame < 50; ++frame) {
        for (size_t i = 0; i < uploaders.size(); ++i)
            for (Array& array : arrays[i]) { // one job on the other's heels
                array.data.resize(1 + random() % 20000);
                std::iota(array.data.begin(), array.data.end(), random());
                uploaders[i]->submit(worker.get(), {jobFor(array.data, array.pair)});
            }
        copyOn(uploaders);
        for (const auto& [first, last] : arrays) {
            // One array is checked where the processor wrote it and the other where the GPU copied
            // it, which covers both halves of the way.
            ASSERT_EQ(readBuffer<uint32_t>(first.pair.uploadBuffer.get(), first.data.size()), first.data);
            ASSERT_EQ(readBuffer<uint32_t>(last.pair.defaultBuffer.get(), last.data.size()), last.data);
        }
    }
}
