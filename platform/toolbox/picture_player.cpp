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
    explicit PortSettings(GrafPort& port) : port(port), kept(port) { GetClip(clip); }
    ~PortSettings()
    {
        kept.clipRgn = port.clipRgn;
        port = kept;
        SetClip(clip);
        DisposeRgn(clip);
    }
    const NativeRegion& Clip() const { return *(*clip)->pixels; }

private:
    GrafPort& port;
    GrafPort kept;
    RgnHandle clip = NewRgn();
};

class PicturePlayer
{
public:
    PicturePlayer(PictureReader& reader, const Rect& frame, const Rect& to)
        : reader(reader), place{frame, to}, port(current_port()), settings(port)
    {
        PenNormal();
        port.foreColor = {0, 0, 0};
        port.backColor = {0xFFFF, 0xFFFF, 0xFFFF};
        port.textFont = port.textSize = port.textFace = 0;
        port.textMode = srcOr;
    }

    void Play()
    {
        const int first = reader.Byte();
        if (first == kVersionCommand) {
            reader.Byte();
        } else {
            reader.Skip(3); // the rest of the command and the version
            wide_commands = true;
        }
        while (!reader.Failed()) {
            if (wide_commands && reader.Position() % 2 != 0)
                reader.Byte();
            const uint16_t command = wide_commands ? uint16_t(reader.Word()) : uint16_t(reader.Byte());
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
            NativeRegion clip = place(reader.Region());
            clip.Intersect(settings.Clip());
            set_pixels(port.clipRgn, clip);
            return true;
        }
        case kTextFontCommand:
            port.textFont = reader.Word();
            return true;
        case kTextFaceCommand:
            port.textFace = int16_t(reader.Byte());
            return true;
        case kTextModeCommand:
            port.textMode = reader.Word();
            return true;
        case kTextSizeCommand:
            port.textSize = std::min(place.Size(reader.Word()), largest_text);
            return true;
        case kPenSizeCommand: {
            const Point size = reader.Place();
            port.penSize = {place.Size(size.v), place.Size(size.h)};
            return true;
        }
        case kPenModeCommand:
            port.penMode = reader.Word();
            return true;
        case kPenPatternCommand:
            port.penPattern = reader.Bits();
            return true;
        case kBackPixelPatternCommand:
            PixelPattern();
            return true;
        case kPenPixelPatternCommand:
            port.penPattern = PixelPattern();
            return true;
        case kFillPixelPatternCommand:
            fill_pattern = PixelPattern();
            return true;
        case kFillPatternCommand:
            fill_pattern = reader.Bits();
            return true;
        case kOvalSizeCommand: {
            const Point size = reader.Place();
            oval = {place.Size(size.v), place.Size(size.h)};
            return true;
        }
        case kOriginCommand: {
            const int16_t dh = reader.Word(), dv = reader.Word();
            MacOffsetRect(&place.from, dh, dv);
            return true;
        }
        case kForeColourCommand:
            port.foreColor = reader.Colour();
            return true;
        case kBackColourCommand:
            port.backColor = reader.Colour();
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
        const int16_t kind = reader.Word();
        const Pattern plain = reader.Bits();
        if (kind == one_colour)
            reader.Colour();
        else
            skip_pixel_map(reader);
        return plain;
    }

    // An extended header (-2) brings the rectangle that the commands' coordinates refer to.
    void Header()
    {
        const bool extended = reader.Word() == -2;
        reader.Skip(2 + 4 + 4);
        const Rect source = reader.Rectangle();
        reader.Skip(4);
        if (extended && source.right > source.left && source.bottom > source.top)
            place.from = source;
    }

    void Lines(uint16_t command)
    {
        Point from = pen;
        if (command == kLineCommand || command == kShortLineCommand)
            from = reader.Place();
        Point to = from;
        if (command <= kLineFromCommand) {
            to = reader.Place();
        } else {
            to.h = int16_t(to.h + int8_t(reader.Byte()));
            to.v = int16_t(to.v + int8_t(reader.Byte()));
        }
        pen = to;
        port.penPlace = place(from);
        const Point end = place(to);
        MacLineTo(end.h, end.v);
    }

    void Text(uint16_t command)
    {
        if (command == kLongTextCommand)
            text_place = reader.Place();
        if (command == kDHTextCommand || command == kDHDVTextCommand)
            text_place.h = int16_t(text_place.h + reader.Byte());
        if (command == kDVTextCommand || command == kDHDVTextCommand)
            text_place.v = int16_t(text_place.v + reader.Byte());
        uint8_t text[256];
        text[0] = uint8_t(reader.Byte());
        reader.Read(text + 1, text[0]);
        if (reader.Failed())
            return;
        port.penPlace = place(text_place);
        DrawString(text);
    }

