/// The renderer's settings, as its owner chooses them.
#pragma once

#include <cstdint>

namespace Ulvo {

// Plain values with defaults that can be copied and compared as a whole. The enumerations have a
// fixed 32-bit type and count from 0 in the order written, so a name put in the middle changes the
// numbers of those behind it. In several of them Manual stands beside a separate number in
// UserConfiguration, which holds a value whatever the mode is.
enum class GraphicsAPI : int32_t { D3D12, Vulkan, Metal, Automatic };
enum class ResolutionMode : int32_t { Original, WindowIntegerScale, Manual };
enum class DisplayBuffering : int32_t { Double, Triple };
enum class Antialiasing : int32_t { None, MSAA2X, MSAA4X, MSAA8X };
enum class AspectRatioMode : int32_t { Original, Expand, Manual };
enum class RefreshRateMode : int32_t { Original, Display, Manual };
enum class InternalColorFormat : int32_t { Standard, High, Automatic };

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
    double resolutionMultiplier = 2.0;
    int32_t downsampleMultiplier = 1;
    AspectRatioMode aspectRatio = AspectRatioMode::Original;
    // Divided as floats and then widened, so it is about 1.77777779, not equal to the double 16.0
    // / 9.0.
    double aspectTarget = 16.0f / 9.0f;
    AspectRatioMode extAspectRatio = AspectRatioMode::Original;
    RefreshRateMode refreshRate = RefreshRateMode::Original;
    int32_t refreshRateTarget = 60;
    InternalColorFormat internalColorFormat = InternalColorFormat::Automatic;
    bool developerMode = false;
    ViewCrop crop;

    // Compares each member, the crop by its own operator, and the doubles exactly. New fields are
    // included by themselves.
    bool operator==(const UserConfiguration&) const = default;
};

} // namespace Ulvo
