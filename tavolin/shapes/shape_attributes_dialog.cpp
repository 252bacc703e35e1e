#include "tavolin/shapes/shape_attributes.h"

#include "platform/drawing/theme.h"
#include "platform/toolbox/events.h"
#include "platform/toolbox/pictures.h"
#include "platform/toolbox/port_scopes.h"
#include "platform/toolbox/quickdraw.h"
#include "platform/toolbox/windows.h"
#include "tavolin/base/dialogs/dialog_handler.h"
#include "tavolin/base/dialogs/dialog_slider.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/pascal_strings.h"
#include "tavolin/base/toolbox/port_colours.h"
#include "tavolin/colour/colour_choice.h"
#include "tavolin/colour/lent_colours.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/layer_locks.h"
#include "tavolin/interface/palette_item.h"
#include "tavolin/shapes/point_selection.h"
#include "tavolin/shapes/shape_preferences.h"
#include "tavolin/undo/undo_commands.h"
#include "tavolin/upcalls/interface_state.h"

#include <array>
#include <memory>
#include <optional>

namespace
{

constexpr int16_t selected_dialog = 305, default_dialog = 316;
constexpr int16_t texts = 1, untitled = 6, stroke_prompt = 535, fill_prompt = 536;
constexpr Fixed one = 0x10000;

enum Item : int16_t {
    kStrokeColour = 3,
    kStroked = 4,
    kStrokeOpacity = 5,
    kFirstCap = 6,
    kFirstJoin = 9,
    kStrokeWidth = 12,
    kMiterLimit = 13,
    kFillColour = 14,
    kFilled = 15,
    kFillOpacity = 16,
    kNonZero = 17,
    kEvenOdd = 18,
    kFlatness = 19,
    kName = 20,
    kUseForNew = 21,
};

Fixed from_opacity(uint16_t opacity)
{
    return opacity == 0xFFFF ? one : opacity;
}

uint16_t to_opacity(Fixed value)
{
    return uint16_t(std::min<Fixed>(value, 0xFFFF));
}

std::string slider_text_whole(Fixed value)
{
    return std::to_string((value + one / 2) >> 16);
}

// One of several pictures, of which the one that holds is framed.
struct PictureItem {
    int16_t item;
    int16_t picture;
    ShapeAttribute attribute;
    int16_t value;
};
constexpr PictureItem pictures[] = {
    {6, 6016, ShapeAttribute::Cap, 0},
    {7, 6017, ShapeAttribute::Cap, 1},
    {8, 6018, ShapeAttribute::Cap, 2},
    {9, 6019, ShapeAttribute::Join, 0},
    {10, 6020, ShapeAttribute::Join, 1},
    {11, 6021, ShapeAttribute::Join, 2},
    {kNonZero, 6010, ShapeAttribute::EvenOdd, 0},
    {kEvenOdd, 6011, ShapeAttribute::EvenOdd, 1},
};

const PictureItem* picture_item(int16_t item)
{
    for (const PictureItem& picture : pictures)
        if (picture.item == item)
            return &picture;
    return nullptr;
}

// Changes of the selected shapes show at once.
class LookDialog : public CDialogHandler
{
public:
    // Without a document: of new shapes.
    LookDialog(canvas* document, const CommonLook& start)
        : CDialogHandler({.dialog = document ? selected_dialog : default_dialog}), m_document(document), m_common(start)
    {
        if (!IsOpen())
            return;
        for (const PictureItem& picture : pictures)
            InstallUserItem(picture.item);
        InstallUserItem(kStrokeColour);
        InstallUserItem(kFillColour);
        const auto shown = [this](ShapeAttribute which, Fixed value) { return m_common.Agrees(which) ? value : 0; };
        const ShapeLook& look = m_common.look;
        m_values = {shown(ShapeAttribute::StrokeOpacity, from_opacity(look.stroke_opacity)),
                    shown(ShapeAttribute::StrokeWidth, look.stroke_width),
                    shown(ShapeAttribute::MiterLimit, look.miter_limit),
                    shown(ShapeAttribute::FillOpacity, from_opacity(look.fill_opacity)),
                    shown(ShapeAttribute::Flatness, look.flatness * one)};
        AddSlider(0, kStrokeOpacity, {0, one, one / 256}, slider_text_percent, ShapeAttribute::StrokeOpacity);
        AddSlider(1, kStrokeWidth, {0, 50 * one, one / 100}, slider_text_2dp, ShapeAttribute::StrokeWidth);
        AddSlider(2, kMiterLimit, {0, 50 * one, one / 10}, slider_text_1dp, ShapeAttribute::MiterLimit);
        AddSlider(3, kFillOpacity, {0, one, one / 256}, slider_text_percent, ShapeAttribute::FillOpacity);
        AddSlider(4, kFlatness, {0, 100 * one, one}, slider_text_whole, ShapeAttribute::Flatness);
        ShowSwitches();
        ShowName();
        m_edits_stroke = !IsCommonlyOn(ShapeAttribute::Filled, look.filled) &&
                         IsCommonlyOn(ShapeAttribute::Stroked, look.stroked) &&
                         IsCommonlyOn(ShapeAttribute::StrokeWidth, look.stroke_width > 0);
        m_colours.emplace(look.stroke_colour, look.fill_colour,
                          [this](bool is_main, uint32_t colour) { TakeColour(is_main, colour); });
        select_main_color(m_edits_stroke);
    }

