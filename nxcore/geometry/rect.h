#pragma once

#include <cstdint>

struct TNxPoint {
    int32_t x = 0;
    int32_t y = 0;

    friend bool operator==(const TNxPoint&, const TNxPoint&) = default;
};

// Left and top lie inside, right and bottom outside. A rectangle without pixels is empty; one that is inside out is
// invalid too.
struct TNxRect {
    int32_t left, top, right, bottom;

    static const TNxRect kZero;
    static const TNxRect kEmpty;
    static const TNxRect kBiggest;
    static const TNxRect kInvalid; // not what SetInvalid writes

    TNxRect() {} // coordinates unset
    constexpr TNxRect(int32_t l, int32_t t, int32_t r, int32_t b) : left(l), top(t), right(r), bottom(b) {}
    constexpr TNxRect(TNxPoint topLeft, TNxPoint bottomRight)
        : left(topLeft.x), top(topLeft.y), right(bottomRight.x), bottom(bottomRight.y)
    {
    }
    void Set(int32_t l, int32_t t, int32_t r, int32_t b) { *this = TNxRect(l, t, r, b); }

    int32_t L() const { return left; }
    int32_t T() const { return top; }
    int32_t R() const { return right; }
    int32_t B() const { return bottom; }

    int32_t GetWidth() const { return right - left; }
    int32_t GetHeight() const { return bottom - top; }
    int32_t GetArea() const { return GetHeight() * GetWidth(); }
    TNxPoint GetSize() const { return {GetWidth(), GetHeight()}; }

    TNxPoint TopLeft() const { return {left, top}; }
    TNxPoint TopRight() const { return {right, top}; }
    TNxPoint BottomLeft() const { return {left, bottom}; }
    TNxPoint BottomRight() const { return {right, bottom}; }
    // The middles of the edges round towards zero, the centre rounds down.
    TNxPoint TopCenter() const { return {(left + right) / 2, top}; }
    TNxPoint BottomCenter() const { return {(left + right) / 2, bottom}; }
    TNxPoint LeftCenter() const { return {left, (top + bottom) / 2}; }
    TNxPoint RightCenter() const { return {right, (top + bottom) / 2}; }
    TNxPoint GetCenter() const { return {(left + right) >> 1, (top + bottom) >> 1}; }

    bool Empty() const { return !(top < bottom && left < right); }
    bool Invalid() const { return right < left || bottom < top; }
    bool Valid() const { return !Invalid(); }

    friend bool operator==(const TNxRect&, const TNxRect&) = default;
    bool Equal(const TNxRect& other) const { return *this == other; }
    bool EqualDimensions(const TNxRect& other) const { return GetSize() == other.GetSize(); }

    bool PtInside(TNxPoint point) const;
    // The nearest point inside.
    TNxPoint PinPoint(TNxPoint point) const;
    void PinPoint(TNxPoint point, TNxPoint& pinned) const { pinned = PinPoint(point); }

    bool RectInside(const TNxRect& other) const; // false when either is empty
    bool RectInRect(const TNxRect& other) const; // the two overlap
    bool RectOverRect(const TNxRect& other) const { return RectInRect(other); }

    // The smallest rectangle between two corners, given in any order.
    void PtToRect(TNxPoint a, TNxPoint b);
    void SetEmpty() { *this = TNxRect(0, 0, 0, 0); }
    // A rectangle that grows to exactly what it is united with.
    void SetInvalid();

    void Inset(int32_t dx, int32_t dy);
    void Offset(int32_t dx, int32_t dy);
    TNxRect& operator+=(TNxPoint by);
    TNxRect& operator-=(TNxPoint by);
    void Scale(float factor); // halves round up

    void Union(const TNxRect& other);     // plain minimum and maximum
    void SafeUnion(const TNxRect& other); // empty rectangles do not count
    void UnionPt(TNxPoint point);         // the point may end on the outer edge

    // False when nothing is shared; the rectangle is then all zero or, without `zeroIfEmpty`, as after SetInvalid.
    bool Intersect(const TNxRect& other, bool zeroIfEmpty);

    // Keeps its size and moves to the middle of `other`.
    void CenterInside(const TNxRect& other);

    // Takes the shape of `other`, its longer side as long as this one's, centred on this one's size at the origin.
    void Proportion(const TNxRect& other);
};

inline constexpr TNxRect TNxRect::kZero{0, 0, 0, 0};
inline constexpr TNxRect TNxRect::kEmpty{0, 0, 0, 0};
inline constexpr TNxRect TNxRect::kBiggest{INT32_MIN, INT32_MIN, INT32_MAX, INT32_MAX};
inline constexpr TNxRect TNxRect::kInvalid{INT32_MAX, INT32_MAX, INT32_MIN, INT32_MIN};
