/*
 * Reads and writes the renderer's settings as JSON, brings them into range and derives a few
 * values from them. Enums with a name table are stored as text, and the settings sit in one object
 * under the key "configuration". Reading replaces the whole structure and leaves range checks to
 * validate(), which should run before the values are used. The graphics API goes through
 * resolveGraphicsAPI(), both for validation and for the support check.
 */
#include "renderer/common/user_configuration.hpp"

#include "platform/json.hpp"

#include <algorithm>
#include <cstdio>
#include <iomanip>
#include <istream>
#include <ostream>

namespace Ulvo {

// What the file says and the table doesn't know becomes the first entry.
NLOHMANN_JSON_SERIALIZE_ENUM(GraphicsAPI, {{GraphicsAPI::D3D12, "D3D12"},
                                           {GraphicsAPI::Vulkan, "Vulkan"},
                                           {GraphicsAPI::Metal, "Metal"},
                                           {GraphicsAPI::Automatic, "Automatic"}})
NLOHMANN_JSON_SERIALIZE_ENUM(ResolutionMode, {{ResolutionMode::Original, "Original"},
                                              {ResolutionMode::WindowIntegerScale, "WindowIntegerScale"},
                                              {ResolutionMode::Manual, "Manual"}})
NLOHMANN_JSON_SERIALIZE_ENUM(Antialiasing, {{Antialiasing::None, "None"},
                                            {Antialiasing::MSAA2X, "MSAA2X"},
                                            {Antialiasing::MSAA4X, "MSAA4X"},
                                            {Antialiasing::MSAA8X, "MSAA8X"}})
NLOHMANN_JSON_SERIALIZE_ENUM(Filtering, {{Filtering::Nearest, "Nearest"},
                                         {Filtering::Linear, "Linear"},
                                         {Filtering::AntiAliasedPixelScaling, "AntiAliasedPixelScaling"}})
NLOHMANN_JSON_SERIALIZE_ENUM(AspectRatioMode, {{AspectRatioMode::Original, "Original"},
                                               {AspectRatioMode::Expand, "Expand"},
                                               {AspectRatioMode::Manual, "Manual"}})
NLOHMANN_JSON_SERIALIZE_ENUM(Upscale2DMode, {{Upscale2DMode::Original, "Original"},
                                             {Upscale2DMode::ScaledOnly, "ScaledOnly"},
                                             {Upscale2DMode::All, "All"}})
NLOHMANN_JSON_SERIALIZE_ENUM(RefreshRateMode, {{RefreshRateMode::Original, "Original"},
                                               {RefreshRateMode::Display, "Display"},
                                               {RefreshRateMode::Manual, "Manual"}})
NLOHMANN_JSON_SERIALIZE_ENUM(InternalColorFormat, {{InternalColorFormat::Standard, "Standard"},
                                                   {InternalColorFormat::High, "High"},
                                                   {InternalColorFormat::Automatic, "Automatic"}})
NLOHMANN_JSON_SERIALIZE_ENUM(HardwareResolve, {{HardwareResolve::Disabled, "Disabled"},
                                               {HardwareResolve::Enabled, "Enabled"},
                                               {HardwareResolve::Automatic, "Automatic"}})

NLOHMANN_DEFINE_TYPE_NON_INTRUSIVE_WITH_DEFAULT(UserConfiguration, graphicsAPI, resolution, displayBuffering,
                                                antialiasing, resolutionMultiplier, downsampleMultiplier, filtering,
                                                aspectRatio, aspectTarget, extAspectRatio, extAspectTarget, upscale2D,
                                                threePointFiltering, refreshRate, refreshRateTarget,
                                                internalColorFormat, hardwareResolve, idleWorkActive, developerMode)

template <typename E> static void clampEnum(E& value, E last) { value = std::clamp(value, E(0), last); }

// Enum values outside their list move to its nearest end: a displayBuffering of 7 becomes Triple.
// Each call names the enum's last value, so an enumerator added at the end has to be entered here
// too, or it is clamped away.
void UserConfiguration::validate() {
    clampEnum(graphicsAPI, GraphicsAPI::Automatic);
    clampEnum(resolution, ResolutionMode::Manual);
    // This enum has no name table above, so the file holds it as a plain number, which can be out
    // of range.
    clampEnum(displayBuffering, DisplayBuffering::Triple);
    clampEnum(antialiasing, Antialiasing::MSAA8X);
    clampEnum(filtering, Filtering::AntiAliasedPixelScaling);
    clampEnum(aspectRatio, AspectRatioMode::Manual);
    clampEnum(extAspectRatio, AspectRatioMode::Manual);
    clampEnum(upscale2D, Upscale2DMode::All);
    clampEnum(refreshRate, RefreshRateMode::Manual);
    clampEnum(internalColorFormat, InternalColorFormat::Automatic);
    clampEnum(hardwareResolve, HardwareResolve::Automatic);

    // 0 stays allowed here, because resolutionScale() turns it into 1.
    resolutionMultiplier = std::clamp(resolutionMultiplier, 0.0, 32.0);
    downsampleMultiplier = std::clamp(downsampleMultiplier, 1, 32);
    // Both limits are double, as the targets are, because std::clamp needs one type for all its
    // arguments.
    constexpr double narrowest = 0.1f, widest = 100.0;
    aspectTarget = std::clamp(aspectTarget, narrowest, widest);
    extAspectTarget = std::clamp(extAspectTarget, narrowest, widest);
    refreshRateTarget = std::clamp(refreshRateTarget, 10, 1000);

    // D3D12 and Metal are within the enum's range and pass the clamp, so they are replaced here.
    // This also catches an unknown name in the file, which the table turns into its first entry,
    // D3D12.
    if (!isGraphicsAPISupported(graphicsAPI)) graphicsAPI = GraphicsAPI::Automatic;
}

uint32_t UserConfiguration::msaaSampleCount() const { return msaaSampleCountForMode(antialiasing); }

// Manual takes the multiplier whatever the height. Otherwise the result is a whole number, at
// least 1, that depends on the shown height and on the top and bottom crop; the left and right
// crop play no part.
float UserConfiguration::resolutionScale(uint32_t shownHeight) const {
    if (resolution == ResolutionMode::Manual) return resolutionMultiplier > 0 ? float(resolutionMultiplier) : 1;
    if (resolution == ResolutionMode::Original || shownHeight == 0) return 1;
    constexpr int32_t outputLines = 480, pictureLines = 240;
    // The crop is given in 480 output lines, two for each picture line: 24 at the top and 24 at
    // the bottom take away 24 lines and leave 216.
    int32_t lines = pictureLines - (crop.top + crop.bottom) * pictureLines / outputLines;
    if (lines <= 0) lines = pictureLines; // a crop that leaves nothing is ignored
    // Rounds up, so the picture is never drawn with fewer lines than are shown: 1080 over 240
    // lines is 4.5 and gives 5, while 1080 over 216 lines gives exactly 5.
    return float((shownHeight + uint32_t(lines) - 1) / uint32_t(lines));
}

uint32_t msaaSampleCountForMode(Antialiasing mode) {
    switch (mode) {
    case Antialiasing::MSAA2X: return 2;
    case Antialiasing::MSAA4X: return 4;
    case Antialiasing::MSAA8X: return 8;
    // Covers None and also values outside the enum, so the count is usable even before validate().
    default: return 1;
    }
}

// Resolves first, so that Automatic counts as supported; D3D12 and Metal resolve to themselves and
// don't.
bool isGraphicsAPISupported(GraphicsAPI api) { return resolveGraphicsAPI(api) == GraphicsAPI::Vulkan; }

GraphicsAPI resolveGraphicsAPI(GraphicsAPI api) { return api == GraphicsAPI::Automatic ? GraphicsAPI::Vulkan : api; }

// The crop isn't among the stored fields, so a successful read resets it to zero as well; a caller
// that wants to keep its crop has to put it back afterwards.
bool readUserConfiguration(UserConfiguration& configuration, std::istream& stream) {
    try {
        nlohmann::json file;
        stream >> file;
        // A missing "configuration" key gives all defaults, and a missing field gives that field's
        // default. Neither is an error. A field of the wrong type throws, as does a file whose top
        // level isn't an object.
        configuration = file.value("configuration", UserConfiguration());
    } catch (const nlohmann::json::exception& e) {
        std::fprintf(stderr, "JSON parsing error: %s\n", e.what());
        // One bad field discards the others too, so the caller gets the plain defaults and never a
        // mixture.
        configuration = {};
        return false;
    }
    return !stream.bad();
}

bool writeUserConfiguration(const UserConfiguration& configuration, std::ostream& stream) {
    // The width is the JSON library's indentation, four spaces a level. std::endl flushes, so that
    // an error in writing out the buffer shows in the check below.
    stream << std::setw(4) << nlohmann::json{{"configuration", configuration}} << std::endl;
    return !stream.bad();
}

} // namespace Ulvo
