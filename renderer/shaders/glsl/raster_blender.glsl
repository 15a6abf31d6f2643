// The console's blender: P * A + M * B, once or twice. The colour in memory is only known to the GPU's own blender, so a
// value is carried as a colour and, in w, the share of memory to add to it.
struct BlenderInputs {
    vec3 blendColor, fogColor;
    float pixelAlpha, fogAlpha, shadeAlpha;
};

vec4 blenderColor(uint select, vec4 pixel, BlenderInputs i) {
    vec4 c = pixel;
    if (select == 1u) c = vec4(0, 0, 0, 1);
    if (select == 2u) c = vec4(i.blendColor, 0);
    if (select == 3u) c = vec4(i.fogColor, 0);
    return c;
}

// Selectors are P, A, M, B. Where B is the alpha in memory, 1 - A has to do.
vec4 blend(uvec4 select, vec4 pixel, BlenderInputs i) {
    float a = i.pixelAlpha;
    if (select.y == 1u) a = i.fogAlpha;
    if (select.y == 2u) a = i.shadeAlpha;
    if (select.y == 3u) a = 0.0;
    float b = select.w == 3u ? 0.0 : select.w == 2u ? 1.0 : 1.0 - a;
    return blenderColor(select.x, pixel, i) * a + blenderColor(select.z, pixel, i) * b;
}

vec4 blendCycles(RenderParams rp, vec3 color, BlenderInputs i) {
    uint L = rp.omL;
    uvec4 first = uvec4(L >> 30, L >> 26, L >> 22, L >> 18) & 3u, second = uvec4(L >> 28, L >> 24, L >> 20, L >> 16) & 3u;
    vec4 pixel = vec4(color, 0.0);
    uvec4 last = first;
    if (cycleType(rp) == cycleTwo) {
        pixel = blend(first, pixel, i);
        last = second;
    }
    bool forced = (L & 0x4000u) != 0u; // else only partly covered pixels would be blended
    return forced ? blend(last, pixel, i) : blenderColor(last.x, pixel, i);
}
