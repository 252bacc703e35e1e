#include "tavolin/transforms/resize_image.h"

#include "bristlon/shared/fixed_math.h"
#include "bristlon/wet/digital_wet.h"
#include "riplib/picture_database.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/base/toolbox/progress.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/documents.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/marquee.h"
#include "tavolin/document/picture_databases.h"
#include "tavolin/document/pixels/quad_resampling.h"
#include "tavolin/document/pixels/resampling.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/reshaped_parts.h"
#include "tavolin/document/selection.h"
#include "tavolin/document/shape.h"
#include "tavolin/document/shape_outline.h"
#include "tavolin/layers/layer_changes.h"
#include "tavolin/layers/layer_databases.h"
#include "tavolin/layers/wet/liquid_ink_layer.h"
#include "tavolin/layers/wet/water_color_layer.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/shapes/outline_state.h"
#include "tavolin/text/text_settings.h"
#include "tavolin/transforms/reshaped_guides.h"
#include "tavolin/transforms/reshaping.h"
#include "tavolin/undo/chosen_layers.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/pixel_snapshot.h"
#include "tavolin/undo/recorded_group.h"
#include "tavolin/undo/undo_recorders.h"
#include "tavolin/undo/undo_steps.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <memory>
#include <utility>
#include <vector>

namespace
{

constexpr uint16_t resize_opcode = 79;
constexpr double least_factor = 0.01, most_factor = 100;

int scaled_side(int side, double factor)
{
    return std::max(1, int(side * factor + 0.5));
}

int scaled_place(int place, double factor)
{
    return int(std::floor(place * factor + 0.5));
}

int rounded_down(int64_t number, int divisor)
{
    return int(number / divisor - (number % divisor < 0));
}

// One direction of a database. All of them are scaled as the document is, or they would move against each other by
// parts of a pixel: whole documents fall on each other, so that is what is scaled, as many as the database touches.
struct ResizedSide {
    int first = 0, length = 0;         // what the database covers
    int new_first = 0, new_length = 0; // and afterwards, with pixels that it touches
    int window = 0, window_length = 0; // what is scaled around it
    int new_window = 0, new_window_length = 0;
    int side = 1, new_side = 1; // of the document
    bool alone = false;         // scaled by itself, from a rounded place

    static ResizedSide InDocument(int first, int length, int side, int new_side, double factor)
    {
        ResizedSide result = {first, length};
        result.side = side;
        result.new_side = new_side;
        const int before = rounded_down(first, side), count = -rounded_down(-int64_t(first + length), side) - before;
        result.new_first = rounded_down(int64_t(first) * new_side, side);
        result.new_length = -rounded_down(-int64_t(first + length) * new_side, side) - result.new_first;
        if (std::max({count * side, count * new_side, result.new_length}) <= INT16_MAX) {
            result.window = before * side;
            result.window_length = count * side;
            result.new_window = before * new_side;
            result.new_window_length = count * new_side;
            return result;
        }
        result.alone = true; // lengths of 16 bits have no room for whole documents
        result.window = first;
        result.window_length = length;
        result.new_window = result.new_first = scaled_place(first, factor);
        result.new_window_length = result.new_length = scaled_side(length, factor);
        return result;
    }

    double Place(int before) const // in the new database
    {
        return double(before) * new_side / side - new_first;
    }
};

struct ResizedArea {
    ResizedSide down, across;

    bool IsAlone() const { return down.alone || across.alone; }

    ResampleJob Job() const
    {
        ResampleJob job;
        job.source_height = down.window_length;
        job.source_width = across.window_length;
        job.height = down.new_window_length;
        job.width = across.new_window_length;
        job.first_needed = down.new_first - down.new_window;
        job.end_needed = job.first_needed + down.new_length;
        job.cubic = true;
        return job;
    }

    // A row of the window; `outside` stands around the database.
    template <class Get>
    void Read(int v, uint32_t* row, uint32_t outside, const Get& get) const
    {
        const int own_row = down.window + v - down.first, before = across.first - across.window;
        if (own_row < 0 || own_row >= down.length) {
            std::fill_n(row, across.window_length, outside);
            return;
        }
        std::fill_n(row, before, outside);
        get(own_row, row + before);
        std::fill(row + before + across.length, row + across.window_length, outside);
    }

