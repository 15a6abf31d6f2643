/*
 * Draws handles and helper shapes over the picture with ImGui's background list, and lets the
 * mouse drag a point along the world's axes. begin sets the scene and its inverse view, on which
 * the other methods rely, so it comes first in each frame of the UI. Shapes are cut into lines,
 * which line clips and project turns into window positions. A drag lives across frames in
 * draggedAxis and grabbedAt.
 */
#include "renderer/inspector/gizmos.hpp"

#include <imgui.h>

#include <numbers>

namespace Ulvo {

namespace {

constexpr float nearest = 1e-3f; // clip space w that still counts as in front of the camera

ImU32 packed(float4 color) { return ImGui::ColorConvertFloat4ToU32({color.x, color.y, color.z, color.w}); }

float3 normalized(float3 v) { return v / length(v); }

} // namespace

// Compares the squared distance between centre and ray with the squared radius; the direction must
// have length 1. With the centre at {3, 0, 4} from the origin and the direction {0, 0, 1}, 25 - 16
// = 9, a hit from radius 3. A centre behind the origin never hits.
bool intersects(const Gizmos::Ray& ray, float3 center, float radius) {
    const float3 away = center - ray.origin;
    const float along = dot(away, ray.direction);
    return along > 0 && dot(away, away) - along * along <= radius * radius;
}

void Gizmos::begin(const std::optional<Scene>& shown) {
    scene = shown;
    if (scene) camera = inverse(scene->view);
    else draggedAxis = -1;
}

float3 Gizmos::cameraPosition() const { return xyz(camera[3]); }
float3 Gizmos::viewDirection() const { return -normalized(xyz(camera[2])); }

Gizmos::Ray Gizmos::cursorRay() const {
    if (!scene) return {{}, {0, 0, -1}};
    const ImVec2 mouse = ImGui::GetIO().MousePos;
    const float x = (mouse.x - scene->position.x) / scene->size.x * 2 - 1;
    const float y = 1 - (mouse.y - scene->position.y) / scene->size.y * 2;
    // Dividing by the projection's scales undoes it for a point at depth 1. The w of 0 keeps the
    // camera's position out of the direction.
    const float4 towards = {x / scene->projection[0][0], y / scene->projection[1][1], -1, 0};
    return {cameraPosition(), normalized(xyz(towards * camera))};
}

float Gizmos::worldSize(float3 point, float partOfHeight) const {
    if (!scene) return 0;
    // At distance 1 the view is 2 / projection[1][1] high. With a scale of 2, a distance of 10 and
    // a part of 0.12, the result is 1.2.
    return partOfHeight * 2 / std::abs(scene->projection[1][1]) * length(point - cameraPosition());
}

std::optional<float2> Gizmos::project(float3 point) const {
    const float4 clip = extend(point, 1) * scene->view * scene->projection;
    if (clip.w < nearest) return std::nullopt;
    return scene->position + scene->size * float2{clip.x / clip.w * 0.5f + 0.5f, 0.5f - clip.y / clip.w * 0.5f};
}

void Gizmos::line(float3 from, float3 to, float4 color, float width) {
    if (!scene) return;
    const float4x4 toClip = scene->view * scene->projection;
    const float a = (extend(from, 1) * toClip).w, b = (extend(to, 1) * toClip).w;
    if (a < nearest && b < nearest) return;
    const float3 whole = to - from;
    // Moves the end behind the camera along the line to twice the limit, so that rounding does not
    // make project reject it. From w -1 to 1 that is 0.501 of the way.
    if (a < nearest) from = from + whole * ((nearest * 2 - a) / (b - a));
    if (b < nearest) to = to - whole * ((nearest * 2 - b) / (a - b));
    const auto start = project(from), end = project(to);
    if (start && end)
        ImGui::GetBackgroundDrawList()->AddLine({start->x, start->y}, {end->x, end->y}, packed(color), width);
}

void Gizmos::circle(float3 center, float3 normal, float radius, float4 color) {
    constexpr int segments = 64;
    const float3 along = normalized(normal);
    // A normal close to the y axis needs another helper, as the cross product would shrink towards
    // zero.
    const float3 side = normalized(cross(along, std::abs(along.y) < 0.9f ? float3{0, 1, 0} : float3{1, 0, 0}));
    const float3 other = cross(along, side);
    float3 last = center + side * radius;
    for (int i = 1; i <= segments; ++i) {
        const float angle = 2 * std::numbers::pi_v<float> * float(i) / segments;
        const float3 next = center + (side * std::cos(angle) + other * std::sin(angle)) * radius;
        line(last, next, color);
        last = next;
    }
}

void Gizmos::filledSphere(float3 center, float radius, float4 color) {
    if (!scene) return;
    if (const auto place = project(center))
        ImGui::GetBackgroundDrawList()->AddCircleFilled(
            {place->x, place->y}, radius / std::max(worldSize(center, 1), 1e-6f) * scene->size.y, packed(color));
}

void Gizmos::wireSphere(float3 center, float radius, float4 color) {
    for (const float3 axis : {float3{1, 0, 0}, float3{0, 1, 0}, float3{0, 0, 1}}) circle(center, axis, radius, color);
}

bool Gizmos::translate(float3& point) {
    if (!scene) return false;
    const float reach = worldSize(point, 0.12f);
    const Ray ray = cursorRay();
    // Where on the axis through the point the cursor is nearest.
    const auto nearestOn = [&](float3 axis) {
        const float3 away = point - ray.origin;
        const float b = dot(axis, ray.direction), apart = 1 - b * b;
        // Looking along the axis, no place on it is clearly nearest, and the division would blow
        // up.
        return apart < 1e-4f ? 0 : (b * dot(ray.direction, away) - dot(axis, away)) / apart;
    };
    if (!ImGui::IsMouseDown(ImGuiMouseButton_Left)) draggedAxis = -1;

    bool moved = false;
    for (int i = 0; i < 3; ++i) {
        float3 axis{};
        axis[i] = 1;
        const float place = nearestOn(axis);
        if (draggedAxis == i) {
            moved = place != grabbedAt;
            // The place is measured from the point itself, so after this step the cursor is at
            // grabbedAt again, and a resting mouse moves nothing.
            point = point + axis * (place - grabbedAt);
        }
        const bool isHovered = place > 0 && place < reach * 1.1f && !ImGui::GetIO().WantCaptureMouse &&
                               intersects(ray, point + axis * place, reach * 0.08f);
        // The first axis hit takes the click; the others wait until the button is released.
        if (isHovered && draggedAxis < 0 && ImGui::IsMouseClicked(ImGuiMouseButton_Left))
            draggedAxis = i, grabbedAt = place;
        float4 color{0.2f, 0.2f, 0.2f, 1};
        color[i] = 1;
        if (isHovered || draggedAxis == i) color = {1, 1, 0.4f, 1};
        line(point, point + axis * reach, color, 3);
        filledSphere(point + axis * reach, reach * 0.06f, color);
    }
    return moved;
}

} // namespace Ulvo
