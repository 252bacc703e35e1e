#include "tavolin/effects/effect_dialog.h"

#include "platform/drawing/theme.h"
#include "platform/toolbox/port_graphics.h"
#include "platform/toolbox/port_scopes.h"
#include "platform/toolbox/quickdraw.h"
#include "platform/toolbox/regions.h"
#include "tavolin/base/dialogs/dialog_placing.h"
#include "tavolin/base/dialogs/mouse_waits.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/base/toolbox/item_numbers.h"
#include "tavolin/base/toolbox/port_colours.h"
#include "tavolin/colour/colour_choice.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/channels.h"
#include "tavolin/document/marquee.h"
#include "tavolin/document/rects.h"
#include "tavolin/effects/effect_preview.h"
#include "tavolin/effects/strength_map.h"
#include "tavolin/interface/palette_item.h"

#include "nxcore/strings/wide_string.h"

#include <algorithm>
#include <cmath>
#include <new>
#include <numbers>

namespace
{

constexpr int16_t messages = 1;
constexpr int16_t whole_text = 32767;

std::string slider_title(int16_t list, int16_t item)
{
    TNxStringUTF8 text;
    if (item)
        get_ind_string_utf8(text, list, item);
    return text.GetUTF8();
}

void draw_swatch(Rect place, uint32_t colour)
{
    rgb_fore_color(0);
    FrameRect(&place);
    rgb_fore_color(colour);
    MacInsetRect(&place, 1, 1);
    PaintRect(&place);
    rgb_fore_color(0);
}

Point in_port(const EventRecord& press)
{
    Point place = press.where;
    GlobalToLocal(&place);
    return place;
}

} // namespace

// What the preview shows of the target, and pixels around that count for it.
class EffectDialog::Surface : public EffectSurface
{
public:
    Surface(const EffectTarget& target, const PreviewPixels& shown, const Rect& area)
        : EffectSurface(&target.Document(), area, target.Whole(), target.Origin()), m_target(target), m_shown(shown)
    {
    }

    void Read(int v, int h, std::span<uint32_t> pixels) const override { m_target.Read(v, h, pixels); }
    void Write(int v, int h, std::span<uint32_t> pixels) override
    {
        const Rect& place = m_shown.area;
        const int first = std::max<int>(h, place.left), end = std::min<int>(h + int(pixels.size()), place.right);
        if (v < place.top || v >= place.bottom || first >= end)
            return;
        const std::span<uint32_t> seen = pixels.subspan(size_t(first - h), size_t(end - first));
        m_target.Merge(v, first, seen);
        std::ranges::copy(seen, m_shown.pixels + ptrdiff_t(v - place.top) * m_shown.width + (first - place.left));
    }
    bool Progress(float) override { return true; }
    bool IsPreview() const override { return true; }
    bool HasTransparency() const override { return m_target.HasTransparency(); }

private:
    const EffectTarget& m_target;
    const PreviewPixels& m_shown;
};

EffectDialog::EffectDialog(int16_t dialog, EffectWork effect)
    : EffectDialog(dialog, std::move(effect), EffectTarget::Find())
{
}

EffectDialog::EffectDialog(int16_t dialog, EffectWork effect, std::optional<EffectTarget> target)
    : CDialogHandler({.dialog = dialog, .secondary = target ? target->Document().window : nullptr}),
      m_target(target),
      m_effect(std::move(effect))
{
}

EffectDialog::~EffectDialog()
{
    if (m_preview)
        preview_end();
}

Rect EffectDialog::PlaceOf(int16_t item) const
{
    Rect place = {};
    if (IsOpen())
        GetDialogItem(Dialog(), item, nullptr, nullptr, &place);
    return place;
}