    template <class Put>
    void Write(int v, const uint32_t* row, const Put& put) const
    {
        const int own_row = down.new_window + v - down.new_first;
        if (own_row >= 0 && own_row < down.new_length)
            put(own_row, row + across.new_first - across.new_window);
    }
};

// The part of such a window where a layer lies that ends with the picture. Its outermost pixels go on beyond, as those
// of the canvas do: beside clear ones they would fade when they are enlarged.
struct PaintedSide {
    int first, end, new_first, new_end;

    PaintedSide(const ResizedSide& resized, int layer_first, int layer_end, int side, int new_side)
        : first(0), end(resized.window_length), new_first(0), new_end(resized.new_window_length)
    {
        if (layer_first >= layer_end) // an empty layer, which may lie far from the picture
            return;
        if (layer_first == 0) {
            first = -resized.window;
            new_first = -resized.new_window;
        }
        if (layer_end == side) {
            end = side - resized.window;
            new_end = new_side - resized.new_window;
        }
    }
};

struct PaintedPart {
    PaintedSide down, across;

    // In the database that the window lies around.
    Rect InDatabase(const ResizedArea& area) const
    {
        const auto [top, bottom] = InDatabase(down, area.down);
        const auto [left, right] = InDatabase(across, area.across);
        return {top, left, bottom, right};
    }

private:
    static std::pair<int16_t, int16_t> InDatabase(const PaintedSide& painted, const ResizedSide& resized)
    {
        const int before = resized.window - resized.first;
        return {to_short(std::max(painted.first + before, 0)),
                to_short(std::min(painted.end + before, resized.length))};
    }
};

// --- Pixels

// Each database has its share of the progress.
struct ResizedRows {
    float done = 0, all = 0;

    void Add(int rows)
    {
        done += float(rows);
        progress_update(done / std::max(all, done), false);
    }
};

ResizedRows& resized_rows()
{
    static ResizedRows rows;
    return rows;
}

class Resizing
{
public:
    Resizing(double factor, Point document_size)
        : m_factor(factor),
          m_before(document_size),
          m_after{to_short(scaled_side(document_size.v, factor)), to_short(scaled_side(document_size.h, factor))}
    {
    }

    double factor() const { return m_factor; }
    Point new_size() const { return m_after; }

    ResizedArea AreaFrom(Point origin, Point size) const
    {
        return {ResizedSide::InDocument(origin.v, size.v, m_before.v, m_after.v, m_factor),
                ResizedSide::InDocument(origin.h, size.h, m_before.h, m_after.h, m_factor)};
    }

    // Of a picture that reaches as far as `bounds`.
    bool Plane(int plane, const picture_database& from, const picture_database& to, const ResizedArea& area,
               const Rect& bounds) const
    {
        constexpr int first_wet_paint = 3;
        const PaintedPart part = PartWithin(bounds, area);
        if (from->GetType() == tile_data_integers)
            return Words(PlaneKind::Relief, from, to, area, part);
        if (plane >= first_wet_paint && from->GetType() == tile_data_colour)
            return Words(PlaneKind::WetPaint, from, to, area, part);
        ResampleJob job = area.Job();
        job.format = RowFormat(from->GetType());
        job.minimum = from->GetMinVal();
        job.maximum = from->GetMaxVal();
        job.cubic = !m_water_color || plane == 0;
        return Rows(job, from, to, area, part) && (!area.IsAlone() || RowsInDocument(job, from, to, area));
    }

    static bool Channel(const picture_database& from, const picture_database& to, const ResizedArea& area)
    {
        ResampleJob job = area.Job();
        job.format = RowFormat::Mask;
        return Resample(
            job,
            [&](int v, uint32_t* row) {
                area.Read(v, row, from->GetConstValue(), [&](int own_row, uint32_t* part) {
                    from->pb_get_mask(own_row, 0, area.across.length, part, 3, false);
                });
            },
            [&](int v, const uint32_t* row) {
                area.Write(v, row, [&](int own_row, const uint32_t* part) {
                    to->pb_put_mask(own_row, 0, area.across.new_length, part, 3, false);
                });
            });
    }

