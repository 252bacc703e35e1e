#include "tavolin/painting/wash_question.h"

#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/brushes/methods.h"
#include "tavolin/brushes/variant_kinds.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/channels.h"
#include "tavolin/document/wet_paint.h"
#include "tavolin/painting/engine_state.h"
#include "tavolin/painting/paint_target.h"
#include "tavolin/painting/stroke_state.h"

namespace
{

constexpr int seen_difference = 48; // less, and a pencil line is as dark as it would be anyway

// Blenders and cloners take what they find, so white stands for them.
uint32_t colour_of_stroke()
{
    const BrushVariant& variant = current_variant();
    const bool has_own_colour = variant.resat > 0 && !variant.clone_sample && !is_cloning_method(variant);
    return has_own_colour ? current_colors().main.rgb & 0xFFFFFF : 0xFFFFFF;
}

bool wash_hides(uint32_t colour, const picture& target, Point place)
{
    uint32_t seen = colour;
    apply_wet_paint(target, place.v - paint_target_origin_v(&target), place.h - paint_target_origin_h(&target), 1,
                    &seen);
    for (int shift = 0; shift < 24; shift += 8)
        if (int(colour >> shift & 255) - int(seen >> shift & 255) > seen_difference)
            return true;
    return false;
}

} // namespace

bool asked_about_wet_wash(Point place)
{
    static const picture* left_wet = nullptr;
    canvas* const document = current_document();
    picture* const target = current_paint_layer();
    if (!document || !target || !has_wet_paint(*target)) {
        left_wet = nullptr;
        return false;
    }
    const channel_item* const channel = document->current_channel_item;
    const bool paints_channel = channel && channel->kind >= ChannelKind::DocumentChannel;
    const BrushVariant& variant = current_variant();
    if (paints_channel || is_digital_wet_method(variant) || variant.dab_type == DabType::Eraser || target == left_wet ||
        !wash_hides(colour_of_stroke(), *target, place))
        return false;
    constexpr int yes = 1;
    if (message_box_by_key("Dry Wet Wash", MessageBoxType::YesNo) == yes)
        dry_wet_paint(*document, *target);
    else
        left_wet = target;
    return true;
}
