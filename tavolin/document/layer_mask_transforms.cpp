#include "tavolin/document/layer_mask.h"

#include "riplib/picture_database.h"
#include "tavolin/document/picture_databases.h"
#include "tavolin/document/pixels/resampling.h"
#include "tavolin/document/rects.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>
#include <vector>

namespace
{

using Values = std::vector<uint8_t>;

// A database of a size of its own takes the mask's place.
class MaskReplacement
{
public:
    MaskReplacement(layer_mask_channel& mask, int height, int width) : m_mask(mask), m_height(height)
    {
        m_made = height > 0 && width > 0 && height <= INT16_MAX && width <= INT16_MAX &&
                 new_database_ref_like(m_database, mask.database.owner, (width + 3) / 4, height, mask.database);
    }
    explicit operator bool() const { return m_made; }

    void PutRow(int row, const Values& values)
    {
        if (row >= 0 && row < m_height)
            m_database->pb_put_mask_packed(row, 0, int(values.size()), values.data());
    }
    void Commit()
    {
        dispose_database_ref(m_mask.database);
        m_mask.database = m_database;
    }

private:
    layer_mask_channel& m_mask;
    const int m_height;
    bool m_made;
    picture_database m_database;
};

Values mask_row(const layer_mask_channel& mask, int row)
{
    Values values(rect_width(mask.mask_area));
    mask.database->pb_get_mask_packed(row, 0, int(values.size()), values.data(), false);
    return values;
}

// Moves a run of values by a fraction of a place: what falls between two mixes them.
void shear_row(const Values& from, Values& to, double offset, uint8_t fill)
{
    const int whole = int(std::floor(offset));
    const double fraction = offset - whole;
    const int first = std::max(0, -whole);
    const int begin = std::max(0, whole);
    const int end = std::min(int(to.size()), std::max(0, whole + int(from.size())));
    std::ranges::fill(to, fill);
    for (int i = begin; i < end; ++i) {
        const int at = first + i - begin;
        const int value = from[at], before = i == begin ? value : from[at - 1];
        to[i] = uint8_t(value + int(fraction * (before - value)));
    }
}

double within_half_turn(double radians)
{
    const double turned = std::remainder(radians, 2 * std::numbers::pi);
    return turned == -std::numbers::pi ? std::numbers::pi : turned;
}

// Three shears make a rotation. The planes are kept in memory column by column or row by row, as the next one needs.
struct Plane {
    Plane(int lines, int length) : lines(lines, Values(length)) {}
    std::vector<Values> lines;

    Plane Transposed() const
    {
        Plane result(int(lines[0].size()), int(lines.size()));
        for (size_t i = 0; i < lines.size(); ++i)
            for (size_t j = 0; j < lines[i].size(); ++j)
                result.lines[j][i] = lines[i][j];
        return result;
    }
};

Plane sheared(const Plane& from, int length, double offset, double step, uint8_t fill)
{
    Plane to(int(from.lines.size()), length);
    for (size_t i = 0; i < from.lines.size(); ++i, offset += step)
        shear_row(from.lines[i], to.lines[i], offset, fill);
    return to;
}

Plane read_plane(const layer_mask_channel& mask, bool half_turn)
{
    const int height = rect_height(mask.mask_area);
    Plane plane(height, 0);
    for (int v = 0; v < height; ++v) {
        plane.lines[v] = mask_row(mask, half_turn ? height - 1 - v : v);
        if (half_turn)
            std::ranges::reverse(plane.lines[v]);
    }
    return plane;
}

} // namespace

void flip_layer_mask_horizontal(layer_mask_channel& mask, int column)
{
    const int width = rect_width(mask.mask_area), height = rect_height(mask.mask_area);
    const int axis = column - (mask.mask_origin.left + mask.mask_area.left);
    const bool grows_left = width - axis >= axis;
    const int new_width = 2 * std::max(axis, width - axis);
    MaskReplacement flipped(mask, height, new_width);
    if (!flipped)
        return;
    Values row(new_width, mask.outside_value);
    for (int v = 0; v < height; ++v) {
        const Values old = mask_row(mask, v);
        std::ranges::reverse_copy(old, row.begin() + (grows_left ? 0 : new_width - width));
        flipped.PutRow(v, row);
    }
    flipped.Commit();
    if (grows_left)
        mask.mask_area.left = to_short(mask.mask_area.left + width - new_width);
    mask.mask_area.right = to_short(mask.mask_area.left + new_width);
}

