#include "platform/drawing/bitmap.h"
#include "platform/drawing/graphics.h"
#include "platform/drawing/path_shape.h"
#include "platform/toolbox/memory.h"
#include "platform/toolbox/picture_data.h"
#include "platform/toolbox/pictures.h"
#include "platform/toolbox/port_painter.h"
#include "platform/toolbox/regions.h"

#include <algorithm>
#include <cmath>

// Plays pictures back through the calls that the program itself draws with.

namespace
{
// Takes the picture's coordinates to the rectangle that it is drawn into.
struct Placement {
    Rect from, to;

    static int16_t Along(int at, int from, int from_end, int to, int to_end)
    {
        if (from_end == from)
            return int16_t(to);
        const double place = to + double(at - from) * (to_end - to) / (from_end - from);
        return int16_t(std::clamp(std::floor(place + 0.5), -32767.0, 32767.0));
    }

    Point operator()(Point point) const
    {
        return {Along(point.v, from.top, from.bottom, to.top, to.bottom),
                Along(point.h, from.left, from.right, to.left, to.right)};
    }

    Rect operator()(const Rect& rect) const
    {
        const Point start = (*this)(Point{rect.top, rect.left}), end = (*this)(Point{rect.bottom, rect.right});
        return {start.v, start.h, end.v, end.h};
    }

    NativeRegion operator()(const NativeRegion& region) const
    {
        std::vector<RECT> placed;
        for (const RECT& rect : region.Rects())
            placed.push_back(native_rect((*this)(toolbox_rect(rect))));
        return region_from_runs(placed);
    }

    // A length that stays at least one pixel.
    int16_t Size(int length) const
    {
        const int full = from.bottom - from.top;
        return int16_t(full > 0 && length > 0 ? std::max(1, length * (to.bottom - to.top) / full) : length);
    }
};

void set_pixels(RgnHandle region, const NativeRegion& pixels)
{
    *(*region)->pixels = pixels;
    (*region)->bounds = toolbox_rect(pixels.Bounds());
}

// Pixels. Each letter is drawn into memory of its own.
constexpr int16_t largest_text = 600;
constexpr int largest_arc = 16384;

// The port's pen, colours, text and clip, which a picture changes for itself only.
class PortSettings
{
public:
    explicit PortSettings(GrafPort& port) : m_port(port), m_kept(port) { GetClip(m_clip); }
    ~PortSettings()
    {
        m_kept.clipRgn = m_port.clipRgn;
        m_port = m_kept;
        SetClip(m_clip);
        DisposeRgn(m_clip);
    }
    const NativeRegion& Clip() const { return *(*m_clip)->pixels; }

private:
    GrafPort& m_port;
    GrafPort m_kept;
    RgnHandle m_clip = NewRgn();
};

class PicturePlayer
{
public:
    PicturePlayer(PictureReader& reader, const Rect& frame, const Rect& to)
        : m_reader(reader), m_place{frame, to}, m_port(current_port()), m_settings(m_port)
    {
        PenNormal();
        m_port.foreColor = {0, 0, 0};
        m_port.backColor = {0xFFFF, 0xFFFF, 0xFFFF};
        m_port.textFont = m_port.textSize = m_port.textFace = 0;
        m_port.textMode = srcOr;
    }

    void Play()
    {
        const int first = m_reader.Byte();
        if (first == kVersionCommand) {
            m_reader.Byte();
        } else {
            m_reader.Skip(3); // the rest of the command and the version
            m_wide_commands = true;
        }
        while (!m_reader.Failed()) {
            if (m_wide_commands && m_reader.Position() % 2 != 0)
                m_reader.Byte();
            const uint16_t command = m_wide_commands ? uint16_t(m_reader.Word()) : uint16_t(m_reader.Byte());
            if (command == kEndCommand)
                return;
            Do(command);
        }
    }

private:
    void Do(uint16_t command)
    {
        if ((command & 0xFFF0) == kArcCommands)
            Arcs(command);
        else if (command >= kRectangleCommands && command < kBitsRectCommand)
            Shapes(command);
        else if (command >= kLineCommand && command <= kShortLineFromCommand)
            Lines(command);
        else if (command >= kLongTextCommand && command <= kDHDVTextCommand)
            Text(command);
        else if ((command | 1) == kBitsRegionCommand ||
                 (command >= kPackedRectCommand && command <= kDirectRegionCommand))
            Bits(command);
        else if (!Setting(command))
            SkipData(command);
    }

