/// Four controller paks in place of the serial manager, as tests want them: missing, full, or failing in the middle.
#pragma once

#include "game/saves/save_file.hpp"
#include "game/system/serial_manager.hpp"

#include <algorithm>
#include <array>
#include <vector>

// Keeps the state of up to four paks and answers the game's serial requests from it. While a
// FakePaks lives, its routine stands in for serial_request: it reads the code and words from
// registers, picks the pak by its controller and lets open_file or access_file work on the bytes.
// A test sets the public fields beforehand and looks at them afterwards. A status other than 0 is
// answered before any work is done.
struct FakePak {
    s32 status = 0; // what it answers instead of working
    std::vector<u8> file;
    s32 free_pages = 123, notes = 0;

    static constexpr u32 slots = game::slots_place, slot_size = sizeof(game::SaveSlot);
    /// The bytes of a slot, or nothing when no game is there.
    std::vector<u8> game(u32 slot) const {
        if (file.empty()) return {};
        const auto start = file.begin() + slots + slot * slot_size;
        // Four zero bytes at 0x74 of a slot mark it as free; one that isn't zero makes it a game.
        // The file must reach to the end of the slot asked for.
        const bool is_free = std::all_of(start + 0x74, start + 0x78, [](u8 byte) { return byte == 0; });
        return is_free ? std::vector<u8>() : std::vector<u8>(start, start + slot_size);
    }
};

/// Only one at a time.
class FakePaks {
public:
    FakePaks() {
        // The paks are static and would keep what the last test left, so each new object starts
        // them afresh: the first is there without a file, the other three are missing.
        paks = {};
        paks[1].status = paks[2].status = paks[3].status = trelix::pak_missing;
        before_access = [](FakePak&) { return 0; };
        guest::replace_routine(game::routines<game::serial_request>[0], answer);
    }
    ~FakePaks() { guest::restore_routine(game::routines<game::serial_request>[0]); }
    FakePaks(const FakePaks&) = delete;

    // Static because the replaced routine is a plain function that gets no object.
    static inline std::array<FakePak, 4> paks;
    /// Asked before each read or write; it may change the pak, or have the access fail with a status.
    static inline s32 (*before_access)(FakePak&);

private:
    static void answer(u8*, trelix_context* c) {
        using namespace guest;
        enum Code : u32 { init = 0x201, free, open, access, remove, describe, count, check };
        const u32 code = u32(c->r[4]);
        if (code < init || code > check) {
            c->r[2] = 0;
            return;
        }
        const Ptr<u32> words(u32(c->r[5]));
        // Init and check pass the record itself, the other requests a row of words whose first is
        // the record's address.
        const Ptr<game::GamePak> record(code == init || code == check ? words.address : words[0].value());
        FakePak& pak = paks[record->device->controller & 3];
        if (code == init) record->ready = pak.status == 0;
        // A check mends a broken pak for good, so this comes before the status is taken as the
        // answer.
        if (code == check && pak.status == s32(game::pak_is_broken)) pak.status = 0;
        s32 result = pak.status;
        if (result == 0) switch (code) {
            // Told in bytes, at 256 to a page: 123 pages are 31488.
            case free: words[1] = u32(pak.free_pages * 256); break;
            case open: result = open_file(pak, words[6] == 1, s32(words[7])); break;
            case access: result = access_file(pak, words); break;
            case describe: result = trelix::pak_no_such_file; break;
            case count:
                *Ptr<s32>(words[1]) = 16;
                *Ptr<s32>(words[2]) = pak.notes;
                break;
            }
        // Widened with its sign, as the console's 64-bit registers hold a 32-bit result.
        c->r[2] = u64(s64(result));
    }

    // A file that exists opens whatever the size asked for. A new one needs room first and a free
    // note second; 512 bytes take 123 pages down to 121.
    static s32 open_file(FakePak& pak, bool create, s32 size) {
        if (!pak.file.empty()) return trelix::pak_done;
        if (!create) return trelix::pak_no_such_file;
        if (pak.free_pages * 256 < size) return trelix::pak_full;
        if (pak.notes == 16) return trelix::pak_no_free_entry;
        pak.file.assign(size_t(size), 0);
        pak.free_pages -= size / 256;
        ++pak.notes;
        return trelix::pak_done;
    }
    static s32 access_file(FakePak& pak, guest::Ptr<u32> words) {
        // Asked before the bounds are looked at, since it may take the file away or change its
        // size.
        if (const s32 failure = before_access(pak)) return failure;
        const u32 offset = words[1], size = words[2];
        const bool writes = words.as<u8>()[12] == u8(game::PakAccess::write);
        const guest::Ptr<u8> buffer(words[4].value());
        if (offset + size > pak.file.size()) return trelix::pak_no_such_file;
        for (u32 i = 0; i < size; ++i) {
            if (writes) pak.file[offset + i] = buffer[s32(i)];
            else buffer[s32(i)] = pak.file[offset + i];
        }
        return trelix::pak_done;
    }
};
