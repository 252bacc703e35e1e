#include "tavolin/text/text_marks.h"

#include "platform/drawing/theme.h"
#include "platform/toolbox/events.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/shape_text_drawing.h"
#include "tavolin/document/rects.h"
#include "tavolin/shapes/outline_filler.h"
#include "tavolin/shapes/segment_drawer.h"
#include "tavolin/text/text_object.h"
#include "tavolin/undo/memory_shortage.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/upcalls/document_looks.h"

namespace
{

constexpr uint32_t mark_colour = 0x8080FF;
constexpr uint32_t curve_colour = 0x0000FF;
constexpr uint32_t selection_colour = 0xFFC000;
constexpr uint32_t blink_ticks = 34;
constexpr double frame_margin = 3; // window pixels between the letters' room and the frame
constexpr double cross_arm = 0.15; // of a line's height
constexpr int straight_parts = 16; // that a line on a curve is drawn with

using Chain = std::vector<PlanePoint>;

// Marks are as large as everything else on the screen.
double mark_scale()
{
    constexpr int unit = 64;
    return double(theme::scaled(unit)) / unit;
}

// A flat line of the text's own units, as it lies in the document.
void add_line(Chain& chain, const text_block& text, PlanePoint from, PlanePoint to)
{
    const int parts = text.curve.IsCurved() ? straight_parts : 1;
    for (int i = chain.empty() ? 0 : 1; i <= parts; ++i)
        chain.push_back(place_in_document(text, from + (to - from) * (double(i) / parts)));
}

Chain outline_of(const text_block& text, const TextRect& area)
{
    Chain chain;
    const auto corners = area.Corners();
    for (size_t i = 0; i < corners.size(); ++i)
        add_line(chain, text, corners[i], corners[(i + 1) % corners.size()]);
    return chain;
}

// Letters that turn with the curve keep their cells whole.
Chain outline_of_cell(const text_block& text, size_t index, double margin_x = 0, double margin_y = 0)
{
    const TextRect cell = text.placement.Cell(index).Grown(margin_x, margin_y);
    if (text.style.curve_mode != CurveMode::Turning || !text.curve.IsCurved())
        return outline_of(text, cell);
    Chain chain;
    const PlanePoint centre = text.placement.Letters()[index].Centre();
    for (const PlanePoint corner : cell.Corners())
        chain.push_back(place_in_document(text, corner, centre));
    chain.push_back(chain.front());
    return chain;
}

// One pixel of the view in units of the text.
PlanePoint unit_of_view(const text_block& text)
{
    const DrawingTransform matrix = text_matrix(text);
    const double pixel = view_pixel(text);
    return {pixel / std::max(std::hypot(matrix.a, matrix.b), 1e-6),
            pixel / std::max(std::hypot(matrix.c, matrix.d), 1e-6)};
}

std::vector<Chain> frame_of(const text_block& text)
{
    const PlanePoint unit = unit_of_view(text);
    std::vector<Chain> frame;
    if (text.style.curve_mode == CurveMode::Turning && text.curve.IsCurved() && !text.placement.IsEmpty()) {
        for (size_t i = 0; i < text.placement.Count(); ++i)
            if (!text.placement.Letters()[i].IsBreak())
                frame.push_back(outline_of_cell(text, i, unit.x, unit.y));
    } else {
        TextRect area = text.placement.CellBounds();
        area.right = std::max(area.right, area.left + unit.x);
        frame.push_back(outline_of(text, area.Grown(frame_margin * unit.x, frame_margin * unit.y)));
    }
    return frame;
}

Chain caret_of(const text_block& text)
{
    const TextRect cell = text.placement.CellOfCaret();
    PlanePoint reference;
    if (text.style.curve_mode == CurveMode::Turning)
        reference = text.placement.CaretPosition();
    return {place_in_document(text, {cell.left, cell.top}, reference),
            place_in_document(text, {cell.left, cell.bottom}, reference)};
}

std::vector<Chain> cross_of(const text_block& text)
{
    const PlanePoint unit = unit_of_view(text);
    const double arm = std::min(cross_arm * text.placement.LineHeight(), 8 * unit.y);
    const auto line = [&](PlanePoint a, PlanePoint b) {
        return Chain{place_in_document(text, a), place_in_document(text, b)};
    };
    return {line({0, -arm}, {0, arm}), line({-arm, 0}, {arm, 0})};
}

// Small squares, filled by lines as wide as they are long.
struct CurveHandle {
    PlanePoint place;
    double half_size; // window pixels
};

std::vector<CurveHandle> curve_handles(const text_block& text)
{
    std::vector<CurveHandle> handles = {{text.curve.Origin(), 2}};
    for (const CurveNode& node : text.curve.Nodes())
        handles.push_back({node.end, 2});
    for (const PlanePoint control : text.curve.SelectedControls())
        handles.push_back({control, 1.5});
    return handles;
}

void add_bounds(TextRect& bounds, const std::vector<Chain>& chains)
{
    for (const Chain& chain : chains)
        for (const PlanePoint point : chain)
            bounds.Add(point);
}

class MarkDrawer
{
public:
    MarkDrawer(const canvas& document, uint32_t* pixels, const Rect& area)
        : m_transform(view_transform(document.view_state.mapping)),
          m_pixels(pixels),
          m_area(area),
          m_lines(pixels, area)
    {
    }