    void Shapes(uint16_t command)
    {
        const bool again = command & 8;
        const auto verb = Verb(command & 7);
        const int family = command & 0xF0;
        if (!again && family < kPolygonCommands)
            last.rect = reader.Rectangle();
        else if (!again)
            last_region = family == kPolygonCommands ? Polygon() : reader.Region();
        if (verb > Verb::Fill || reader.Failed())
            return;
        if (family >= kPolygonCommands) {
            DrawRegion(verb, place(last_region));
            return;
        }
        const Shape::Kind kind = family == kRectangleCommands        ? Shape::Kind::Rectangle
                                 : family == kRoundRectangleCommands ? Shape::Kind::RoundRectangle
                                                                     : Shape::Kind::Oval;
        draw_shape(verb, {kind, place(last.rect), oval}, &fill_pattern);
    }

    // Pieces of an oval; angles run clockwise from the top.
    void Arcs(uint16_t command)
    {
        const auto verb = Verb(command & 7);
        if (!(command & 8))
            arc = reader.Rectangle();
        const int16_t start = reader.Word(), sweep = reader.Word();
        if (verb > Verb::Fill || reader.Failed())
            return;
        const Rect rect = place(arc);
        if (rect.right - rect.left > largest_arc || rect.bottom - rect.top > largest_arc)
            return;
        const FRect box{float(rect.left), float(rect.top), float(rect.right - rect.left),
                        float(rect.bottom - rect.top)};
        NativeRegion piece = Path().Pie(box, float(start) - 90, float(sweep)).Region();
        piece.Intersect(oval_region(rect));
        if (verb == Verb::Frame)
            piece.Subtract(oval_region(toolbox_rect({rect.left + port.penSize.h, rect.top + port.penSize.v,
                                                     rect.right - port.penSize.h, rect.bottom - port.penSize.v})));
        DrawRegion(verb == Verb::Frame ? Verb::Paint : verb, piece);
    }

    void DrawRegion(Verb verb, const NativeRegion& pixels)
    {
        const RgnHandle region = NewRgn();
        set_pixels(region, pixels);
        draw_shape(verb, {Shape::Kind::Region, {}, {}, region}, &fill_pattern);
        DisposeRgn(region);
    }

    NativeRegion Polygon()
    {
        const int count = (uint16_t(reader.Word()) - 10) / 4;
        reader.Rectangle();
        std::vector<PortEdge> edges;
        Point previous{}, first{};
        for (int i = 0; i < count && !reader.Failed(); ++i) {
            const Point point = reader.Place();
            if (i > 0)
                edges.push_back({previous, point});
            else
                first = point;
            previous = point;
        }
        edges.push_back({previous, first});
        // What lies far outside of the picture may be as large as it likes. Frames need some room for the pen.
        constexpr int room = 128;
        RECT seen = native_rect(place.from);
        seen = {seen.left - room, seen.top - room, seen.right + room, seen.bottom + room};
        return inside_of_edges(edges, seen);
    }

    void Bits(uint16_t command)
    {
        const PictureBits bits = read_picture_bits(reader, command);
        if (bits.pixels.empty())
            return;
        const Rect to = place(bits.to);
        const RgnHandle mask = bits.mask ? NewRgn() : nullptr;
        if (mask)
            set_pixels(mask, place(*bits.mask));
        if (port.portPixMap)
            CopyBits(&bits.map, *port.portPixMap, &bits.from, &to, bits.mode, mask);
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
                reader.Skip(row.size);
                return;
            }
        if (command == kLongCommentCommand) {
            reader.Word();
            reader.Skip(uint16_t(reader.Word()));
        } else if ((command >= 0x24 && command <= 0x2F) || (command >= 0x92 && command <= 0xAF)) {
            reader.Skip(uint16_t(reader.Word()));
        } else if ((command >= 0xD0 && command <= 0xFE) || command >= 0x8100) {
            reader.Skip(uint32_t(reader.Long()));
        } else if (command >= 0x100 && command < 0x8000) {
            reader.Skip(size_t(command >> 8) * 2);
        }
    }

    PictureReader& reader;
    Placement place;
    GrafPort& port;
    PortSettings settings;
    bool wide_commands = false;
    Point pen{}, text_place{}, oval{};
    Pattern fill_pattern = qd.black;
    Shape last{Shape::Kind::Rectangle};
    Rect arc{};
    NativeRegion last_region;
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