    bool Layer(layer& object)
    {
        m_water_color = object.type == CruiserType::WaterColor;
        const Point origin = {object.origin_v, object.origin_h};
        const ResizedArea area = AreaFrom(origin, {object.height, object.width});
        const Rect bounds = object.bounds;
        const bool clear_is_nothing = object.masking_on && !object.masking_inverted;
        LayerDatabases wanted = {area.down.new_length,
                                 area.across.new_length,
                                 {to_short(area.down.new_first), to_short(area.across.new_first)},
                                 {},
                                 {}};
        wanted.fill_plane = [&](int plane, const picture_database& from, const picture_database& to) {
            return plane == 0 && clear_is_nothing ? Paint(from, to, area, bounds)
                                                  : Plane(plane, from, to, area, bounds);
        };
        wanted.fill_channel = [&](const picture_database& from, const picture_database& to) {
            return Channel(from, to, area);
        };
        const bool done = replace_layer_databases(object, wanted);
        m_water_color = false;
        if (!done)
            return false;
        object.bounds = AreaAround(bounds);
        object.content_h = int16_t(object.bounds.left - object.origin_h);
        object.content_v = int16_t(object.bounds.top - object.origin_v);
        const transform_quad places =
            quad_of_places(m_factor, {area.across.Place(origin.h), area.down.Place(origin.v)});
        reshape_outlines(object.friskets, places);
        reshape_notes(object.annotations, places);
        if (object.digital_wet)
            object.digital_wet->SetWetRect(&object);
        return !object.layer_mask || Mask(*object.layer_mask);
    }

    bool Mask(layer_mask_channel& mask) const
    {
        const IPictureDatabase* const before = database_ref_get(mask.database);
        scale_layer_mask(mask, m_factor, m_factor);
        return database_ref_get(mask.database) != before;
    }

    Rect Scaled(const Rect& area) const
    {
        const auto place = [this](int16_t value) { return to_short(scaled_place(value, m_factor)); };
        return {place(area.top), place(area.left), place(area.bottom), place(area.right)};
    }
    TNxPoint Scaled(TNxPoint point) const
    {
        return {nearest_fixed(point.x / 65536.0 * m_factor), nearest_fixed(point.y / 65536.0 * m_factor)};
    }

private:
    // The pixels of the document that what lies in a rectangle touches afterwards.
    Rect AreaAround(const Rect& rect) const
    {
        const ResizedArea area =
            AreaFrom({rect.top, rect.left}, {to_short(rect_height(rect)), to_short(rect_width(rect))});
        const int top = area.down.new_first, left = area.across.new_first;
        return {to_short(top), to_short(left), to_short(top + area.down.new_length),
                to_short(left + area.across.new_length)};
    }

    PaintedPart PartWithin(const Rect& bounds, const ResizedArea& area) const
    {
        return {{area.down, bounds.top, bounds.bottom, m_before.v, m_after.v},
                {area.across, bounds.left, bounds.right, m_before.h, m_after.h}};
    }

    // The pixels of a layer that reaches as far as `bounds`.
    bool Paint(const picture_database& from, const picture_database& to, const ResizedArea& area,
               const Rect& bounds) const
    {
        ResampleJob job = area.Job();
        job.format = RowFormat::Paint;
        const bool reaches_beyond =
            bounds.top < 0 || bounds.left < 0 || bounds.bottom > m_before.v || bounds.right > m_before.h;
        return Rows(job, from, to, area, PartWithin(bounds, area)) &&
               (!(reaches_beyond || area.IsAlone()) || RowsInDocument(job, from, to, area));
    }

    // Where strokes went over the picture's edge, the layer has clear pixels beyond it, and what fills the picture
    // would fade towards them; and what was scaled alone lies beside its place. So this part is scaled as the canvas
    // is, which ends there.
    bool RowsInDocument(ResampleJob job, const picture_database& from, const picture_database& to,
                        const ResizedArea& area) const
    {
        const ResizedSide &down = area.down, &across = area.across;
        const Rect before =
            common_rect({0, 0, m_before.v, m_before.h},
                        moved_rect({0, 0, to_short(down.length), to_short(across.length)}, across.first, down.first));
        const Rect after = common_rect({0, 0, m_after.v, m_after.h},
                                       moved_rect({0, 0, to_short(down.new_length), to_short(across.new_length)},
                                                  across.new_first, down.new_first));
        if (is_empty_rect(before) || is_empty_rect(after))
            return true;
        job.source_height = m_before.v;
        job.source_width = m_before.h;
        job.height = m_after.v;
        job.width = m_after.h;
        job.first_needed = after.top;
        job.end_needed = after.bottom;
        const uint32_t outside = from->GetConstValue();
        return Resample(
            job,
            [&](int v, uint32_t* row) {
                std::fill_n(row, m_before.h, outside);
                if (v >= before.top && v < before.bottom)
                    from->pb_get(v - down.first, before.left - across.first, rect_width(before), row + before.left);
            },
            [&](int v, const uint32_t* row) {
                std::vector<uint32_t> pixels(row + after.left, row + after.right);
                if (job.format == RowFormat::Paint)
                    std::ranges::replace(pixels, clear_pixel, outside);
                to->pb_put(v - down.new_first, after.left - across.new_first, rect_width(after), pixels.data());
            });
    }

