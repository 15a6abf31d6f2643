/*
 * Turns the text of a mod's manifest into a ModManifest, or into one sentence that says what is
 * wrong and where. The text is parsed into a JSON tree, and an Entry walks that tree, carrying
 * along the path of the value it stands for. A value that doesn't fit throws a Mistake, which
 * read_manifest() catches, so that reading stops at the first one. Choices, options and the
 * library's functions are named in the text but stored as places in their lists, so a list has to
 * be filled before a name in it can be looked up.
 */
#include "libtrelix/mods/manifest.hpp"

#include "platform/json.hpp"

#include <charconv>
#include <cmath>
#include <stdexcept>
#include <tuple>

namespace trelix::mods {

namespace {

using Json = nlohmann::json;

// Lengths count characters where text() checks them, so a text may take more bytes than its limit
// says; read_dependencies() compares an id's bytes.
constexpr size_t longest_id = 64, longest_name = 100, longest_description = 2000, longest_symbol = 256;
constexpr size_t most_options = 200, most_choices = 64, most_symbols = 10000;

// Its message reaches ManifestResult unchanged, so it has to name the place as well as the reason.
struct Mistake : std::runtime_error {
    using runtime_error::runtime_error;
};

/// A value in the file, and how its author finds it there. What is missing is a value, too.
class Entry {
public:
    // A null value stands for a missing one; the place is kept even then, so that a refusal can
    // name it.
    Entry(const Json* value, std::string place) : value(value), place(std::move(place)) {}

    explicit operator bool() const { return value; }
    [[noreturn]] void refuse(const std::string& why) const { throw Mistake(place + ": " + why); }

    // May only be used on a value that is there. A missing member is no mistake yet: it becomes an
    // Entry without a value, which is refused once something required is asked of it.
    Entry operator[](const std::string& name) const {
        const auto found = need(value->is_object(), "must be an object")->find(name);
        return {found == value->end() ? nullptr : &*found, inside(name)};
    }
    // Lists the members sorted by name, not as they stand in the file, since this Json keeps its
    // objects sorted. Whatever is numbered while walking the list follows that order. A missing
    // object gives an empty list.
    std::vector<std::pair<std::string, Entry>> members() const {
        std::vector<std::pair<std::string, Entry>> list;
        if (!value) return list;
        need(value->is_object(), "must be an object");
        refuse_more_than(most_symbols);
        for (const auto& [name, member] : value->items()) list.emplace_back(name, Entry(&member, inside(name)));
        return list;
    }
    std::vector<Entry> items(size_t most) const {
        std::vector<Entry> list;
        if (!value) return list;
        need(value->is_array(), "must be a list");
        refuse_more_than(most);
        // The list's size before the item is added is the item's place, counted from 0: the third
        // option is told of as "options[2]".
        for (const Json& item : *value) list.emplace_back(&item, place + '[' + std::to_string(list.size()) + ']');
        return list;
    }

