#include "tavolin/views/document_overlays.h"

#include "platform/toolbox/quickdraw.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/views/edit_area.h"
#include "tavolin/views/tools/tool_holder.h"

namespace
{

constexpr int arm = 7;

// An angle whose corner lies outside of the layer's.
void invert_corner(Point corner, int towards_h, int towards_v)
{
    const int h = corner.h - (towards_h > 0 ? 2 : -1), v = corner.v - (towards_v > 0 ? 2 : -1);
    MoveTo(int16_t(h), int16_t(v));
    MacLineTo(int16_t(h + towards_h * arm), int16_t(v));
    MoveTo(int16_t(h), int16_t(v + towards_v));
    MacLineTo(int16_t(h), int16_t(v + towards_v * arm));
}

void invert_corners(const canvas& document, const Rect& layer)
{
    const auto in_window = [&](int16_t v, int16_t h) { return document.PictureToWindowPoint({v, h}); };
    invert_corner(in_window(layer.top, layer.left), 1, 1);
    invert_corner(in_window(layer.top, layer.right), -1, 1);
    invert_corner(in_window(layer.bottom, layer.left), 1, -1);
    invert_corner(in_window(layer.bottom, layer.right), -1, -1);
}

} // namespace

std::vector<Rect> layers_to_mark(const canvas& document)
{
    std::vector<Rect> marked;
    if (current_tool_kind() != ToolKind::LayerAdjuster || !document.current_layer || &document != current_document())
        return marked;
    for_each_selected_layer([&](cruiser& object) {
        if (!object.IsHidden())
            marked.push_back(get_layer_bounds(object));
    });
    return marked;
}

void draw_document_marks(DbryEditArea& area)
{
    PenNormal();
    PenMode(patXor);
    for (const Rect& layer : area.MarkedLayers())
        invert_corners(*area.GetPicture(), layer);
    PenNormal();
    Tools::ToolHolder::Instance().DrawFeedback(area);
}

bool window_marks_need_whole_view(const canvas& document)
{
    return document.current_layer != nullptr;
}
