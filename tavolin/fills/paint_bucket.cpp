#include "tavolin/fills/paint_bucket.h"

#include "platform/toolbox/events.h"
#include "riplib/picture_database.h"
#include "tavolin/base/content/features.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/pixels/colour_blending.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/selection.h"
#include "tavolin/fills/fill_area.h"
#include "tavolin/fills/paint_bucket_script.h"
#include "tavolin/fills/pouring.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/interface/value_commands.h"
#include "tavolin/layers/annotations.h"
#include "tavolin/scripts/recording_headers.h"
#include "tavolin/scripts/script_playback.h"

#include <algorithm>
#include <memory>

namespace
{

BucketOptions options;

// Lines are protected pixels of a selection, or those that a layer has.
bool fills_between_lines(const canvas& document, const FillTarget& target)
{
    return options.between_lines && !target.IsMask() &&
           (!target.Pixels().is_canvas || picture_has_selection(&document));
}

bool is_selected(const canvas& document, Point point)
{
    constexpr uint32_t half = 128;
    return document.selection_is_rect ? MacPtInRect(point, &document.op_rect)
                                      : document.pixels->GetPixel(point.v, point.h) >> 24 < half;
}

// Recorded clicks have filled, whatever is kept by now.
bool is_kept(const FillTarget& target, Point place)
{
    if (!options.kept_colour || target.IsMask() || is_script_playing())
        return false;
    uint32_t pixel = 0;
    target.Read(place.v, place.h, 1, &pixel);
    return (pixel & 0xFFFFFF) == *options.kept_colour;
}

bool pour_over(canvas& document, FillTarget& target, FilledPart part, Point point)
{
    const Rect selected = document.selection_is_rect ? document.op_rect : document.mask_bounds;
    Pouring pouring(document, target, part == FilledPart::Selected ? selected : document.Whole(), part, 1);
    if (is_empty_rect(pouring.Area()) || !pouring.Prepare(fill_source(), point))
        return false;
    pouring.CoverAll(target, bucket_click_name);
    return true;
}

bool fill_selection_at(canvas& document, FillTarget& target, Point point)
{
    const bool inside = is_selected(document, point);
    return (inside || !target.IsMask()) &&
           pour_over(document, target, inside ? FilledPart::Selected : FilledPart::NotSelected, point);
}

// Layers hold pixels beyond the document, where nobody sees a fill go around what should stop it.
Rect seen_part(const canvas& document, const FillTarget& target)
{
    return common_rect(target.Place(), document.Whole());
}

// Annotations that begin in what was filled name the new colour.
void rename_annotated_colours(canvas& document, const FillTarget& target, const FillArea& area)
{
    if (target.IsMask() || !document.view)
        return;
    const picture& filled = target.Pixels();
    for (annotation& note : list_members<annotation>(filled.annotations)) {
        const Point source = annotation_line(filled, note).source;
        const Point place = {to_short(source.v - target.Place().top), to_short(source.h - target.Place().left)};
        if (!area.Reaches(place))
            continue;
        uint32_t pixel = 0;
        target.Read(place.v, place.h, 1, &pixel);
        relabel_annotation(document, note, pixel_over_white(pixel));
    }
}

void record_click(const FillTarget& target, Point seed, const std::optional<Rect>& limit)
{
    record_painted_from({target.Place().top, target.Place().left});
    record_bucket_click(seed, limit);
}

void fill_connected(canvas& document, FillTarget& target, Point seed, const std::optional<Rect>& limit,
                    bool between_lines)
{
    std::optional<FillPaint> paint = FillPaint::Prepare(
        fill_source(), {to_short(seed.v + target.Place().top), to_short(seed.h + target.Place().left)});
    if (!paint || is_kept(target, seed))
        return;
    const Rect seen = moved_rect(seen_part(document, target), -target.Place().left, -target.Place().top);
    FillRange range = {options.tolerance, options.feather, options.smooth_edges};
    if (between_lines)
        range = {.between_lines = true, .line_threshold = options.line_threshold / 257};
    FillArea area(target, limit ? common_rect(*limit, seen) : seen, range);
    area.FindFrom(seed);
    if (is_empty_rect(area.Bounds()))
        return;
    const Rect filled = moved_rect(area.Bounds(), target.Place().left, target.Place().top);
    target.Begin(filled, bucket_click_name);
    area.Paint(*paint);
    target.Finish(filled);
    rename_annotated_colours(document, target, area);
    record_click(target, seed, limit);
}

} // namespace

const BucketOptions& bucket_options()
{
    return options;
}

void set_bucket_options(const BucketOptions& wanted)
{
    options = wanted;
    SetObjectsValue(objects::bucket_feather, options.feather * 65536, true);
    SetObjectsValue(objects::bucket_tolerance, options.tolerance * 65536, true);
    SetObjectsState(objects::bucket_anti_alias, options.smooth_edges, true);
    SetObjectsShortValue(objects::bucket_lines, options.between_lines, true);
}

namespace
{

const KeptWhilePlaying<bucket_options, set_bucket_options> painters_options;

void set_between_lines(const palette_obj& sender)
{
    BucketOptions changed = options;
    changed.between_lines = sender.GetShortValue() == 1;
    set_bucket_options(changed);
}

const ValueCommands values = {
    {349, nullptr, set_in_palette<objects::bucket_feather>},
    {350, nullptr, set_in_palette<objects::bucket_tolerance>},
    {400, nullptr, set_in_palette<objects::fill_with>},
    {526, nullptr, set_in_palette<objects::bucket_anti_alias>},
    {496, holds_short, set_between_lines},
};

} // namespace

void fill_from_point(canvas* document, Point point, const std::optional<Rect>& limit)
{
    const std::unique_ptr<FillTarget> target = find_fill_target(*document);
    if (!target || refuse_empty_layer(*target))
        return;
    const Rect place = target->Place(), seen = seen_part(*document, *target);
    if (seen.left >= seen.right || seen.top >= seen.bottom)
        return;
    point.h = std::clamp(point.h, seen.left, int16_t(seen.right - 1));
    point.v = std::clamp(point.v, seen.top, int16_t(seen.bottom - 1));
    const BusyCursor busy;
    const Point seed = {to_short(point.v - place.top), to_short(point.h - place.left)};
    const bool between_lines = fills_between_lines(*document, *target);
    // In the simplified edition, no command shows or ends the selections of opened pictures.
    if (picture_has_selection(document) && !between_lines && !feature_enabled("Drafton-UI")) {
        if (fill_selection_at(*document, *target, point))
            record_click(*target, seed, {});
        return;
    }
    fill_connected(*document, *target, seed,
                   limit ? std::optional(moved_rect(*limit, -place.left, -place.top)) : std::nullopt, between_lines);
}

void fill_as_told(canvas& document, Point point, ToldFill told)
{
    const std::unique_ptr<FillTarget> target = find_fill_target(document);
    if (!target)
        return;
    const BusyCursor busy;
    bool is_rectangle = false;
    const bool has_selection = picture_has_selection(&document, &is_rectangle);
    if (told == ToldFill::SelectedRectangle && has_selection && is_rectangle)
        fill_selection_at(document, *target, point);
    else if (told != ToldFill::Selection)
        pour_over(document, *target, FilledPart::Everything, point);
    else if (has_selection && is_selected(document, point))
        pour_over(document, *target, FilledPart::Selected, point);
    else
        SysBeep(1);
}
