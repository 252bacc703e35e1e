#include "tavolin/views/rulers.h"

#include "platform/drawing/theme.h"
#include "platform/toolbox/pictures.h"
#include "platform/toolbox/port_scopes.h"
#include "platform/toolbox/quickdraw.h"
#include "tavolin/base/dialogs/dialog_handler.h"
#include "tavolin/base/dialogs/popup_control.h"
#include "tavolin/base/dialogs/units.h"
#include "tavolin/base/toolbox/port_colours.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/modified.h"
#include "tavolin/document/rects.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/upcalls/interface_state.h"
#include "tavolin/views/edit_area.h"
#include "tavolin/views/guides.h"
#include "tavolin/views/ruler_scale.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <string>

using theme::scaled;

namespace
{

constexpr int16_t corner_picture = 149;
constexpr int text_size = 9, fraction_size = 7;
constexpr uint32_t ink = theme::text & 0xFFFFFF, ground = theme::field & 0xFFFFFF;

// Draws one ruler. Places are along it, `depth` leads away from the picture.
class RulerBand
{
public:
    RulerBand(const DbryEditArea& area, bool upright)
        : m_document(*area.GetPicture()), m_upright(upright), m_band(ruler_rect(area, upright))
    {
    }

    void Draw() const
    {
        const ClipScope clip(m_band);
        rgb_fore_color(ground);
        PaintRect(&m_band);
        rgb_fore_color(ink);
        Edge();
        const RulerScale scale = ruler_scale(m_document);
        const TNxPoint& origin = m_document.ruler.origin;
        const double zero = place_on_ruler(m_document, m_upright, m_upright ? origin.y : origin.x);
        const int first = m_upright ? m_band.top : m_band.left, end = m_upright ? m_band.bottom : m_band.right;
        for (double k = std::floor((first - zero) / scale.spacing); zero + k * scale.spacing < end; ++k)
            Interval(scale, zero + k * scale.spacing, int(std::abs(k) * scale.units));
        draw_guide_markers(m_document, m_upright, m_band);
    }

private:
    void Edge() const
    {
        Rect line = m_band;
        (m_upright ? line.left : line.top) = int16_t((m_upright ? line.right : line.bottom) - 1);
        PaintRect(&line);
    }

    void Tick(double place, int length) const
    {
        const auto at = int16_t(std::floor(place));
        const Rect line = m_upright ? Rect{at, int16_t(m_band.right - length), int16_t(at + 1), m_band.right}
                                    : Rect{int16_t(m_band.bottom - length), at, m_band.bottom, int16_t(at + 1)};
        PaintRect(&line);
    }

    void Interval(const RulerScale& scale, double place, int number) const
    {
        Tick(place, rect_height(m_band) + rect_width(m_band));
        for (int k = 1; k < scale.divisions; ++k)
            Tick(place + k * scale.spacing / scale.divisions,
                 scaled(ruler_tick_length(m_document.ruler.unit, scale.divisions, k)));
        TextFont(geneva);
        TextSize(int16_t(scaled(text_size)));
        Number(place, number);
        const int side = m_upright ? m_document.height : m_document.width;
        if (m_document.ruler.unit == kInches && scale.spacing > side)
            Half(place + scale.spacing / 2);
    }

    // From left to right, or one digit below the other.
    void Number(double place, int number) const
    {
        const auto at = int(std::floor(place));
        if (m_upright)
            MoveTo(int16_t(m_band.left + scaled(2)), int16_t(at + scaled(9)));
        else
            MoveTo(int16_t(at + scaled(2)), int16_t(m_band.bottom - scaled(6)));
        int line = at + scaled(9);
        for (const char digit : std::to_string(number)) {
            if (m_upright)
                MoveTo(int16_t(m_band.left + scaled(2)), int16_t(line));
            DrawChar(digit);
            line += scaled(text_size);
        }
    }

    void Half(double place) const
    {
        const auto at = int(std::floor(place));
        TextSize(int16_t(scaled(fraction_size)));
        if (!m_upright) {
            MoveTo(int16_t(at + scaled(2)), int16_t(m_band.bottom - scaled(6)));
            for (const char part : {'1', '/', '2'})
                DrawChar(part);
            return;
        }
        const int h = m_band.left + scaled(2), v = at + scaled(9);
        MoveTo(int16_t(h), int16_t(v));
        DrawChar('1');
        const Rect line = {int16_t(v + scaled(1)), int16_t(h), int16_t(v + scaled(1) + 1), int16_t(h + scaled(5))};
        PaintRect(&line);
        MoveTo(int16_t(h), int16_t(v + scaled(8)));
        DrawChar('2');
    }

