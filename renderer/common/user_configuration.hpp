/// The renderer's settings, as its owner chooses them, and their file.
#pragma once

#include <cstdint>
#include <iosfwd>

namespace Ulvo {

enum class GraphicsAPI : int32_t { D3D12, Vulkan, Metal, Automatic };
enum class ResolutionMode : int32_t { Original, WindowIntegerScale, Manual };
enum class DisplayBuffering : int32_t { Double, Triple };
enum class Antialiasing : int32_t { None, MSAA2X, MSAA4X, MSAA8X };
enum class Filtering : int32_t { Nearest, Linear, AntiAliasedPixelScaling };
enum class AspectRatioMode : int32_t { Original, Expand, Manual };
enum class Upscale2DMode : int32_t { Original, ScaledOnly, All };
enum class RefreshRateMode : int32_t { Original, Display, Manual };
enum class InternalColorFormat : int32_t { Standard, High, Automatic };
enum class HardwareResolve : int32_t { Disabled, Enabled, Automatic };

/// Margins of the picture that aren't shown, in the console's output area of 640 by 480.
struct ViewCrop {
    int32_t left = 0, top = 0, right = 0, bottom = 0;
    bool integerScale = false;

    bool operator==(const ViewCrop&) const = default;
};

struct UserConfiguration {
    GraphicsAPI graphicsAPI = GraphicsAPI::Automatic;
    ResolutionMode resolution = ResolutionMode::WindowIntegerScale;
    DisplayBuffering displayBuffering = DisplayBuffering::Double;
    Antialiasing antialiasing = Antialiasing::None;
    double resolutionMultiplier = 2.0; // when `resolution` is Manual; 0 counts as 1
    int32_t downsampleMultiplier = 1;
    Filtering filtering = Filtering::AntiAliasedPixelScaling;
    AspectRatioMode aspectRatio = AspectRatioMode::Original;
    double aspectTarget = 16.0f / 9.0f;
    AspectRatioMode extAspectRatio = AspectRatioMode::Original; // of what the extended commands place
    double extAspectTarget = 16.0f / 9.0f;
    Upscale2DMode upscale2D = Upscale2DMode::ScaledOnly;
    bool threePointFiltering = true;
    RefreshRateMode refreshRate = RefreshRateMode::Original;
    int32_t refreshRateTarget = 60;
    InternalColorFormat internalColorFormat = InternalColorFormat::Automatic;
    HardwareResolve hardwareResolve = HardwareResolve::Automatic;
    bool idleWorkActive = true;
    bool developerMode = false;
    ViewCrop crop; // not stored in the file

    /// Brings every setting but the crop into its range.
    void validate();

    uint32_t msaaSampleCount() const;
    /// How many times the console's own resolution a picture is drawn at that is shown at this height; 0 when unknown.
    float resolutionScale(uint32_t shownHeight) const;

    bool operator==(const UserConfiguration&) const = default;
};

uint32_t msaaSampleCountForMode(Antialiasing mode);
bool isGraphicsAPISupported(GraphicsAPI api);

/// What `Automatic` stands for on this machine; any other API is itself.
GraphicsAPI resolveGraphicsAPI(GraphicsAPI api);

/// False when the text isn't a configuration, which leaves the defaults and a message on standard error, or when the
/// stream failed. Doesn't validate.
bool readUserConfiguration(UserConfiguration& configuration, std::istream& stream);
bool writeUserConfiguration(const UserConfiguration& configuration, std::ostream& stream);

} // namespace Ulvo
