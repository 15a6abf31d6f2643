// The console's packed colours and depths.
const float byteToUnit = 1.0 / 255.0;

vec4 colorFromRGBA16(uint v) {
    uvec3 c = uvec3(v >> 11, v >> 6, v >> 1) & 31u;
    return vec4(vec3((c << 3) | (c >> 2)) * byteToUnit, float(v & 1u));
}

// An exponent of 3 bits, a mantissa of 11, and 2 bits of the depth's slope, which don't count.
float depthFrom16(uint v) {
    uint exponent = v >> 13 & 7u;
    uint mantissa = v >> 2 & 0x7FFu;
    uint depth18 = (mantissa << uint(max(6 - int(exponent), 0))) + 0x40000u - (0x40000u >> exponent);
    return float(depth18) / 262143.0;
}

uint depthTo16(float depth) {
    uint depth18 = uint(clamp(depth, 0.0, 1.0) * 262143.0 + 0.5);
    uint exponent = min(17u - uint(max(findMSB(~depth18 & 0x3FFFFu), 0)), 7u); // leading ones
    uint mantissa = depth18 >> uint(max(6 - int(exponent), 0)) & 0x7FFu;
    return exponent << 13 | mantissa << 2;
}