    void Add(const Chain& chain, double width = 1)
    {
        for (size_t i = 1; i < chain.size(); ++i) {
            const PlanePoint from = transformed(m_transform, chain[i - 1]), to = transformed(m_transform, chain[i]);
            m_lines.Add(from.x, from.y, to.x, to.y, width * mark_scale());
        }
    }
    void Add(const CurveHandle& handle)
    {
        const PlanePoint at = transformed(m_transform, handle.place);
        const double half = handle.half_size * mark_scale();
        m_lines.Add(at.x - half, at.y, at.x + half, at.y, 2 * half + 1);
    }
    void Draw(uint32_t colour) { m_lines.Draw(colour); }

    // Letters stay legible through it.
    void Highlight(const Chain& around)
    {
        OutlineFiller filler(FillRule::NonZero, m_transform, m_area);
        for (size_t i = 1; i < around.size(); ++i)
            filler.AddLine(fixed_point(around[i - 1]), fixed_point(around[i]));
        filler.Fill([&](int row, int left, std::span<const int32_t> coverage) {
            uint32_t* pixel = m_pixels + ptrdiff_t(row) * rect_width(m_area) + left;
            for (const int32_t covered : coverage)
                *pixel = Tinted(*pixel, std::clamp(covered, 0, 65536)), ++pixel;
        });
    }

private:
    static uint32_t Tinted(uint32_t pixel, int32_t covered)
    {
        uint32_t tinted = 0;
        for (int shift = 0; shift < 24; shift += 8) {
            const int from = int(pixel >> shift & 0xFF), to = from * int(selection_colour >> shift & 0xFF) / 255;
            tinted |= uint32_t(from + int((int64_t(to - from) * covered) >> 16)) << shift;
        }
        return tinted;
    }

    const DrawingTransform m_transform;
    uint32_t* const m_pixels;
    const Rect m_area;
    SegmentDrawer m_lines;
};

void collect_marked(const cruiser& item, std::vector<const text_cruiser*>& texts)
{
    if (item.type == CruiserType::Text) {
        const auto& layer = static_cast<const text_cruiser&>(item);
        if (layer.text && shows_text_marks(*layer.text))
            texts.push_back(&layer);
    } else if (item.type == CruiserType::Group || item.is_canvas) {
        for (const cruiser& member : list_members<const cruiser>(static_cast<const cruiser_group&>(item).members))
            collect_marked(member, texts);
    }
}

// The item itself, or those in it.
std::vector<const text_cruiser*> marked_texts(const cruiser& item)
{
    std::vector<const text_cruiser*> texts;
    if (edits_texts(current_tool_kind()))
        collect_marked(item, texts);
    return texts;
}

void draw_marks_of(const text_block& text, bool is_current, MarkDrawer& drawer)
{
    const CTextPlacement::Selection& selection = text.placement.Selected();
    for (size_t i = selection.First(); is_current && i < selection.Last(); ++i)
        if (!text.placement.Letters()[i].IsBreak())
            drawer.Highlight(outline_of_cell(text, i));

    for (const Chain& line : frame_of(text))
        drawer.Add(line);
    for (const Chain& line : cross_of(text))
        drawer.Add(line);
    drawer.Draw(mark_colour);
    if (text.style.curve_mode != CurveMode::Straight) {
        drawer.Add(text.curve.Vertices());
        const int anchor = text.curve.SelectedNode();
        for (const PlanePoint control : text.curve.SelectedControls())
            drawer.Add({anchor == 0 ? text.curve.Origin() : text.curve.Nodes()[size_t(anchor) - 1].end, control});
        for (const CurveHandle& handle : curve_handles(text))
            drawer.Add(handle);
        drawer.Draw(curve_colour);
    }
    if (is_current && selection.IsCaret() && text.caret_shown && text.takes_keys &&
        current_tool_kind() == ToolKind::Text) {
        drawer.Add(caret_of(text), 2);
        drawer.Draw(mark_colour);
    }
}

} // namespace