    std::string text(size_t longest) const { // in characters
        const auto& text = need(value && value->is_string(), "must be a text")->get_ref<const std::string&>();
        // Bytes whose two highest bits are 10 continue a UTF-8 character and aren't counted: "é"
        // is the two bytes C3 A9 and counts as one.
        const auto characters = std::ranges::count_if(text, [](char c) { return (c & 0xC0) != 0x80; });
        if (size_t(characters) > longest) refuse("is longer than " + std::to_string(longest) + " characters");
        if (text.find('\0') != text.npos) refuse("has a zero in it");
        return text;
    }
    std::string text_or_nothing(size_t longest) const { return value ? text(longest) : std::string(); }
    std::string id() const {
        const std::string id = text(longest_id);
        const auto is_good = [](char c) {
            return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '_' || c == '-';
        };
        if (id.empty() || !std::ranges::all_of(id, is_good)) refuse("may only consist of a-z, A-Z, 0-9, _ and -");
        return id;
    }
    std::string symbol() const {
        std::string name = text(longest_symbol);
        if (name.empty()) refuse("is empty");
        return name;
    }
    bool truth() const { return need(value && value->is_boolean(), "must be true or false")->get<bool>(); }
    // Only a missing value counts as false; one of another kind, such as the text "yes", is still
    // refused.
    bool truth_or_false() const { return value && truth(); }
    double number() const { return need(value && value->is_number(), "must be a number")->get<double>(); }
    Version version() const {
        const std::string words = text(longest_id);
        const auto version = parse_version(words);
        if (!version) refuse('"' + words + "\" is no version like 1.2.0");
        return *version;
    }
    u32 address() const { return address_in(text(10)); }
    // from_chars() knows no "0x", so it starts behind it. The eight digits left can't overflow 32
    // bits, and a character that is no digit stops it before the end: "0x8002747g" is refused
    // because of the g.
    u32 address_in(std::string_view digits) const { // "0x80027470"
        u32 address = 0;
        const char* const end = digits.data() + digits.size();
        if (digits.size() != 10 || !digits.starts_with("0x") ||
            std::from_chars(digits.data() + 2, end, address, 16).ptr != end)
            refuse('"' + std::string(digits) + "\" is no address like 0x80027470");
        return address;
    }
    bool is_object() const { return value && value->is_object(); }

private:
    // Tells of a missing value before one of the wrong kind, so callers can pass false for a null
    // value and still get the right message.
    const Json* need(bool fits, const char* what) const {
        if (!value) refuse("is missing");
        if (!fits) refuse(what);
        return value;
    }
    void refuse_more_than(size_t most) const {
        if (value->size() > most) refuse("has more than " + std::to_string(most) + " entries");
    }
    std::string inside(const std::string& name) const { return place.empty() ? name : place + '.' + name; }

