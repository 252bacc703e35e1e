#include "tavolin/cloning/auto_clone.h"

#include "bristlon/engine/pen_stroke.h"
#include "bristlon/shared/random.h"
#include "bristlon/store/methods.h"
#include "platform/toolbox/events.h"
#include "platform/toolbox/fixed.h"
#include "riplib/picture_database.h"
#include "riplib/rip.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/rects.h"
#include "tavolin/engine/clone_points.h"
#include "tavolin/engine/engine_state.h"
#include "tavolin/engine/stroke_state.h"
#include "tavolin/materials/clone_source.h"
#include "tavolin/materials/nozzle.h"
#include "tavolin/painting/paint_target.h"
#include "tavolin/painting/painting_run.h"
#include "tavolin/painting/stroke_display.h"
#include "tavolin/scripts/number_commands.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/upcalls/interface_state.h"

namespace
{

constexpr int tile_side_in_pixels = 240;

constexpr ScriptNumberField count_field[] = {{"", ScriptNumber::Long}};
constexpr NumberScriptCommand record = {"auto_clone", 73, ScriptNeeds::Picture, count_field};

bool auto_clone_command(const ScriptCall& call)
{
    return run_number_script_command(call, record, auto_clone_command, [](ScriptNumbers count) {
        if (count[0] > 0)
            auto_clone(count[0]);
    });
}
const ScriptCommands commands = {auto_clone_command};

// With what the dabs reach beyond it, its tiles find room beside those that are cloned from.
bool auto_clone_region_fits(const Rect& area)
{
    Rect reach;
    dab_max_rect(&reach, engine_state().dabs.width, engine_state().dabs.height);
    const Rect painted = {to_short(area.top + reach.top - 1), to_short(area.left + reach.left - 1),
                          to_short(area.bottom + reach.bottom + 1), to_short(area.right + reach.right + 1)};
    const picture& target = *stroke_state().paint_picture;
    uint64_t tiles = count_touched_tiles(painted, target);
    const ClonePointState& points = clone_points();
    if (const auto* const source = static_cast<const picture*>(points.clone_source); source && clone_colour_in_use()) {
        const int h = paint_target_origin_h(&target) + points.base_offset_h;
        const int v = paint_target_origin_v(&target) + points.base_offset_v;
        tiles += count_touched_tiles(moved_rect(painted, h, v), *source);
    }
    return RIP_instance().GetTotalMemForApp() >= tiles * tile_side_in_pixels * tile_side_in_pixels * 4;
}

// The fewest blocks that fit, at most one a tile.
BlockGrid grid_for(const Rect& area)
{
    const picture_database& pixels = stroke_state().paint_picture->pixels;
    BlockGrid grid;
    const auto all_fit = [&] {
        for (int block = 0; block < grid.Count(); ++block)
            if (!auto_clone_region_fits(grid.Block(area, block)))
                return false;
        return true;
    };
    while (!all_fit()) {
        const bool more_columns = grid.columns < pixels->GetXTiles(), more_rows = grid.rows < pixels->GetYTiles();
        const bool is_wide = rect_width(area) / grid.columns > rect_height(area) / grid.rows;
        if (more_columns && (is_wide || !more_rows))
            ++grid.columns;
        else if (more_rows)
            ++grid.rows;
        else
            break;
    }
    return grid;
}

void lay_dab(const Rect& area)
{
    const auto anywhere = [](int16_t from, int16_t to) {
        return FixMul(random_u16(), (to - from) * 65536) + from * 65536;
    };
    const Fixed place[] = {anywhere(area.left, area.right), anywhere(area.top, area.bottom)};
    SingleDab dab;
    dab.size = random_u16();
    dab.angle = random_u16();
    for (Fixed& rank : dab.hose_ranks)
        rank = random_u16();
    Rect painted = {};
    dab_of_paint(place, &painted, dab, current_nozzle());
    if (!is_empty_rect(painted))
        stroke_dab_painted(&painted, true, false);
}

// In turn the blocks get as many dabs as the first one got in a second, or their part of what is wanted.
int32_t auto_clone_generate(const Rect& area, std::optional<int32_t> wanted)
{
    constexpr uint32_t turn = 60; // ticks
    const BlockGrid grid = grid_for(area);
    PaintingRun run(wanted ? PaintingRun::Stop::ByEscapeOnly : PaintingRun::Stop::ByPainter);
    // More dabs than pixels change nothing that anybody sees.
    const int32_t most = rect_width(area) * rect_height(area);
    int32_t laid = 0, a_block = wanted ? std::max(std::min(*wanted, most) / grid.Count(), 1) : 0;
    do {
        for (int block = 0; block < grid.Count(); ++block) {
            const Rect place = grid.Block(area, block);
            const uint32_t end = TickCount() + turn;
            const auto is_done = [&](int32_t here) { return a_block ? here >= a_block : TickCount() >= end; };
            int32_t here = 0;
            for (; !is_done(here); ++here, ++laid) {
                if (!run.GoesOn())
                    return laid;
                lay_dab(place);
            }
            if (!a_block && grid.Count() > 1)
                a_block = std::max(here, 1);
        }
    } while (!wanted);
    return laid;
}

// A brush with several points has to know where they lie.
bool clone_points_are_set()
{
    ClonePointState& points = clone_points();
    if (!clone_colour_in_use())
        return true;
    if (current_variant().clone_type != CloneType::NoOffsetClone0)
        return points.destinations_pending == 0;
    points.base_offset_h = points.base_offset_v = points.offset_h = points.offset_v = points.destinations_pending = 0;
    return true;
}

} // namespace

Rect BlockGrid::Block(const Rect& area, int number) const
{
    const int width = rect_width(area) / columns, height = rect_height(area) / rows;
    const int left = area.left + number % columns * width, top = area.top + number / columns * height;
    return {int16_t(top), int16_t(left), int16_t(top + height), int16_t(left + width)};
}

uint16_t count_touched_tiles(const Rect& area, const picture& target)
{
    const Rect inside = common_rect(area, target.Whole());
    if (is_empty_rect(inside))
        return 0;
    const auto tiles = [](int from, int to) { return (to - 1) / tile_side_in_pixels - from / tile_side_in_pixels + 2; };
    return uint16_t(tiles(inside.left, inside.right) * tiles(inside.top, inside.bottom));
}

void auto_clone(std::optional<int32_t> count)
{
    constexpr int16_t no_clone_source = 30;
    canvas* const document = current_document();
    if (!document || current_variant().dab_type >= DabType::CamelHair ||
        !check_stroke_preconditions(count ? StrokeCaller::Script : StrokeCaller::Pen))
        return;
    set_pen_type();
    const ClonedInPlace in_place;
    if (!clone_points_are_set()) {
        if (count)
            SysBeep(1);
        else
            stop_alert(no_clone_source);
        return;
    }
    const picture* const target = stroke_state().paint_picture;
    const Rect area =
        moved_rect(paintable_area(*document), -paint_target_origin_h(target), -paint_target_origin_v(target));
    int32_t laid = 0;
    DocumentChange change(*document);
    {
        const BusyCursor busy;
        const ModalMenuBar modal;
        prepare_stroke_undo(record.opcode);
        begin_stroke_display();
        stroke_state().flush_enabled = true;
        laid = auto_clone_generate(area, count);
        dry_marker_paint();
        stroke_flush_display();
    }
    change.Finish();
    record_script_numbers(record, {laid});
}
