#include "tavolin/document/layer_transform.h"

#include "platform/toolbox/fixed.h"

#include <algorithm>
#include <cmath>

namespace
{

constexpr Fixed one = 0x10000, quarter_turn = 102944;

// Points that are enlarged again and again stay at the edge of the numbers.
Fixed saturated(int64_t value)
{
    constexpr int64_t last = 0x7FFFFFFF;
    return Fixed(std::clamp(value, -last, last));
}

} // namespace

TNxPoint transform_map_point(const layer_transform& t, TNxPoint point)
{
    const Fixed dx = saturated(int64_t(point.x) - t.source_x), dy = saturated(int64_t(point.y) - t.source_y);
    return {saturated(int64_t(FixMul(dy, t.forwards_xy)) + FixMul(dx, t.forwards_xx) + t.dest_x),
            saturated(int64_t(FixMul(dy, t.forwards_yy)) + FixMul(dx, t.forwards_yx) + t.dest_y)};
}

TNxPoint transform_unmap_point(const layer_transform& t, TNxPoint point)
{
    const Fixed dx = saturated(int64_t(point.x) - t.dest_x), dy = saturated(int64_t(point.y) - t.dest_y);
    return {saturated(int64_t(FixMul(dy, t.backwards_xy)) + FixMul(dx, t.backwards_xx) + t.source_x),
            saturated(int64_t(FixMul(dy, t.backwards_yy)) + FixMul(dx, t.backwards_yx) + t.source_y)};
}

PlanePoint place_in_document(const layer_transform& t, PlanePoint in_source)
{
    const double dx = in_source.x - t.source_x / 65536.0, dy = in_source.y - t.source_y / 65536.0;
    return {(dx * t.forwards_xx + dy * t.forwards_xy + t.dest_x) / one,
            (dx * t.forwards_yx + dy * t.forwards_yy + t.dest_y) / one};
}

PlanePoint place_in_source(const layer_transform& t, PlanePoint in_document)
{
    const double area = double(t.forwards_xx) * t.forwards_yy - double(t.forwards_xy) * t.forwards_yx;
    const double dx = in_document.x * one - t.dest_x, dy = in_document.y * one - t.dest_y;
    return {(dx * t.forwards_yy - dy * t.forwards_xy) / area + t.source_x / 65536.0,
            (dy * t.forwards_xx - dx * t.forwards_yx) / area + t.source_y / 65536.0};
}

bool transform_is_singular(const layer_transform& t)
{
    return FixMul(t.forwards_xx, t.forwards_yy) == FixMul(t.forwards_xy, t.forwards_yx);
}

void transform_invert(layer_transform& t)
{
    if (transform_is_singular(t))
        return;
    const Fixed determinant = FixMul(t.forwards_xx, t.forwards_yy) - FixMul(t.forwards_xy, t.forwards_yx);
    t.backwards_xx = FixDiv(t.forwards_yy, determinant);
    t.backwards_xy = -FixDiv(t.forwards_xy, determinant);
    t.backwards_yx = -FixDiv(t.forwards_yx, determinant);
    t.backwards_yy = FixDiv(t.forwards_xx, determinant);
}

void transform_from_parameters(const transform_parameters& parameters, layer_transform& t)
{
    const Fixed across = -parameters.angle, down = across + parameters.slant + quarter_turn;
    const Fract shortened = FracCos(parameters.slant);
    t.forwards_xx = FracMul(parameters.h_scale, FracCos(across));
    t.forwards_yx = FracMul(parameters.h_scale, FracSin(across));
    t.forwards_xy = FracDiv(FracMul(parameters.v_scale, FracCos(down)), shortened);
    t.forwards_yy = FracDiv(FracMul(parameters.v_scale, FracSin(down)), shortened);
    transform_invert(t);
}

transform_parameters transform_to_parameters(const layer_transform& t)
{
    transform_parameters parameters;
    const Fixed across = FixATan2(t.forwards_xx, t.forwards_yx);
    parameters.angle = -across;
    parameters.h_scale = std::max(Fixed(std::hypot(double(t.forwards_xx), double(t.forwards_yx))), 1);
    const Fract sine = FracDiv(t.forwards_yx, parameters.h_scale), cosine = FracDiv(t.forwards_xx, parameters.h_scale);
    parameters.v_scale = FracMul(t.forwards_yy, cosine) + FracMul(t.forwards_xy, -sine);
    parameters.slant = FixATan2(t.forwards_xy, t.forwards_yy) - across - quarter_turn;
    return parameters;
}

layer_transform transform_at(TNxPoint source, TNxPoint place, Fixed h_scale, Fixed v_scale)
{
    layer_transform t = {};
    t.source_x = source.x;
    t.source_y = source.y;
    t.forwards_xx = h_scale;
    t.forwards_yy = v_scale;
    t.dest_x = place.x;
    t.dest_y = place.y;
    transform_invert(t);
    return t;
}
