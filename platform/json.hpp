/// The JSON library. A number that is beyond the integer it is read as throws its exceptions, like all else that
/// doesn't fit; the library itself would leave that to the processor.
///
/// Whoever reads or writes JSON includes this header, never the library's own: both kinds together would be undefined.
#pragma once

#include <nlohmann/json.hpp>

#include <cmath>
#include <iterator>
#include <limits>
#include <type_traits>

template <class Whole>
requires((std::is_integral_v<Whole> && !std::is_same_v<Whole, bool>) ||
         std::is_enum_v<Whole>) struct nlohmann::adl_serializer<Whole, void> {
    template <class Json> static void from_json(const Json& json, Whole& value) {
        using Integer =
            std::conditional_t<std::is_enum_v<Whole>, std::underlying_type<Whole>, std::type_identity<Whole>>::type;
        if (json.is_number_float()) {
            const double number = std::trunc(json.template get<double>());
            const double end = std::ldexp(1.0, std::numeric_limits<Integer>::digits);
            if (!(number < end && number >= (std::is_signed_v<Integer> ? -end : 0)))
                throw Json::out_of_range::create(406, "number overflow: " + json.dump(), &json);
        }
        nlohmann::from_json(json, value);
    }
    template <class Json> static void to_json(Json& json, Whole value) { nlohmann::to_json(json, value); }
};

namespace platform {

/// Parses what anybody may have written. Nesting beyond any of our files is refused as well: who copies or writes such
/// a value calls himself for each level, until the stack is full.
template <class Json = nlohmann::json, class Text> Json parse_json(const Text& text) {
    constexpr int deepest = 100;
    int depth = 0;
    bool is_quoted = false;
    for (auto c = text.begin(); c != text.end(); ++c) {
        if (*c == '"') is_quoted = !is_quoted;
        else if (is_quoted && *c == '\\' && std::next(c) != text.end()) ++c;
        else if (!is_quoted) depth += (*c == '[' || *c == '{') - (*c == ']' || *c == '}');
        if (depth > deepest) throw Json::out_of_range::create(408, "it is nested too deeply", nullptr);
    }
    return Json::parse(text.begin(), text.end());
}

} // namespace platform
