#include "tavolin/text/text_controls.h"

#include "nxcore/fonts/font.h"
#include "platform/drawing/bitmap.h"
#include "platform/drawing/theme.h"
#include "platform/toolbox/text.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/colour/colour_choice.h"
#include "tavolin/colour/colour_return.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/document/canvas.h"
#include "tavolin/interface/button_item.h"
#include "tavolin/interface/choice_item.h"
#include "tavolin/interface/drop_down_list.h"
#include "tavolin/interface/method_pop_up.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/slider_item.h"
#include "tavolin/text/font_selector.h"
#include "tavolin/text/text_fonts.h"
#include "tavolin/text/text_marks.h"
#include "tavolin/text/text_settings.h"
#include "tavolin/upcalls/interface_state.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace
{

std::wstring controls_text(const wchar_t* key)
{
    return StringTable::Instance().Lookup(L"Text Controls", key);
}

// --- Sliders

enum class Unit { Points, Percent, Degrees, Pixels, Ems };

std::wstring value_text(float value, Unit unit)
{
    wchar_t text[32];
    constexpr const wchar_t* forms[] = {L"%.4g", L"%.0f%%", L"%.0f\u00B0", L"%.3g", L"%.2f"};
    const double factor = unit == Unit::Percent ? 100 : unit == Unit::Degrees ? 180 / std::numbers::pi : 1;
    std::swprintf(text, std::size(text), forms[int(unit)], value * factor);
    return text;
}

struct TextSliderRow {
    const wchar_t* title;
    int16_t object;
    Unit unit;
    float least, greatest;
    float step;      // values are multiples of it
    bool by_factors; // small values need finer steps
    float (*read)();
    void (*write)(LetterStyle& style, float value);
};

template <float LetterStyle::*value>
constexpr TextSliderRow style_slider(const wchar_t* title, int16_t object, Unit unit, float least, float greatest,
                                     float step, bool by_factors = false)
{
    return {title,
            object,
            unit,
            least,
            greatest,
            step,
            by_factors,
            [] { return text_tool_style().*value; },
            [](LetterStyle& style, float wanted) { style.*value = wanted; }};
}

template <float TextEffect::*value>
constexpr TextSliderRow effect_slider(const wchar_t* title, int16_t object, Unit unit, float greatest, float step)
{
    return {title,
            object,
            unit,
            0,
            greatest,
            step,
            false,
            [] { return shown_text_effect().*value; },
            [](LetterStyle& style, float wanted) {
                TextEffect& effect = text_settings_for() == TextPart::Fill ? style.fill : style.shadow;
                effect.*value = wanted;
            }};
}

class TextSlider : public SliderItem
{
public:
    explicit TextSlider(const TextSliderRow& row) : SliderItem(controls_text(row.title), row.object), m_row(row) {}

protected:
    NumberScale Scale() const override
    {
        const NumberForm form = m_row.unit == Unit::Percent   ? NumberForm::Percent
                                : m_row.unit == Unit::Degrees ? NumberForm::Degrees
                                                              : NumberForm::Number;
        return {m_row.least, m_row.greatest, form,
                m_row.by_factors ? NumberScale::Way::ByFactors : NumberScale::Way::Even, m_row.step};
    }
    float Number() const override { return m_row.read(); }
    std::wstring ValueText() const override { return value_text(m_row.read(), m_row.unit); }
    void Change(float number) override { Write(number, ChangeStage::Live); }
    void Finish() override { Write(m_row.read(), ChangeStage::Final); }

private:
    void Write(float value, ChangeStage stage) const
    {
        change_text_style([&](LetterStyle& style) { m_row.write(style, value); }, stage);
    }

    const TextSliderRow m_row;
};

constexpr float degree = float(std::numbers::pi / 180);
constexpr TextSliderRow point_size = {L"Size",
                                      objects::text_point_size,
                                      Unit::Points,
                                      4,
                                      500,
                                      0.5f,
                                      true,
                                      [] { return text_tool_style().LetterSize(); },
                                      [](LetterStyle& style, float size) { style.SetLetterSize(size); }};
constexpr TextSliderRow tracking =
    style_slider<&LetterStyle::tracking>(L"Tracking", objects::text_tracking, Unit::Ems, -0.5f, 2, 0.01f);
constexpr TextSliderRow leading =
    style_slider<&LetterStyle::leading>(L"Leading", objects::text_leading, Unit::Ems, 0.1f, 4, 0.05f);
constexpr TextSliderRow centering =
    style_slider<&LetterStyle::centering>(L"Centering", objects::text_curve_centering, Unit::Percent, 0, 1, 0.01f);
constexpr TextSliderRow opacity =
    effect_slider<&TextEffect::opacity>(L"Opacity", objects::text_opacity, Unit::Percent, 1, 0.01f);
constexpr TextSliderRow blur = effect_slider<&TextEffect::blur>(L"Blur", objects::text_blur, Unit::Pixels, 100, 0.5f);
constexpr TextSliderRow blur_direction = effect_slider<&TextEffect::motion_direction>(
    L"Blur Direction", objects::text_blur_direction, Unit::Degrees, 360 * degree, degree);

// --- Choices; the greatest number comes first

std::unique_ptr<PaletteItem> make_choice(const wchar_t* title, int16_t object, std::vector<const wchar_t*> texts,
                                         ChoiceItem::Source source)
{
    std::vector<ChoiceItem::Choice> choices;
    for (const wchar_t* const text : texts)
        choices.push_back({int16_t(choices.size()), controls_text(text)});
    return std::make_unique<ChoiceItem>(title ? controls_text(title) : std::wstring(), std::move(choices),
                                        std::move(source), object);
}

std::unique_ptr<PaletteItem> make_settings_choice()
{
    return make_choice(
        L"Settings For", objects::text_settings_for, {L"Letters", L"Shadow"},
        {[] { return int16_t(text_settings_for()); }, [](int16_t part) { set_text_settings_for(TextPart(part)); }});
}

std::unique_ptr<PaletteItem> make_align_choice()
{
    return make_choice(L"Align", objects::text_align, {L"Left", L"Centre", L"Right"},
                       {[] { return int16_t(std::min(text_tool_style().justification, 2)); },
                        [](int16_t how) { change_text_style([=](LetterStyle& style) { style.Justify(how); }); }});
}

std::unique_ptr<PaletteItem> make_shadow_choice()
{
    return make_choice(L"Shadow", objects::text_shadow_state, {L"No Shadow", L"Below", L"Inside"},
                       {[] { return int16_t(text_tool_style().shadow_method); },
                        [](int16_t state) { set_text_shadow_state(TextShadow(state)); }});
}

std::unique_ptr<PaletteItem> make_curve_choice()
{
    return make_choice(
        L"Curve", objects::text_curve_style, {L"Straight", L"Upright", L"Turning"},
        {[] { return int16_t(text_tool_style().curve_mode); },
         [](int16_t mode) { change_text_style([=](LetterStyle& style) { style.curve_mode = CurveMode(mode); }); }});
}

std::unique_ptr<PaletteItem> make_blur_choice()
{
    return make_choice(
        L"Blur Kind", objects::text_directional_blur, {L"All Around", L"Directional"},
        {[] { return int16_t(shown_text_effect().blur_method != 0); },
         [](int16_t method) { change_text_effect([=](TextEffect& effect) { effect.blur_method = method; }); }});
}

class TextMethodPopUp : public MethodPopUp
{
public:
    TextMethodPopUp() : MethodPopUp(objects::text_composite_method) {}

protected:
    int16_t Method() const override { return shown_text_effect().composite_method; }
    void Choose(int16_t method) override
    {
        change_text_effect([=](TextEffect& effect) { effect.composite_method = method; });
    }
};

// --- Font, colour and angle

// Each font shows itself.
std::shared_ptr<const NativeBitmap> font_sample(const TNxFont& font)
{
    constexpr int width = 150, height = 30;
    auto picture = std::make_shared<NativeBitmap>(theme::scaled(width), theme::scaled(height));
    Graphics graphics(picture->Pixels());
    graphics.SetFont(
        {font.faceName.GetWide(), float(theme::scaled(20)), font.weight, bool(font.style & kNxFontItalic)});
    graphics.DrawString(controls_text(L"Sample"), {0, 0, float(picture->Width()), float(picture->Height())},
                        theme::text, {Align::Near, Align::Centre, false, false, false});
    return picture;
}

class FontList : public CDropDownListControl
{
public:
    FontList() : CDropDownListControl(objects::text_font) {}
    std::wstring HelpText() const override { return controls_text(L"Font"); }

protected:
    CellInfo CurrentCell() const override
    {
        const TNxFont* const font = text_tool_style().font ? text_tool_style().font : current_font_entry();
        return font ? NameOf(*font) : CellInfo{};
    }

    std::vector<CellInfo> Cells() const override
    {
        std::vector<CellInfo> cells;
        for (const TNxFont* const font : font_menu()) {
            cells.push_back(NameOf(*font));
            cells.back().sample = font_sample(*font);
            cells.back().sample_fits = true;
        }
        if (offered_fonts().size() > font_menu().size()) {
            CellInfo others;
            others.name = other_fonts;
            get_ind_string_w(others.label, 3002, 1);
            cells.push_back(others);
        }
        return cells;
    }

    void SelectionChanged(const CellInfo& chosen) override
    {
        if (chosen.name == other_fonts) {
            choose_font_in_dialog();
            return;
        }
        TNxFont* const font = find_text_font(TNxStringUTF8(chosen.name));
        select_font_in_menu(font);
        change_text_style([=](LetterStyle& style) { style.font = font; });
    }

private:
    static CellInfo NameOf(const TNxFont& font)
    {
        return {font.fullName.GetUTF8(), font.fullName.GetWide(), nullptr, nullptr};
    }

    static constexpr const char* other_fonts = "\n"; // no font is called that
};

// Of the letters or their shadow.
class TextColour : public PaletteItem
{
public:
    TextColour() : PaletteItem(objects::text_color) {}
    std::wstring HelpText() const override { return controls_text(L"Color"); }

    void Draw(Graphics& graphics) override
    {
        graphics.FillRect(Place(), 0xFF000000 | Colour());
        graphics.FrameRect(Place(), theme::border);
    }

    void Click(const EventRecord&) override
    {
        uint32_t chosen = 0;
        if (!pick_color_dialog(Colour(), chosen))
            return;
        if (text_settings_for() == TextPart::Shadow)
            apply_shadow_color_to_text(chosen);
        else {
            select_main_color(true);
            set_selected_color_rgb(chosen);
        }
    }

private:
    static uint32_t Colour()
    {
        const text_cruiser* const layer = current_text_layer(current_document());
        return layer && layer->selected ? shown_text_effect().colour : current_colors().main.rgb;
    }
};

class AngleReadout : public PaletteItem
{
public:
    AngleReadout() : PaletteItem(objects::text_angle) {}

    void Draw(Graphics& graphics) override
    {
        if (!current_text_layer(current_document()))
            return;
        const int degrees = int(std::lround(text_tool_style().angle * 180 / std::numbers::pi));
        std::wstring text;
        get_ind_string_w(text, 400, 106);
        const std::wstring number = std::to_wstring(std::clamp(degrees, 0, 359));
        const size_t place = text.find(L"%d");
        text = place == std::wstring::npos ? text + number : text.replace(place, 2, number);
        const RECT& area = Place();
        graphics.SetFont({{}, float(theme::scaled(theme::text_size))});
        graphics.DrawString(
            controls_text(L"Angle") + L"  " + text,
            {float(area.left), float(area.top), float(area.right - area.left), float(area.bottom - area.top)},
            theme::text, {Align::Near, Align::Centre, false, true, false});
    }
};

std::unique_ptr<PaletteItem> make_slider(const TextSliderRow& row)
{
    return std::make_unique<TextSlider>(row);
}

} // namespace