    // Points into the tree that read_manifest() holds, so no Entry may outlive it.
    const Json* value;
    std::string place;
};

// --- options ---------------------------------------------------------------------------------------------------------

/// A value as the file names it, for an option that is known.
ConfigValue read_value(const ModOption& option, const Entry& entry) {
    // The option must have its type, choices and limits by now, because the value is checked
    // against them.
    switch (option.type) {
    case ModOption::Type::toggle: return entry.truth();
    case ModOption::Type::number: {
        const double value = entry.number();
        // Min and max themselves are allowed: from 0 to 10, 10 passes and 10.5 doesn't. The
        // negated form would refuse a NaN, too.
        if (!(value >= option.min && value <= option.max)) entry.refuse("lies outside of min and max");
        return value;
    }
    case ModOption::Type::choice: {
        const std::string name = entry.text(longest_name);
        const auto found = std::ranges::find_if(option.choices, [&](auto& c) { return names_equal(c, name); });
        if (found == option.choices.end()) entry.refuse('"' + name + "\" is none of the choices");
        // With the choices easy, normal and hard, "hard" becomes 2.
        return u32(found - option.choices.begin());
    }
    case ModOption::Type::text: {
        std::string text = entry.text(longest_option_text);
        // text() has counted characters, but this limit is in bytes: 600 characters of two bytes
        // each pass there and are refused here, being 1200 bytes.
        if (text.size() > longest_option_text) entry.refuse("is too long");
        return text;
    }
    }
    return {};
}

// Reads the type first, then what belongs to it, and "default" last, since read_value() needs all
// of that. Without "default", a switch is off, a choice is its first, a number is its min and a
// text is empty.
ModOption read_option(const Entry& entry) {
    ModOption option{.id = entry["id"].id(),
                     .name = entry["name"].text(longest_name),
                     .description = entry["description"].text_or_nothing(longest_description)};
    const std::string type = entry["type"].text(longest_name);
    if (type == "switch") {
        option.type = ModOption::Type::toggle;
        option.default_value = false;
    } else if (type == "choice") {
        option.type = ModOption::Type::choice;
        for (const Entry& choice : entry["choices"].items(most_choices)) {
            const std::string name = choice.text(longest_name);
            // A second choice of the same name could never be picked by name, as read_value()
            // takes the first that fits.
            if (std::ranges::any_of(option.choices, [&](auto& other) { return names_equal(other, name); }))
                choice.refuse('"' + name + "\" stands there twice");
            option.choices.push_back(name);
        }
        // A missing list ends up here as well, because items() makes an empty one of it. The
        // default below needs a first choice to refer to.
        if (option.choices.empty()) entry["choices"].refuse("there are none");
        option.default_value = u32(0);
    } else if (type == "number") {
        option.type = ModOption::Type::number;
        option.min = entry["min"].number();
        option.max = entry["max"].number();
        option.step = entry["step"].number();
        if (!(option.step > 0)) entry["step"].refuse("must be more than 0");
        if (!(option.max >= option.min)) entry["max"].refuse("is less than min");
        option.default_value = option.min;
    } else if (type == "text") {
        // The type needs no setting here, since a ModOption starts out as a text.
        option.default_value = std::string();
    } else {
        entry["type"].refuse('"' + type + "\" is none of switch, choice, number and text");
    }
    if (const Entry value = entry["default"]) option.default_value = read_value(option, value);
    return option;
}

// Goes over the entries twice, because "when" may name an option that stands further down. An
// entry either adds one option or throws, so in the second loop an entry and its option have the
// same place.
void read_options(const std::vector<Entry>& entries, ModManifest& manifest) {
    std::vector<ModOption>& options = manifest.options;
    // Gives options.size() when no option has the id; both loops test for that.
    const auto place_of = [&](std::string_view id) {
        return size_t(std::ranges::find_if(options, [&](auto& o) { return names_equal(o.id, id); }) - options.begin());
    };
    for (const Entry& entry : entries) {
        ModOption option = read_option(entry);
        if (place_of(option.id) < options.size()) entry["id"].refuse("another option has it, too");
        options.push_back(std::move(option));
    }
    for (size_t dependent = 0; dependent < entries.size(); ++dependent) {
        const Entry when = entries[dependent]["when"];
        if (!when) continue;
        // Needs a name of its own, as id and values refer into it until the end of this turn.
        const auto conditions = when.members();
        if (conditions.size() != 1) when.refuse("must name one other option");
        const auto& [id, values] = conditions.front();
        const size_t controlling = place_of(id);
        if (controlling == options.size() || controlling == dependent) values.refuse("is no other option");
        std::vector<ConfigValue> wanted;
        // The values are read as the controlling option's own, so one that it can't have is
        // refused. If option 0 is "mode" with the choices easy and hard, and option 1 has "when":
        // {"mode": ["hard"]}, then dependent is 1, controlling is 0 and wanted holds the place 1.
        for (const Entry& value : values.items(most_symbols)) wanted.push_back(read_value(options[controlling], value));
        manifest.option_conditions.set_dependent_values(dependent, controlling, std::move(wanted));
    }
}

// --- the library's code ----------------------------------------------------------------------------------------------

NativeCode read_native(const Entry& native) {
    NativeCode code{.library = native["library"].symbol()};
    N64Trelix::ModDeclarations& all = code.declarations;
    // Numbers a function when it is first named; named again under another heading, it keeps that
    // number.
    const auto function = [&](const Entry& name) { return code.add_function(name.symbol()); };

    for (const Entry& name : native["exports"].items(most_symbols))
        all.exported_functions.push_back({name.symbol(), function(name)});
    for (const Entry& name : native["events"].items(most_symbols)) all.event_symbols.push_back(name.symbol());
    // The dependency is added along with a name, so one with an empty list adds nothing.
    for (const auto& [dependency, names] : native["imports"].members())
        for (const Entry& name : names.items(most_symbols))
            all.import_symbols.push_back({name.symbol(), all.add_dependency(dependency)});
    for (const auto& [dependency, events] : native["callbacks"].members())
        for (const auto& [event, name] : events.members())
            all.callbacks.push_back({all.add_dependency_event(event, all.add_dependency(dependency)), function(name)});

    // The value is either a function's name or an object with "function" and perhaps "force". The
    // address is the key, which has no Entry, so it is read through the value's: a bad key
    // "0x8002" is told of at "native.replacements.0x8002".
    for (const auto& [address, value] : native["replacements"].members()) {
        const bool has_more = value.is_object();
        all.replacements.push_back({.function_index = function(has_more ? value["function"] : value),
                                    .host_vram = value.address_in(address),
                                    .flag = has_more && value["force"].truth_or_false()});
    }
    for (const Entry& hook : native["hooks"].items(most_symbols))
        all.hooks.push_back({.function_index = function(hook["function"]),
                             .host_vram = hook["at"].address(),
                             .flag = hook["after"].truth_or_false()});

    for (const auto& [variable, address] : native["routines"].members())
        code.routines.push_back({variable, address.address()});
    // Unlike the routines, these hold a function's number; its address in guest memory is settled
    // only when the library is loaded.
    for (const auto& [variable, name] : native["addresses"].members())
        code.addresses.push_back({variable, function(name)});
    return code;
}

std::map<std::string, Version> read_dependencies(const Entry& list) {
    std::map<std::string, Version> dependencies;
    for (const auto& [id, version] : list.members()) {
        if (id != "*" && id.size() > longest_id) version.refuse("is no mod's id");
        // An empty text is allowed and gives a default Version, without being parsed.
        dependencies[id] = version.text(longest_id).empty() ? Version() : version.version();
    }
    return dependencies;
}

ModManifest read(const Entry& file) {
    // The members are read from top to bottom, so of several mistakes the topmost here is told,
    // wherever it stands in the file.
    ModManifest manifest{.id = file["id"].id(),
                         .game = file["game"].text(longest_id),
                         .name = file["name"].text(longest_name),
                         .author = file["author"].text_or_nothing(longest_name),
                         .description = file["description"].text_or_nothing(longest_description),
                         .version = file["version"].version(),
                         .dependencies = read_dependencies(file["dependencies"]),
                         .optional_dependencies = read_dependencies(file["optional_dependencies"]),
                         .is_game_mode = file["game_mode"].truth_or_false()};
    read_options(file["options"].items(most_options), manifest);
    if (const Entry native = file["native"]) manifest.native = read_native(native);
    return manifest;
}

} // namespace

// Names are appended and never moved, so numbers given out before stay right: adding a, b and a
// gives 0, 1 and 0.
u32 NativeCode::add_function(const std::string& name) {
    const auto found = std::ranges::find(functions, name);
    if (found != functions.end()) return u32(found - functions.begin());
    functions.push_back(name);
    return u32(functions.size() - 1);
}

ManifestResult read_manifest(std::span<const u8> text) {
    try {
        const Json json = platform::parse_json(text);
        return {read(Entry(&json, "")), {}};
    } catch (const Mistake& mistake) {
        return {std::nullopt, mistake.what()};
    } catch (const Json::exception& error) {
        const std::string_view what = error.what(); // begins with a name and a number in brackets
        return {std::nullopt, std::string(what.substr(std::min(what.find("] ") + 2, what.size())))};
    }
}

bool is_at_least(const Version& version, const Version& lowest) {
    // Tuples compare number by number, the major one first: 1.10.0 is at least 1.9.5, because 10
    // is more than 9.
    const auto numbers = [](const Version& v) { return std::tie(v.major, v.minor, v.patch); };
    return numbers(version) >= numbers(lowest);
}

std::string to_text(const Version& v) {
    return std::to_string(v.major) + '.' + std::to_string(v.minor) + '.' + std::to_string(v.patch) + v.suffix;
}

} // namespace trelix::mods