    const ShapeLook& Look() const { return m_common.look; }
    const ShapeAttributeSet& Changed() const { return m_changed; }

private:
    void AddSlider(size_t index, int16_t item, const DialogSlider::Range& range, DialogSlider::ValueText text,
                   ShapeAttribute which)
    {
        m_sliders[index] = std::make_unique<DialogSlider>(Dialog(), item, range, m_values[index], text);
        m_sliders[index]->changed = [this, which] { TakeSliders(which); };
    }

    bool IsCommonlyOn(ShapeAttribute which, bool on) const { return on && m_common.Agrees(which); }

    void ShowSwitches()
    {
        SetControlValue(kStroked, IsCommonlyOn(ShapeAttribute::Stroked, m_common.look.stroked));
        SetControlValue(kFilled, IsCommonlyOn(ShapeAttribute::Filled, m_common.look.filled));
    }

    void ShowName()
    {
        std::wstring name = utf8_to_w(m_common.look.name);
        if (!m_document) {
            HideItem(kName);
            HideItem(kName + 2); // its title
            HideItem(kUseForNew);
            return;
        }
        if (!m_common.Agrees(ShapeAttribute::Name))
            get_ind_string_w(name, texts, untitled);
        uint8_t text[256];
        wstring_to_pstring(name, text);
        SetItemText(kName, text);
    }

    void Change(ShapeAttribute which)
    {
        m_common.agreed.set(size_t(which));
        m_changed.set(size_t(which));
        if (m_document)
            change_look(*m_document, m_common.look, only(which));
    }

    void TakeSliders(ShapeAttribute which)
    {
        ShapeLook& look = m_common.look;
        switch (which) {
        case ShapeAttribute::StrokeOpacity:
            look.stroke_opacity = to_opacity(m_values[0]);
            break;
        case ShapeAttribute::StrokeWidth:
            look.stroke_width = m_values[1];
            break;
        case ShapeAttribute::MiterLimit:
            look.miter_limit = m_values[2];
            break;
        case ShapeAttribute::FillOpacity:
            look.fill_opacity = to_opacity(m_values[3]);
            break;
        default:
            look.flatness = int16_t((m_values[4] + one / 2) >> 16);
            break;
        }
        Change(which);
    }

    // The Colors palette goes on with it.
    void EditColour(bool of_stroke, const EventRecord& event)
    {
        const bool twice = is_double_click(std::exchange(m_last_click, event), event) && of_stroke == m_edits_stroke;
        m_edits_stroke = of_stroke;
        select_main_color(of_stroke);
        ShowColours();
        if (twice && of_stroke)
            ChooseColour(m_common.look.stroke_colour, stroke_prompt, ShapeAttribute::StrokeColour);
        else if (twice)
            ChooseColour(m_common.look.fill_colour, fill_prompt, ShapeAttribute::FillColour);
    }

    // That the painter chose in the palette: main ones are for strokes.
    void TakeColour(bool is_main, uint32_t colour)
    {
        m_edits_stroke = is_main;
        (is_main ? m_common.look.stroke_colour : m_common.look.fill_colour) = colour;
        Change(is_main ? ShapeAttribute::StrokeColour : ShapeAttribute::FillColour);
        ShowColours();
    }

    void ShowColours()
    {
        const CurrentPort port(Dialog());
        DrawItem(kStrokeColour);
        DrawItem(kFillColour);
    }

    void ChooseColour(uint32_t& colour, int16_t prompt, ShapeAttribute which)
    {
        uint8_t text[256];
        get_ind_string(text, texts, prompt);
        if (!pick_color_dialog(colour, colour, text))
            return;
        m_colours->Show(m_common.look.stroke_colour, m_common.look.fill_colour);
        Change(which);
        DrawDialog(Dialog());
    }

    void ChoosePicture(const PictureItem& picture)
    {
        ShapeLook& look = m_common.look;
        if (picture.attribute == ShapeAttribute::Cap)
            look.cap = picture.value;
        else if (picture.attribute == ShapeAttribute::Join)
            look.join = picture.value;
        else
            look.even_odd = picture.value != 0;
        Change(picture.attribute);
        DrawDialog(Dialog());
    }

    bool Holds(const PictureItem& picture) const
    {
        const ShapeLook& look = m_common.look;
        const int16_t value = picture.attribute == ShapeAttribute::Cap    ? look.cap
                              : picture.attribute == ShapeAttribute::Join ? look.join
                                                                          : int16_t(look.even_odd);
        return m_common.Agrees(picture.attribute) && value == picture.value;
    }