    bool Setting(uint16_t command)
    {
        switch (command) {
        case kClipCommand: {
            NativeRegion clip = m_place(m_reader.Region());
            clip.Intersect(m_settings.Clip());
            set_pixels(m_port.clipRgn, clip);
            return true;
        }
        case kTextFontCommand:
            m_port.textFont = m_reader.Word();
            return true;
        case kTextFaceCommand:
            m_port.textFace = int16_t(m_reader.Byte());
            return true;
        case kTextModeCommand:
            m_port.textMode = m_reader.Word();
            return true;
        case kTextSizeCommand:
            m_port.textSize = std::min(m_place.Size(m_reader.Word()), largest_text);
            return true;
        case kPenSizeCommand: {
            const Point size = m_reader.Place();
            m_port.penSize = {m_place.Size(size.v), m_place.Size(size.h)};
            return true;
        }
        case kPenModeCommand:
            m_port.penMode = m_reader.Word();
            return true;
        case kPenPatternCommand:
            m_port.penPattern = m_reader.Bits();
            return true;
        case kBackPixelPatternCommand:
            PixelPattern();
            return true;
        case kPenPixelPatternCommand:
            m_port.penPattern = PixelPattern();
            return true;
        case kFillPixelPatternCommand:
            m_fill_pattern = PixelPattern();
            return true;
        case kFillPatternCommand:
            m_fill_pattern = m_reader.Bits();
            return true;
        case kOvalSizeCommand: {
            const Point size = m_reader.Place();
            m_oval = {m_place.Size(size.v), m_place.Size(size.h)};
            return true;
        }
        case kOriginCommand: {
            const int16_t dh = m_reader.Word(), dv = m_reader.Word();
            MacOffsetRect(&m_place.from, dh, dv);
            return true;
        }
        case kForeColourCommand:
            m_port.foreColor = m_reader.Colour();
            return true;
        case kBackColourCommand:
            m_port.backColor = m_reader.Colour();
            return true;
        case kHeaderCommand:
            Header();
            return true;
        default:
            return false;
        }
    }

    // Patterns in colour bring a plain one along, which stands for them here.
    Pattern PixelPattern()
    {
        constexpr int16_t one_colour = 2;
        const int16_t kind = m_reader.Word();
        const Pattern plain = m_reader.Bits();
        if (kind == one_colour)
            m_reader.Colour();
        else
            skip_pixel_map(m_reader);
        return plain;
    }

    // An extended header (-2) brings the rectangle that the commands' coordinates refer to.
    void Header()
    {
        const bool extended = m_reader.Word() == -2;
        m_reader.Skip(2 + 4 + 4);
        const Rect source = m_reader.Rectangle();
        m_reader.Skip(4);
        if (extended && source.right > source.left && source.bottom > source.top)
            m_place.from = source;
    }

    void Lines(uint16_t command)
    {
        Point from = m_pen;
        if (command == kLineCommand || command == kShortLineCommand)
            from = m_reader.Place();
        Point to = from;
        if (command <= kLineFromCommand) {
            to = m_reader.Place();
        } else {
            to.h = int16_t(to.h + int8_t(m_reader.Byte()));
            to.v = int16_t(to.v + int8_t(m_reader.Byte()));
        }
        m_pen = to;
        m_port.penPlace = m_place(from);
        const Point end = m_place(to);
        MacLineTo(end.h, end.v);
    }

    void Text(uint16_t command)
    {
        if (command == kLongTextCommand)
            m_text_place = m_reader.Place();
        if (command == kDHTextCommand || command == kDHDVTextCommand)
            m_text_place.h = int16_t(m_text_place.h + m_reader.Byte());
        if (command == kDVTextCommand || command == kDHDVTextCommand)
            m_text_place.v = int16_t(m_text_place.v + m_reader.Byte());
        uint8_t text[256];
        text[0] = uint8_t(m_reader.Byte());
        m_reader.Read(text + 1, text[0]);
        if (m_reader.Failed())
            return;
        m_port.penPlace = m_place(m_text_place);
        DrawString(text);
    }