    // Two numbers in one, or none where it is dry.
    static bool Words(PlaneKind kind, const picture_database& from, const picture_database& to, const ResizedArea& area,
                      const PaintedPart& part)
    {
        const ResizedSide &down = area.down, &across = area.across;
        transform_quad quad;
        quad.start = part.InDatabase(area);
        const Rect& start = quad.start;
        const double top = down.Place(down.first + start.top), bottom = down.Place(down.first + start.bottom);
        const double left = across.Place(across.first + start.left), right = across.Place(across.first + start.right);
        quad.corners = {quad_point{left, top}, quad_point{right, top}, quad_point{right, bottom},
                        quad_point{left, bottom}};
        quad_reset_centre(quad);
        const bool done = resample_quad(quad, {kind, from, {start.top, start.left}, to, {}, from->GetConstValue()},
                                        {0, 0, to_short(down.new_length), to_short(across.new_length)});
        resized_rows().Add(down.new_length);
        return done;
    }

    static bool Resample(const ResampleJob& job, const PlacedRowReader& read, const PlacedRowWriter& write)
    {
        return resample_picture(job, read, write, [](int rows) { resized_rows().Add(rows); }) == ResampleResult::Done;
    }

    static void ReadRow(const picture_database& from, const ResizedArea& area, int v, uint32_t* row)
    {
        area.Read(v, row, from->GetConstValue(),
                  [&](int own_row, uint32_t* part) { from->pb_get(own_row, 0, area.across.length, part); });
    }

    static bool Rows(const ResampleJob& job, const picture_database& from, const picture_database& to,
                     const ResizedArea& area, const PaintedPart& part)
    {
        const PaintedSide &down = part.down, &across = part.across;
        return Resample(
            job,
            [&](int v, uint32_t* row) {
                ReadRow(from, area, std::clamp(v, down.first, down.end - 1), row);
                std::fill_n(row, across.first, row[across.first]);
                std::fill(row + across.end, row + area.across.window_length, row[across.end - 1]);
            },
            [&, outside = from->GetConstValue()](int v, const uint32_t* row) {
                if (v < down.new_first || v >= down.new_end)
                    return;
                std::vector<uint32_t> pixels(size_t(area.across.new_window_length), outside);
                std::copy(row + across.new_first, row + across.new_end, pixels.begin() + across.new_first);
                if (job.format == RowFormat::Paint)
                    std::ranges::replace(pixels, clear_pixel, outside);
                area.Write(v, pixels.data(), [&](int own_row, const uint32_t* part_of_row) {
                    to->pb_put(own_row, 0, area.across.new_length, part_of_row);
                });
            });
    }

