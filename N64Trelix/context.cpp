#include "N64Trelix/context.hpp"

namespace N64Trelix {

u32 ModDeclarations::add_dependency(const std::string& name) {
    const auto [known, is_new] = dependencies_by_name.try_emplace(name, u32(dependencies.size()));
    if (is_new) {
        dependencies.push_back(name);
        dependency_events_by_name.emplace_back();
    }
    return known->second;
}

u32 ModDeclarations::add_dependency_event(const std::string& name, u32 dependency_index) {
    auto& events = dependency_events_by_name[dependency_index];
    const auto [known, is_new] = events.try_emplace(name, u32(dependency_events.size()));
    if (is_new) dependency_events.push_back({name, dependency_index});
    return known->second;
}

u32 TranslationContext::add_function(CodeFunction function) {
    const u32 index = u32(functions.size());
    functions_by_vram[function.vram].push_back(index);
    section_functions.resize(sections.size());
    section_functions[function.section_index].push_back(index);
    functions.push_back(std::move(function));
    return index;
}

} // namespace N64Trelix