    void Shapes(uint16_t command)
    {
        const bool again = command & 8;
        const auto verb = Verb(command & 7);
        const int family = command & 0xF0;
        if (!again && family < kPolygonCommands)
            m_last.rect = m_reader.Rectangle();
        else if (!again)
            m_last_region = family == kPolygonCommands ? Polygon() : m_reader.Region();
        if (verb > Verb::Fill || m_reader.Failed())
            return;
        if (family >= kPolygonCommands) {
            DrawRegion(verb, m_place(m_last_region));
            return;
        }
        const Shape::Kind kind = family == kRectangleCommands        ? Shape::Kind::Rectangle
                                 : family == kRoundRectangleCommands ? Shape::Kind::RoundRectangle
                                                                     : Shape::Kind::Oval;
        draw_shape(verb, {kind, m_place(m_last.rect), m_oval}, &m_fill_pattern);
    }

    // Pieces of an oval; angles run clockwise from the top.
    void Arcs(uint16_t command)
    {
        const auto verb = Verb(command & 7);
        if (!(command & 8))
            m_arc = m_reader.Rectangle();
        const int16_t start = m_reader.Word(), sweep = m_reader.Word();
        if (verb > Verb::Fill || m_reader.Failed())
            return;
        const Rect rect = m_place(m_arc);
        if (rect.right - rect.left > largest_arc || rect.bottom - rect.top > largest_arc)
            return;
        const FRect box{float(rect.left), float(rect.top), float(rect.right - rect.left),
                        float(rect.bottom - rect.top)};
        NativeRegion piece = Path().Pie(box, float(start) - 90, float(sweep)).Region();
        piece.Intersect(oval_region(rect));
        if (verb == Verb::Frame)
            piece.Subtract(oval_region(toolbox_rect({rect.left + m_port.penSize.h, rect.top + m_port.penSize.v,
                                                     rect.right - m_port.penSize.h, rect.bottom - m_port.penSize.v})));
        DrawRegion(verb == Verb::Frame ? Verb::Paint : verb, piece);
    }

    void DrawRegion(Verb verb, const NativeRegion& pixels)
    {
        const RgnHandle region = NewRgn();
        set_pixels(region, pixels);
        draw_shape(verb, {Shape::Kind::Region, {}, {}, region}, &m_fill_pattern);
        DisposeRgn(region);
    }

    NativeRegion Polygon()
    {
        const int count = (uint16_t(m_reader.Word()) - 10) / 4;
        m_reader.Rectangle();
        std::vector<PortEdge> edges;
        Point previous{}, first{};
        for (int i = 0; i < count && !m_reader.Failed(); ++i) {
            const Point point = m_reader.Place();
            if (i > 0)
                edges.push_back({previous, point});
            else
                first = point;
            previous = point;
        }
        edges.push_back({previous, first});
        // What lies far outside of the picture may be as large as it likes. Frames need some room for the pen.
        constexpr int room = 128;
        RECT seen = native_rect(m_place.from);
        seen = {seen.left - room, seen.top - room, seen.right + room, seen.bottom + room};
        return inside_of_edges(edges, seen);
    }

    void Bits(uint16_t command)
    {
        const PictureBits bits = read_picture_bits(m_reader, command);
        if (bits.pixels.empty())
            return;
        const Rect to = m_place(bits.to);
        const RgnHandle mask = bits.mask ? NewRgn() : nullptr;
        if (mask)
            set_pixels(mask, m_place(*bits.mask));
        if (m_port.portPixMap)
            CopyBits(&bits.map, *m_port.portPixMap, &bits.from, &to, bits.mode, mask);
        DisposeRgn(mask);
    }

