#include "platform/toolbox/types.h"

#include <algorithm>

void SetPt(Point* point, int16_t h, int16_t v)
{
    *point = {v, h};
}

void Pt2Rect(Point a, Point b, Rect* rect)
{
    *rect = {std::min(a.v, b.v), std::min(a.h, b.h), std::max(a.v, b.v), std::max(a.h, b.h)};
}

bool SectRect(const Rect* a, const Rect* b, Rect* result)
{
    const Rect shared = {std::max(a->top, b->top), std::max(a->left, b->left), std::min(a->bottom, b->bottom),
                         std::min(a->right, b->right)};
    const bool any = shared.top < shared.bottom && shared.left < shared.right;
    *result = any ? shared : Rect{};
    return any;
}

void MacUnionRect(const Rect* a, const Rect* b, Rect* result)
{
    *result = {std::min(a->top, b->top), std::min(a->left, b->left), std::max(a->bottom, b->bottom),
               std::max(a->right, b->right)};
}

void MacInsetRect(Rect* rect, int16_t dh, int16_t dv)
{
    *rect = {int16_t(rect->top + dv), int16_t(rect->left + dh), int16_t(rect->bottom - dv), int16_t(rect->right - dh)};
}

void MacOffsetRect(Rect* rect, int16_t dh, int16_t dv)
{
    *rect = {int16_t(rect->top + dv), int16_t(rect->left + dh), int16_t(rect->bottom + dv), int16_t(rect->right + dh)};
}

bool MacPtInRect(Point point, const Rect* rect)
{
    return point.v >= rect->top && point.v < rect->bottom && point.h >= rect->left && point.h < rect->right;
}
