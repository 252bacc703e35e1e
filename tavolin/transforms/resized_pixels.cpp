#include "tavolin/transforms/resized_pixels.h"

#include "bristlon/shared/fixed_math.h"
#include "bristlon/wet/digital_wet.h"
#include "riplib/picture_database.h"
#include "tavolin/base/toolbox/progress.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/picture_databases.h"
#include "tavolin/document/pixels/quad_resampling.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/reshaped_parts.h"
#include "tavolin/layers/layer_databases.h"
#include "tavolin/transforms/reshaped_guides.h"
#include "tavolin/transforms/resized_areas.h"
#include "tavolin/undo/pixel_snapshot.h"
#include "tavolin/undo/undo_recorders.h"

#include <algorithm>
#include <vector>

namespace
{

class ResizedDatabase
{
public:
    ResizedDatabase(const picture_database& from, const picture_database& to, const ResizedArea& area,
                    ResizedRows& rows)
        : m_from(from), m_to(to), m_area(area), m_rows(rows)
    {
    }

    // Of a picture that reaches as far as `bounds`. Values of water must not swing beyond those around them.
    bool Plane(int plane, const Rect& bounds, bool of_water_color) const
    {
        constexpr int first_wet_paint = 3;
        const PaintedPart part = PartWithin(bounds);
        if (m_from->GetType() == tile_data_integers)
            return Words(PlaneKind::Relief, part);
        if (plane >= first_wet_paint && m_from->GetType() == tile_data_colour)
            return Words(PlaneKind::WetPaint, part);
        ResampleJob job = m_area.Job();
        job.format = RowFormat(m_from->GetType());
        job.minimum = m_from->GetMinVal();
        job.maximum = m_from->GetMaxVal();
        job.cubic = !of_water_color || plane == 0;
        return Rows(job, part) && (!m_area.IsAlone() || RowsInDocument(job));
    }

    // The pixels of a layer that reaches as far as `bounds`.
    bool Paint(const Rect& bounds) const
    {
        ResampleJob job = m_area.Job();
        job.format = RowFormat::Paint;
        const bool reaches_beyond =
            bounds.top < 0 || bounds.left < 0 || bounds.bottom > m_area.down.side || bounds.right > m_area.across.side;
        return Rows(job, PartWithin(bounds)) && (!(reaches_beyond || m_area.IsAlone()) || RowsInDocument(job));
    }

    bool Channel() const
    {
        ResampleJob job = m_area.Job();
        job.format = RowFormat::Mask;
        return Resample(
            job,
            [&](int v, uint32_t* row) {
                m_area.Read(v, row, m_from->GetConstValue(), [&](int own_row, uint32_t* part) {
                    m_from->pb_get_mask(own_row, 0, m_area.across.length, part, 3, false);
                });
            },
            [&](int v, const uint32_t* row) {
                m_area.Write(v, row, [&](int own_row, const uint32_t* part) {
                    m_to->pb_put_mask(own_row, 0, m_area.across.new_length, part, 3, false);
                });
            });
    }

private:
    PaintedPart PartWithin(const Rect& bounds) const
    {
        return {{m_area.down, bounds.top, bounds.bottom}, {m_area.across, bounds.left, bounds.right}};
    }

    bool Rows(const ResampleJob& job, const PaintedPart& part) const
    {
        const PaintedSide &down = part.down, &across = part.across;
        const uint32_t outside = m_from->GetConstValue();
        return Resample(
            job,
            [&](int v, uint32_t* row) {
                m_area.Read(std::clamp(v, down.first, down.end - 1), row, outside, [&](int own_row, uint32_t* pixels) {
                    m_from->pb_get(own_row, 0, m_area.across.length, pixels);
                });
                std::fill_n(row, across.first, row[across.first]);
                std::fill(row + across.end, row + m_area.across.window_length, row[across.end - 1]);
            },
            [&](int v, const uint32_t* row) {
                if (v < down.new_first || v >= down.new_end)
                    return;
                std::vector<uint32_t> pixels(size_t(m_area.across.new_window_length), outside);
                std::copy(row + across.new_first, row + across.new_end, pixels.begin() + across.new_first);
                if (job.format == RowFormat::Paint)
                    std::ranges::replace(pixels, clear_pixel, outside);
                m_area.Write(v, pixels.data(), [&](int own_row, const uint32_t* part_of_row) {
                    m_to->pb_put(own_row, 0, m_area.across.new_length, part_of_row);
                });
            });
    }

