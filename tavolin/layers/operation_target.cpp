#include "tavolin/layers/operation_target.h"

#include "tavolin/document/canvas.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/rects.h"
#include "tavolin/layers/layer_dropping.h"
#include "tavolin/upcalls/selections.h"

namespace
{

bool has_shaped_selection(const picture& document)
{
    return document.selection_active && (document.selection_is_mask || any_selection_path_marked(&document));
}

// Canvas changes may leave a selection that reaches outside the picture.
Rect inside_databases(const Rect& area, const picture& target)
{
    const Rect all = target.Whole();
    const Rect common = common_rect(area, all);
    return is_empty_rect(common) ? Rect{} : common;
}

class TargetFinder
{
public:
    explicit TargetFinder(canvas& document) : m_document(document) {}

    OperationTarget target;

    void FindInDocument()
    {
        if (m_document.selection_active && m_document.selection_is_rect) {
            m_document.op_rect = inside_databases(m_document.op_rect, m_document);
            m_document.op_rect_layer = m_document.op_rect;
            target.rect_only = true;
            return;
        }
        if (has_shaped_selection(m_document)) {
            SetRect(m_document.mask_bounds);
            return;
        }
        target.whole = target.rect_only = true;
        SetRect(m_document.Whole());
    }

    void FindInLayer(cruiser& object)
    {
        target.layer_target = true;
        if (m_document.selection_active && m_document.selection_is_rect) {
            SetLayerRect(object, m_document.op_rect);
            target.rect_only = true;
            return;
        }
        if (has_shaped_selection(m_document)) {
            m_document.op_rect = m_document.mask_bounds;
            SetLayerRect(object, m_document.op_rect);
        } else {
            m_document.op_rect = get_layer_bounds(object);
            SetLayerRect(object, m_document.op_rect);
            target.rect_only = true;
            target.whole = object.type == CruiserType::Image && !is_reference_layer(static_cast<layer&>(object));
        }
        m_document.op_rect_window = m_document.PictureRectToVisibleWindowRect(&m_document.op_rect);
    }

private:
    void SetRect(const Rect& area)
    {
        m_document.op_rect = m_document.op_rect_layer = inside_databases(area, m_document);
        m_document.op_rect_window = m_document.PictureRectToVisibleWindowRect(&m_document.op_rect);
    }

    void SetLayerRect(cruiser& object, const Rect& area)
    {
        m_document.op_rect_layer = moved_rect(area, -object.origin_h, -object.origin_v);
        if (!is_painted_layer(object))
            return;
        auto& painted = static_cast<picture&>(object);
        m_document.op_rect_layer = inside_databases(m_document.op_rect_layer, painted);
        painted.op_rect_layer = m_document.op_rect_layer;
    }

    canvas& m_document;
};

} // namespace

OperationTarget get_operation_target(picture* holder, bool keep_floaters)
{
    if (!holder || !holder->is_canvas || !static_cast<canvas*>(holder)->view)
        return {};
    auto& document = static_cast<canvas&>(*holder);
    const channel_item* item = document.current_channel_item;
    const ChannelKind kind = item ? item->kind : ChannelKind::Composite;
    TargetFinder finder(document);
    if (kind == ChannelKind::DocumentChannel || !document.current_layer) {
        finder.target.mask_target = kind == ChannelKind::DocumentChannel;
        finder.FindInDocument();
        return finder.target;
    }
    if (!keep_floaters && document.current_layer->type == CruiserType::Image)
        drop_floaters(document);
    finder.target.mask_target = kind == ChannelKind::LayerTransparency || kind == ChannelKind::LayerMask;
    finder.FindInLayer(*document.current_layer);
    return finder.target;
}
