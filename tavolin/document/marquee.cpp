#include "tavolin/document/marquee.h"

#include "riplib/picture_database.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/base/toolbox/progress.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/marquee_bitmap.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/row_bands.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/upcalls/interface_state.h"
#include "tavolin/upcalls/selections.h"

#include <algorithm>
#include <cstring>
#include <optional>
#include <span>
#include <vector>

namespace
{

constexpr uint16_t marquee_opcode = 29;
constexpr int window_margin = 6;

Point moved_point(Point point, int dh, int dv)
{
    return {int16_t(point.v + dv), int16_t(point.h + dh)};
}

using OutlinePart = std::vector<MarqueeSegment>;

// 1 for pixels that are at least half selected. Tells whether anything is selected at all.
bool find_inside(std::span<const uint32_t> pixels, uint8_t* inside)
{
    uint32_t selected = 0;
    for (size_t i = 0; i < pixels.size(); ++i) {
        selected |= ~pixels[i];
        inside[i] = pixels[i] < 0x80000000;
    }
    return selected >> 24;
}

// Most points between two rows have no outline: the pixels around them are all alike.
constexpr size_t points_at_once = sizeof(uint64_t);
bool is_even(const uint8_t* above, const uint8_t* here)
{
    const auto eight = [](const uint8_t* pixels) {
        uint64_t bytes;
        std::memcpy(&bytes, pixels, sizeof bytes);
        return bytes;
    };
    const uint64_t first = eight(above);
    return first == eight(above + 1) && first == eight(here) && first == eight(here + 1);
}

// Traces the edge of what is selected, pixels below half counting as outside. The outline runs between pixels, half a
// pixel at a time where it turns.
class MarqueeTracer
{
public:
    MarqueeTracer(const canvas& document, const Rect& area, OutlinePart& outline)
        : m_pixels(document.pixels), m_area(area), m_outline(outline)
    {
    }

    // What lies above these rows, down to the last of them. Gives the bounds of what is selected at all.
    Rect Trace(int first, int end)
    {
        // One unselected column stands at either side.
        std::vector<uint8_t> above(size_t(rect_width(m_area) + 2)), here(above.size());
        if (first > m_area.top)
            ReadRow(first - 1, above);
        for (int v = first; v < end; ++v) {
            if (v == m_area.bottom)
                std::ranges::fill(here, uint8_t(0));
            else if (ReadRow(v, here))
                NoteSelected(v, m_row);
            TraceRow(v, above, here);
            above.swap(here);
        }
        return m_bounds;
    }

private:
    // Whether anything is selected at all.
    bool ReadRow(int v, std::vector<uint8_t>& selected)
    {
        m_row.resize(size_t(rect_width(m_area)));
        m_pixels->pb_get(v, m_area.left, int(m_row.size()), m_row.data());
        return find_inside(m_row, selected.data() + 1);
    }

    void NoteSelected(int v, const std::vector<uint32_t>& row)
    {
        const auto selected = [](uint32_t pixel) { return pixel >> 24 != 0xFF; };
        const auto first = std::ranges::find_if(row, selected);
        const auto last = std::find_if(row.rbegin(), row.rend(), selected);
        const Rect found = {int16_t(v), int16_t(m_area.left + (first - row.begin())), int16_t(v + 1),
                            int16_t(m_area.left + (row.rend() - last))};
        m_bounds = united_areas(m_bounds, found);
    }

    void TraceRow(int v, const std::vector<uint8_t>& above, const std::vector<uint8_t>& here)
    {
        const size_t points = here.size() - 1;
        for (size_t first = 0; first < points; first += points_at_once) {
            const size_t end = std::min(first + points_at_once, points);
            if (end - first == points_at_once && is_even(&above[first], &here[first]))
                continue;
            for (size_t i = first; i < end; ++i) {
                const int corners = above[i] * 8 + above[i + 1] * 4 + here[i] * 2 + here[i + 1];
                if (corners != 0 && corners != 15)
                    AddCorner({int16_t(2 * v), int16_t(2 * (m_area.left + int(i)))}, corners);
            }
        }
    }

    // The four pixels around a point: top left 8, top right 4, bottom left 2, bottom right 1.
    void AddCorner(Point centre, int corners)
    {
        const Point top = moved_point(centre, 0, -1), bottom = moved_point(centre, 0, 1),
                    left = moved_point(centre, -1, 0), right = moved_point(centre, 1, 0);
        switch (std::min(corners, 15 - corners)) {
        case 1:
            Add(centre, right);
            Add(centre, bottom);
            break;
        case 2:
            Add(left, centre);
            Add(centre, bottom);
            break;
        case 3:
            Add(left, right);
            break;
        case 4:
            Add(top, centre);
            Add(centre, right);
            break;
        case 5:
            Add(top, bottom);
            break;
        case 6:
            Add(top, bottom);
            Add(left, right);
            break;
        case 7:
            Add(top, centre);
            Add(left, centre);
            break;
        }
    }

    // Long edges become one segment.
    void Add(Point from, Point to)
    {
        if (!m_outline.empty() && from.v == to.v) {
            MarqueeSegment& last = m_outline.back();
            if (last.start.v == last.end.v && last.end == from) {
                last.end = to;
                return;
            }
        }
        m_outline.push_back({from, to});
    }

