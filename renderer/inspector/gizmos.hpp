/// Lines, spheres and handles in the game's scene, drawn behind the windows of the debug UI.
#pragma once

#include "renderer/common/math.hpp"

#include <optional>

namespace Ulvo {

class Gizmos {
public:
    /// How the scene is seen, and where on the screen: pixels of the UI.
    struct Scene {
        float4x4 view, projection;
        float2 position, size;
    };
    struct Ray {
        float3 origin, direction; // of length 1
    };

    /// To be called with each frame of the UI, before anything else. Without a scene nothing is drawn.
    void begin(const std::optional<Scene>& shown);

    bool isVisible() const { return scene.has_value(); }
    float3 cameraPosition() const;
    float3 viewDirection() const;
    Ray cursorRay() const;
    /// How large a thing at that point is that takes so much of the picture's height.
    float worldSize(float3 point, float partOfHeight) const;

    // Colours are red, green, blue and alpha. What lies behind the camera is cut off.
    void line(float3 from, float3 to, float4 color, float width = 1.5f);
    void circle(float3 center, float3 normal, float radius, float4 color);
    void filledSphere(float3 center, float radius, float4 color);
    void wireSphere(float3 center, float radius, float4 color);

    /// Three arrows to drag the point by. True while it moves.
    bool translate(float3& point);

private:
    std::optional<float2> project(float3 point) const;

    std::optional<Scene> scene;
    float4x4 camera = identityMatrix;
    int draggedAxis = -1;
    float grabbedAt = 0; // on the axis, from the point
};

/// Whether the ray meets the sphere in front of its origin.
bool intersects(const Gizmos::Ray& ray, float3 center, float radius);

} // namespace Ulvo
