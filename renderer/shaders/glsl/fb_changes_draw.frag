#version 450
#extension GL_EXT_samplerless_texture_functions : require

// Draws what the console's processor changed in an image; DEPTH when it is a depth image.
layout(push_constant) uniform FbChangesDrawCommonCB { uvec2 Resolution; } gConstants;

layout(set = 0, binding = 1) uniform texture2D gColor;
layout(set = 0, binding = 2) uniform texture2D gDepth;
layout(set = 0, binding = 3) uniform utexture2D gBoolean;

layout(location = 0) in vec2 uv;
layout(location = 0) out vec4 color;

void main() {
    // Where only some samples of a pixel are covered, its centre can lie outside.
    ivec2 p = min(ivec2(uv * vec2(gConstants.Resolution)), ivec2(gConstants.Resolution) - 1);
    if (texelFetch(gBoolean, p, 0).r == 0u) discard;
#ifdef DEPTH
    color = vec4(0);
    gl_FragDepth = texelFetch(gDepth, p, 0).r;
#else
    color = texelFetch(gColor, p, 0);
#endif
}