std::vector<PropertyItem> make_text_items()
{
    static const int listener = listen_to_colors([] {
        static uint32_t seen = 0;
        const uint32_t before = std::exchange(seen, main_color_choices());
        if (menu_bar_is_modal())
            return; // a dialog works on the document
        if (seen != before)
            apply_color_to_text(current_colors().tracking);
        else if (!current_colors().tracking)
            finish_text_change();
    });
    (void)listener; // as long as the program runs
    const std::vector<PropertySection> text = {PropertySection::Text};
    std::vector<PropertyItem> items;
    items.push_back({std::make_unique<FontList>(), 170, text});
    items.push_back({make_slider(point_size), 100, text});
    items.push_back({make_align_choice(), 110, text});
    items.push_back({make_shadow_choice(), 130, text});
    items.push_back({make_settings_choice(), 100, text});
    items.push_back({std::make_unique<TextColour>(), 30, text});
    return items;
}

std::vector<TextControlRow> make_text_rows()
{
    constexpr int control_height = 38, line_height = 24;
    std::vector<TextControlRow> rows;
    const auto add = [&](int height, std::unique_ptr<PaletteItem> first, std::unique_ptr<PaletteItem> second = nullptr,
                         std::unique_ptr<PaletteItem> third = nullptr) {
        TextControlRow& row = rows.emplace_back();
        row.height = height;
        for (std::unique_ptr<PaletteItem>* const item : {&first, &second, &third})
            if (*item)
                row.items.push_back(std::move(*item));
    };
    add(control_height, make_slider(tracking), make_slider(leading));
    add(control_height, make_curve_choice());
    add(control_height, make_settings_choice(), make_slider(opacity));
    add(control_height, make_blur_choice(), make_slider(blur));
    add(control_height, make_slider(centering), make_slider(blur_direction));
    add(line_height, std::make_unique<TextMethodPopUp>(), std::make_unique<AngleReadout>(),
        std::make_unique<ButtonItem>("Reset", controls_text(L"Reset"), [](const EventRecord&) { reset_text_tool(); }));
    return rows;
}
