#include "tavolin/document/compositing/vector_output.h"

#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/impasto_runs.h"
#include "tavolin/document/compositing/layer_combine.h"
#include "tavolin/document/compositing/shape_text_drawing.h"
#include "tavolin/document/frisket.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/shape.h"
#include "tavolin/shapes/shape_drawing.h"
#include "tavolin/text/text_object.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace
{

constexpr uint16_t opaque = 0xFFFF;

// From the bottom up.
std::vector<cruiser*> all_layers(canvas& document)
{
    std::vector<cruiser*> layers;
    cruiser_iterator walk(document.members, false, true);
    while (cruiser* const item = walk.next())
        layers.push_back(item);
    return layers;
}

void set_mark(cruiser& object, bool as_pixels)
{
    object.flags =
        as_pixels ? object.flags | cruiser_flag::prints_as_pixels : object.flags & ~cruiser_flag::prints_as_pixels;
}

void forget_pictures(shape& object)
{
    release_cruiser(std::exchange(object.rendered, nullptr));
    release_cruiser(std::exchange(object.rendered_stroke, nullptr));
}

// Blurred letters, and shadows that fall into them.
bool has_soft_parts(const cruiser& object)
{
    const text_block* const text =
        object.type == CruiserType::Text ? static_cast<const text_cruiser&>(object).text : nullptr;
    return text && (text->style.fill.IsBlurred() || text->style.shadow_method == TextShadow::Inside ||
                    (has_shadow(*text) && text->style.shadow.IsBlurred()));
}

// Anything of pixels over it, hidden or not.
bool is_covered(const cruiser& object, std::vector<cruiser*>::const_iterator above,
                std::vector<cruiser*>::const_iterator end)
{
    return std::any_of(above, end, [&](const cruiser* other) {
        const bool pixels = !is_drawing(*other) || other->flags & cruiser_flag::prints_as_pixels;
        return pixels && !is_empty_rect(common_rect(object.bounds, other->bounds));
    });
}

bool is_plain_outline(const layer& object)
{
    const bool has_path = std::ranges::any_of(list_members<const frisket>(object.friskets), [](const frisket& path) {
        return path.flags & frisket_flag::active && !path.points.empty();
    });
    return has_path && object.opacity == opaque && object.composite_method == 0 && object.feather == 0;
}

} // namespace

bool layer_blends_with_below(const cruiser& object)
{
    if (object.IsHidden())
        return true;
    switch (object.type) {
    case CruiserType::Group:
        return false;
    case CruiserType::Shape: {
        const auto& drawn = static_cast<const shape&>(object);
        return (drawn.IsFilled() && (drawn.fill_opacity != opaque || !is_normal_method(drawn.FillMethod()))) ||
               (drawn.IsStroked() && (drawn.stroke_opacity != opaque || !is_normal_method(drawn.StrokeMethod())));
    }
    case CruiserType::Text: {
        const text_block* const text = static_cast<const text_cruiser&>(object).text;
        const auto shines = [](const TextEffect& part) {
            return part.opacity < 1 || !is_normal_method(part.composite_method);
        };
        return text && (shines(text->style.fill) || (has_shadow(*text) && shines(text->style.shadow)));
    }
    default: {
        const auto& pixels = static_cast<const layer&>(object);
        return pixels.masking_on || pixels.selection_is_mask || pixels.layer_mask || pixels.opacity != opaque ||
               pixels.composite_method != 0;
    }
    }
}

int plan_vector_output(canvas& document)
{
    const std::vector<cruiser*> layers = all_layers(document);
    for (cruiser* const object : layers)
        set_mark(*object, false);
    int vectors = 0;
    for (auto at = layers.end(); at != layers.begin();) {
        cruiser& object = **--at;
        bool as_pixels = false;
        if (is_drawing(object) && !object.IsHidden()) {
            if (object.type == CruiserType::Shape)
                forget_pictures(static_cast<shape&>(object));
            as_pixels = shows_relief(document) || is_covered(object, at + 1, layers.end()) ||
                        layer_blends_with_below(object) || has_soft_parts(object) || object.layer_mask;
        } else if (object.type == CruiserType::Image) {
            as_pixels = !is_plain_outline(static_cast<const layer&>(object));
        }
        set_mark(object, as_pixels);
        vectors += !as_pixels;
    }
    return vectors;
}

int render_shapes_for_output(canvas& document, ShapesToRender which)
{
    int made = 0;
    bool complete = true;
    for (cruiser* const object : all_layers(document)) {
        if (object->type != CruiserType::Shape || (object->IsHidden() && which != ShapesToRender::All) ||
            (which == ShapesToRender::Marked && !(object->flags & cruiser_flag::prints_as_pixels)))
            continue;
        auto& drawn = static_cast<shape&>(*object);
        if ((!drawn.IsFilled() && !drawn.IsStroked()) || drawn.points.size() < 2 || is_empty_rect(drawn.bounds))
            continue;
        forget_pictures(drawn);
        complete &= render_shape_pictures(drawn, drawn.rendered, drawn.rendered_stroke);
        made += (drawn.rendered != nullptr) + (drawn.rendered_stroke != nullptr);
        if (which != ShapesToRender::Marked)
            set_mark(drawn, true);
    }
    if (!complete)
        show_alert_message(message_out_of_memory);
    return made;
}

RenderedShapes::RenderedShapes(canvas& document)
    : m_document(document), m_rendered(render_shapes_for_output(document, ShapesToRender::All))
{
}

RenderedShapes::~RenderedShapes()
{
    if (m_rendered)
        plan_vector_output(m_document);
}
