/*
 * Writes the x86-64 code that leaves a function, calls other functions and calls into the runtime.
 * Throughout, rbx leads to the console's memory and r12 to the context; pass_arguments makes them
 * the first two arguments of a host function. Operations release the register cache before they
 * call. Calls by address share one dispatcher, which expects the address in eax.
 */
#include "N64Trelix/live/generator.hpp"

#include <algorithm>
#include <cfenv>
#include <cstdio>

namespace N64Trelix {

using namespace asmjit;
using namespace asmjit::x86;

// --- functions -------------------------------------------------------------------------------------------------------

void LiveGenerator::emit_function_end() {
    // After a return that has ended the code, leave has cleared this, and no second ending is
    // written.
    if (is_reachable) leave();
}

void LiveGenerator::leave() {
    cache.release();
    a.add(rsp, RegisterCache::frame_size);
    a.ret();
    is_reachable = false;
}

void LiveGenerator::pass_arguments() {
    cache.release();
    // As a signed displacement the constant is -0x80000000, so rdi becomes rbx less 0x80000000.
    a.lea(rdi, ptr(rbx, s32(0x80000000)));
    a.mov(rsi, r12);
}

// The code holds the address of the slot and reads the function from it at each call. The slot may
// be filled after translation, but must not move.
void LiveGenerator::call_through(TranslatedFunction** place) {
    pass_arguments();
    a.mov(rax, u64(place));
    a.call(qword_ptr(rax));
}

void LiveGenerator::emit_function_call(const TranslationContext&, u32 function_index) {
    cache.release();
    a.call(functions[function_index]);
}

void LiveGenerator::emit_function_call_reference_symbol(const TranslationContext&, u16 section_index, u32 symbol_index,
                                                        u32 target_section_offset) {
    if (section_index == import_section) return call_through(&output.import_calls[symbol_index]);
    const Place place{section_index, target_section_offset};
    // The list has to be sorted by place and contain this one, as the result of the search is used
    // directly.
    call_through(&std::ranges::lower_bound(output.reference_symbol_calls, place, {}, place_of)->target);
}

void LiveGenerator::emit_trigger_event(u32 event_index) { call_through(&output.event_calls[event_index]); }

void LiveGenerator::emit_function_call_lookup(u32 address) {
    cache.release();
    a.mov(eax, address);
    a.call(call_dispatcher);
}

void LiveGenerator::emit_function_call_by_register(int reg) {
    // Read before the release, while the cache still holds the register.
    a.mov(eax, cache.get_word(reg));
    cache.release();
    a.call(call_dispatcher);
}

void LiveGenerator::emit_named_function_call(const std::string& function_name) {
    refuse("a call of what is no function: " + function_name);
}

// If the table has no function for eax, the host is asked for one. That is entered by a jump, with
// the frame given back, so it returns straight to the first caller.
void LiveGenerator::emit_call_dispatcher() {
    a.bind(call_dispatcher);
    jump_by_table(code->functions);
    a.sub(rsp, RegisterCache::frame_size);
    a.mov(edi, eax);
    call_host(inputs.get_function);
    a.add(rsp, RegisterCache::frame_size);
    pass_arguments();
    a.jmp(rax);
}

// --- the runtime -----------------------------------------------------------------------------------------------------

static constexpr int rounding_modes[] = {FE_TONEAREST, FE_TOWARDZERO, FE_UPWARD, FE_DOWNWARD}; // in the console's order
static u64 get_rounding_mode() { return u64(std::ranges::find(rounding_modes, std::fegetround()) - rounding_modes); }
// Only the two lowest bits choose: 2 sets FE_UPWARD, and get_rounding_mode then gives 2.
static void set_rounding_mode(u32 control) { std::fesetround(rounding_modes[control & 3]); }

static void report_syscall(u8*, trelix_context*, u32 address) {
    std::fprintf(stderr, "Encountered syscall at original vram 0x%08X\n", address);
    vesperin::end_process(1);
}

void report_unbound_call(u8*, trelix_context*) {
    std::fprintf(stderr, "Translated code called a function that nobody bound\n");
    vesperin::exit_with_error();
}

template <class Function> void LiveGenerator::call_for_result(Function* function, int reg) {
    // Register zero can't change, so the call is left out too.
    if (reg == 0) return;
    cache.release();
    a.mov(rdi, r12); // for those that ask for the context
    call_host(function);
    // Taken after the call, which may overwrite registers.
    const Gpq result = cache.take();
    a.mov(result, rax);
    cache.put_word(reg, result);
}

void LiveGenerator::emit_cop0_status_read(int reg) { call_for_result(inputs.cop0_status_read, reg); }

void LiveGenerator::emit_cop0_status_write(int reg) {
    a.mov(eax, cache.get_word(reg));
    cache.release();
    a.mov(esi, eax);
    a.mov(rdi, r12);
    call_host(inputs.cop0_status_write);
}

void LiveGenerator::emit_cop1_cs_read(int reg) { call_for_result(get_rounding_mode, reg); }

void LiveGenerator::emit_cop1_cs_write(int reg) {
    a.mov(eax, cache.get_word(reg));
    cache.release();
    a.mov(edi, eax);
    call_host(set_rounding_mode);
}

void LiveGenerator::emit_syscall(u32 address) {
    pass_arguments();
    a.mov(edx, address);
    // Chosen during translation, not when the syscall runs.
    call_host(inputs.syscall_handler ? inputs.syscall_handler : report_syscall);
}

void LiveGenerator::emit_do_break(u32 address) {
    cache.release();
    a.mov(edi, address);
    call_host(inputs.do_break);
}

void LiveGenerator::emit_pause_self() {
    pass_arguments();
    call_host(inputs.pause_self);
}

} // namespace N64Trelix
