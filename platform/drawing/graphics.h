#pragma once

#include "platform/drawing/bitmap.h"
#include "platform/drawing/fonts.h"
#include "platform/screen/region.h"
#include "platform/screen/surface.h"
#include "platform/windows/handles.h"

#include <memory>
#include <optional>
#include <string>
#include <vector>

// Drawing into 32-bit pixels: antialiased shapes, gradients, pictures and text, and exact copying and inverting.
// Colours are straight 0xAARRGGBB. A device context (HDC) is a Graphics; context.h has the functions that take one.

// What a window, control or context writes with.
class NativeFont
{
public:
    std::wstring family; // a family or a full name; empty: the interface's font
    float size = 12;     // pixels per em
    int32_t weight = 400;
    bool italic = false;
    bool underline = false;

    friend bool operator==(const NativeFont&, const NativeFont&) = default;
};

struct FRect {
    float x, y, width, height;
};

// A shape of lines and curves; angles in degrees, clockwise from three o'clock.
class Path
{
public:
    Path();
    ~Path();
    Path(const Path& other);
    Path(Path&& other) noexcept;
    Path& operator=(Path other) noexcept;

    Path& MoveTo(float x, float y);
    Path& LineTo(float x, float y); // starts a figure when there is none
    Path& CurveTo(float x1, float y1, float x2, float y2, float x3, float y3);
    Path& Arc(const FRect& oval, float start, float sweep); // joined to the point before it by a line
    Path& Pie(const FRect& oval, float start, float sweep);
    Path& Rectangle(const FRect& rect);
    Path& Ellipse(const FRect& rect);
    Path& RoundRectangle(const FRect& rect, float radius);
    Path& Close();

    FRect Bounds() const;
    bool Contains(float x, float y) const;

    // The pixels whose centre lies inside, after a turn about `centre`.
    NativeRegion Region(float degrees = 0, POINT centre = {}) const;

private:
    friend class Graphics;
    struct Shape;
    std::unique_ptr<Shape> m_shape;
};

struct GradientStop {
    float at; // 0 to 1
    uint32_t colour;
};

// What a shape is filled with: a colour, or a gradient.
struct Fill {
    enum class Kind : uint8_t { Solid, Linear, Radial } kind = Kind::Solid;
    uint32_t colour = 0xFF000000;
    std::vector<GradientStop> stops;
    FRect box{};                    // linear: start point and the way to the end point; radial: the oval of the edge
    float focus_x = 0, focus_y = 0; // radial: the share of the oval that has the centre's colour
    bool repeat = false;            // linear: starts again behind its end

    Fill(uint32_t colour = 0xFF000000) : colour(colour) {}
    static Fill Linear(float x1, float y1, float x2, float y2, uint32_t from, uint32_t to, bool repeat = true);
    static Fill Radial(const FRect& oval, uint32_t centre, uint32_t edge, float focus_x = 0, float focus_y = 0);
};

struct Stroke {
    uint32_t colour = 0xFF000000;
    float width = 1;
    bool round = false;        // caps and joins
    std::vector<float> dashes; // lengths on and off
};

enum class Align : uint8_t { Near, Centre, Far };

struct TextLayout {
    Align horizontal = Align::Near;
    Align vertical = Align::Near;
    bool wrap = false;     // at the rectangle's width
    bool ellipsis = false; // shortens what doesn't fit
    bool mnemonic = false; // "&" underlines the character behind it
};

class Graphics
{
public:
    // Draws at `origin` into pixels that somebody else keeps, inside `clip` (pixel coordinates; none: everywhere).
    explicit Graphics(const Surface& pixels, POINT origin = {}, std::optional<NativeRegion> clip = {});
    explicit Graphics(NativeBitmap& bitmap);
    ~Graphics();
    Graphics(const Graphics&) = delete;
    Graphics& operator=(const Graphics&) = delete;

    // Holds on to the memory behind the pixels for as long as the context lives.
    void Keep(std::shared_ptr<void> memory);

    const Surface& Pixels() const;
    POINT Origin() const;

    // The pixels that were touched since the last call, roughly: what the screen has to compose again.
    RECT TakeChanged();

    // State; Save and Restore nest
    void Save();
    void Restore();
    void Translate(float dx, float dy);
    void Rotate(float degrees);
    void Scale(float x, float y);
    void Clip(const RECT& rect); // narrows; whole pixels from the origin, not transformed
    void Clip(const NativeRegion& region);
    void Clip(const Path& path); // narrows, with soft edges
    RECT ClipBox() const;

    // Shapes
    void Clear(uint32_t colour); // sets every pixel within the clip, alpha too
    void FillRect(const RECT& rect, const Fill& fill);
    void FrameRect(const RECT& rect, uint32_t colour, int width = 1); // inside the rectangle
    void FillPath(const Path& path, const Fill& fill);
    void StrokePath(const Path& path, const Stroke& stroke);
    void Line(float x1, float y1, float x2, float y2, const Stroke& stroke);

    // Pictures, smoothly scaled; `opacity` 0 to 1
    void DrawBitmap(const NativeBitmap& bitmap, float x, float y, float opacity = 1);
    void DrawBitmap(const NativeBitmap& bitmap, const FRect& to, const FRect& from, float opacity = 1);

    // Text; what is measured is what is drawn
    void SetFont(const NativeFont& font);
    const NativeFont& Font() const;
    void DrawString(const std::wstring& text, float x, float baseline, uint32_t colour);
    void DrawString(const std::wstring& text, const FRect& rect, uint32_t colour, const TextLayout& layout = {});
    SIZE MeasureString(const std::wstring& text, float wrap_width = 0, bool mnemonic = false);
    FontMetrics Metrics();

    // Exact pixel work, moved by the origin only; rows `stride` pixels apart. The top byte comes along.
    void CopyPixels(int x, int y, int width, int height, const uint32_t* rows, ptrdiff_t stride);
    void InvertPixels(int x, int y, int width, int height, const uint32_t* rows, ptrdiff_t stride); // pixel ^= row

    // What native drawing has selected
    HFONT font = nullptr;
    COLORREF text_colour = 0;
    COLORREF background_colour = 0xFFFFFF;
    bool opaque_text = true; // text paints its background
    POINT pen{};

private:
    struct State;
    std::unique_ptr<State> m_state;
};

// Sizes of text without a surface.
SIZE measure_text(const std::wstring& text, const NativeFont& font, float wrap_width = 0);
std::vector<std::wstring> wrapped_lines(const std::wstring& text, const NativeFont& font, float wrap_width);
FontMetrics text_metrics(const NativeFont& font);

HBITMAP GdipCreateHBITMAPFromBitmap(const NativeBitmap& bitmap, uint32_t background);
HICON GdipCreateHICONFromBitmap(const NativeBitmap& bitmap);
void GdiplusStartup();
void GdiplusShutdown();
