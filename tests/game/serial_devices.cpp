/*
 * Drives the game's handling of serial devices, from the request manager to pads, rumble and
 * controller paks, with two made-up controllers. The callbacks of the fixture answer from its
 * static fields: a test changes these, lets retraces pass and looks at what the game has read, or
 * at the motor commands it has sent. The code of a test runs through play, on the game's threads,
 * once the scheduler and then the serial system are set up. The test of names needs none of this
 * and uses a bare GameMachine.
 */
#include "game/system/controller_paks.hpp"
#include "game/system/controllers.hpp"
#include "game/system/rumble.hpp"
#include "libtrelix/runtime.hpp"
#include "tests/game/game_threads.hpp"
#include "vesperin/callbacks.hpp"

#include <gtest/gtest.h>

#include <chrono>
#include <filesystem>
#include <thread>

using namespace game;

namespace {

/// Two controllers, the second with a rumble pak, and what is done with them.
struct SerialDevices : testing::Test {
    GameThreads threads;
    // These are static because the callbacks capture nothing and couldn't reach the members of an
    // object. They outlast a test, so the constructor sets each of them back.
    static inline u16 buttons = 0;
    static inline float stick_x = 0;
    static inline vesperin::Pak pak = vesperin::Pak::rumble;
    static inline std::string motor; // a letter for each command: I for on, o for off

    SerialDevices() {
        buttons = 0;
        stick_x = 0;
        pak = vesperin::Pak::rumble;
        motor.clear();
        vesperin::Callbacks callbacks;
        callbacks.input.get_connected_device_info = [](u32 controller) {
            if (controller > 1) return vesperin::ConnectedDevice{};
            // The pak is looked up at each call, so a test can plug it in while the game is
            // running.
            return vesperin::ConnectedDevice{vesperin::Device::controller, controller == 1 ? pak : vesperin::Pak::none};
        };
        // Only the second controller delivers input. The vertical axis is left as the caller has
        // it.
        callbacks.input.get_input = [](u32 controller, u16& pressed, float& x, float&) {
            if (controller != 1) return false;
            pressed = buttons;
            x = stick_x;
            return true;
        };
        callbacks.input.set_rumble = [](u32 controller, bool on) {
            EXPECT_EQ(controller, 1u);
            motor += on ? 'I' : 'o';
        };
        vesperin::set_callbacks(callbacks);
    }

