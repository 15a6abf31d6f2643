/*
 * Fills the lists that records refer to by index and keeps the lookup maps in step with them. It
 * also works out which places in a function a jump by register may reach: named_places gathers the
 * addresses that the code and its data mention, and jump_targets picks those inside one function.
 */
#include "N64Trelix/context.hpp"

#include <algorithm>

namespace N64Trelix {

u32 ModDeclarations::add_dependency(const std::string& name) {
    // The size before adding is the new entry's index.
    const auto [known, is_new] = dependencies_by_name.try_emplace(name, u32(dependencies.size()));
    if (is_new) {
        dependencies.push_back(name);
        dependency_events_by_name.emplace_back();
    }
    return known->second;
}

u32 ModDeclarations::add_dependency_event(const std::string& name, u32 dependency_index) {
    // The index must come from add_dependency, which makes this map.
    auto& events = dependency_events_by_name[dependency_index];
    const auto [known, is_new] = events.try_emplace(name, u32(dependency_events.size()));
    if (is_new) dependency_events.push_back({name, dependency_index});
    return known->second;
}

u32 TranslationContext::add_function(CodeFunction function) {
    const u32 index = u32(functions.size());
    functions_by_vram[function.vram].push_back(index);
    // Sections have to be entered before their functions.
    section_functions.resize(sections.size());
    section_functions[function.section_index].push_back(index);
    functions.push_back(std::move(function));
    return index;
}

std::vector<Place> TranslationContext::named_places() const {
    std::vector<Place> places;
    for (const CodeSection& section : sections)
        for (const SectionReloc& reloc : section.relocs)
            if (!reloc.reference && (reloc.type == RelocType::word || reloc.type == RelocType::high_half))
                places.push_back({reloc.target_section, reloc.target_section_offset});
    std::ranges::sort(places);
    const auto repeated = std::ranges::unique(places);
    places.erase(repeated.begin(), repeated.end());
    return places;
}

std::vector<u32> TranslationContext::jump_targets(const CodeFunction& function,
                                                  const std::vector<Place>& named_places) const {
    const CodeSection& section = sections[function.section_index];
    const u32 start = function.vram - section.vram, size = 4 * u32(function.words.size());
    std::vector<u32> targets;
    // Needs the sorted list; starting above the function's own start leaves that out.
    auto place = std::ranges::upper_bound(named_places, Place{function.section_index, start});
    for (; place != named_places.end() && place->section == function.section_index; ++place) {
        if (place->offset - start >= size) break;
        if ((place->offset - start) % 4 == 0) targets.push_back(section.vram + place->offset);
    }
    return targets;
}

} // namespace N64Trelix