void flip_layer_mask_vertical(layer_mask_channel& mask, int row)
{
    const int width = rect_width(mask.mask_area), height = rect_height(mask.mask_area);
    const int axis = row - (mask.mask_origin.top + mask.mask_area.top);
    const bool grows_up = height - axis >= axis;
    const int new_height = 2 * std::max(axis, height - axis);
    MaskReplacement flipped(mask, new_height, width);
    if (!flipped)
        return;
    for (int v = 0; v < height; ++v)
        flipped.PutRow((grows_up ? height : new_height) - 1 - v, mask_row(mask, v));
    flipped.Commit();
    if (grows_up)
        mask.mask_area.top = to_short(mask.mask_area.top + height - new_height);
    mask.mask_area.bottom = to_short(mask.mask_area.top + new_height);
}

void rotate_layer_mask(layer_mask_channel& mask, double radians, Rect& area, uint8_t fill)
{
    if (!std::isfinite(radians))
        return;
    double angle = within_half_turn(radians);
    const bool half_turn = std::abs(angle) > std::numbers::pi / 2;
    if (half_turn)
        angle += angle > 0 ? -std::numbers::pi : std::numbers::pi;

    const double sine = std::sin(angle), tangent = std::tan(angle / 2);
    const double size_sine = std::abs(sine), size_cosine = std::cos(angle), size_tangent = std::abs(tangent);
    const int width = rect_width(area), height = rect_height(area);
    const int first_width = int(width + size_tangent * height + 1);
    const int new_height = int(width * size_sine + height * size_cosine + 1);
    const int new_width = int(width * size_cosine + height * size_sine + 1);
    MaskReplacement rotated(mask, new_height, new_width);
    if (!rotated)
        return;

    const Plane across =
        sheared(read_plane(mask, half_turn), first_width, angle >= 0 ? 0 : (height - 1) * size_tangent, tangent, fill);
    const double column_offset = angle >= 0 ? (width - 1) * sine : sine * (height - 1) * size_tangent;
    const Plane down = sheared(across.Transposed(), new_height, column_offset, -sine, fill).Transposed();
    const double row_offset = (angle >= 0 ? 0 : (new_height - 1) * size_tangent) - column_offset * tangent;
    const Plane result = sheared(down, new_width, row_offset, tangent, fill);
    for (int v = 0; v < new_height; ++v)
        rotated.PutRow(v, result.lines[v]);
    rotated.Commit();

    const int middle_v = (area.top + area.bottom) / 2, middle_h = (area.left + area.right) / 2;
    area = {to_short(middle_v - new_height / 2), to_short(middle_h - new_width / 2),
            to_short(middle_v + new_height / 2), to_short(middle_h + new_width / 2)};
}

void scale_layer_mask(layer_mask_channel& mask, double horizontal, double vertical)
{
    ResampleJob job;
    job.format = RowFormat::Mask;
    job.source_width = rect_width(mask.mask_area);
    job.source_height = rect_height(mask.mask_area);
    job.width = int(job.source_width * horizontal + 0.5);
    job.height = int(job.source_height * vertical + 0.5);
    MaskReplacement scaled(mask, job.height, job.width);
    if (!scaled)
        return;
    int read = 0, written = 0;
    Values values(job.width);
    const ResampleResult result = resample_rows(
        job, [&](uint32_t* row) { mask.database->pb_get_mask(read++, 0, job.source_width, row, 3, false); },
        [&](const uint32_t* row) {
            std::transform(row, row + job.width, values.begin(), [](uint32_t word) { return uint8_t(word >> 24); });
            scaled.PutRow(written++, values);
            return true;
        });
    if (result != ResampleResult::Done)
        return;
    scaled.Commit();
    layer_mask_scale_geometry(mask, horizontal, vertical);
}
