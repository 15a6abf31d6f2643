// The console's colour combiner: (a - b) * c + d for colour and alpha, once or twice.
struct CombinerInputs {
    vec4 combined, texel0, texel1, primitive, shade, environment;
    vec3 keyCenter, keyScale;
    float lodFraction, primitiveLODFraction, noise, k4, k5;
};

vec3 commonColor(uint select, CombinerInputs i) {
    vec3 c = vec3(0);
    switch (select) {
    case 0u: c = i.combined.rgb; break;
    case 1u: c = i.texel0.rgb; break;
    case 2u: c = i.texel1.rgb; break;
    case 3u: c = i.primitive.rgb; break;
    case 4u: c = i.shade.rgb; break;
    case 5u: c = i.environment.rgb; break;
    }
    return c;
}

vec3 colorA(uint select, CombinerInputs i) {
    vec3 c = commonColor(select, i);
    if (select == 6u) c = vec3(1);
    if (select == 7u) c = vec3(i.noise);
    return c;
}

vec3 colorB(uint select, CombinerInputs i) {
    vec3 c = commonColor(select, i);
    if (select == 6u) c = i.keyCenter;
    if (select == 7u) c = vec3(i.k4);
    return c;
}

vec3 colorC(uint select, CombinerInputs i) {
    vec3 c = commonColor(select, i);
    switch (select) {
    case 6u: c = i.keyScale; break;
    case 7u: c = vec3(i.combined.a); break;
    case 8u: c = vec3(i.texel0.a); break;
    case 9u: c = vec3(i.texel1.a); break;
    case 10u: c = vec3(i.primitive.a); break;
    case 11u: c = vec3(i.shade.a); break;
    case 12u: c = vec3(i.environment.a); break;
    case 13u: c = vec3(i.lodFraction); break;
    case 14u: c = vec3(i.primitiveLODFraction); break;
    case 15u: c = vec3(i.k5); break;
    }
    return c;
}

vec3 colorD(uint select, CombinerInputs i) { return select == 6u ? vec3(1) : commonColor(select, i); }

float alphaABD(uint select, CombinerInputs i) {
    float a = 0.0;
    switch (select) {
    case 0u: a = i.combined.a; break;
    case 1u: a = i.texel0.a; break;
    case 2u: a = i.texel1.a; break;
    case 3u: a = i.primitive.a; break;
    case 4u: a = i.shade.a; break;
    case 5u: a = i.environment.a; break;
    case 6u: a = 1.0; break;
    }
    return a;
}

float alphaC(uint select, CombinerInputs i) {
    float a = alphaABD(select, i);
    if (select == 0u) a = i.lodFraction;
    if (select == 6u) a = i.primitiveLODFraction;
    return a;
}

vec4 combine(uvec4 color, uvec4 alpha, CombinerInputs i) {
    return vec4((colorA(color.x, i) - colorB(color.y, i)) * colorC(color.z, i) + colorD(color.w, i),
                (alphaABD(alpha.x, i) - alphaABD(alpha.y, i)) * alphaC(alpha.z, i) + alphaABD(alpha.w, i));
}

// Results have 9 bits, of which the console takes a quarter for values below 0 and a quarter for those above 1.
vec4 wrapResult(vec4 v) { return v - 2.0 * floor((v + 0.5) * 0.5); }

vec4 combineFirst(RenderParams rp, CombinerInputs i) {
    uint L = rp.ccL, H = rp.ccH;
    return wrapResult(combine(uvec4(L >> 20 & 15u, H >> 28, L >> 15 & 31u, H >> 15 & 7u),
                              uvec4(L >> 12 & 7u, H >> 12 & 7u, L >> 9 & 7u, H >> 9 & 7u), i));
}

vec4 combineLast(RenderParams rp, CombinerInputs i) {
    uint L = rp.ccL, H = rp.ccH;
    return clamp(wrapResult(combine(uvec4(L >> 5 & 15u, H >> 24 & 15u, L & 31u, H >> 6 & 7u),
                                    uvec4(H >> 21 & 7u, H >> 3 & 7u, H >> 18 & 7u, H & 7u), i)),
                 0.0, 1.0);
}
