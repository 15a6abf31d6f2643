/// Runs the game's graphics tasks: finds out which microcode a task brings and hands each command of its display list
/// to the handler that this microcode has for it.
#pragma once

#include "renderer/hle/gbi.hpp"
#include "renderer/hle/gbi_manager.hpp"

#include <cstddef>
#include <cstdint>

namespace Ulvo {

class State;

class DisplayListInterpreter {
public:
    void setState(State* s) { state = s; }

    /// Takes the microcode at these addresses into use: the task's own when one starts, else what a display list loads.
    void loadMicrocode(uint32_t textAddress, uint32_t dataAddress, bool taskStart);

    void processDisplayList(uint32_t address, Cursor list); // null: nothing to run

    /// Runs commands that the game sent to the RDP itself. One that is cut by the end waits for the next call.
    void processRDPCommands(uint32_t address, Cursor begin, Cursor end);

    /// For commands that take as long as many others: they count as that many.
    void spend(size_t commands) { otherWork += commands; }

    GBIManager gbiManager;
    const GBI* currentGBI = nullptr; // null when the microcode is unknown
    uint8_t extendedCommandByte = 0; // starts an extended command; 0: none does
    size_t maxCommands = 4'194'304;  // of one task: only lists that never end have as many

private:
    void startTask(uint32_t address);
    bool canGoOn(Cursor& cursor);
    void leaveOutFrame(Cursor& cursor, const char* message);
    void runRDPCommands(Cursor begin, Cursor end);

    State* state = nullptr;
    uint32_t textAddress = 0, dataAddress = 0;
    size_t commandCount = 0, otherWork = 0; // of the current task
};

} // namespace Ulvo
