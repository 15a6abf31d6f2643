/// The renderer as one object, which draws the console's picture into a window.
#pragma once

#include "renderer/app/user_configuration.hpp"

#include <cstdint>
#include <filesystem>
#include <memory>
#include <string>

struct SDL_Window;

namespace Ulvo {

/// Where the renderer finds the console and the window. Its owner keeps all of it alive for as long as the application.
struct ConsoleBindings {
    SDL_Window* window;

    uint8_t* romHeader; // 64 bytes
    uint8_t* rdram;
    uint8_t* dmem; // 4096 bytes, as is imem
    uint8_t* imem;

    uint32_t* miIntrReg;

    uint32_t* dpcStartReg;
    uint32_t* dpcEndReg;
    uint32_t* dpcCurrentReg;
    uint32_t* dpcStatusReg;
    uint32_t* dpcClockReg;
    uint32_t* dpcBufBusyReg;
    uint32_t* dpcPipeBusyReg;
    uint32_t* dpcTmemReg;

    uint32_t* viStatusReg;
    uint32_t* viOriginReg;
    uint32_t* viWidthReg;
    uint32_t* viIntrReg;
    uint32_t* viCurrentReg;
    uint32_t* viBurstReg;
    uint32_t* viVSyncReg;
    uint32_t* viHSyncReg;
    uint32_t* viLeapReg;
    uint32_t* viHStartReg;
    uint32_t* viVStartReg;
    uint32_t* viVBurstReg;
    uint32_t* viXScaleReg;
    uint32_t* viYScaleReg;

    void (*checkInterrupts)(); // called after an interrupt's bit was set in miIntrReg
};

struct ApplicationOptions {
    std::string appId;
    std::filesystem::path userDataPath;
    bool useLocalAppData = false;
    bool useConfigurationFile = false;
};

enum class SetupResult : uint32_t {
    Success,
    MissingLibraries,
    UnsupportedGraphicsAPI,
    GraphicsAPIFailed,
    NoCompatibleDevice,
};

struct PresentSettings {
    int32_t mode = 1;
};

class ClearScreen;

/// Display lists aren't drawn yet: the window shows one colour, and settings of the picture have nothing to act on.
class Application {
public:
    Application(const ConsoleBindings& core, const ApplicationOptions& options);
    virtual ~Application();

    UserConfiguration userConfig;
    PresentSettings presentSettings;
    GraphicsAPI graphicsAPI = GraphicsAPI::Automatic; // the one in use, once set up

    SetupResult setup(uint32_t windowThreadId);
    void end();

    void processDisplayLists(uint8_t*, uint32_t /*dlStartAddress*/, uint32_t /*dlEndAddress*/, bool /*isHLE*/) {}
    void updateScreen();

    void pushUserConfiguration(bool /*discardRenderTargets*/) {}
    void pushPresentSettings() {}
    void updateMultisampling() {}
    void setFullScreen(bool fullScreen);

    uint32_t refreshRate() const;  // of the display that shows the window
    int32_t presentHeight() const; // of the area that the picture is drawn into; 0 while there is none

private:
    ConsoleBindings core;
    ApplicationOptions options;
    std::unique_ptr<ClearScreen> screen;
};

} // namespace Ulvo
