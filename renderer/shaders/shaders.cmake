# The shaders of the renderer by their names in the code, each with its source in glsl/ and what is defined for it. A list
# becomes a header, "shaders/LIST.hpp", with the words of each shader.
function(embed_shaders list)
    set(header "// The shaders of renderer/shaders/glsl, compiled.\n#pragma once\n\n#include <cstdint>\n#include <span>\n\nnamespace Ulvo::Shaders {\n")
    foreach(shader ${ARGN})
        separate_arguments(shader)
        list(POP_FRONT shader name source)
        string(REGEX REPLACE ".*\\." "" stage ${source})
        set(entry_vert VSMain)
        set(entry_frag PSMain)
        set(entry_comp CSMain)
        house_shader(renderer_shaders ${name} ${CMAKE_SOURCE_DIR}/renderer/shaders/glsl/${source} ${entry_${stage}} ${shader})
        string(APPEND header "inline constexpr uint32_t ${name}Words[] = {\n#include \"shaders/${name}.inc\"\n};\n"
            "inline constexpr std::span<const uint32_t> ${name} = ${name}Words;\n")
    endforeach()
    string(APPEND header "} // namespace Ulvo::Shaders\n")
    file(CONFIGURE OUTPUT ${CMAKE_BINARY_DIR}/shaders/${list}.hpp CONTENT "${header}" @ONLY)
endfunction()

embed_shaders(library_shaders
    "FullscreenVS fullscreen.vert"
    "BicubicCS bicubic.comp"
    "BoxFilterCS box_filter.comp"
    "ComposePS compose.frag"
    "EmptyCS empty.comp"
    "FbChangesCountClearCS fb_changes_count_clear.comp"
    "FbChangesDecodeAllCS fb_changes_decode.comp"
    "FbChangesDecodeDiffCS fb_changes_decode.comp DIFF"
    "FbChangesDrawColorPS fb_changes_draw.frag"
    "FbChangesDrawDepthPS fb_changes_draw.frag DEPTH"
    "FbReinterpretCS fb_reinterpret.comp"
    "FbWriteColorCS fb_write_color.comp"
    "FbWriteDepthCS fb_write_depth.comp"
    "FbWriteDepthMSCS fb_write_depth.comp MULTISAMPLED"
    "HistogramAverageCS histogram_average.comp"
    "HistogramClearCS histogram_clear.comp"
    "HistogramSetCS histogram_set.comp"
    "LuminanceHistogramCS luminance_histogram.comp"
    "PostProcessPS post_process.frag"
    "RSPModifyCS rsp_modify.comp"
    "RSPProcessCS rsp_process.comp"
    "RSPSmoothNormalCS rsp_smooth_normal.comp"
    "RSPVertexTestZCS rsp_vertex_test_z.comp"
    "RSPVertexTestZMSCS rsp_vertex_test_z.comp MULTISAMPLED"
    "RSPWorldCS rsp_world.comp"
    "TextureCopyPS texture_copy.frag"
    "TextureDecodeCS texture_decode.comp"
    "TextureFilterCS texture_filter.comp"
    "VideoInterfacePS video_interface.frag"
    "VideoInterfaceWholePS video_interface.frag WHOLE_SCALE"
    "VideoInterfacePixelScalingPS video_interface.frag PIXEL_SCALING"
    "VisualizationPS visualization.frag"
    "ColorToDepthCopyPS depth_color_copy.frag TO_DEPTH"
    "ColorToDepthCopyMS2PS depth_color_copy.frag TO_DEPTH SAMPLES=2"
    "ColorToDepthCopyMS4PS depth_color_copy.frag TO_DEPTH SAMPLES=4"
    "ColorToDepthCopyMS8PS depth_color_copy.frag TO_DEPTH SAMPLES=8"
    "DepthToColorCopyPS depth_color_copy.frag"
    "DepthToColorCopyMS2PS depth_color_copy.frag SAMPLES=2"
    "DepthToColorCopyMS4PS depth_color_copy.frag SAMPLES=4"
    "DepthToColorCopyMS8PS depth_color_copy.frag SAMPLES=8"
    "Resolve2PS resolve.frag SAMPLES=2"
    "Resolve4PS resolve.frag SAMPLES=4"
    "Resolve8PS resolve.frag SAMPLES=8")

# Pixel shaders twice: for one array with the textures of a frame, and for those of a draw alone.
embed_shaders(ubershaders
    "UberVS raster.vert UBER FLAT"
    "UberPS raster.frag UBER FLAT"
    "UberMSPS raster.frag UBER FLAT MULTISAMPLED"
    "UberBoundPS raster.frag UBER FLAT BOUND"
    "UberBoundMSPS raster.frag UBER FLAT BOUND MULTISAMPLED"
    "PostBlendAddPS post_blend.frag"
    "PostBlendSubtractPS post_blend.frag SUBTRACT"
    "PostBlendSubtractOnlyPS post_blend.frag SUBTRACT_ONLY")

embed_shaders(raster_templates
    "RasterVS raster.vert"
    "RasterFlatVS raster.vert FLAT"
    "RasterPS raster.frag"
    "RasterFlatPS raster.frag FLAT"
    "RasterMSPS raster.frag MULTISAMPLED"
    "RasterFlatMSPS raster.frag FLAT MULTISAMPLED"
    "RasterBoundPS raster.frag BOUND"
    "RasterFlatBoundPS raster.frag FLAT BOUND"
    "RasterBoundMSPS raster.frag BOUND MULTISAMPLED"
    "RasterFlatBoundMSPS raster.frag FLAT BOUND MULTISAMPLED"
    "RasterReplacedPS raster.frag REPLACED"
    "RasterFlatReplacedPS raster.frag FLAT REPLACED"
    "RasterReplacedMSPS raster.frag REPLACED MULTISAMPLED"
    "RasterFlatReplacedMSPS raster.frag FLAT REPLACED MULTISAMPLED"
    "RasterReplacedBoundPS raster.frag REPLACED BOUND"
    "RasterFlatReplacedBoundPS raster.frag FLAT REPLACED BOUND"
    "RasterReplacedBoundMSPS raster.frag REPLACED BOUND MULTISAMPLED"
    "RasterFlatReplacedBoundMSPS raster.frag FLAT REPLACED BOUND MULTISAMPLED")

# The tests specialise the templates themselves.
