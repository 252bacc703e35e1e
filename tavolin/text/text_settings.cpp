#include "tavolin/text/text_settings.h"

#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/channels.h"
#include "tavolin/document/layer_locks.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/interface/value_commands.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/text/text_fonts.h"
#include "tavolin/text/text_marks.h"
#include "tavolin/text/text_scripts.h"
#include "tavolin/text/text_undo.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/undo_commands.h"
#include "tavolin/undo/undo_steps.h"

#include <algorithm>
#include <utility>

namespace
{

constexpr int16_t missing_letters_message = 164;

struct TextTool {
    LetterStyle style;
    bool shows_layer = false; // its style; else that of the next new text
    TextPart part = TextPart::Fill;
    const text_cruiser* changing = nullptr; // has its undo step already
    UndoMarker before_change = 0;
};

TextTool& tool()
{
    static TextTool tool;
    return tool;
}

void redraw_controls()
{
    EnableObjects(shown_text_effect().blur_method != 0, objects::text_blur_direction, false);
    EnableObjects(tool().style.curve_mode != CurveMode::Straight, objects::text_curve_centering, false);
    for (int16_t id = objects::text_align; id <= objects::text_tracking; ++id)
        RedrawObjects(id, false);
    RedrawObjects(objects::text_color, false);
}

TextEffect LetterStyle::*effect_of(TextPart part)
{
    return part == TextPart::Fill ? &LetterStyle::fill : &LetterStyle::shadow;
}

void change_layer_style(text_cruiser& layer, const LetterStyle& wanted, ChangeStage stage)
{
    if (tool().changing != &layer && wanted == layer.text->style)
        return;
    DocumentChange change(*layer.text->document);
    if (tool().changing != &layer) {
        tool().before_change = undo_marker(*layer.text->document);
        prepare_undo_layers(int16_t(TextOpcode::Parameters), layer.text->document);
        undo_entry_save_text_style(layer);
    }
    tool().changing = stage == ChangeStage::Live ? &layer : nullptr;
    {
        const TextRedraw redraw(*layer.text);
        set_text_style(*layer.text, wanted);
    }
    change.IsDrawn();
    change.Finish();
    if (stage == ChangeStage::Final)
        record_text_parameter_change(layer);
    if (stage == ChangeStage::Final && layer.text->placement.TellMissingLetter())
        show_alert_message(missing_letters_message);
}

struct NewTexts {
    TNxFont* font;
    LetterStyle style;
    bool shows_layer;
};

NewTexts new_texts()
{
    return {current_font_entry(), tool().style, tool().shows_layer};
}

void set_new_texts(const NewTexts& wanted)
{
    set_style_of_new_texts(wanted.font, wanted.style);
    tool().shows_layer = wanted.shows_layer;
    if (wanted.shows_layer)
        show_text_controls(); // the script may have ended at another one
}

const KeptWhilePlaying<new_texts, set_new_texts> painters;

} // namespace

const LetterStyle& text_tool_style()
{
    return tool().style;
}

LetterStyle plain_text_style()
{
    LetterStyle style;
    style.font = current_font_entry();
    style.point_size = tool().style.LetterSize();
    style.Justify(tool().style.justification);
    style.fill.colour = current_colors().main.rgb;
    return style;
}

LetterStyle style_of_new_texts()
{
    LetterStyle style = tool().shows_layer ? plain_text_style() : tool().style;
    style.font = current_font_entry();
    style.fill.colour = current_colors().main.rgb;
    return style;
}

void set_style_of_new_texts(TNxFont* font, const LetterStyle& style)
{
    select_font_in_menu(font);
    tool().style = style;
    tool().shows_layer = false;
    redraw_controls();
}

void change_text_style(const TextStyleEdit& edit, ChangeStage stage)
{
    text_cruiser* const layer = current_text_layer(current_document());
    if (layer && text_is_locked(*layer)) {
        load_text_controls(*layer); // which go on showing what it has
        if (stage == ChangeStage::Final)
            refuse_locked_layer(layer);
        return;
    }
    edit(tool().style);
    if (layer) {
        LetterStyle wanted = layer->text->style;
        edit(wanted);
        change_layer_style(*layer, wanted, stage);
        tool().style = layer->text->style;
    }
    redraw_controls();
}

TextPart text_settings_for()
{
    return tool().part;
}

void set_text_settings_for(TextPart part)
{
    tool().part = part;
    redraw_controls();
}

const TextEffect& shown_text_effect()
{
    return tool().style.*effect_of(tool().part);
}

void change_text_effect(const std::function<void(TextEffect&)>& edit, ChangeStage stage)
{
    const auto effect = effect_of(tool().part);
    change_text_style([&](LetterStyle& style) { edit(style.*effect); }, stage);
}

void set_text_shadow_state(TextShadow state)
{
    const bool had_shadow = tool().style.shadow_method != TextShadow::None;
    change_text_style([&](LetterStyle& style) { style.shadow_method = state; });
    const bool has_shadow = tool().style.shadow_method != TextShadow::None;
    if (had_shadow != has_shadow)
        set_text_settings_for(has_shadow ? TextPart::Shadow : TextPart::Fill);
}