text_cruiser* current_text_layer(const canvas* document)
{
    cruiser* const current = document ? document->current_layer : nullptr;
    if (!current || current->type != CruiserType::Text)
        return nullptr;
    auto* const layer = static_cast<text_cruiser*>(current);
    return layer->text ? layer : nullptr;
}

bool shows_text_marks(const text_block& text)
{
    return edits_texts(current_tool_kind()) && text.layer->selected && !text.layer->IsHidden();
}

text_cruiser* edited_text(const canvas* document)
{
    text_cruiser* const layer = current_text_layer(document);
    return layer && current_tool_kind() == ToolKind::Text && layer->text->takes_keys && shows_text_marks(*layer->text)
               ? layer
               : nullptr;
}

void draw_text_marks(const canvas& document, uint32_t* pixels, const Rect& area)
{
    const std::vector<const text_cruiser*> texts = marked_texts(document);
    if (texts.empty())
        return;
    MarkDrawer drawer(document, pixels, area);
    for (const text_cruiser* const layer : texts)
        draw_marks_of(*layer->text, layer == document.current_layer, drawer);
}

void refresh_text_marks(const canvas* document)
{
    static const text_cruiser* current = nullptr;
    text_cruiser* const layer = current_text_layer(document);
    if (std::exchange(current, layer) != layer && layer)
        layer->text->takes_keys = true; // also if Escape had left it
    static std::vector<const text_cruiser*> shown;
    std::vector<const text_cruiser*> now;
    if (document)
        now = marked_texts(*document);
    if (now != std::exchange(shown, now) && document && document->view)
        document->view->Invalidate();
}

void invalidate_text_marks(canvas& document, const cruiser& moved)
{
    for (const text_cruiser* const layer : marked_texts(moved))
        invalidate_in_view(document, text_damage_bounds(*layer->text).Pixels());
}

TextRect text_damage_bounds(const text_block& text)
{
    TextRect bounds = text_fill_bounds(text);
    bounds.Add(text_shadow_bounds(text));
    if (!shows_text_marks(text))
        return bounds;
    add_bounds(bounds, frame_of(text));
    add_bounds(bounds, cross_of(text));
    add_bounds(bounds, {caret_of(text)});
    if (text.style.curve_mode != CurveMode::Straight) {
        add_bounds(bounds, {text.curve.Vertices(), text.curve.SelectedControls()});
    }
    const double margin = 4 * mark_scale() * view_pixel(text);
    return bounds.Grown(margin, margin);
}

TextRedraw::TextRedraw(text_block& changed) : m_text(changed), m_before(text_damage_bounds(changed)) {}

TextRedraw::~TextRedraw()
{
    m_before.Add(text_damage_bounds(m_text));
    const Rect area = m_before.Pixels(); // marks lie beside the picture, too
    if (m_text.document && !is_empty_rect(area))
        show_within_memory([&] { canvas_render_rect(m_text.document, &area); });
}

void restart_caret_blink(text_block& text)
{
    text.caret_shown = true;
    text.next_blink = TickCount() + blink_ticks;
}

bool blink_caret(text_block& text)
{
    if (!text.placement.Selected().IsCaret() || TickCount() < text.next_blink)
        return false;
    TextRect area;
    add_bounds(area, {caret_of(text)});
    const double margin = 3 * mark_scale() * view_pixel(text);
    const Rect pixels = area.Grown(margin, margin).Pixels();
    const bool shown = !text.caret_shown;
    restart_caret_blink(text);
    text.caret_shown = shown;
    canvas_render_rect(text.document, &pixels);
    return true;
}

double view_pixel(const text_block& text)
{
    const Fixed zoom = text.document ? text.document->view_state.zoom : 0;
    return zoom > 0 ? 65536.0 / zoom : 1;
}

bool text_contains_point(const text_block& text, PlanePoint point)
{
    for (const Chain& around : frame_of(text)) {
        bool inside = false;
        for (size_t i = 1; i < around.size(); ++i) {
            const PlanePoint a = around[i - 1], b = around[i];
            if ((a.y > point.y) != (b.y > point.y) && point.x < a.x + (b.x - a.x) * (point.y - a.y) / (b.y - a.y))
                inside = !inside;
        }
        if (inside)
            return true;
    }
    return false;
}

size_t letter_at_point(const text_block& text, PlanePoint point)
{
    const CTextPlacement& placement = text.placement;
    size_t nearest = 0;
    double least = 1e38;
    for (size_t i = 0; i <= placement.Count(); ++i) {
        const PlanePoint place = placement.PlaceOf(i);
        const PlanePoint reference = text.style.curve_mode == CurveMode::Turning ? place : PlanePoint{};
        const double distance = (place_in_document(text, place, reference) - point).Length();
        if (distance < least) {
            least = distance;
            nearest = i;
        }
    }
    return nearest;
}