    double m_factor;
    Point m_before, m_after;    // of the document
    bool m_water_color = false; // whose values must not swing beyond those around them
};

// --- Layers

void scale_shape_outline(shape& object, const Resizing& resizing)
{
    undo_entry_save_shape_outline(object);
    for_each_outline(object, [&](shape& outline) {
        undo_entry_save_shape_attributes(&outline);
        for (ShapePoint& point : outline.points)
            for (TNxPoint* const place : {&point.anchor, &point.c1, &point.c2})
                *place = resizing.Scaled(*place);
        outline.stroke_width = resizing.Scaled(TNxPoint{outline.stroke_width, 0}).x;
    });
    refresh_shape(object);
}

bool resize_item(cruiser& item, Resizing resizing);

bool resize_members(cruiser_group& holder, const Resizing& resizing)
{
    for (cruiser& member : list_members<cruiser>(holder.members))
        if (!resize_item(member, resizing))
            return false;
    return true;
}

// The mask of a shape or text; those of layers go with their databases.
bool resize_mask_alone(cruiser& item, const Resizing& resizing)
{
    if (!item.layer_mask)
        return true;
    layer_mask_channel* const before = duplicate_layer_mask(*item.layer_mask);
    if (!before)
        return false;
    undo_entry_take_layer_mask(&item);
    item.layer_mask = before;
    undo_entry_add_layer_mask(&item);
    return resizing.Mask(*before);
}

// Pixels may touch more than its scaled bounds, and the mask lies right already.
void fit_resized_layer(layer& object)
{
    {
        const MaskPutAside aside(object);
        include_layer_content(object);
    }
    if (layer_mask_channel* const mask = object.layer_mask) {
        mask->mask_area = moved_rect(mask_channel_get_bounds(*mask), -object.bounds.left, -object.bounds.top);
        mask->mask_origin = object.bounds;
    }
}

bool resize_item(cruiser& item, Resizing resizing)
{
    switch (item.type) {
    case CruiserType::Group:
        undo_entry_add_group_refresh(static_cast<cruiser_group*>(&item));
        if (!resize_members(static_cast<cruiser_group&>(item), resizing))
            return false;
        update_group_bounds(static_cast<cruiser_group&>(item));
        return true;
    case CruiserType::Shape:
        scale_shape_outline(static_cast<shape&>(item), resizing);
        drop_masked_copy(item);
        return resize_mask_alone(item, resizing);
    case CruiserType::Text:
        scale_text_layer(static_cast<text_cruiser&>(item), resizing.factor());
        drop_masked_copy(item);
        return resize_mask_alone(item, resizing);
    default:
        break;
    }
    auto& object = static_cast<layer&>(item);
    if (!resizing.Layer(object) || !resize_members(object, resizing))
        return false;
    if (object.type == CruiserType::LiquidInk)
        static_cast<liquid_ink_layer&>(object).RenderRect(nullptr);
    if (object.type == CruiserType::WaterColor)
        static_cast<water_color_layer&>(object).FindWetArea();
    fit_resized_layer(object);
    return true;
}

// --- The document

bool resize_canvas_pixels(canvas& document, const Resizing& resizing)
{
    const Point before = {document.height, document.width}, after = resizing.new_size();
    const ResizedArea area = resizing.AreaFrom({}, before);
    const double factor = resizing.factor();
    // The step takes the databases that are read here.
    std::vector<picture_database> planes, channels;
    for (int plane = 0; plane < picture_plane_count; ++plane)
        planes.push_back(picture_plane(document, plane));
    for (const mask_channel& channel : list_members<mask_channel>(document.mask_channels))
        channels.push_back(channel.database);
    undo_entry_take_canvas(&document, {0, 0, after.v, after.h});

    for (int plane = 0; plane < picture_plane_count; ++plane)
        if (const picture_database& to = picture_plane(document, plane); database_ref_is_valid(to))
            if (!resizing.Plane(plane, planes[size_t(plane)], to, area, {0, 0, before.v, before.h}))
                return false;
    for (size_t i = 0; const mask_channel& channel : list_members<mask_channel>(document.mask_channels))
        if (!Resizing::Channel(channels[i++], channel.database, area))
            return false;
    transform_quad quad = quad_init_from_rect(document.bounds);
    quad.start = {0, 0, before.v, before.h};
    reshape_what_lies_on(document, quad, factor);
    keep_view_on_picture(document, factor);
    document.op_rect = common_rect(resizing.Scaled(document.op_rect), document.bounds);
    document.mask_bounds = common_rect(resizing.Scaled(document.mask_bounds), document.bounds);
    if (document.digital_wet)
        document.digital_wet->SetWetRect(&document);
    fill_picture_margins(&document);
    return true;
}

bool has_room(canvas& document, double factor)
{
    const auto fits = [factor](const picture& object, int most) {
        return std::max(object.height, object.width) * factor + 0.5 < most + 1;
    };
    bool fit = fits(document, max_picture_side);
    for_each_layer_in(document, [&](cruiser& item) {
        if (item.type != CruiserType::Shape && item.type != CruiserType::Text && item.type != CruiserType::Group)
            fit = fit && fits(static_cast<const layer&>(item), INT16_MAX);
    });
    return fit;
}

// Letters count in points, but have to stay as large as what lies around them. They are laid out anew afterwards.
void change_resolution(canvas& document, float resolution)
{
    const auto in_use = [](float stored) { return stored > 0 ? stored : 72.0f; };
    const double factor = in_use(document.resolution) / in_use(resolution);
    for_each_layer_in(document, [factor](cruiser& item) {
        if (item.type == CruiserType::Text && static_cast<text_cruiser&>(item).text)
            scale_letters(static_cast<text_cruiser&>(item), factor);
    });
    undo_entry_remember(document.resolution, [&document] { relayout_text_layers(document); });
    document.resolution = resolution;
}

bool resize_within_step(canvas& document, double factor, float resolution)
{
    constexpr int16_t titles = 1, title_item = 156;
    const ProgressScope progress(indexed_text(titles, title_item));
    resized_rows() = {};
    for_each_database(document, [&](const IPictureDatabase& database) {
        resized_rows().all += std::max(1.0f, float(database.GetYTiles() * tile_size * factor));
    });
    undo_entry_save_selection(&document);
    clear_selection(&document);
    if (resolution > 0)
        change_resolution(document, resolution);
    const Resizing resizing(factor, {document.height, document.width});
    if (!resize_canvas_pixels(document, resizing) || !resize_members(document, resizing))
        return false;
    if (resolution > 0)
        relayout_text_layers(document);
    return true;
}

} // namespace

