#version 450

// One triangle that covers the viewport; (0, 0) is its upper left corner, (1, 1) the lower right one.
layout(location = 0) out vec2 uv;

void main() {
    uv = vec2(gl_VertexIndex << 1 & 2, gl_VertexIndex & 2);
    gl_Position = vec4(uv * 2.0 - 1.0, 0.0, 1.0);
}