    void play(const std::function<void()>& code) {
        threads.play([&] {
            scheduler_create(ntsc_mode, 1);
            EXPECT_EQ(serial_system_init(), 3) << "a bit for each controller";
            code();
        });
    }
};

// --- the manager -----------------------------------------------------------------------------------------------------

TEST_F(SerialDevices, ModulesServeTheirRequests) {
    play([] {
        // Static, since the routines below are lambdas without captures.
        static std::vector<std::pair<int, u32>> calls;
        constexpr u32 routine = 0x80700000;
        // Stands in the table as routine 0, which the manager calls by itself at each retrace. A
        // routine puts its result into r[2] and finds its first argument in r[4].
        trelix::add_function_to_map(routine, [](u8*, trelix_context* c) {
            calls.emplace_back(0, 0);
            c->r[2] = 1;
        });
        trelix::add_function_to_map(routine + 4, [](u8*, trelix_context* c) {
            calls.emplace_back(1, Ptr<SerialRequest>(u32(c->r[4]))->argument);
            c->r[2] = 42;
        });
        // The third entry stays null and ends the table, so the manager counts 2 routines.
        const Local<SerialRoutine, 3> table;
        table[0] = SerialRoutine(routine);
        table[1] = SerialRoutine(routine + 4);
        const Local<SerialModule> module, copy;
        module->id = copy->id = 0x1200;
        module->routines = copy->routines = table;
        serial_module_register(module);
        serial_module_register(copy);
        EXPECT_EQ(module->next, null) << "the id is taken";
        EXPECT_EQ(module->routine_count, 2);

        // The low byte chooses the routine and the rest the module: 0x1201 is routine 1 of 0x1200
        // and returns its 42. 0x1202 lies behind the end of the table, and 0x1301 belongs to a
        // module nobody has registered.
        EXPECT_EQ(serial_request(0x1201, 7), 42);
        EXPECT_EQ(serial_request(0x1202, 8), 0) << "answered, but by nobody";
        EXPECT_NE(serial_request(0x1301, 9), 0) << "there is no such module";
        EXPECT_EQ(calls, (std::vector<std::pair<int, u32>>{{1, 7}}));

        calls.clear();
        // Two retraces make two calls of routine 0. Once the module is unregistered, a further
        // retrace adds none.
        GameThreads::retrace(2);
        EXPECT_EQ(calls.size(), 2u);
        serial_module_unregister(module);
        GameThreads::retrace();
        EXPECT_EQ(calls.size(), 2u);
    });
}

// --- controllers -----------------------------------------------------------------------------------------------------

TEST_F(SerialDevices, PadsReachTheGame) {
    play([] {
        EXPECT_EQ(standard_controller_count, 2u);
        const Local<PadInput> input;
        // The retrace must come first, as it is what gets the pads read. pad_read then hands over
        // the newest state.
        const auto read = [&] {
            GameThreads::retrace();
            pad_read(input, 1);
            return std::pair(input->held.value(), input->pressed.value());
        };
        using Pad = std::pair<u16, u16>;
        buttons = 0x8001;
        stick_x = -1;
        EXPECT_EQ(read(), Pad(0x8001, 0x8001));
        EXPECT_LT(input->stick_x, -70);
        // Pressed holds the buttons that weren't held the time before: 0xC000 without the bits of
        // 0x8001 leaves 0x4000.
        buttons = 0xC000;
        EXPECT_EQ(read(), Pad(0xC000, 0x4000));
        EXPECT_EQ(read(), Pad(0xC000, 0)) << "held";
        buttons = 0;
        EXPECT_EQ(read(), Pad(0, 0));
        buttons = 0x4000;
        EXPECT_EQ(read(), Pad(0x4000, 0x4000)) << "pressed anew";

        controller_reads_off();
        buttons = 1;
        // With the reads off, the last state stays as held, and nothing counts as pressed. The new
        // button 1 isn't seen until the reads are on again.
        EXPECT_EQ(read(), Pad(0x4000, 0));
        wait_for_pads(); // of the last read
        {
            // Posts a retrace each millisecond, because the wait below counts retraces and would
            // otherwise never give up. At the closing brace the thread is told to stop and is
            // joined.
            const std::jthread time([](const std::stop_token& over) {
                for (; !over.stop_requested(); std::this_thread::sleep_for(std::chrono::milliseconds(1)))
                    vesperin::post_vi_message();
            });
            wait_for_pads(); // none comes, and the game begins all the same
        }
        controller_reads_on();
        EXPECT_EQ(read(), Pad(1, 1));

        // Uses up the read that is already finished, or the wait below could return at once with
        // the old buttons.
        wait_for_pads(); // of that read
        buttons = 4;
        {
            // Sends a single retrace after 600 milliseconds. However much time goes by, the wait
            // must not give up without retraces.
            const std::jthread held_up([] {
                std::this_thread::sleep_for(std::chrono::milliseconds(600));
                vesperin::post_vi_message();
            });
            wait_for_pads();
        }
        pad_read(input, 1);
        EXPECT_EQ(input->held, 4) << "waited for, however late it comes";

        serial_manager_suspend();
        buttons = 2;
        // While the manager is suspended, a retrace reads nothing: held stays 4, and the 2 appears
        // after resuming.
        EXPECT_EQ(read(), Pad(4, 0));
        serial_manager_resume();
        EXPECT_EQ(read(), Pad(2, 2));
    });
}

TEST_F(SerialDevices, GameHearsOfEachRead) {
    play([] {
        static std::vector<u32> reads;
        constexpr u32 routine = 0x80700000;
        trelix::add_function_to_map(routine, [](u8*, trelix_context* c) { reads.push_back(u32(c->r[4])); });
        pads_read_routine = Callback<void(u16)>(routine);
        GameThreads::retrace(2);
        controller_reads_off();
        // These two retraces must leave no notice, since the reads are off. The list at the end
        // has just the two from before.
        GameThreads::retrace(2);

        buttons = 0x1234;
        const Local<vesperin::ControllerPad, 4> pads;
        // 0x101 reads into the place it is given and tells the game's routine nothing. 0x102 with
        // 0 reads into pad_data and is reported, so it is the last entry of the list.
        serial_request(0x101, Ptr<vesperin::ControllerPad>(pads).address);
        EXPECT_EQ(pads[1].buttons, 0x1234);
        EXPECT_NE(pad_data[1].buttons, 0x1234) << "the game's own place was meant";
        serial_request(0x102, 0);
        EXPECT_EQ(pad_data[1].buttons, 0x1234);
        EXPECT_EQ(reads, (std::vector<u32>{Notice::retrace, Notice::retrace, 0x102}));
    });
}

// --- rumble ----------------------------------------------------------------------------------------------------------

TEST_F(SerialDevices, RumblesArePulses) {
    play([] {
        EXPECT_EQ(rumble_init_port(0), 0) << "no pak in it";
        EXPECT_NE(rumble_init_port(1), 0);
        rumble_set_mode(0, rumble_on);
        rumble_set_mode(1, rumble_on);
        // The strength is a share of 256, and the motor comes on each time the shares add up to a
        // whole. 128 gives off and on in turn, so 6 retraces make oIoIoI. 64 is on at the fourth
        // retrace, so 5 make oooIo. 300 for no retraces leaves just the three closing commands.
        const struct {
            u16 strength, retraces;
            const char* commands; // three more follow, because some may get lost
        } cases[]{{256, 3, "IIIooo"}, {128, 6, "oIoIoIooo"}, {64, 5, "oooIoooo"}, {0, 2, "ooooo"}, {300, 0, "ooo"}};
        for (const auto& c : cases) {
            motor.clear();
            EXPECT_EQ(rumble_start(1, c.strength, c.retraces), 0);
            // Longer than the longest row, which needs 6 retraces and 3 more to stop.
            GameThreads::retrace(20);
            EXPECT_EQ(motor, c.commands) << c.strength;
        }
        rumble_set_mode(1, rumble_off);
        motor.clear();
        rumble_start(1, 256, 5);
        GameThreads::retrace(5);
        // With the mode off nothing is sent at all, not even the commands to stop.
        EXPECT_EQ(motor, "");
    });
}

TEST_F(SerialDevices, SuspendedMotorsStop) {
    play([] {
        rumble_init_port(1);
        rumble_set_mode(1, rumble_on);
        motor.clear();
        // Long enough that the rumble is still going when it is suspended.
        rumble_start(1, 256, 100);
        GameThreads::retrace(2);
        rumble_suspend_all();
        EXPECT_EQ(rumble_start(1, 256, 100), 3);
        GameThreads::retrace(10);
        // Two retraces with the motor on, then three commands to stop, and silence for the rest of
        // the 10. The refused start has left no trace.
        EXPECT_EQ(motor, "IIooo");
        rumble_resume_all();
        EXPECT_EQ(rumble_start(1, 256, 1), 0);
        GameThreads::retrace();
        EXPECT_EQ(motor, "IIoooI");
    });
}

TEST_F(SerialDevices, PaksAreFoundAndMissed) {
    // Must come before play, as the serial system looks for devices when it starts.
    pak = vesperin::Pak::none;
    play([] {
        // The port isn't initialised by hand here: in this mode the game looks for a pak itself,
        // once in each probe period. One period is thus enough to notice that it has been plugged
        // in.
        rumble_set_mode(1, rumble_detecting);
        GameThreads::retrace(s32(rumble_probe_period));
        EXPECT_EQ(rumble_ports[1].pak_known, 0);
        pak = vesperin::Pak::rumble;
        GameThreads::retrace(s32(rumble_probe_period));
        EXPECT_EQ(rumble_ports[1].pak_known, 1);
        rumble_start(1, 256, 2);
        GameThreads::retrace(2);
        EXPECT_EQ(motor, "II");
    });
}

// --- controller paks -------------------------------------------------------------------------------------------------

TEST_F(SerialDevices, FilesOnPaks) {
    const auto folder = std::filesystem::current_path() / "program";
    // A pak file of an earlier run would change the free space and the files that are found.
    std::filesystem::remove_all(folder);
    std::filesystem::create_directories(folder / "saves");
    trelix::set_app_folder(folder);
    play([] {
        // The numbers behind the texts keep them apart in the game's memory, so that one doesn't
        // overwrite another.
        const auto name = GameMachine::text("KESTRUN 1"), extension = GameMachine::text("A", 0x20);
        const auto other = GameMachine::text("Another one", 0x40);
        const auto buffer = GameMachine::scratch<u8>(0x100);
        const Local<GamePak> pak;
        pak_open(pak, name, extension, 1, 512);
        EXPECT_EQ(pak->result, trelix::pak_missing) << "not initialised";
        pak_init(pak, 0);
        EXPECT_EQ(pak->result, 0);
        const s32 all_bytes = pak_count_free_bytes(pak);

        const Local<u16> company;
        const Local<u32> code;
        *company = 0x3031;
        *code = 0x4E4B4745;
        pak_set_file_owner(company, code);
        // The order of the rows counts: neither 0 nor 2 creates a file, so both fail with 5 while
        // there is none. 1 creates it, and after that 0 finds it.
        for (const auto& [create, result] : {std::pair(0, 5), {2, 5}, {1, 0}, {0, 0}}) {
            pak_open(pak, name, extension, create, 500);
            EXPECT_EQ(pak->result, result) << create;
        }
        // The 500 bytes asked for take up 512, as space is given out in pages of 256.
        EXPECT_EQ(pak_count_free_bytes(pak), all_bytes - 512);

        guest::write_bytes(buffer.address, std::array<u8, 4>{1, 2, 3, 4});
        pak_access(pak, 32, 4, buffer, 1);
        EXPECT_EQ(pak->result, 0);
        // Cleared so that the bytes checked below must come from the pak and not from the write
        // above.
        guest::fill_memory(buffer.address, 0, 4);
        // Starts one byte later than the write did, so the 3 bytes read are 2, 3 and 4.
        pak_access(pak, 33, 3, buffer, 0);
        EXPECT_TRUE(buffer[0] == 2 && buffer[2] == 4);

        const Local<PakFileState> state;
        pak_describe_file(pak, state);
        EXPECT_EQ(state->size, 512u);
        EXPECT_EQ(state->company_code, 0x3031);
        // The extension comes back in the characters of the pak, where A is 26.
        EXPECT_EQ(state->extension[0], 26);

        pak_open(pak, other, extension, 1, 256);
        EXPECT_EQ(pak->file, 1);
        const Local<s32> maximum, used;
        pak_count_files(pak, maximum, used);
        EXPECT_EQ(*used, 2);
        // The open file is the other one by now, so the file to delete is found by its name and
        // extension, which are handed over as the pak encodes them.
        pak_delete(pak, state->name, state->extension);
        EXPECT_EQ(pak->result, 0);
        pak_open(pak, name, extension, 0, 0);
        EXPECT_EQ(pak->result, trelix::pak_no_such_file);
        pak_check(pak);
        EXPECT_EQ(pak->result, 0);
    });
    // Port 0 is kept as file number 1.
    EXPECT_TRUE(std::filesystem::exists(folder / "saves" / "controller_pak_1.bin"));
}

TEST(PakNames, HaveTheirOwnCharacters) {
    GameMachine machine;
    // Names don't always come back as they went in: small letters become capitals, and ~ has no
    // code and becomes 15, a space. A byte 0xDE or 0xDF can merge with the one before it: 0xB6
    // alone is 85, with 0xDE behind it the two are 124, and the way back makes two bytes of it
    // again.
    const struct {
        std::string text;
        std::vector<u8> codes;
        std::string back;
    } cases[]{
        {"AZ09", {26, 51, 16, 25}, "AZ09"},
        {"az", {26, 51}, "AZ"},
        {"A-B C!", {26, 59, 27, 15, 28, 52}, "A-B C!"},
        {"A~B", {26, 15, 27}, "A B"},
        {"\xB1\xDC", {80, 123}, "\xB1\xDC"},
        {"\xB6\xDE\xB6", {124, 85}, "\xB6\xDE\xB6"},
        {"\xC4\xDE\xCA\xDE\xCE\xDE", {138, 139, 143}, "\xC4\xDE\xCA\xDE\xCE\xDE"},
        {"\xCA\xDF\xCE\xDF", {144, 148}, "\xCA\xDF\xCE\xDF"},
    };
    const auto codes = GameMachine::scratch<u8>(0x100);
    const auto back = GameMachine::scratch<char>(0x200);
    for (const auto& c : cases) {
        // The loop below stops at the first 0, so codes left over from a longer name could be
        // taken for part of a shorter one.
        guest::fill_memory(codes.address, 0, 0x200);
        encode_name_chars(GameMachine::text(c.text), codes, 16);
        std::vector<u8> encoded;
        // A name of 16 codes would have no 0 behind it, so the length is a limit as well.
        for (s32 i = 0; i < 16 && codes[i] != 0; ++i) encoded.push_back(codes[i]);
        EXPECT_EQ(encoded, c.codes) << c.text;
        convert_name_chars(codes, back, 16);
        EXPECT_EQ(guest::read_text(back), c.back);
    }
}

} // namespace
