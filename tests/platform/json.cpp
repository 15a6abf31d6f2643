/*
 * Checks that numbers with a fraction or exponent are refused when an integer type can't hold
 * them, and that parse_json() refuses texts nested too deeply.
 */
#include "platform/json.hpp"

using nlohmann::json;

// Turns a refusal into the string "refused", so a row can list numbers and refusals side by side.
template <class Integer> static json read(const char* text) {
    try {
        return json::parse(text).get<Integer>();
    } catch (const json::out_of_range&) {
        return "refused";
    }
}

TEST(Json, RefusesNumbersBeyondTheInteger) {
    // The range is checked for the number without its fraction: -0.9 becomes 0 and fits uint32_t,
    // 2147483647.5 still fits int32_t, but -1.0 is refused by both unsigned types.
    const struct {
        const char* text;
        json s32, u32, s64, u64;
    } cases[] = {
        {"2.9", 2, 2, 2, 2},
        {"-0.9", 0, 0, 0, 0},
        {"-1.0", -1, "refused", -1, "refused"},
        {"2147483647.5", INT32_MAX, INT32_MAX, INT32_MAX, INT32_MAX},
        {"-2147483648.5", INT32_MIN, "refused", INT32_MIN, "refused"},
        {"2147483648.0", "refused", 2147483648, 2147483648, 2147483648},
        {"4294967296.0", "refused", "refused", 4294967296, 4294967296},
        {"-9223372036854775808.0", "refused", "refused", INT64_MIN, "refused"},
        {"9223372036854775808.0", "refused", "refused", "refused", 9223372036854775808u},
        {"1e300", "refused", "refused", "refused", "refused"},
        {"4294967295", -1, UINT32_MAX, UINT32_MAX, UINT32_MAX}, // whole numbers wrap
        {"-1", -1, UINT32_MAX, -1, UINT64_MAX},
    };
    for (const auto& row : cases) {
        EXPECT_EQ(read<int32_t>(row.text), row.s32) << row.text;
        EXPECT_EQ(read<uint32_t>(row.text), row.u32) << row.text;
        EXPECT_EQ(read<int64_t>(row.text), row.s64) << row.text;
        EXPECT_EQ(read<uint64_t>(row.text), row.u64) << row.text;
    }
    // Wherever integers hide.
    EXPECT_THROW(json::parse("[1, 1e300]").get<std::vector<uint64_t>>(), json::out_of_range);
    // The default is for a missing key; a number that is there but too large still throws.
    EXPECT_THROW(json::parse(R"({"a": 1e300})").value("a", 1u), json::out_of_range);
    EXPECT_EQ(json::parse("1e300").get<double>(), 1e300);
}

TEST(Json, RefusesWhatIsNestedTooDeeply) {
    const auto nested = [](size_t depth) { return std::string(depth, '[') + std::string(depth, ']'); };
    std::string quoted = R"("\"")";
    // Lands after the escaped quote and before the closing one, so the 200 brackets are inside the
    // string.
    quoted.insert(3, 200, '['); // which nest nothing
    for (const std::string& text : {nested(50), quoted}) EXPECT_EQ(platform::parse_json(text), json::parse(text));
    EXPECT_THROW(platform::parse_json(nested(200'000)), json::exception);
    // Here the quote after two backslashes does end the string, so the brackets behind it count.
    EXPECT_THROW(platform::parse_json(R"(["\\", )" + nested(200'000) + ']'), json::exception);
    EXPECT_THROW(platform::parse_json(std::string("\"\\")), json::exception) << "it ends in the middle";
}
