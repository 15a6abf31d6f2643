/*
 * Looks up the factory that the product registered among the callbacks and lets it build the
 * renderer, whose ownership passes to the caller.
 */
#include "vesperin/renderer_context.hpp"

#include "vesperin/callbacks.hpp"

namespace vesperin::renderer {

std::unique_ptr<RendererContext> create_render_context(WindowHandle window, bool developer_mode) {
    const auto create = callbacks().renderer.create_render_context;
    if (!create) {
        show_error_message("[Error] The mandatory render callback `create_render_context` was not registered");
        exit_with_error();
    }
    return create(window, developer_mode);
}

} // namespace vesperin::renderer
