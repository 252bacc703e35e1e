#include "tavolin/brushes/control_items.h"

#include "bristlon/shared/fixed_math.h"
#include "nxcore/strings/wide_string.h"
#include "platform/drawing/control_parts.h"
#include "platform/toolbox/events.h"
#include "platform/toolbox/menus.h"
#include "platform/toolbox/quickdraw.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/brushes/brush_controls.h"
#include "tavolin/brushes/brush_selection.h"
#include "tavolin/brushes/variant_swap.h"
#include "tavolin/interface/pop_up_menu.h"
#include "tavolin/interface/slider_item.h"

#include <algorithm>

namespace
{

constexpr int16_t choices_menu = 5300;
constexpr float endless_way = 10;

class ControlSlider : public SliderItem
{
public:
    explicit ControlSlider(const BrushControl& control)
        : SliderItem(control_text(control.title), control.object), m_control(control)
    {
    }

protected:
    std::wstring Title() const override
    {
        const bool in_rgb = brush_in_hand().color_variability_type == ColorVariabilityType::RGB;
        return m_control.title_in_rgb && in_rgb ? control_text(m_control.title_in_rgb) : SliderItem::Title();
    }
    NumberScale Scale() const override
    {
        return {m_control.range.least, m_control.range.greatest, m_control.range.form};
    }
    float Number() const override { return float(brush_control_value(m_control.id) / 65536.0); }
    void Change(float number) override { set_brush_control(m_control.id, nearest_fixed(number)); }
    void Finish() override { commit_brush_control(m_control.id); }

private:
    const BrushControl& m_control;
};

class ValueSlider : public SliderItem
{
public:
    explicit ValueSlider(const BrushValue& value) : SliderItem(control_text(value.title), value.object), m_value(value)
    {
    }

protected:
    NumberScale Scale() const override
    {
        return {m_value.least, m_value.greatest, m_value.form,
                m_value.by_factors ? NumberScale::Way::ByFactors : NumberScale::Way::Even};
    }
    float Number() const override { return m_value.get(); }
    void Change(float number) override { m_value.set(number); }
    void Finish() override { m_value.commit(); }

private:
    const BrushValue m_value;
};

class CheckBoxItem : public PaletteItem
{
public:
    explicit CheckBoxItem(SwitchRow wanted)
        : PaletteItem(wanted.object), m_row(std::move(wanted)), m_title(control_text(m_row.title))
    {
    }

    void Draw(Graphics& graphics) override
    {
        PartState state;
        state.disabled = !IsEnabled();
        state.pressed = m_pressed;
        state.checked = m_row.is_on();
        draw_check_box(graphics, Place(), m_title, state);
    }

    void Click(const EventRecord& event) override
    {
        Point mouse = event.where;
        m_pressed = true;
        Redraw(true);
        while (follow_mouse(mouse))
            if (m_pressed != Holds(mouse)) {
                m_pressed = !m_pressed;
                Redraw(true);
            }
        if (std::exchange(m_pressed, false) && event.message != kTipBounced)
            m_row.turn(!m_row.is_on());
        ShowChange();
    }

    bool HasStateValue() const override { return true; }
    bool GetState() const override { return m_row.is_on(); }
    bool AsksForValue() const override { return true; }
    bool Take(const palette_obj& sender) override
    {
        if (!IsEnabled() || !sender.HasStateValue())
            return false;
        m_row.turn(sender.GetState());
        Redraw(false);
        return true;
    }

private:
    const SwitchRow m_row;
    const std::wstring m_title;
    bool m_pressed = false;
};

// One of several values, in a pop-up menu.
class ChoiceMenuItem : public PaletteItem
{
public:
    explicit ChoiceMenuItem(ChoiceRow wanted)
        : PaletteItem(wanted.object), m_row(std::move(wanted)), m_title(control_text(m_row.title))
    {
    }

    void Draw(Graphics& graphics) override
    {
        const RECT field = Field();
        graphics.SetFont({{}, float(theme::scaled(theme::text_size))});
        graphics.DrawString(m_title,
                            {float(Place().left), float(Place().top), float(field.left - Place().left),
                             float(Place().bottom - Place().top)},
                            IsEnabled() ? theme::text : theme::disabled_text,
                            {Align::Near, Align::Centre, false, true, false});
        PartState state;
        state.disabled = !IsEnabled();
        std::wstring chosen;
        for (const Choice& choice : m_row.choices())
            if (choice.value == m_row.current())
                chosen = choice.text;
        draw_pop_up(graphics, field, chosen, state);
    }

