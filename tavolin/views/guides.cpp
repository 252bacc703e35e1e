#include "tavolin/views/guides.h"

#include "bristlon/shared/fixed_math.h"
#include "platform/drawing/theme.h"
#include "platform/toolbox/port_scopes.h"
#include "platform/toolbox/quickdraw.h"
#include "tavolin/base/dialogs/dialog_handler.h"
#include "tavolin/base/dialogs/edit_control_helper.h"
#include "tavolin/base/dialogs/number_items.h"
#include "tavolin/base/dialogs/units.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/port_colours.h"
#include "tavolin/colour/colour_choice.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/modified.h"
#include "tavolin/document/rects.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/upcalls/interface_state.h"
#include "tavolin/views/edit_area.h"
#include "tavolin/views/ruler_scale.h"
#include "tavolin/views/rulers.h"

#include <algorithm>
#include <cmath>
#include <utility>

using theme::scaled;

namespace
{

Rect around(Point a, Point b, int margin)
{
    return {to_short(std::min(a.v, b.v) - margin), to_short(std::min(a.h, b.h) - margin),
            to_short(std::max(a.v, b.v) + margin), to_short(std::max(a.h, b.h) + margin)};
}

struct GuideLine {
    Point from, to;
};

// The part of the picture that a line has to cross. In strongly enlarged views that is what the window shows: ends
// beyond its coordinates would be stopped there, and turn the line.
Rect crossed_part(const canvas& document)
{
    constexpr double longest = 16000; // pixels of the window
    const DocumentViewState& view = document.view_state;
    const Rect whole = document.Whole();
    const double length = std::max(document.width, document.height) * (view.zoom / 65536.0);
    return length > longest ? view_shown_part(view.mapping, view.content_rect, whole) : whole;
}

GuideLine line_of(const canvas& document, Fixed position, bool vertical)
{
    const Rect part = crossed_part(document);
    const TNxPoint first = vertical ? TNxPoint{position, part.top * 65536} : TNxPoint{part.left * 65536, position};
    const TNxPoint last = vertical ? TNxPoint{position, part.bottom * 65536} : TNxPoint{part.right * 65536, position};
    return {document.PictureFixedToWindowPoint(first), document.PictureFixedToWindowPoint(last)};
}

// A triangle that points at the picture.
void draw_guide_marker(int place, bool upright_ruler, int edge)
{
    for (int row = 0; row <= scaled(4); ++row) {
        const int reach = scaled(4) - row, depth = edge - scaled(8) + row;
        const Rect line =
            upright_ruler
                ? Rect{to_short(place - reach), to_short(depth), to_short(place + reach + 1), to_short(depth + 1)}
                : Rect{to_short(depth), to_short(place - reach), to_short(depth + 1), to_short(place + reach + 1)};
        PaintRect(&line);
    }
}

class GuideDialog : public CDialogHandler
{
public:
    GuideDialog(canvas& document, const RulerGuide& start, bool vertical)
        : CDialogHandler({.dialog = 142}), guide(start), m_document(document), m_vertical(vertical)
    {
        uint8_t text[256];
        get_ind_string(text, messages, vertical ? vertical_text : horizontal_text);
        SetItemText(kPrompt, text);
        get_ind_string(text, unit_names, m_unit);
        SetItemText(kUnit, text);
        InstallUserItem(kColour);
        SetControlValue(kLocked, guide.locked);
        SetControlValue(kForAll, for_all_guides);
        m_fields.AddRealField(kPosition, {0, Length(), 1}, {&m_unit, &m_resolution, Length()});
        set_item_real(ItemHandle(kPosition), InUnits(guide.position / 65536.0), m_unit);
        m_shown = get_item_real(ItemHandle(kPosition));
        SelectDialogItemText(Dialog(), kPosition, 0, whole_text);
    }

    RulerGuide guide;
    bool deleted_all = false;
    static inline bool for_all_guides = false;

private:
    enum Item : int16_t {
        kPrompt = 3,
        kPosition = 4,
        kUnit = 5,
        kColour = 6,
        kLocked = 7,
        kForAll = 8,
        kDeleteAll = 9,
    };
    static constexpr int16_t messages = 1, vertical_text = 493, horizontal_text = 494, colour_prompt = 495;
    static constexpr int16_t unit_names = 6, delete_question = 143, whole_text = 32767;

    double Length() const { return m_vertical ? m_document.width : m_document.height; }
    double InUnits(double pixels) const { return pixels_to_units(pixels, m_unit, m_resolution, Length()); }

    void DrawItem(int16_t item) override
    {
        Rect place = {};
        GetDialogItem(Dialog(), item, nullptr, nullptr, &place);
        rgb_fore_color(0);
        FrameRect(&place);
        rgb_fore_color(guide.colour);
        MacInsetRect(&place, 1, 1);
        PaintRect(&place);
        rgb_fore_color(0);
    }

    Request ItemHit(int16_t item, const EventRecord&) override
    {
        switch (item) {
        case kPrompt:
        case kUnit:
            SelectDialogItemText(Dialog(), kPosition, 0, whole_text);
            break;
        case kColour: {
            uint8_t prompt[256];
            get_ind_string(prompt, messages, colour_prompt);
            if (pick_color_dialog(guide.colour, guide.colour, prompt))
                DrawDialog(Dialog());
            break;
        }
        case kLocked:
        case kForAll:
            SetControlValue(item, !GetControlValue(item));
            break;
        case kDeleteAll:
            deleted_all = caution_alert(delete_question) == 1;
            return deleted_all ? Request::Cancel : Request::GoOn;
        default:
            break;
        }
        return Request::GoOn;
    }