void EffectDialog::AddPreview(int16_t item, int spread, ReadHeights heights)
{
    if (!IsReady())
        return;
    EffectPreview preview = {Dialog(),
                             PlaceOf(item),
                             &m_target->Document(),
                             &m_target->Pixels(),
                             m_target->AreaWithRoom(with_margin(m_target->Area(), spread)),
                             false};
    preview.read_heights = std::move(heights);
    if (shows_target_alone || !m_target->HasColours())
        preview.read = [this](int v, int h, std::span<uint32_t> pixels) { m_target->Read(v, h, pixels); };
    if (!preview_begin(preview))
        return;
    m_preview = item;
    InstallUserItem(item);
    m_controls[item] = {[this] { ShowPreview(); },
                        [this](const EventRecord& press) {
                            PressPreview(press);
                            return false;
                        },
                        {},
                        {}};
}

void EffectDialog::AddPreviewColours(std::function<void(uint32_t colour)> use)
{
    m_use_preview_colour = std::move(use);
    preview_takes_colours() = true;
}

void EffectDialog::PressPreview(const EventRecord& press)
{
    if (!m_use_preview_colour || !(press.modifiers & cmdKey)) {
        preview_track_drag(press);
        return;
    }
    Point place = in_port(press);
    do {
        uint32_t colour = 0;
        if (preview_pixel_at(place, colour))
            m_use_preview_colour(colour & 0xFFFFFF);
    } while (wait_click_or_drag(place) != MouseWait::Released);
}

void EffectDialog::ShowPreview()
{
    if (!m_preview || !m_target)
        return;
    const BusyCursor busy;
    const PreviewPixels shown = preview_compute();
    if (!shown.pixels)
        return;
    const Rect around = common_rect(with_margin(shown.area, counts_around), m_target->Area());
    Surface surface(*m_target, shown, united_rects(around, shown.area));
    try {
        m_effect(surface);
    } catch (const std::bad_alloc&) {
        // The picture shows as it is.
    }
    preview_show();
}

void EffectDialog::RefreshItems()
{
    for (const auto& [item, control] : m_controls)
        if (control.refresh)
            control.refresh();
}

void EffectDialog::RefreshItem(int16_t item)
{
    if (const auto found = m_controls.find(item); found != m_controls.end() && found->second.refresh)
        found->second.refresh();
}

void EffectDialog::ShowItem(int16_t item, bool shown)
{
    if (shown)
        ShowDialogItem(Dialog(), item);
    else
        HideItem(item);
}

void EffectDialog::SettingChanged()
{
    if (changed)
        changed();
    ShowPreview();
}

DialogSlider& EffectDialog::AddSlider(int16_t item, const DialogSlider::Range& range, Fixed& value,
                                      DialogSlider::ValueText text, int16_t title, int16_t title_list)
{
    const auto slider =
        std::make_shared<DialogSlider>(Dialog(), item, range, value, text, slider_title(title_list, title));
    slider->changed = [this] { SettingChanged(); };
    m_controls[item] = {{},
                        [slider](const EventRecord& press) {
                            slider->TrackClick(in_port(press));
                            return false;
                        },
                        [slider, &value] { slider->SetValue(value); },
                        {}};
    return *slider;
}

void EffectDialog::AddPopup(int16_t item, int16_t menu, int16_t& choice)
{
    AddPopup(item, MacGetMenu(menu), choice);
}

void EffectDialog::AddPopupWithChannels(int16_t item, int16_t menu, int16_t& choice,
                                        std::initializer_list<int16_t> of_clone_source)
{
    const MenuHandle choices = MacGetMenu(menu);
    if (choices) {
        append_channel_menu_items(choices);
        if (!strength_source_exists(int16_t(StrengthSource::CloneLuminance)))
            for (const int16_t needing : of_clone_source)
                DisableItem(choices, needing);
    }
    AddPopup(item, choices, choice);
}