    // Where strokes went over the picture's edge, the layer has clear pixels beyond it, and what fills the picture
    // would fade towards them; and what was scaled alone lies beside its place. So this part is scaled as the canvas
    // is, which ends there.
    bool RowsInDocument(ResampleJob job) const
    {
        const ResizedSide &down = m_area.down, &across = m_area.across;
        const Rect before =
            common_rect({0, 0, to_short(down.side), to_short(across.side)},
                        moved_rect({0, 0, to_short(down.length), to_short(across.length)}, across.first, down.first));
        const Rect after = common_rect({0, 0, to_short(down.new_side), to_short(across.new_side)},
                                       moved_rect({0, 0, to_short(down.new_length), to_short(across.new_length)},
                                                  across.new_first, down.new_first));
        if (is_empty_rect(before) || is_empty_rect(after))
            return true;
        job.source_height = down.side;
        job.source_width = across.side;
        job.height = down.new_side;
        job.width = across.new_side;
        job.first_needed = after.top;
        job.end_needed = after.bottom;
        const uint32_t outside = m_from->GetConstValue();
        return Resample(
            job,
            [&](int v, uint32_t* row) {
                std::fill_n(row, across.side, outside);
                if (v >= before.top && v < before.bottom)
                    m_from->pb_get(v - down.first, before.left - across.first, rect_width(before), row + before.left);
            },
            [&](int v, const uint32_t* row) {
                std::vector<uint32_t> pixels(row + after.left, row + after.right);
                if (job.format == RowFormat::Paint)
                    std::ranges::replace(pixels, clear_pixel, outside);
                m_to->pb_put(v - down.new_first, after.left - across.new_first, rect_width(after), pixels.data());
            });
    }

    // Two numbers in one, or none where it is dry.
    bool Words(PlaneKind kind, const PaintedPart& part) const
    {
        const ResizedSide &down = m_area.down, &across = m_area.across;
        transform_quad quad;
        quad.start = part.InDatabase(m_area);
        const Rect& start = quad.start;
        const double top = down.Place(down.first + start.top), bottom = down.Place(down.first + start.bottom);
        const double left = across.Place(across.first + start.left), right = across.Place(across.first + start.right);
        quad.corners = {quad_point{left, top}, quad_point{right, top}, quad_point{right, bottom},
                        quad_point{left, bottom}};
        quad_reset_centre(quad);
        const bool done =
            resample_quad(quad, {kind, m_from, {start.top, start.left}, m_to, {}, m_from->GetConstValue()},
                          {0, 0, to_short(down.new_length), to_short(across.new_length)});
        m_rows.Add(down.new_length);
        return done;
    }

    bool Resample(const ResampleJob& job, const PlacedRowReader& read, const PlacedRowWriter& write) const
    {
        return resample_picture(job, read, write, [this](int rows) { m_rows.Add(rows); }) == ResampleResult::Done;
    }

    const picture_database &m_from, &m_to;
    const ResizedArea& m_area;
    ResizedRows& m_rows;
};

} // namespace

void ResizedRows::Add(int rows)
{
    done += float(rows);
    progress_update(done / std::max(all, done), false);
}

