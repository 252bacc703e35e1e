#include "tavolin/effects/pattern_shift.h"

#include "bristlon/host/canvas_reach.h"
#include "bristlon/shared/fixed_math.h"
#include "riplib/picture_database.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/marquee.h"
#include "tavolin/document/wet_paint.h"
#include "tavolin/layers/pattern_rolls.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/settings_commands.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/upcalls/selections.h"

#include <algorithm>
#include <new>
#include <vector>

using bristlon::place_in_pattern;

namespace
{

constexpr uint16_t shift_opcode = 144;
constexpr SettingsCommand record = {"shift_pattern", shift_opcode};

struct Shift {
    int16_t across = 0, down = 0;
    int16_t parts = int16_t(ShiftedParts::Canvas);
};

std::vector<ScriptSetting> settings_of(Shift& shift)
{
    constexpr SettingLimits farthest = {-32767, 32767};
    return {short_setting("dx", shift.across, farthest), short_setting("dy", shift.down, farthest),
            short_setting("layers", shift.parts, {0, 1}).MayBeMissing()};
}

bool shift_script(const ScriptCall& call)
{
    Shift shift;
    return run_settings_command(call, record, shift_script, settings_of(shift), [&] {
        canvas& document = *current_document();
        const RectMapping& mapping = playback_mapping(call);
        PatternShift pattern(document, shift.parts ? ShiftedParts::All : ShiftedParts::Canvas);
        const Point way = place_in_pattern(document, rect_mapping_scale_width(mapping, shift.across),
                                           rect_mapping_scale_height(mapping, shift.down));
        pattern.MoveBy(way.h, way.v);
    });
}

const ScriptCommands commands = {shift_script};

} // namespace

PatternShift::PatternShift(canvas& document, ShiftedParts parts)
    : m_document(document), m_parts(parts), m_change(document)
{
    prepare_undo_with_selection(&document, nullptr, int16_t(shift_opcode));
    dry_within_step(document);
    if (!document.wrap_on)
        document.wrap_kind = WrapKind::Plain; // what is no pattern goes on like a plain one
}

void PatternShift::ShiftPlane(const picture_database& plane, int dh, int dv) const
{
    const size_t width = size_t(m_document.width);
    std::vector<uint32_t> before(width * size_t(m_document.height)), row(width);
    const Rect whole = m_document.Whole();
    plane->pb_get_rect(&whole, before.data());
    for (int v = 0; v < m_document.height; ++v) {
        bristlon::read_pattern(m_document, v - dv, -dh, m_document.width, row.data(),
                               [&](int y, int x, int count, uint32_t* pixels) {
                                   std::copy_n(&before[size_t(y) * width + size_t(x)], count, pixels);
                               });
        plane->pb_put(v, 0, m_document.width, row.data());
    }
}

void PatternShift::MoveBy(int dh, int dv)
{
    if (m_lacks_memory || (dh == 0 && dv == 0))
        return;
    try {
        ShiftPlane(m_document.pixels, dh, dv);
        if (database_ref_is_valid(m_document.depth_plane))
            ShiftPlane(m_document.depth_plane, dh, dv);
        if (m_parts == ShiftedParts::All)
            for (cruiser& item : list_members<cruiser>(m_document.members))
                roll_in_pattern(m_document, item, dh, dv);
    } catch (const std::bad_alloc&) {
        m_lacks_memory = true;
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
    if (m_lacks_memory)
        return;
    if (!list_is_empty(&m_document.friskets))
        clear_picture_friskets(&m_document);
    if (m_document.selection_active)
        recompute_selection_marquee(m_document, nullptr);
    if (list_is_empty(&m_document.members))
        m_change.IsDrawn();
    m_change.Finish();
    const bool fits = m_across == int16_t(m_across) && m_down == int16_t(m_down);
    const Point way = fits ? Point{int16_t(m_down), int16_t(m_across)} : place_in_pattern(m_document, m_across, m_down);
    Shift shift = {way.h, way.v, int16_t(m_parts)};
    record_settings(record, settings_of(shift));
}
