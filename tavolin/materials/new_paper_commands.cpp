#include "platform/drawing/theme.h"
#include "platform/toolbox/port_graphics.h"
#include "platform/toolbox/text.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/dialogs/dialog_handler.h"
#include "tavolin/base/dialogs/dialog_slider.h"
#include "tavolin/base/dialogs/name_entry.h"
#include "tavolin/base/dialogs/popup_control.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/pascal_strings.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/rects.h"
#include "tavolin/layers/operation_target.h"
#include "tavolin/materials/new_papers.h"
#include "tavolin/materials/paper_library.h"
#include "tavolin/materials/resource_library.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <numbers>

namespace
{

constexpr Fixed one = 0x10000;
constexpr int16_t messages = 1, slider_titles = 2;
enum PaperMessage : int16_t { kUntitled = 6 };

// Asks for the name of a new paper besides what it is made of.
class NewPaperDialog : public CDialogHandler
{
public:
    explicit NewPaperDialog(int16_t dialog) : CDialogHandler({.dialog = dialog})
    {
        if (!IsOpen())
            return;
        SetItemText(kName, PascalName(indexed_text(messages, kUntitled)).text);
        SelectDialogItemText(Dialog(), kName, 0, 32767);
    }

    const std::string& Name() const { return m_name; }

private:
    static constexpr int16_t kName = 3;

    bool Accept() override
    {
        uint8_t text[256];
        GetItemText(kName, text);
        m_name = entered_name(text);
        const auto may_replace = [this] {
            return std::ranges::count(paper_names(), m_name) == 0 ||
                   message_box_by_key("Replace Paper", MessageBoxType::NoYes) == 2;
        };
        return !m_name.empty() && check_name_length(utf8_to_wide(m_name)) && may_replace();
    }

    std::string m_name;
};

class CaptureDialog : public NewPaperDialog
{
public:
    explicit CaptureDialog(Fixed& blend) : NewPaperDialog(98)
    {
        if (IsOpen())
            m_blend = std::make_unique<DialogSlider>(Dialog(), kBlend, DialogSlider::Range{0, 100 * one, one}, blend,
                                                     slider_text_pixels, indexed_text(slider_titles, 66));
    }

private:
    static constexpr int16_t kBlend = 4;

    Request ItemHit(int16_t item, const EventRecord& event) override
    {
        Point place = event.where;
        GlobalToLocal(&place);
        if (item == kBlend)
            m_blend->TrackClick(place);
        return Request::GoOn;
    }

    std::unique_ptr<DialogSlider> m_blend;
};

struct ScreenSettings {
    Fixed spacing = 5 * one;
    Fixed angle = 0; // radians
    int16_t shape = int16_t(ScreenShape::Waves);

    std::optional<PaperTexture> Texture() const
    {
        return make_paper_texture(ScreenShape(shape), float(spacing) / one, float(angle) / one);
    }
};

std::string text_of_angle(Fixed angle)
{
    return std::to_string(std::lround(angle * 180 / std::numbers::pi / one)) + "\u00B0";
}

class ScreenDialog : public NewPaperDialog
{
public:
    explicit ScreenDialog(ScreenSettings& settings) : NewPaperDialog(108), m_settings(settings)
    {
        if (!IsOpen())
            return;
        constexpr Fixed half_turn = 205888, degree = 1143;
        constexpr int16_t shapes_menu = 97;
        m_spacing = std::make_unique<DialogSlider>(Dialog(), kSpacing, DialogSlider::Range{one, 100 * one, one},
                                                   settings.spacing, slider_text_2dp, indexed_text(slider_titles, 69));
        m_angle = std::make_unique<DialogSlider>(Dialog(), kAngle, DialogSlider::Range{0, half_turn, degree},
                                                 settings.angle, text_of_angle, indexed_text(slider_titles, 70));
        m_spacing->changed = m_angle->changed = [this] { DrawItem(kPreview); };
        m_shape = std::make_unique<PopupControl>(Dialog(), kShape, shapes_menu, settings.shape);
        InstallUserItem(kPreview);
    }

private:
    enum Item : int16_t { kSpacing = 4, kAngle = 5, kShape = 7, kPreview = 8 };

    void DrawItem(int16_t) override
    {
        Rect place = {};
        GetDialogItem(Dialog(), kPreview, nullptr, nullptr, &place);
        PortGraphics graphics(*Dialog());
        if (const std::optional<PaperTexture> texture = m_settings.Texture())
            graphics.DrawBitmap(*grain_picture(*texture, rect_width(place), rect_height(place)), float(place.left),
                                float(place.top));
        graphics.FrameRect({place.left, place.top, place.right, place.bottom}, theme::border);
    }

    Request ItemHit(int16_t item, const EventRecord& event) override
    {
        Point place = event.where;
        GlobalToLocal(&place);
        if (item == kSpacing)
            m_spacing->TrackClick(place);
        if (item == kAngle)
            m_angle->TrackClick(place);
        if (item == kShape && m_shape->TrackClick())
            DrawItem(kPreview);
        return Request::GoOn;
    }

    ScreenSettings& m_settings;
    std::unique_ptr<DialogSlider> m_spacing, m_angle;
    std::unique_ptr<PopupControl> m_shape;
};

bool library_takes_papers()
{
    if (paper_library_refnum() != -1 &&
        may_change_library(GetContentsManager().Record(ContentName::PaperLibrary).GetPath()))
        return true;
    show_alert_message(message_library_is_read_only);
    return false;
}

void keep_paper(const std::optional<PaperTexture>& texture, const std::string& name)
{
    if (!texture) {
        show_alert_message(message_out_of_memory);
        return;
    }
    if (add_paper_to_library(*texture, name, true))
        select_paper(name);
    else
        show_alert_message(message_library_is_full);
}

} // namespace

void capture_paper_command()
{
    static Fixed last_blend = 16 * one;
    canvas* const document = current_document();
    if (!document || get_operation_target(document, true).whole || !library_takes_papers())
        return;
    const Rect area = document->op_rect;
    Fixed blend = last_blend;
    CaptureDialog dialog(blend);
    if (!dialog.IsOpen() || !dialog.RunModal())
        return;
    last_blend = blend;
    keep_paper(capture_paper_texture(*document, area, (blend + one / 2) / one), dialog.Name());
}

void make_paper()
{
    static ScreenSettings last;
    if (!library_takes_papers())
        return;
    ScreenSettings settings = last;
    ScreenDialog dialog(settings);
    if (!dialog.IsOpen() || !dialog.RunModal())
        return;
    last = settings;
    keep_paper(settings.Texture(), dialog.Name());
}
