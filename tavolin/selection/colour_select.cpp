#include "tavolin/selection/colour_select.h"

#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/pascal_strings.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/composited_pixels.h"
#include "tavolin/document/pixels/colour_blending.h"
#include "tavolin/document/rects.h"
#include "tavolin/effects/effect_dialog.h"
#include "tavolin/layers/plugin_layers.h"
#include "tavolin/masks/computed_masks.h"
#include "tavolin/masks/mask_colour.h"
#include "tavolin/scripts/script_text.h"

#include "platform/toolbox/windows.h"

#include <algorithm>
#include <cstdio>
#include <memory>

namespace
{

constexpr uint16_t range_opcode = 109;
constexpr Fixed one = 0x10000;

uint8_t value_of(const ColourRangeWeights& weights, uint32_t pixel, bool inverted)
{
    const Fixed weight = weights.Of(pixel);
    return uint8_t(std::min(inverted ? weight : one - weight, 0xFFFF) >> 8);
}

ComputeValues values_of(const ColourRange& range, bool inverted)
{
    const auto weights = std::make_shared<ColourRangeWeights>(range);
    return [weights, inverted](const ComputedRun& run) {
        std::ranges::transform(run.pixels, run.values.begin(),
                               [&](uint32_t pixel) { return value_of(*weights, pixel, inverted); });
    };
}

// --- Script commands: "color_select" and "color_mask"

struct RangeKey {
    const char* word;
    Fixed& (*field)(ColourRange& range);
};
constexpr RangeKey range_keys[] = {
    {"hf", [](ColourRange& range) -> Fixed& { return range.hue.width; }},
    {"he", [](ColourRange& range) -> Fixed& { return range.hue.feather; }},
    {"sf", [](ColourRange& range) -> Fixed& { return range.saturation.width; }},
    {"se", [](ColourRange& range) -> Fixed& { return range.saturation.feather; }},
    {"vf", [](ColourRange& range) -> Fixed& { return range.lightness.width; }},
    {"ve", [](ColourRange& range) -> Fixed& { return range.lightness.feather; }},
};

constexpr int32_t record_length = 38;

void record_color_range(bool of_mask, ColourRange range, bool inverted)
{
    record_script_header({range_opcode, of_mask, record_length});
    for (const RangeKey& key : range_keys)
        record_script_long(key.field(range));
    record_script_long(int32_t(range.colour));
    record_script_short(inverted);
}

bool parse_range(const ScriptCall& call)
{
    ColourRange range;
    uint32_t colour = 0;
    int16_t inverted = 0;
    for (const RangeKey& key : range_keys)
        if (!call.text->ReadFixed(key.word, key.field(range), 0, 1))
            return false;
    if (!call.text->ReadColour(colour) || !call.text->ReadShort("inv", inverted, 0, 255) || !call.text->ExpectEnd())
        return false;
    session_put_header(*call.session, {range_opcode, call.first_mark, record_length});
    for (const RangeKey& key : range_keys)
        session_put_long(*call.session, key.field(range));
    session_put_long(*call.session, int32_t(colour));
    session_put_short(*call.session, inverted);
    return true;
}

bool print_range(bool of_mask, ColourRange range, int16_t inverted)
{
    std::string line = of_mask ? "color_mask" : "color_select";
    char part[80];
    for (const RangeKey& key : range_keys) {
        std::snprintf(part, sizeof part, " %s %10.5f", key.word, key.field(range) / 65536.0);
        line += part;
    }
    return script_print_line(line + ' ' + script_colour(range.colour) + " inv " + std::to_string(inverted));
}

// A record may hold any numbers.
void keep_in_range(ColourRange& range)
{
    for (ColourBand* const band : {&range.hue, &range.saturation, &range.lightness}) {
        band->width = std::clamp(band->width, 0, 2 * one);
        band->feather = std::clamp(band->feather, 0, one);
    }
}

bool range_command(const ScriptCall& call)
{
    if (call.mode == ScriptMode::Register) {
        register_script_keyword_unique("color_select", range_command, false);
        register_script_keyword_unique("color_mask", range_command, true);
        register_script_opcode(range_opcode, range_command, ScriptNeeds::Picture);
        return true;
    }
    if (call.mode == ScriptMode::ParseText)
        return parse_range(call);
    if (call.mode == ScriptMode::Describe)
        return session_skip_record(*call.session, call.header);
    ColourRange range;
    int32_t colour = 0;
    int16_t inverted = 0;
    const bool complete =
        std::ranges::all_of(range_keys,
                            [&](const RangeKey& key) { return session_get_long(*call.session, key.field(range)); }) &&
        session_get_long(*call.session, colour) && session_get_short(*call.session, inverted);
    if (!complete)
        return false;
    range.colour = uint32_t(colour) & 0xFFFFFF;
    const bool of_mask = call.header.word2 & 1;
    if (call.mode == ScriptMode::PrintText)
        return print_range(of_mask, range, inverted);
    keep_in_range(range);
    (of_mask ? mask_colour_range : select_colour_range)(*current_document(), range, inverted != 0);
    return true;
}

const ScriptCommands commands = {range_command};

// --- The dialog

// What becomes selected, or what the new channel protects, lies under the colour of masks.
EffectWork show_range(const ColourRange& range, const int16_t& inverted)
{
    return [&](EffectSurface& surface) {
        const ColourRangeWeights weights(range);
        const uint32_t protecting = mask_display_color();
        return change_pixels(surface, [&](uint32_t pixel) {
            const int value = std::max<int>(value_of(weights, pixel, inverted), int(pixel >> 24));
            return blend_pixels(pixel_over_white(pixel), protecting, uint16_t(0xFFFF - 257 * value));
        });
    };
}

constexpr int16_t masking = 64, selecting = 65; // titles

bool run_range_dialog(int16_t title, const EffectTarget& target, ColourRange& range, int16_t& inverted)
{
    constexpr int16_t dialog_id = 139, interface_texts = 400, get_cached_color_cursor = 204;
    enum Item : int16_t {
        kPreview = 3,
        kFirstSlider = 4,
        kInverted = 10,
        kProtecting = 11,
        kProtectedLabel = 12,
        kSelectedLabel = 13,
    };
    constexpr int16_t protecting_prompt = 187;
    EffectDialog dialog(dialog_id, show_range(range, inverted), target);
    if (!dialog.IsReady())
        return false;
    SetWTitle(dialog.Dialog(), PascalName(indexed_text(interface_texts, title)).text);
    dialog.ShowItem(title == selecting ? kProtectedLabel : kSelectedLabel, false);
    dialog.shows_target_alone = true; // what lies over it would hide what is selected
    dialog.AddPreview(kPreview);
    for (size_t i = 0; i < std::size(range_keys); ++i) { // widths and their soft parts take turns
        const Fixed most = i % 2 ? one : 2 * one;
        dialog.AddSlider(int16_t(kFirstSlider + i), {0, most, one / 256}, range_keys[i].field(range),
                         slider_text_percent);
    }
    dialog.AddCheckBox(kInverted, inverted);
    uint32_t protecting = mask_display_color();
    dialog.AddColour(kProtecting, protecting, protecting_prompt);
    dialog.changed = [&] {
        if (protecting != mask_display_color())
            set_mask_display_colour(protecting);
    };
    dialog.AddPicturePlaces(get_cached_color_cursor, [&](Point place) {
        range.colour = get_composited_pixel(&target.Document(), place.h, place.v) & 0xFFFFFF;
        set_selected_color_rgb(range.colour);
    });
    return dialog.Run();
}

void ask_for_range(canvas& document, int16_t title,
                   void (*use)(canvas& document, const ColourRange& range, bool inverted))
{
    static ColourRange last_range;
    static int16_t last_inverted = 0;
    picture* const source = committed_picture(document);
    if (!source)
        return;
    ColourRange range = last_range;
    int16_t inverted = last_inverted;
    range.colour = current_colors().main.rgb;
    const Rect shown = moved_rect(document.Whole(), -source->origin_h, -source->origin_v); // layers may reach beyond
    if (!run_range_dialog(title, EffectTarget(document, *source, shown), range, inverted))
        return;
    last_range = range;
    last_inverted = inverted;
    use(document, range, inverted != 0);
}

} // namespace

void select_colour_range(canvas& document, const ColourRange& range, bool inverted)
{
    const picture* const source = committed_picture(document);
    if (source && compute_selection(document, *source, int16_t(range_opcode), values_of(range, inverted)))
        record_color_range(false, range, inverted);
}

void mask_colour_range(canvas& document, const ColourRange& range, bool inverted)
{
    const picture* const source = committed_picture(document);
    if (source &&
        compute_channel(document, *source, int16_t(range_opcode), ChannelTarget::New, values_of(range, inverted)))
        record_color_range(true, range, inverted);
}

void select_colour_range_command(canvas& document)
{
    ask_for_range(document, selecting, select_colour_range);
}

void mask_colour_range_command(canvas& document)
{
    ask_for_range(document, masking, mask_colour_range);
}
