#include "tavolin/effects/pattern_shift.h"

#include "bristlon/shared/fixed_math.h"
#include "riplib/picture_database.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/marquee.h"
#include "tavolin/document/wet_paint.h"
#include "tavolin/scripts/number_commands.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/upcalls/selections.h"

#include <algorithm>
#include <new>
#include <vector>

namespace
{

constexpr uint16_t shift_opcode = 144;
constexpr ScriptNumberField fields[] = {{"dx", ScriptNumber::Short, -32767, 32767},
                                        {"dy", ScriptNumber::Short, -32767, 32767}};
constexpr NumberScriptCommand record = {"shift_pattern", shift_opcode, ScriptNeeds::Picture, fields};

// The shorter way to the same place.
int shortest(int way, int length)
{
    const int onwards = wrapped(way, length);
    return onwards > length / 2 ? onwards - length : onwards;
}

// As brushes go on over the edges. Pictures that are no patterns go on like plain ones.
Point source_of(const canvas& document, int x, int y)
{
    const int beside = (x - wrapped(x, document.width)) / document.width;
    const int below = (y - wrapped(y, document.height)) / document.height;
    if (document.wrap_on && document.wrap_kind == WrapKind::ShiftedRows)
        x -= below * document.wrap_shift;
    else if (document.wrap_on && document.wrap_kind == WrapKind::ShiftedColumns)
        y -= beside * document.wrap_shift;
    return {int16_t(wrapped(y, document.height)), int16_t(wrapped(x, document.width))};
}

void shift_plane(const canvas& document, const picture_database& plane, int dh, int dv)
{
    const int width = document.width, height = document.height;
    std::vector<uint32_t> before(size_t(width) * size_t(height)), row(static_cast<size_t>(width));
    const Rect whole = document.Whole();
    plane->pb_get_rect(&whole, before.data());
    for (int v = 0; v < height; ++v) {
        for (int h = 0; h < width;) {
            const Point from = source_of(document, h - dh, v - dv);
            const int count = std::min(width - h, width - from.h);
            std::copy_n(&before[size_t(from.v) * size_t(width) + size_t(from.h)], count, &row[size_t(h)]);
            h += count;
        }
        plane->pb_put(v, 0, width, row.data());
    }
}

bool shift_script(const ScriptCall& call)
{
    return run_number_script_command(call, record, shift_script, [&call](ScriptNumbers way) {
        canvas& document = *current_document();
        const RectMapping& mapping = playback_mapping(call);
        PatternShift(document).MoveBy(wrapped(rect_mapping_scale_width(mapping, int16_t(way[0])), document.width),
                                      wrapped(rect_mapping_scale_height(mapping, int16_t(way[1])), document.height));
    });
}

const ScriptCommands commands = {shift_script};

} // namespace

PatternShift::PatternShift(canvas& document) : m_document(document), m_change(document)
{
    prepare_undo_with_selection(&document, nullptr, int16_t(shift_opcode));
    dry_within_step(document);
}

void PatternShift::MoveBy(int dh, int dv)
{
    if (dh == 0 && dv == 0)
        return;
    try {
        const int across = shortest(dh, m_document.width), down = shortest(dv, m_document.height);
        shift_plane(m_document, m_document.pixels, across, down);
        if (database_ref_is_valid(m_document.depth_plane))
            shift_plane(m_document, m_document.depth_plane, across, down);
    } catch (const std::bad_alloc&) {
        show_alert_message(message_out_of_memory);
        return;
    }
    m_across += dh;
    m_down += dv;
    m_document.RefreshViewRect(m_document.Whole());
    m_document.UpdateView();
}

// The selection moves with the pixels; its paths cannot.
PatternShift::~PatternShift()
{
    if (!list_is_empty(&m_document.friskets))
        clear_picture_friskets(&m_document);
    if (m_document.selection_active)
        recompute_selection_marquee(m_document, nullptr);
    m_change.IsDrawn();
    m_change.Finish();
    const auto within_short = [](int way, int length) { return way == int16_t(way) ? way : way % length; };
    record_script_numbers(record, {within_short(m_across, m_document.width), within_short(m_down, m_document.height)});
}