    void DrawItem(int16_t item) override
    {
        Rect place = {};
        GetDialogItem(Dialog(), item, nullptr, nullptr, &place);
        if (const PictureItem* const picture = picture_item(item))
            DrawChoice(*picture, place);
        else if (item == kStrokeColour)
            DrawColour(place, m_common.look.stroke_colour, ShapeAttribute::StrokeColour, m_edits_stroke);
        else if (item == kFillColour)
            DrawColour(place, m_common.look.fill_colour, ShapeAttribute::FillColour, !m_edits_stroke);
        rgb_fore_color(0);
        PenNormal();
    }

    void DrawChoice(const PictureItem& choice, const Rect& place) const
    {
        Rect inner = place;
        MacInsetRect(&inner, 2, 2);
        if (const PicHandle picture = GetPicture(choice.picture))
            DrawPicture(picture, &inner);
        rgb_fore_color((Holds(choice) ? theme::accent : theme::face) & 0xFFFFFF);
        PenSize(2, 2);
        FrameRect(&place);
    }

    void DrawColour(Rect place, uint32_t colour, ShapeAttribute which, bool is_edited) const
    {
        const bool is_common = m_common.Agrees(which);
        rgb_fore_color((is_edited ? theme::accent : theme::border) & 0xFFFFFF);
        FrameRect(&place);
        MacInsetRect(&place, 1, 1);
        rgb_fore_color((is_edited ? theme::accent : theme::face) & 0xFFFFFF);
        FrameRect(&place);
        MacInsetRect(&place, 1, 1);
        rgb_fore_color(is_common ? colour : theme::field & 0xFFFFFF);
        PaintRect(&place);
        if (is_common)
            return;
        rgb_fore_color(theme::border & 0xFFFFFF);
        MoveTo(place.left, place.top);
        MacLineTo(int16_t(place.right - 1), int16_t(place.bottom - 1));
        MoveTo(int16_t(place.right - 1), place.top);
        MacLineTo(place.left, int16_t(place.bottom - 1));
    }

    Request ItemHit(int16_t item, const EventRecord& event) override
    {
        ShapeLook& look = m_common.look;
        constexpr int16_t slider_items[] = {kStrokeOpacity, kStrokeWidth, kMiterLimit, kFillOpacity, kFlatness};
        for (size_t i = 0; i < std::size(slider_items); ++i)
            if (item == slider_items[i]) {
                Point place = event.where;
                GlobalToLocal(&place);
                m_sliders[i]->TrackClick(place);
                return Request::GoOn;
            }
        if (const PictureItem* const picture = picture_item(item))
            ChoosePicture(*picture);
        else if (item == kStrokeColour || item == kFillColour)
            EditColour(item == kStrokeColour, event);
        else if (item == kStroked)
            Toggle(look.stroked, ShapeAttribute::Stroked);
        else if (item == kFilled)
            Toggle(look.filled, ShapeAttribute::Filled);
        else if (item == kUseForNew)
            set_default_look(look);
        return Request::GoOn;
    }

    // On, where the shapes did not agree.
    void Toggle(bool& value, ShapeAttribute which)
    {
        value = !m_common.Agrees(which) || !value;
        Change(which);
        ShowSwitches();
    }

    bool Accept() override
    {
        if (!m_document)
            return true;
        uint8_t text[256];
        GetItemText(kName, text);
        const std::string name = pstring_to_string(text);
        if (name.empty())
            return false;
        std::wstring unnamed;
        get_ind_string_w(unnamed, texts, untitled);
        const bool is_new =
            m_common.Agrees(ShapeAttribute::Name) ? name != m_common.look.name : name != w_to_utf8(unnamed);
        if (is_new) {
            m_common.look.name = name;
            Change(ShapeAttribute::Name);
        }
        return true;
    }

    canvas* const m_document;
    CommonLook m_common;
    ShapeAttributeSet m_changed;
    std::array<Fixed, 5> m_values = {};
    std::array<std::unique_ptr<DialogSlider>, 5> m_sliders;
    bool m_edits_stroke = false; // else the fill, in the palette
    EventRecord m_last_click = {};
    std::optional<LentColours> m_colours;
};

void change_selected_shapes(canvas& document, const CommonLook& common)
{
    begin_look_change(document);
    LookDialog dialog(&document, common);
    if (!dialog.IsOpen() || !dialog.RunModal() || dialog.Changed().none())
        undo_newest_step(document, true);
    else
        record_look_change(dialog.Look(), dialog.Changed());
}

void change_new_shapes()
{
    CommonLook start;
    start.look = look_of_shape(default_shape());
    start.agreed.set();
    if (tool_changes_default_look())
        start.look = shown_look();
    LookDialog dialog(nullptr, start);
    if (dialog.IsOpen() && dialog.RunModal())
        set_default_look(dialog.Look());
}

} // namespace

void shape_attributes_command()
{
    if (menu_bar_is_modal())
        return;
    const ModalMenuBar modal;
    canvas* const document = current_document();
    const CommonLook common = document ? common_look(*document) : CommonLook();
    if (!common.shapes && document && !selected_shapes(*document).empty() &&
        refuse_locked_layer(document->current_layer))
        return;
    if (common.shapes)
        change_selected_shapes(*document, common);
    else
        change_new_shapes();
}