void reset_text_tool()
{
    set_text_settings_for(TextPart::Fill);
    change_text_style([](LetterStyle& style) {
        LetterStyle usual;
        usual.font = default_text_font();
        if (!style.IsMirrored())
            usual.ratio = style.ratio;
        usual.angle = style.angle;
        usual.slant = style.slant;
        usual.fill.colour = style.fill.colour;
        usual.fill.blur_method = style.fill.blur_method;
        usual.shadow = style.shadow;
        usual.shadow_x = style.shadow_x;
        usual.shadow_y = style.shadow_y;
        style = usual;
    });
    select_font_in_menu(tool().style.font);
    redraw_controls();
}

namespace
{

// Menus of layouts begin with the last of two or three choices.
template <int last, void (*choose)(int)>
void set_from_last(const palette_obj& sender)
{
    choose(last - std::clamp(int(sender.GetShortValue()), 0, last));
}

void choose_alignment(int how)
{
    change_text_style([=](LetterStyle& style) { style.Justify(how); });
}

constexpr auto set_align = set_from_last<2, choose_alignment>;
constexpr auto set_part = set_from_last<1, [](int part) { set_text_settings_for(TextPart(part)); }>;
constexpr auto set_shadow = set_from_last<2, [](int state) { set_text_shadow_state(TextShadow(state)); }>;

const ObjectValues shown = {
    {objects::text_align, holds_short, set_align},
    {objects::text_settings_for, holds_short, set_part},
    {objects::text_shadow_state, holds_short, set_shadow},
};
const ValueCommands values = {
    {471, holds_short, set_align},
    {472, nullptr, set_in_palette<objects::text_blur>},
    {473, nullptr, set_in_palette<objects::text_blur_direction>},
    {474, nullptr, set_in_palette<objects::text_composite_method>},
    {475, nullptr, set_in_palette<objects::text_curve_centering>},
    {476, nullptr, set_in_palette<objects::text_curve_style>},
    {477, nullptr, set_in_palette<objects::text_font>},
    {478, nullptr, set_in_palette<objects::text_leading>},
    {479, nullptr, set_in_palette<objects::text_opacity>},
    {480, nullptr, set_in_palette<objects::text_point_size>},
    {481, holds_short, set_part},
    {482, holds_short, set_shadow},
    {483, nullptr, set_in_palette<objects::text_tracking>},
    {591, nullptr, set_in_palette<objects::text_directional_blur>},
    {707, nullptr, [](const palette_obj&) { reset_text_tool(); }},
};

} // namespace

void load_text_controls(const text_cruiser& layer)
{
    if (tool().changing != &layer)
        tool().changing = nullptr;
    tool().style = layer.text->style;
    tool().shows_layer = true;
    select_font_in_menu(layer.text->style.font);
    redraw_controls();
}

void show_text_controls()
{
    canvas* const document = current_document();
    refresh_text_marks(document);
    if (const text_cruiser* const layer = current_text_layer(document))
        load_text_controls(*layer);
    else if (std::exchange(tool().shows_layer, false)) {
        tool().style = plain_text_style();
        set_text_settings_for(TextPart::Fill);
    }
}

void apply_color_to_text(bool live)
{
    const canvas* const document = current_document();
    const text_cruiser* const layer = current_text_layer(document);
    const uint32_t colour = current_colors().main.rgb;
    if (!layer || !layer->selected || text_is_locked(*layer) || tool().part != TextPart::Fill ||
        current_item_is_layer_mask(layer, document))
        return;
    if (layer->text->style.fill.colour != colour || (!live && tool().changing == layer))
        change_text_style([&](LetterStyle& style) { style.fill.colour = colour; },
                          live ? ChangeStage::Live : ChangeStage::Final);
}

void finish_text_change()
{
    const text_cruiser* const layer = current_text_layer(current_document());
    if (layer && tool().changing == layer)
        change_text_style([](LetterStyle&) {}, ChangeStage::Final);
}

void take_back_text_change()
{
    const text_cruiser* const layer = current_text_layer(current_document());
    if (!layer || tool().changing != layer)
        return;
    tool().changing = nullptr;
    undo_rollback_to(*layer->text->document, tool().before_change);
    show_text_controls();
}

void apply_shadow_color_to_text(uint32_t colour)
{
    const text_cruiser* const layer = current_text_layer(current_document());
    if (layer && layer->selected && tool().part == TextPart::Shadow)
        change_text_style([&](LetterStyle& style) { style.shadow.colour = colour; });
}

void scale_text_layer(text_cruiser& layer, double factor)
{
    undo_entry_save_text_style(layer);
    undo_entry_save_text_content(layer); // its curve
    text_block& text = *layer.text;
    LetterStyle& style = text.style;
    for (float* const length :
         {&style.point_size, &style.shadow_x, &style.shadow_y, &style.fill.blur, &style.shadow.blur})
        *length = float(*length * factor);
    text.curve.ScaleCurve(factor, factor);
    move_text_to(text, text.curve.Origin() * factor);
    show_text_controls();
}

void scale_letters(text_cruiser& layer, double factor)
{
    undo_entry_save_text_style(layer);
    layer.text->style.point_size = float(layer.text->style.point_size * factor);
}

void relayout_text_layers(canvas& document)
{
    for_each_layer_in(document, [](cruiser& object) {
        if (object.type == CruiserType::Text && static_cast<text_cruiser&>(object).text)
            lay_text_out(*static_cast<text_cruiser&>(object).text);
    });
    show_text_controls();
}