Resizing::Resizing(canvas& document, double factor)
    : m_factor(factor),
      m_before{document.height, document.width},
      m_after{to_short(scaled_side(document.height, factor)), to_short(scaled_side(document.width, factor))}
{
    for_each_database(document, [&](const IPictureDatabase& database) {
        m_rows.all += std::max(1.0f, float(database.GetYTiles() * tile_size * factor));
    });
}

Rect Resizing::Scaled(const Rect& area) const
{
    const auto place = [this](int16_t value) { return to_short(scaled_place(value, m_factor)); };
    return {place(area.top), place(area.left), place(area.bottom), place(area.right)};
}

TNxPoint Resizing::Scaled(TNxPoint place) const
{
    const quad_point scaled = m_factor * in_pixels(place);
    return {nearest_fixed(scaled.x), nearest_fixed(scaled.y)};
}

ResizedArea Resizing::AreaFrom(Point origin, Point size) const
{
    return {ResizedSide::InDocument(origin.v, size.v, m_before.v, m_after.v, m_factor),
            ResizedSide::InDocument(origin.h, size.h, m_before.h, m_after.h, m_factor)};
}

// The pixels of the document that what lies in a rectangle touches afterwards.
Rect Resizing::AreaAround(const Rect& rect) const
{
    const ResizedArea area = AreaFrom({rect.top, rect.left}, {to_short(rect_height(rect)), to_short(rect_width(rect))});
    const int top = area.down.new_first, left = area.across.new_first;
    return {to_short(top), to_short(left), to_short(top + area.down.new_length),
            to_short(left + area.across.new_length)};
}

bool Resizing::Canvas(canvas& document) const
{
    const Rect before = document.Whole();
    const ResizedArea area = AreaFrom({}, m_before);
    // The step takes the databases that are read here.
    std::vector<picture_database> planes, channels;
    for (int plane = 0; plane < picture_plane_count; ++plane)
        planes.push_back(picture_plane(document, plane));
    for (const mask_channel& channel : list_members<mask_channel>(document.mask_channels))
        channels.push_back(channel.database);
    undo_entry_take_canvas(&document, {0, 0, m_after.v, m_after.h});

    for (int plane = 0; plane < picture_plane_count; ++plane)
        if (const picture_database& to = picture_plane(document, plane); database_ref_is_valid(to))
            if (!ResizedDatabase(planes[size_t(plane)], to, area, m_rows).Plane(plane, before, false))
                return false;
    for (size_t i = 0; const mask_channel& channel : list_members<mask_channel>(document.mask_channels))
        if (!ResizedDatabase(channels[i++], channel.database, area, m_rows).Channel())
            return false;
    if (document.digital_wet)
        document.digital_wet->SetWetRect(&document);
    fill_picture_margins(&document);
    return true;
}

bool Resizing::Layer(layer& object) const
{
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
        const ResizedDatabase database(from, to, area, m_rows);
        return plane == 0 && clear_is_nothing ? database.Paint(bounds)
                                              : database.Plane(plane, bounds, object.type == CruiserType::WaterColor);
    };
    wanted.fill_channel = [&](const picture_database& from, const picture_database& to) {
        return ResizedDatabase(from, to, area, m_rows).Channel();
    };
    if (!replace_layer_databases(object, wanted))
        return false;
    object.bounds = AreaAround(bounds);
    object.content_h = int16_t(object.bounds.left - object.origin_h);
    object.content_v = int16_t(object.bounds.top - object.origin_v);
    const transform_quad places = quad_of_places(m_factor, {area.across.Place(origin.h), area.down.Place(origin.v)});
    reshape_outlines(object.friskets, places);
    reshape_notes(object.annotations, places);
    if (object.digital_wet)
        object.digital_wet->SetWetRect(&object);
    return !object.layer_mask || Mask(*object.layer_mask);
}

bool Resizing::Mask(layer_mask_channel& mask) const
{
    const IPictureDatabase* const before = database_ref_get(mask.database);
    scale_layer_mask(mask, m_factor, m_factor);
    return database_ref_get(mask.database) != before;
}
