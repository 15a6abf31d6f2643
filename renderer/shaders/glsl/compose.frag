#version 450

layout(set = 0, binding = 0) uniform sampler gSampler;
layout(set = 0, binding = 2) uniform texture2D gDiffuse;
layout(set = 0, binding = 3) uniform texture2D gDirectLight;
layout(set = 0, binding = 4) uniform texture2D gIndirectLight;
layout(set = 0, binding = 5) uniform texture2D gReflection;
layout(set = 0, binding = 6) uniform texture2D gRefraction;
layout(set = 0, binding = 7) uniform texture2D gTransparent;

layout(location = 0) in vec2 uv;
layout(location = 0) out vec4 color;

void main() {
    vec4 diffuse = texture(sampler2D(gDiffuse, gSampler), uv);
    vec3 light = texture(sampler2D(gDirectLight, gSampler), uv).rgb + texture(sampler2D(gIndirectLight, gSampler), uv).rgb;
    vec4 transparent = texture(sampler2D(gTransparent, gSampler), uv);
    vec3 c = diffuse.rgb * light + texture(sampler2D(gReflection, gSampler), uv).rgb +
             texture(sampler2D(gRefraction, gSampler), uv).rgb;
    color = vec4(mix(c, transparent.rgb, transparent.a), diffuse.a);
}