bool resize_document(canvas& document, double factor, float resolution)
{
    if (!(factor >= least_factor / 100 && factor <= most_factor * 100) || !has_room(document, factor)) {
        show_alert_message(message_picture_too_large);
        return false;
    }
    const JoinedSteps steps(document, resize_opcode);
    {
        const ScriptRecordingPause pause;
        DocumentChange change(document);
        if (!commit_placed_layers(document))
            return false;
        const BusyCursor busy;
        const ChosenLayers left = leave_current_layer(document);
        prepare_undo_kind(&document, UndoKind::ImageResized, resize_opcode, false);
        if (!resize_within_step(document, factor, resolution)) {
            show_alert_message(message_out_of_memory);
            return false;
        }
        recompute_selection_marquee(document, nullptr);
        let_undo_return_to(document, left);
        change.Finish();
    }
    steps.Join([=] { record_resize_image(factor, resolution); });
    return true;
}

bool set_document_resolution(canvas& document, float resolution)
{
    if (document.resolution != resolution) {
        DocumentChange change(document);
        prepare_undo_kind(&document, UndoKind::Resolution, resize_opcode, false);
        change_resolution(document, resolution);
        relayout_text_layers(document);
        change.Finish();
    }
    record_resize_image(1, resolution);
    return true;
}

// --- In scripts

namespace
{

constexpr double least_resolution = 0.1, most_resolution = 50000;

struct ResizeRecord {
    static constexpr int32_t number_size = 12;

    double factor = 1;
    double resolution = 0; // that changes with the size; 0: it stays

    void Write(ScriptSession& session) const
    {
        const bool has_resolution = resolution > 0;
        session_put_header(session, {resize_opcode, 0, 8 + number_size * (1 + has_resolution)});
        session_put_double(session, factor);
        if (has_resolution)
            session_put_double(session, resolution);
    }

    bool Read(const ScriptCall& call)
    {
        if (!session_get_double(*call.session, factor))
            return false;
        if (call.header.PayloadSize() < 2 * number_size)
            return true;
        if (!session_get_double(*call.session, resolution))
            return false;
        if (!(resolution >= least_resolution && resolution <= most_resolution))
            resolution = 0;
        return true;
    }

    bool Parse(ScriptTextCursor& text)
    {
        return text.ReadDouble("scale", factor, least_factor, most_factor) &&
               (text.AtEnd() || text.ReadDouble("resolution", resolution, least_resolution, most_resolution)) &&
               text.ExpectEnd();
    }

    bool Print() const
    {
        char line[100];
        int length = std::snprintf(line, sizeof line, "resize_image scale %8.5f", factor);
        if (resolution > 0)
            std::snprintf(line + length, sizeof line - size_t(length), " resolution %.5f", resolution);
        return script_print_line(line);
    }
};

bool play_resizing(const ResizeRecord& record)
{
    canvas* const document = current_document();
    if (!document)
        return false;
    if (document->frame_of) // keeps its size
        return true;
    const auto resolution = float(record.resolution);
    return record.factor == 1 && resolution > 0 ? set_document_resolution(*document, resolution)
                                                : resize_document(*document, record.factor, resolution);
}

bool resize_image_script_proc(const ScriptCall& call)
{
    ResizeRecord record;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword("resize_image", resize_image_script_proc);
        register_script_opcode(resize_opcode, resize_image_script_proc, ScriptNeeds::Picture);
        return true;
    case ScriptMode::ParseText:
        if (!record.Parse(*call.text))
            return false;
        record.Write(*call.session);
        return true;
    case ScriptMode::PrintText:
        return record.Read(call) && record.Print();
    case ScriptMode::PlayBack:
        return record.Read(call) && play_resizing(record);
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    }
    return false;
}

const ScriptCommands commands = {resize_image_script_proc};

} // namespace

void record_resize_image(double factor, float resolution)
{
    record_with([=](ScriptSession& session) { ResizeRecord{factor, resolution}.Write(session); });
}