    const picture_database& m_pixels;
    const Rect m_area;
    OutlinePart& m_outline;
    Rect m_bounds = {};
    std::vector<uint32_t> m_row;
};

// Updates the outline, and gives the bounds of what is selected.
Rect trace_marquee(canvas& document, const Rect& area)
{
    constexpr int64_t pixels_worth_a_dialog = 50'000'000;
    constexpr int rows_between_steps = 2048;
    constexpr size_t little = 1000; // segments
    constexpr int16_t messages = 1, tracing = 295;
    std::optional<ProgressScope> progress;
    if (int64_t(rect_width(area)) * rect_height(area) > pixels_worth_a_dialog)
        progress.emplace(indexed_text(messages, tracing));
    SelectionMarquee& marquee = *document.marquee;
    marquee.traced = false;
    Rect found = {};
    size_t traced = 0;
    const int end = area.bottom + 1; // below the last row an outline may end
    for (int top = area.top, next = top; top < end; top = next) {
        next = std::min(top + rows_between_steps, end);
        const RowBands bands(top, next, rect_width(area));
        marquee.outline.resize(std::max(marquee.outline.size(), traced + bands.Count()));
        std::vector<Rect> bounds(bands.Count());
        bands.ForEach([&](size_t band, int first, int last) {
            OutlinePart& outline = marquee.outline[traced + band];
            outline.clear(); // its memory serves again
            bounds[band] = MarqueeTracer(document, area, outline).Trace(first, last);
            if (outline.capacity() > 2 * outline.size() + little)
                outline.shrink_to_fit();
        });
        traced += bands.Count();
        for (const Rect& each : bounds)
            found = united_areas(found, each);
        if (progress)
            progress_update(float(next - area.top) / float(end - area.top), false);
    }
    marquee.outline.resize(traced);
    marquee.traced = true;
    invalidate_marquee_bitmap();
    return found;
}

bool marquee_command(const ScriptCall& call)
{
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword_unique("show_marquee", marquee_command, false);
        register_script_keyword_unique("hide_marquee", marquee_command, true);
        register_script_opcode(marquee_opcode, marquee_command, ScriptNeeds::Picture);
        return true;
    case ScriptMode::ParseText:
        session_put_opcode_word(*call.session, marquee_opcode, call.first_mark);
        return call.text->ExpectEnd();
    case ScriptMode::PrintText:
        return script_print_line(call.header.word2 & 1 ? "hide_marquee" : "show_marquee");
    case ScriptMode::PlayBack:
        if (const canvas* document = current_document(); document && document->view)
            set_marquee_visible_recorded(document->view, !(call.header.word2 & 1));
        return true;
    default:
        return true;
    }
}

const ScriptCommands commands = {marquee_command};

} // namespace

void recompute_selection_marquee(canvas& document, const Rect* changed)
{
    const Rect whole = document.Whole();
    if (!changed)
        document.selection_is_mask = false;
    else if (is_empty_rect(document.mask_bounds))
        document.mask_bounds = *changed;
    else
        document.mask_bounds = united_rects(document.mask_bounds, *changed);

    const Rect traced = common_rect(changed ? document.mask_bounds : whole, whole);
    const Rect found = trace_marquee(document, is_empty_rect(traced) ? Rect{} : traced);
    if (!changed)
        document.mask_bounds = found;
    if (!is_empty_rect(document.mask_bounds)) {
        document.selection_from_paths = false;
        document.selection_is_mask = true;
    }
}

void trace_marquee_outline(canvas& document)
{
    document.mask_bounds = trace_marquee(document, document.Whole());
}

void set_marquee_visible(DocumentView* view, bool show)
{
    canvas& document = *view->GetPicture();
    const bool was_shown = std::exchange(document.marquee_shown, show);
    set_ui_state(kMarqueeShown, show);
    if (show == was_shown)
        return;
    if (show) {
        if (!document.marquee->traced)
            recompute_selection_marquee(document, nullptr);
        if (current_tool_kind() == ToolKind::PathAdjuster && document.selection_active)
            set_frisket_outline_shown(view, true);
        return;
    }
    set_frisket_outline_shown(view, false);
    view->InvalidateWindowRect(widened_rect(document.PictureToWindowRect(document.mask_bounds), window_margin));
}

void set_marquee_visible_recorded(DocumentView* view, bool show)
{
    set_marquee_visible(view, show);
    record_script_opcode_word(marquee_opcode, !show);
}

void release_marquee(canvas* document)
{
    document->marquee->outline = {}; // still traced: Undo shows it before the mask is back
    invalidate_marquee_bitmap();
}

void offset_marquee(canvas* document, int dh, int dv)
{
    for (OutlinePart& part : document->marquee->outline)
        for (MarqueeSegment& segment : part)
            segment = {moved_point(segment.start, 2 * dh, 2 * dv), moved_point(segment.end, 2 * dh, 2 * dv)};
    invalidate_marquee_bitmap();
}

std::wstring marquee_menu_text()
{
    const canvas* document = current_document();
    return StringTable::Instance().Lookup(L"General",
                                          !document || document->marquee_shown ? L"Hide Marquee" : L"Show Marquee");
}