void EffectDialog::AddStrengthPopup(int16_t item, int16_t& source)
{
    constexpr int16_t sources_menu = 93;
    const MenuHandle sources = MacGetMenu(sources_menu);
    if (sources) {
        append_channel_menu_items(sources);
        if (!strength_source_exists(int16_t(StrengthSource::CloneLuminance)))
            DisableItem(sources, int16_t(StrengthSource::CloneLuminance));
    }
    if (!strength_source_exists(source))
        source = int16_t(StrengthSource::Uniform);
    AddPopup(item, sources, source);
}

void EffectDialog::AddPopup(int16_t item, MenuHandle menu, int16_t& choice)
{
    const std::shared_ptr<MenuRecord*> owned(menu, [](MenuHandle held) {
        if (held)
            DisposeMenu(held);
    });
    const auto popup = std::make_shared<PopupControl>(Dialog(), item, menu, choice);
    m_controls[item] = {
        {}, [popup, owned](const EventRecord&) { return popup->TrackClick(); }, [popup] { popup->Refresh(); }, {}};
}

void EffectDialog::AddColour(int16_t item, uint32_t& colour, int16_t prompt)
{
    InstallUserItem(item);
    const auto draw = [this, item, &colour] {
        const CurrentPort port(Dialog()); // another one is while the dialog is being made
        draw_swatch(PlaceOf(item), colour);
    };
    const auto choose = [draw, &colour, prompt](const EventRecord&) {
        uint8_t text[256] = {0};
        if (prompt)
            get_ind_string(text, messages, prompt);
        if (!pick_color_dialog(colour, colour, text))
            return false;
        draw();
        return true;
    };
    m_controls[item] = {draw, choose, draw, {}};
}

void EffectDialog::AddCheckBox(int16_t item, int16_t& flag)
{
    const auto show = [this, item, &flag] { SetControlValue(item, flag != 0); };
    show();
    m_controls[item] = {{},
                        [show, &flag](const EventRecord&) {
                            flag = !flag;
                            show();
                            return true;
                        },
                        show,
                        {}};
}

void EffectDialog::AddRadios(int16_t first_item, int count, int16_t& choice)
{
    const auto show = [this, first_item, count, &choice] {
        for (int i = 0; i < count; ++i)
            SetControlValue(int16_t(first_item + i), i == choice);
    };
    show();
    for (int i = 0; i < count; ++i)
        m_controls[int16_t(first_item + i)] = {{},
                                               [show, i, &choice](const EventRecord&) {
                                                   const bool changes = choice != i;
                                                   choice = int16_t(i);
                                                   show();
                                                   return changes;
                                               },
                                               show,
                                               {}};
}

void EffectDialog::AddNumber(int16_t item, int16_t& number, int16_t least, int16_t most)
{
    const auto show = [this, item, &number] { SetItemNumber(item, number); };
    show();
    const auto typed = [this, item, &number, least, most](const EventRecord&) {
        int16_t value = 0;
        constexpr int16_t any_least = 1, any_most = 0;
        const bool changes = get_item_short(ItemHandle(item), &value, any_least, any_most) && value >= least &&
                             value <= most && value != number;
        if (changes)
            number = value;
        return changes;
    };
    const auto check = [this, item, &number, least, most] {
        if (get_item_short(ItemHandle(item), &number, least, most))
            return true;
        SelectDialogItemText(Dialog(), item, 0, whole_text);
        return false;
    };
    m_controls[item] = {{}, typed, show, check};
}

void EffectDialog::AddPaletteItem(int16_t item, std::unique_ptr<PaletteItem> shown)
{
    const Rect place = PlaceOf(item);
    shown->SetPlace({place.left, place.top, place.right, place.bottom});
    const std::shared_ptr<PaletteItem> control = std::move(shown);
    AddOwnItem(item, {.draw = [control](Graphics& graphics, const Rect&) { control->Draw(graphics); },
                      .press =
                          [this, item, control](Point press) {
                              EventRecord event = {};
                              event.where = press;
                              control->Click(event);
                              DrawOwnItem(item);
                              return true;
                          }});
}

