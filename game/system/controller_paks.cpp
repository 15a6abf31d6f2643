/*
 * Carries requests about controller paks to the serial manager's thread and translates file names.
 * On the caller's side, parameters go into a block on the stack, whose address is sent with a
 * code, and the answer ends up in the pak's result. On the manager's side, the pak_req_ routines
 * read the same block and call the OS layer. A pak has to be initialised before it can be opened,
 * and opened before its file is accessed or described. Names are turned into the pak's own
 * character codes on the way in and back into text for display.
 */
#include "game/system/controller_paks.hpp"

#include "game/system/bytes.hpp"
#include "game/text/strings.hpp"

namespace game {
namespace {

// The owner is not part of a request: the manager's thread reads it here when it finds, allocates
// or deletes a file. So pak_set_file_owner has to come before those.
constexpr Global<0x80113290, u16> owner_company;
constexpr Global<0x80113294, u32> owner_game;

constexpr u32 name_length = 16, extension_length = 4;

// --- what a request carries: the pak first, then... ------------------------------------------------------------------

union FreeArguments {
    u8 bytes[8];
    Field<0x0, Ptr<GamePak>> pak;
    // The OS layer writes into the block itself, and pak_count_free_bytes takes the answer from
    // there.
    Array<0x4, s32, 1> free_bytes; // the answer
};
union OpenArguments {
    u8 bytes[0x20];
    Field<0x00, Ptr<GamePak>> pak;
    // Opening carries copies of the name and extension, while DeleteArguments only points to the
    // caller's.
    Array<0x04, u8, name_length> name;
    Array<0x14, u8, extension_length> extension;
    Field<0x18, s32> create;
    Field<0x1C, s32> size;
};
union AccessArguments {
    u8 bytes[0x14];
    Field<0x00, Ptr<GamePak>> pak;
    Field<0x04, s32> offset;
    Field<0x08, s32> size;
    Field<0x0C, u8> access;
    Field<0x10, Ptr<u8>> buffer;
};
union DeleteArguments {
    u8 bytes[0xC];
    Field<0x0, Ptr<GamePak>> pak;
    Field<0x4, Ptr<u8>> name;
    Field<0x8, Ptr<u8>> extension;
};
union StateArguments {
    u8 bytes[8];
    Field<0x0, Ptr<GamePak>> pak;
    Field<0x4, Ptr<PakFileState>> state;
};
union CountArguments {
    u8 bytes[0xC];
    Field<0x0, Ptr<GamePak>> pak;
    Field<0x4, Ptr<s32>> maximum;
    Field<0x8, Ptr<s32>> used;
};

enum Code : u16 {
    // The codes run on from here to 0x208 for check_code. Their order makes their numbers, so one
    // put in between would change the meaning of those after it.
    init_code = 0x201,
    free_code,
    open_code,
    access_code,
    delete_code,
    state_code,
    count_code,
    check_code,
};

// Works for any block that has its pak as the field `pak`. The block lives on the caller's stack,
// so serial_request may return only when the manager has finished with it.
template <class T> void request(Code code, const Local<T>& arguments) {
    const Ptr<T> place = arguments;
    place->pak->result = serial_request(code, place.address);
}

} // namespace

void pak_init(Ptr<GamePak> pak, s32 port) {
    // The device and its controller number must be set before the request, because pak_req_init
    // uses both.
    pak->device = pak_devices + port;
    pak->device->controller = u32(port);
    pak->result = serial_request(init_code, pak.address);
}
void pak_check(Ptr<GamePak> pak) { pak->result = serial_request(check_code, pak.address); }

void pak_set_file_owner(Ptr<u16> company_code, Ptr<u32> game_code) {
    owner_company = *company_code;
    owner_game = *game_code;
}

void pak_open(Ptr<GamePak> pak, Ptr<char> name, Ptr<char> extension, s32 create, s32 size) {
    constexpr u32 room = 32;
    const Local<u8, room> name_codes;
    const Local<u8, extension_length> extension_codes;
    // The buffer has room for 32 codes, and no character makes more than one. Of these,
    // pak_open_codes takes the first 16.
    encode_name_chars(name, name_codes, s32(std::min(sdk_string_length(name), room)));
    encode_name_chars(extension, extension_codes, 1);
    pak_open_codes(pak, name_codes, extension_codes, create, size);
}

void pak_open_codes(Ptr<GamePak> pak, Ptr<u8> name, Ptr<u8> extension, s32 create, s32 size) {
    // pak_req_init sets `ready`. Without it nothing is sent, and the pak's file stays as it was.
    if (!pak->ready) {
        pak->result = trelix::pak_missing;
        return;
    }
    const Local<OpenArguments> arguments;
    arguments->pak = pak;
    // Copies 16 codes however short the name is, so the caller's buffer must be at least that
    // long.
    move_bytes(name, arguments->name, name_length);
    // Only the first of the four extension codes is filled in.
    arguments->extension[0] = *extension;
    arguments->create = create;
    arguments->size = size;
    request(open_code, arguments);
}

void pak_delete(Ptr<GamePak> pak, Ptr<u8> name, Ptr<u8> extension) {
    const Local<DeleteArguments> arguments;
    arguments->pak = pak;
    arguments->name = name;
    arguments->extension = extension;
    request(delete_code, arguments);
}

s32 pak_count_free_bytes(Ptr<GamePak> pak) {
    const Local<FreeArguments> arguments;
    arguments->pak = pak;
    request(free_code, arguments);
    return arguments->free_bytes[0];
}

void pak_access(Ptr<GamePak> pak, s32 offset, s32 size, Ptr<u8> buffer, u8 access) {
    const Local<AccessArguments> arguments;
    arguments->pak = pak;
    arguments->offset = offset;
    arguments->size = size;
    arguments->access = access;
    arguments->buffer = buffer;
    request(access_code, arguments);
}

void pak_describe_file(Ptr<GamePak> pak, Ptr<PakFileState> state) {
    const Local<StateArguments> arguments;
    arguments->pak = pak;
    arguments->state = state;
    request(state_code, arguments);
}

void pak_count_files(Ptr<GamePak> pak, Ptr<s32> maximum, Ptr<s32> used) {
    const Local<CountArguments> arguments;
    arguments->pak = pak;
    arguments->maximum = maximum;
    arguments->used = used;
    request(count_code, arguments);
}

// --- on the manager's thread -----------------------------------------------------------------------------------------

void pak_module_init() { serial_module_register(pak_module); }
void pak_module_remove() { serial_module_unregister(pak_module); }

s32 pak_req_init(Ptr<SerialRequest> request) {
    const Ptr<GamePak> pak(request->argument);
    // Cleared first, so that the pak doesn't count as ready during the initialisation or after a
    // failed one.
    pak->ready = 0;
    const s32 result = pak_os_init_trelix(serial_event_queue, pak->device, pak->device->controller);
    pak->ready = result == trelix::pak_done;
    return result;
}

s32 pak_req_free(Ptr<SerialRequest> request) {
    const Ptr<FreeArguments> a(request->argument);
    return pak_os_free_space_trelix(a->pak->device, a->free_bytes);
}

s32 pak_req_open(Ptr<SerialRequest> request) {
    const Ptr<OpenArguments> a(request->argument);
    const Ptr<vesperin::PakHandle> device = a->pak->device;
    const Local<s32> file;
    s32 result = pak_os_find_file_trelix(device, owner_company, owner_game, a->name, a->extension, file);
    // Only a missing file leads to a new one, and only if `create` is 1. Any other error goes back
    // as it is.
    if (result == trelix::pak_no_such_file && a->create == 1)
        result = pak_os_allocate_file_trelix(device, owner_company, owner_game, a->name, a->extension, a->size, file);
    // Reading, writing and describing use this number later; after a failure the old one stays.
    if (result == trelix::pak_done) a->pak->file = *file;
    return result;
}

s32 pak_req_read_write(Ptr<SerialRequest> request) {
    const Ptr<AccessArguments> a(request->argument);
    return pak_os_read_write_file_trelix(a->pak->device, a->pak->file, PakAccess(a->access.value()), a->offset, a->size,
                                         a->buffer);
}

s32 pak_req_delete(Ptr<SerialRequest> request) {
    // Name and extension are read through the caller's pointers, so they must stay valid until the
    // request is done.
    const Ptr<DeleteArguments> a(request->argument);
    return pak_os_delete_file_trelix(a->pak->device, owner_company, owner_game, a->name, a->extension);
}

s32 pak_req_state(Ptr<SerialRequest> request) {
    const Ptr<StateArguments> a(request->argument);
    return pak_os_file_state_trelix(a->pak->device, a->pak->file, a->state);
}

s32 pak_req_count(Ptr<SerialRequest> request) {
    const Ptr<CountArguments> a(request->argument);
    return pak_os_file_count_trelix(a->pak->device, a->maximum, a->used);
}

// Unlike the others it gets the pak itself and no block, and it answers without looking at it.
s32 pak_req_check(Ptr<SerialRequest>) { return trelix::pak_done; }

// --- names -----------------------------------------------------------------------------------------------------------

namespace {

// Where the codes of each row of characters begin. A kana that is voiced or half-voiced has a code of its own, while
// texts put a mark behind it.
enum : u8 {
    // Digits take 16 to 25, letters 26 to 51. Voiced kana are packed without gaps: characters 182
    // to 196 get 124 to 138, and 202 to 206 get 139 to 143, or 144 to 148 when half-voiced.
    digits = 16,
    letters = 26,
    kana = 80,
    voiced_from_ka = 124,
    voiced_from_ha = 139,
    half_voiced_from_ha = 144
};
constexpr u8 last_letter = 51, last_digit = 25, last_code = 148, blank = 15;
// Half-width katakana, one byte each, as in JIS X 0201; the two marks are characters of their own.
enum Kana : u8 { first_kana = 177, ka = 182, ha = 202, last_kana = 220, voiced_mark = 222, half_voiced_mark = 223 };

bool is_between(u8 value, u8 first, u8 last) { return value >= first && value <= last; }

u8 code_of(u8 character, u8 next) {
    if (is_between(character, 'A', 'Z')) return u8(character - 'A' + letters);
    // Small letters share the codes of capitals, so a name comes back in capitals.
    if (is_between(character, 'a', 'z')) return u8(character - 'a' + letters);
    if (is_between(character, '0', '9')) return u8(character - '0' + digits);
    if (is_between(character, first_kana, last_kana)) {
        // The character behind decides: 202 alone gives 105, before a voiced mark 139, before a
        // half-voiced one 144. The sums hold only for kana that can bear the mark.
        if (next == half_voiced_mark) return u8(character - ha + half_voiced_from_ha);
        if (next != voiced_mark) return u8(character - first_kana + kana);
        return character < ha ? u8(character - ka + voiced_from_ka) : u8(character - ha + voiced_from_ha);
    }
    // Punctuation and the like come from a table that ends with code 0; what isn't in it becomes
    // blank.
    for (u32 i = 0; name_characters[i].code != 0; ++i)
        if (name_characters[i].text == character) return name_characters[i].code;
    return blank;
}

u8 character_of(u8 code) {
    if (code == 0) return 0;
    if (is_between(code, digits, last_digit)) return u8(code - digits + '0');
    if (is_between(code, letters, last_letter)) return u8(code - letters + 'A');
    // From here the ranges are tried from the highest start down, all open up to last_code, so
    // their order matters: 144 has to give 202 here, while the test for plain kana would make it
    // 241.
    if (is_between(code, half_voiced_from_ha, last_code)) return u8(code - half_voiced_from_ha + ha);
    if (is_between(code, voiced_from_ha, last_code)) return u8(code - voiced_from_ha + ha);
    if (is_between(code, voiced_from_ka, last_code)) return u8(code - voiced_from_ka + ka);
    if (is_between(code, kana, last_code)) return u8(code - kana + first_kana);
    for (u32 i = 0; name_characters[i].code != 0; ++i)
        if (name_characters[i].code == code) return name_characters[i].text;
    return blank;
}

} // namespace

void encode_name_chars(Ptr<char> text, Ptr<u8> codes, s32 count) {
    // `count` limits the codes, not the characters read: a kana and its mark use up two characters
    // but one code. No closing code is written.
    for (; count > 0 && *text != 0; --count) {
        // `text` has moved on by now, so `next` may be the closing zero, which is no mark.
        const u8 character = u8(*text++), next = u8(*text);
        *codes++ = code_of(character, next);
        const bool marked = next == voiced_mark || next == half_voiced_mark;
        // The mark is already part of the kana's code. Behind any other character it stays and
        // gets a code of its own.
        if (marked && is_between(character, first_kana, last_kana)) ++text;
    }
}

void convert_name_chars(Ptr<u8> codes, Ptr<char> text, s32 count) {
    // A code of 0 writes a zero but doesn't end the loop, and no other zero is added. The text
    // needs room for twice `count`.
    for (; count > 0; --count) {
        const u8 code = *codes++;
        *text++ = char(character_of(code));
        // Marked kana become two characters again: 139 gives 202 and 222, 144 gives 202 and 223.
        if (is_between(code, voiced_from_ka, last_code))
            *text++ = char(code < half_voiced_from_ha ? voiced_mark : half_voiced_mark);
    }
}

extern const std::span<const RoutineEntry> controller_pak_routines{
    routines<pak_init, pak_check, pak_set_file_owner, pak_open, pak_open_codes, pak_delete, pak_count_free_bytes,
             pak_access, pak_describe_file, pak_count_files, pak_module_init, pak_module_remove,
             pak_req_init, pak_req_free, pak_req_open, pak_req_read_write, pak_req_delete, pak_req_state, pak_req_count,
             pak_req_check, encode_name_chars, convert_name_chars>};

} // namespace game
