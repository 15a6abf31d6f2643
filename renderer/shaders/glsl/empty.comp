#version 450

// Keeps the GPU from slowing down between frames.
void main() {}