void EffectDialog::AddButton(int16_t item, std::function<void()> pressed)
{
    m_controls[item] = {{},
                        [pressed = std::move(pressed)](const EventRecord&) {
                            pressed();
                            return true;
                        },
                        {},
                        {}};
}

void EffectDialog::AddOwnItem(int16_t item, OwnItem own)
{
    InstallUserItem(item);
    const auto draw = [this, item, draw = std::move(own.draw)] {
        PortGraphics graphics(*Dialog());
        graphics.SetFont({{}, float(theme::scaled(theme::text_size))});
        draw(graphics, PlaceOf(item));
    };
    const auto click = [press = std::move(own.press)](const EventRecord& event) {
        return press && press(in_port(event));
    };
    m_controls[item] = {draw, click, draw, {}, std::move(own.hover)};
}

void EffectDialog::DrawOwnItem(int16_t item)
{
    const CurrentPort port(Dialog());
    DrawItem(item);
}

void EffectDialog::RemoveControl(int16_t item)
{
    m_controls.erase(item);
    if (IsOpen())
        inval_window_rect(Dialog(), PlaceOf(item));
}

void EffectDialog::AddPicturePlaces(int16_t cursor, std::function<void(Point place)> use)
{
    AddPicturePresses(cursor, [this, use = std::move(use)](Point place) {
        const canvas& document = m_target->Document();
        do {
            use(document.WindowToPicturePoint(place));
            SettingChanged();
            const CurrentPort port(document.window);
            if (wait_click_or_drag(place) == MouseWait::Released)
                break;
        } while (true);
    });
}

void EffectDialog::AddPicturePresses(int16_t cursor, std::function<void(Point press)> follow)
{
    m_picture_cursor = cursor;
    m_follow_picture_press = std::move(follow);
}

bool EffectDialog::Run()
{
    return IsReady() && RunModal();
}

void EffectDialog::DrawItem(int16_t item)
{
    if (const auto found = m_controls.find(item); found != m_controls.end() && found->second.draw)
        found->second.draw();
}

CDialogHandler::Request EffectDialog::ItemHit(int16_t item, const EventRecord& event)
{
    m_modifiers = event.modifiers;
    if (const auto found = m_controls.find(item); found != m_controls.end() && found->second.click(event))
        SettingChanged();
    return Request::GoOn;
}

CDialogHandler::Request EffectDialog::SecondaryMouseDown(const EventRecord& event, Point place)
{
    m_modifiers = event.modifiers;
    if (m_follow_picture_press)
        m_follow_picture_press(place);
    return Request::GoOn;
}

void EffectDialog::SecondaryMouseOver(const EventRecord&, Point)
{
    set_cursor(m_picture_cursor ? m_picture_cursor : cursor_arrow);
}

void EffectDialog::Idle(const EventRecord& event)
{
    if (DocumentView* const view = m_target ? m_target->Document().GetView() : nullptr)
        draw_selection_marquee(view, true);
    const CurrentPort port(Dialog());
    const Point place = in_port(event);
    for (const auto& [item, control] : m_controls)
        if (const Rect area = PlaceOf(item); control.hover && MacPtInRect(place, &area)) {
            control.hover(place);
            return;
        }
    preview_set_cursor(event);
}

bool EffectDialog::Accept()
{
    return std::ranges::all_of(m_controls,
                               [](const auto& entry) { return !entry.second.check || entry.second.check(); }) &&
           (!accepting || accepting());
}

std::string slider_text_exponent(Fixed value)
{
    return std::to_string(std::lround(100.0 * value / exponent_range.maximum)) + '%';
}

std::string slider_text_degrees(Fixed value)
{
    return std::to_string(std::lround(value * 360 / 65536.0)) + "\u00B0";
}

std::string slider_text_radians(Fixed value)
{
    return std::to_string(std::lround(value * 180 / (65536 * std::numbers::pi))) + "\u00B0";
}