    // Commands that say nothing here still tell how long they are.
    void SkipData(uint16_t command)
    {
        struct Row {
            uint16_t first, last;
            uint8_t size;
        };
        static constexpr Row fixed[] = {
            {0x02, 0x02, 8}, {0x06, 0x06, 4}, {0x0E, 0x0F, 4}, {0x10, 0x10, 8}, {0x11, 0x11, 1},
            {0x15, 0x16, 2}, {0x1D, 0x1D, 6}, {0x1F, 0x1F, 6}, {0xA0, 0xA0, 2},
        };
        for (const Row& row : fixed)
            if (command >= row.first && command <= row.last) {
                m_reader.Skip(row.size);
                return;
            }
        if (command == kLongCommentCommand) {
            m_reader.Word();
            m_reader.Skip(uint16_t(m_reader.Word()));
        } else if ((command >= 0x24 && command <= 0x2F) || (command >= 0x92 && command <= 0xAF)) {
            m_reader.Skip(uint16_t(m_reader.Word()));
        } else if ((command >= 0xD0 && command <= 0xFE) || command >= 0x8100) {
            m_reader.Skip(uint32_t(m_reader.Long()));
        } else if (command >= 0x100 && command < 0x8000) {
            m_reader.Skip(size_t(command >> 8) * 2);
        }
    }

    PictureReader& m_reader;
    Placement m_place;
    GrafPort& m_port;
    PortSettings m_settings;
    bool m_wide_commands = false;
    Point m_pen{}, m_text_place{}, m_oval{};
    Pattern m_fill_pattern = qd.black;
    Shape m_last{Shape::Kind::Rectangle};
    Rect m_arc{};
    NativeRegion m_last_region;
};

void draw_bitmap_picture(std::span<const uint8_t> data, const Rect& to)
{
    const auto bitmap = decode_dib(data);
    GrafPort& port = current_port();
    if (!bitmap || !port.portPixMap)
        return;
    for (int32_t y = 0; y < bitmap->Height(); ++y)
        for (int32_t x = 0; x < bitmap->Width(); ++x)
            bitmap->Row(y)[x] &= 0xFFFFFF;
    PixMap map{};
    map.baseAddr = reinterpret_cast<Ptr>(bitmap->Row(0));
    map.rowBytes = bitmap->Width() * 4;
    map.pixelSize = 32;
    map.bounds = {0, 0, int16_t(bitmap->Height()), int16_t(bitmap->Width())};
    CopyBits(&map, *port.portPixMap, &map.bounds, &to, srcCopy, nullptr);
}
} // namespace

void DrawPicture(PicHandle picture, const Rect* to)
{
    if (!picture || !*picture)
        return;
    const int64_t size = GetHandleSize(plain_handle(picture));
    if (size < int64_t(sizeof(Picture)))
        return;
    const Rect frame = (*picture)->picFrame;
    const std::span data(*plain_handle(picture) + sizeof(Picture), size_t(size) - sizeof(Picture));
    const GrafPort& port = current_port();
    const bool replaced = port.grafProcs && port.grafProcs->getPic;
    if (!replaced && (HasCBit(plain_handle(picture)) || (data.size() > 4 && data[0] == 40 && data[1] == 0))) {
        draw_bitmap_picture(data, *to);
        return;
    }
    PictureReader reader = replaced ? PictureReader(*port.grafProcs) : PictureReader(data);
    PicturePlayer(reader, frame, *to).Play();
}

NativeBitmap bitmap_of_picture(PicHandle picture, int16_t width, int16_t height)
{
    const Rect frame = {0, 0, height, width};
    GWorldPtr world = nullptr;
    if (NewGWorld(&world, 32, &frame, nullptr, nullptr, 0) != 0 || !world)
        return {};
    GrafPort* before = nullptr;
    GDHandle device = nullptr;
    GetGWorld(&before, &device);
    SetGWorld(world, nullptr);
    EraseRect(&frame);
    DrawPicture(picture, &frame);
    SetGWorld(before, device);
    NativeBitmap bitmap(width, height);
    const PixMap& map = **world->portPixMap;
    for (int32_t v = 0; v < height; ++v)
        for (int32_t h = 0; h < width; ++h)
            bitmap.Row(v)[h] = read_pixel(map, h, v) | 0xFF000000;
    DisposeGWorld(world);
    return bitmap;
}