    const canvas& m_document;
    const bool m_upright;
    const Rect m_band;
};

void draw_corner(const Rect& corner)
{
    rgb_fore_color(ground);
    PaintRect(&corner);
    rgb_fore_color(ink);
    if (const PicHandle picture = GetPicture(corner_picture))
        DrawPicture(picture, &corner);
}

class UnitsDialog : public CDialogHandler
{
public:
    explicit UnitsDialog(canvas& document)
        : CDialogHandler({.dialog = 149}), m_document(document), m_before(document.ruler.unit)
    {
    }

private:
    static constexpr int16_t unit_item = 3, unit_menu = 180;

    Request ItemHit(int16_t item, const EventRecord&) override
    {
        if (item == unit_item && m_units.TrackClick() && size_t(m_row) <= std::size(ruler_units)) {
            m_document.ruler.unit = ruler_units[m_row - 1];
            m_document.UpdateView();
        }
        return Request::GoOn;
    }

    void Cancel() override
    {
        if (m_document.ruler.unit == m_before)
            return;
        m_document.ruler.unit = m_before;
        m_document.UpdateView();
    }

    canvas& m_document;
    const int16_t m_before;
    int16_t m_row = int16_t(std::ranges::find(ruler_units, m_before) - std::begin(ruler_units) + 1);
    PopupControl m_units{Dialog(), unit_item, unit_menu, m_row};
};

} // namespace

Rect ruler_rect(const DbryEditArea& area, bool upright)
{
    Rect band = area.GetPicture()->view_state.content_rect;
    (upright ? band.right : band.bottom) = int16_t((upright ? band.left : band.top) + scroll_bar_width());
    (upright ? band.top : band.left) += scroll_bar_width();
    return band;
}

Rect ruler_corner(const DbryEditArea& area)
{
    const Rect& content = area.GetPicture()->view_state.content_rect;
    return {content.top, content.left, int16_t(content.top + scroll_bar_width()),
            int16_t(content.left + scroll_bar_width())};
}

// Rulers stay upright when the view is turned: they measure from where their zero is shown.
double place_on_ruler(const canvas& document, bool upright, double coordinate)
{
    const TNxPoint& origin = document.ruler.origin;
    double zero[2] = {double(origin.x), double(origin.y)};
    document.view_state.mapping.picture_to_window.MapRealPoint(zero);
    return (zero[upright] + (coordinate - (upright ? origin.y : origin.x)) * document.view_state.zoom / 65536) / 65536;
}

double coordinate_on_ruler(const canvas& document, bool upright, int place)
{
    return (place - place_on_ruler(document, upright, 0)) * 65536 * 65536 / document.view_state.zoom;
}

void draw_rulers(DbryEditArea& area, RgnHandle part)
{
    if (!area.GetPicture()->ruler.shown)
        return;
    const Rect corner = ruler_corner(area);
    PenNormal();
    for (const bool upright : {false, true})
        if (const Rect band = ruler_rect(area, upright); RectInRgn(&band, part))
            RulerBand(area, upright).Draw();
    if (RectInRgn(&corner, part))
        draw_corner(corner);
    rgb_fore_color(0);
}

void toggle_rulers()
{
    DbryEditArea* const area = get_current_edit_area();
    if (!area)
        return;
    canvas& document = *area->GetPicture();
    const SmallChange small(document, UnsavedWork::None);
    document.ruler.shown = !document.ruler.shown;
    redraw_edit_area(*area);
    set_ui_state(kRulersShown, document.ruler.shown);
    tell_document_changed(document);
}

void toggle_snap_to_ruler_ticks()
{
    canvas* const document = current_document();
    if (!document)
        return;
    const SmallChange small(*document, UnsavedWork::None);
    document->ruler.snap = !document->ruler.snap;
    tell_document_changed(*document);
}

void ruler_units_dialog()
{
    canvas* const document = current_document();
    if (!document)
        return;
    UnitsDialog dialog(*document);
    if (dialog.IsOpen() && dialog.RunModal())
        tell_document_changed(*document);
}
