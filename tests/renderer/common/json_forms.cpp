/*
 * Tests how vectors and the descriptors of tiles and images turn into JSON, and how vectors are
 * read back, faulty input included.
 */
#include "renderer/common/json_forms.hpp"

#include "platform/json.hpp"

using namespace Ulvo;
using nlohmann::json;

TEST(JsonForms, VectorsAreArrays) {
    json written;
    writeFloat4Json(written, {0.1f, 2, -3, 0.5f});
    EXPECT_EQ(written.dump(), "[0.10000000149011612,2.0,-3.0,0.5]");
    // The same value is written again: the array of four is replaced, not added to.
    writeFloat3Json(written, {1, 2, 3});
    EXPECT_EQ(written.dump(), "[1.0,2.0,3.0]");

    float4 four;
    // Elements beyond the fourth are ignored, and true counts as 1.
    readFloat4Json(json::parse("[1, 2.5, true, -4, 5]"), four);
    EXPECT_EQ(four, (float4{1, 2.5f, 1, -4}));

    float3 three{7, 8, 9};
    // These ids are the library's: index out of range, not an array, wrong element type. The last
    // text fails after a good first element, so the untouched vector below shows that nothing is
    // assigned until everything is read.
    const std::pair<const char*, int> faults[] = {{"[1, 2]", 401}, {"{}", 304}, {"[1, \"2\", 3]", 302}};
    for (const auto& [text, id] : faults) {
        try {
            readFloat3Json(json::parse(text), three);
            ADD_FAILURE() << text;
        } catch (const json::exception& e) {
            EXPECT_EQ(e.id, id) << text;
        }
    }
    EXPECT_EQ(three, (float3{7, 8, 9}));
}

TEST(JsonForms, TilesAndImagesAreWrittenWhole) {
    TileDescriptor tile;
    tile.siz = 2;
    tile.tmem = 256;
    tile.lrs = 1020;
    EXPECT_EQ(json(tile).dump(),
              R"({"cms":0,"cmt":0,"fmt":0,"line":0,"lrs":1020,"lrt":0,"masks":0,"maskt":0,"palette":0,)"
              R"("shifts":0,"shiftt":0,"siz":2,"tmem":256,"uls":0,"ult":0})");
    EXPECT_EQ(json(ImageDescriptor{.address = 0x80000000, .fmt = 4, .siz = 1, .width = 64}).dump(),
              R"({"address":2147483648,"fmt":4,"siz":1,"width":64})");
}