    void Click(const EventRecord&) override
    {
        const std::vector<Choice> choices = m_row.choices();
        PopUpMenu menu;
        int16_t chosen = 1;
        for (const Choice& choice : choices) {
            menu.Add(choice.text);
            if (choice.value == m_row.current()) {
                chosen = menu.Count();
                menu.Check(chosen);
            }
        }
        Point corner = {int16_t(Field().top), int16_t(Field().left)};
        LocalToGlobal(&corner);
        const int16_t item = menu.Choose(corner, chosen);
        if (item > 0)
            m_row.choose(choices[size_t(item - 1)].value);
        ShowChange();
    }

    bool HasShortValue() const override { return true; }
    int16_t GetShortValue() const override { return int16_t(m_row.current()); }
    bool AsksForValue() const override { return true; }
    bool Take(const palette_obj& sender) override
    {
        const auto holds = [&](const Choice& choice) { return choice.value == sender.GetShortValue(); };
        if (!IsEnabled() || !sender.HasShortValue() || std::ranges::none_of(m_row.choices(), holds))
            return false;
        m_row.choose(sender.GetShortValue());
        Redraw(false);
        return true;
    }

private:
    RECT Field() const
    {
        RECT field = Place();
        field.left += (field.right - field.left) * 2 / 5;
        return field;
    }

    const ChoiceRow m_row;
    const std::wstring m_title;
};

class SectionTitle : public PaletteItem
{
public:
    explicit SectionTitle(const std::wstring& title) : m_title(title) {}

    void Draw(Graphics& graphics) override
    {
        const RECT& place = Place();
        constexpr int top_of_palette = 12;
        if (place.top > theme::scaled(top_of_palette)) // only between sections
            graphics.FillRect({place.left, place.top, place.right, place.top + theme::scaled(1)}, theme::soft_border);
        graphics.SetFont({{}, float(theme::scaled(theme::text_size)), 700});
        graphics.DrawString(
            m_title,
            {float(place.left), float(place.top), float(place.right - place.left), float(place.bottom - place.top)},
            theme::text, {Align::Near, Align::Far, false, true, false});
    }

private:
    const std::wstring m_title;
};

} // namespace

std::unique_ptr<PaletteItem> make_control_slider(const BrushControl& control)
{
    return std::make_unique<ControlSlider>(control);
}

std::unique_ptr<PaletteItem> make_value_slider(const BrushValue& value)
{
    return std::make_unique<ValueSlider>(value);
}

std::unique_ptr<PaletteItem> make_check_box(SwitchRow row)
{
    return std::make_unique<CheckBoxItem>(std::move(row));
}

std::unique_ptr<PaletteItem> make_control_check_box(const BrushControl& control)
{
    const uint16_t id = control.id;
    return make_check_box({control.title, [id] { return brush_control_value(id) != 0; },
                           [id](bool on) {
                               set_brush_control(id, on);
                               commit_brush_control(id);
                           },
                           control.object});
}

std::unique_ptr<PaletteItem> make_choice(ChoiceRow row)
{
    return std::make_unique<ChoiceMenuItem>(std::move(row));
}

std::unique_ptr<PaletteItem> make_control_choice(const BrushControl& control, VariantNames names, int offset,
                                                 bool (*suits)(int value))
{
    ChoiceRow row;
    row.title = control.title;
    row.object = control.object;
    row.choices = [=] {
        std::vector<Choice> choices;
        for (const VariantName& name : names)
            if (!suits || suits(name.value))
                choices.push_back({name.value - offset, choice_text(name.text)});
        return choices;
    };
    row.current = [id = control.id] { return int(brush_control_value(id)); };
    row.choose = [id = control.id](int value) {
        set_brush_control(id, value);
        commit_brush_control(id);
        tell_brush_listeners(); // other rows may have a meaning now
    };
    return make_choice(std::move(row));
}

std::unique_ptr<PaletteItem> make_section_title(const std::wstring& title)
{
    return std::make_unique<SectionTitle>(title);
}

std::wstring control_text(const wchar_t* key)
{
    return StringTable::Instance().Lookup(L"Brush Controls", key);
}

std::wstring choice_text(const char* name)
{
    const std::wstring key = utf8_to_w(name);
    if (StringTable::Instance().Contains(L"Brush Choices", key))
        return StringTable::Instance().Lookup(L"Brush Choices", key);
    std::wstring text;
    for (size_t i = 0; i < key.size(); ++i) {
        const bool starts_word = i > 0 && std::iswupper(wint_t(key[i])) && std::iswlower(wint_t(key[i - 1]));
        text += starts_word ? std::wstring(L" ") + key[i] : std::wstring(1, key[i]);
    }
    return text;
}