    bool FilterKey(uint8_t, const EventRecord& event) override { return m_fields.HandleArrowKey(kPosition, event); }

    bool Accept() override
    {
        double place = 0;
        if (!get_item_real_checked(ItemHandle(kPosition), place, 0, InUnits(Length()), true)) {
            SelectDialogItemText(Dialog(), kPosition, 0, whole_text);
            return false;
        }
        if (place != m_shown) // else it keeps what the field has no decimals for
            guide.position = nearest_fixed(units_to_pixels(place, m_unit, m_resolution, Length()));
        guide.locked = GetControlValue(kLocked);
        for_all_guides = GetControlValue(kForAll);
        return true;
    }

    canvas& m_document;
    const bool m_vertical;
    const int16_t m_unit =
        std::ranges::count(ruler_units, m_document.ruler.unit) ? m_document.ruler.unit : int16_t(kPixels);
    const double m_resolution = m_document.resolution > 0 ? double(m_document.resolution) : 72;
    double m_shown = 0; // the position, as the field has it
    EditControlHelper m_fields{Dialog()};
};

} // namespace

void draw_guides(DbryEditArea& area)
{
    const canvas& document = *area.GetPicture();
    if (!document.guides.shown)
        return;
    const ClipScope clip(area.GetToolRect());
    PenNormal();
    for (const bool vertical : {true, false})
        for (const RulerGuide& guide : document.guides.Along(vertical)) {
            const GuideLine line = line_of(document, guide.position, vertical);
            rgb_fore_color(guide.colour);
            MoveTo(line.from.h, line.from.v);
            MacLineTo(line.to.h, line.to.v);
        }
    rgb_fore_color(0);
}

void draw_guide_markers(const canvas& document, bool upright_ruler, const Rect& ruler)
{
    if (!document.guides.shown)
        return;
    const bool vertical = is_on_upright_ruler(document, true) == upright_ruler;
    for (const RulerGuide& guide : document.guides.Along(vertical)) {
        rgb_fore_color(guide.colour);
        draw_guide_marker(int(std::floor(guide_on_ruler(document, guide.position, vertical))), upright_ruler,
                          upright_ruler ? ruler.right : ruler.bottom);
    }
    rgb_fore_color(0);
}

bool is_on_upright_ruler(const canvas& document, bool vertical)
{
    const ViewMatrix& turned = document.view_state.matrix;
    return vertical == (std::abs(turned.m1) > std::abs(turned.m0));
}

// Where the line, however long, meets the ruler's edge.
double guide_on_ruler(const canvas& document, double position, bool vertical)
{
    const DocumentViewState& view = document.view_state;
    const auto in_window = [&](double along) { // a place on the line
        double point[2] = {vertical ? position : along, vertical ? along : position};
        view.mapping.picture_to_window.MapRealPoint(point);
        return std::pair(point[0] / 65536, point[1] / 65536);
    };
    const auto [x1, y1] = in_window(0);
    const auto [x2, y2] = in_window((vertical ? document.height : document.width) * 65536.0);
    if (is_on_upright_ruler(document, vertical))
        return y1 + (view.content_rect.left + scroll_bar_width() - x1) * (y2 - y1) / (x2 - x1);
    return x1 + (view.content_rect.top + scroll_bar_width() - y1) * (x2 - x1) / (y2 - y1);
}

void invalidate_guide(DbryEditArea& area, Fixed position, bool vertical)
{
    const canvas& document = *area.GetPicture();
    const GuideLine line = line_of(document, position, vertical);
    area.InvalidateWindowRect(around(line.from, line.to, 2));
    const bool upright_ruler = is_on_upright_ruler(document, vertical);
    Rect mark = ruler_rect(area, upright_ruler);
    const int place = int(std::floor(guide_on_ruler(document, position, vertical)));
    (upright_ruler ? mark.top : mark.left) = to_short(place - scaled(5));
    (upright_ruler ? mark.bottom : mark.right) = to_short(place + scaled(5) + 1);
    area.InvalidateWindowRect(mark);
}

uint32_t colour_of_new_guide(const canvas& document)
{
    const GuideSettings& guides = document.guides;
    if (!GuideDialog::for_all_guides || guides.IsEmpty())
        return RulerGuide().colour;
    return (guides.vertical.empty() ? guides.horizontal : guides.vertical).front().colour;
}

void toggle_guides(canvas& document)
{
    const SmallChange small(document, UnsavedWork::None);
    document.guides.shown = !document.guides.shown;
    document.UpdateView();
    set_ui_state(kGuidesShown, document.guides.shown);
    tell_document_changed(document);
}

void toggle_snap_to_guides(canvas& document)
{
    const SmallChange small(document, UnsavedWork::None);
    document.guides.snap = !document.guides.snap;
    set_ui_state(kSnapsToGuides, document.guides.snap);
    tell_document_changed(document);
}

void guide_dialog(canvas& document, size_t index, bool vertical)
{
    RulerGuides& guides = document.guides.Along(vertical);
    GuideDialog dialog(document, guides[index], vertical);
    if (!dialog.IsOpen())
        return;
    if (dialog.RunModal()) {
        guides.erase(guides.begin() + ptrdiff_t(index));
        insert_guide(guides, dialog.guide);
        if (GuideDialog::for_all_guides)
            set_all_guides_colour(document, dialog.guide.colour);
    } else if (dialog.deleted_all) {
        delete_all_guides(document);
    } else {
        return;
    }
    tell_document_changed(document);
}
