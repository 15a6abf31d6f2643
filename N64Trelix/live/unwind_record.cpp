/*
 * Builds a table in the .eh_frame format that tells the host's unwinder how to leave functions in
 * generated code, and registers it. The table has one common entry, one for each code range and a
 * zero length as its end. The bytes must stay where they are until the destructor deregisters them
 * by the same address.
 */
#include "N64Trelix/live/unwind_record.hpp"

#include <cstring>

// Of the compiler's library.
extern "C" void __register_frame(void*);
extern "C" void __deregister_frame(void*);

namespace N64Trelix {

namespace {

enum : u8 { rbx = 3, rsp = 7, r12 = 12, r13, r14, r15, return_address }; // numbered as debuggers do

constexpr u8 define_frame = 0x0C, saved = 0x80; // instructions: saved + register, its place

} // namespace

UnwindRecord::UnwindRecord(std::span<const CodeRange> ranges) {
    const auto put = [this](const auto&... values) {
        const auto one = [this](const auto& value) {
            const size_t at = bytes.size();
            bytes.resize(at + sizeof value);
            std::memcpy(&bytes[at], &value, sizeof value);
        };
        (one(values), ...);
    };
    const auto put_entry = [&](auto&& put_content) { // its length comes first
        const size_t start = bytes.size();
        put(u32(0));
        put_content();
        while ((bytes.size() - start) % 8 != 4) put(u8(0));
        // The length leaves out its own four bytes: the common entry has 19 bytes, is padded to 20
        // and says 16.
        const u32 length = u32(bytes.size() - start - 4);
        std::memcpy(&bytes[start], &length, sizeof length);
    };

    put_entry([&] { // what all have in common
        constexpr u8 version = 1, no_scaling = 1, minus_eight = 0x78, absolute_addresses = 0;
        put(u32(0), version, 'z', 'R', u8(0), no_scaling, minus_eight, return_address, u8(1), absolute_addresses);
        put(u8(saved + return_address), u8(1));
    });
    for (const CodeRange& range : ranges) {
        // Counted from the field behind the entry's length, hence the 4.
        const u32 distance_to_common_part = u32(bytes.size()) + 4;
        put_entry([&] {
            put(distance_to_common_part, range.start, range.size, u8(0));
            put(define_frame, rsp, u8(range.frame_size));
            if (!range.saves_registers) return;
            // Places count in steps of 8 below the frame's top; the return address has 1.
            u8 place = 2;
            for (const u8 reg : {rbx, r12, r13, r14, r15}) put(u8(saved + reg), place++);
        });
    }
    put(u32(0));
    __register_frame(bytes.data());
}

UnwindRecord::~UnwindRecord() { __deregister_frame(bytes.data()); }

} // namespace N64Trelix
