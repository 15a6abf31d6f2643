layout(set = RT_PARAMS_SET, binding = RT_PARAMS_BINDING, std140, row_major) uniform RtParams {
    mat4 view, viewI, projection, projectionI, viewProj, prevViewProj;
    vec4 cameraU, cameraV, cameraW, viewport, resolution;
    vec4 ambientBaseColor, ambientNoGIColor, eyeLightDiffuseColor, eyeLightSpecularColor;
    vec2 pixelJitter;
    float fovRadians, nearDist, farDist;
    float giDiffuseStrength, giBackgroundStrength;
    float motionBlurStrength;
    float tonemapExposure, tonemapWhite, tonemapBlack;
    uint diSamples, giSamples, diReproject, giReproject;
    uint binaryLockMask, maxLights, motionBlurSamples, lightsCount, interleavedRastersCount;
    int visualizationMode;
};
