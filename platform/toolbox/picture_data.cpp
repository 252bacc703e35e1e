#include "platform/toolbox/picture_data.h"
#include "platform/drawing/path_shape.h"
#include "platform/toolbox/memory.h"
#include "platform/toolbox/port_painter.h"

#include <algorithm>
#include <cstring>

// Words

void PictureWriter::Word(int value)
{
    Byte(value >> 8);
    Byte(value);
}

void PictureWriter::Long(int64_t value)
{
    Word(int(value >> 16));
    Word(int(value));
}

void PictureWriter::Put(const Rect& rect)
{
    for (const int16_t side : {rect.top, rect.left, rect.bottom, rect.right})
        Word(side);
}

void PictureWriter::Put(Point point)
{
    Word(point.v);
    Word(point.h);
}

void PictureWriter::Put(const RGBColor& colour)
{
    for (const uint16_t part : {colour.red, colour.green, colour.blue})
        Word(part);
}

void PictureWriter::Command(uint16_t command)
{
    if (m_bytes.size() % 2 != 0)
        Byte(0);
    Word(command);
}

void PictureReader::Read(uint8_t* to, size_t count)
{
    if (count == 0)
        return;
    std::memset(to, 0, count);
    if (m_procedures) {
        for (size_t done = 0; done < count;) {
            const size_t part = std::min<size_t>(count - done, 0x7FFF);
            m_procedures->getPic(to + done, int16_t(part));
            done += part;
        }
    } else if (count <= m_data.size() - m_position) {
        std::memcpy(to, m_data.data() + m_position, count);
    } else {
        m_failed = true;
        return;
    }
    m_position += count;
}

void PictureReader::Skip(size_t count)
{
    uint8_t unused[0x4000];
    while (count > 0 && !m_failed) {
        const size_t part = std::min(count, sizeof unused);
        Read(unused, part);
        count -= part;
    }
}

int PictureReader::Byte()
{
    uint8_t byte;
    Read(&byte, 1);
    return byte;
}

int16_t PictureReader::Word()
{
    uint8_t bytes[2];
    Read(bytes, 2);
    return int16_t(bytes[0] << 8 | bytes[1]);
}

int32_t PictureReader::Long()
{
    const auto high = uint16_t(Word()), low = uint16_t(Word());
    return int32_t(uint32_t(high) << 16 | low);
}

Rect PictureReader::Rectangle()
{
    Rect rect;
    for (int16_t* side : {&rect.top, &rect.left, &rect.bottom, &rect.right})
        *side = Word();
    return rect;
}

Point PictureReader::Place()
{
    Point point;
    point.v = Word();
    point.h = Word();
    return point;
}

RGBColor PictureReader::Colour()
{
    RGBColor colour;
    for (uint16_t* part : {&colour.red, &colour.green, &colour.blue})
        *part = uint16_t(Word());
    return colour;
}

Pattern PictureReader::Bits()
{
    Pattern pattern;
    Read(pattern.rows, sizeof pattern.rows);
    return pattern;
}

// Regions: length, bounds, then for each row where something changes its number and the places of the changes; a
// rectangle is its bounds alone.

namespace
{
constexpr int16_t end_of_row = 0x7FFF;

// Places where a row of the region starts or ends, as a sorted list.
using Changes = std::vector<int16_t>;

Changes different(const Changes& a, const Changes& b)
{
    Changes result;
    std::set_symmetric_difference(a.begin(), a.end(), b.begin(), b.end(), std::back_inserter(result));
    return result;
}
} // namespace

void PictureWriter::Put(const NativeRegion& region)
{
    PictureWriter rows;
    const auto rects = region.Rects();
    if (rects.size() > 1) {
        Changes above;
        int32_t bottom = rects.front().top;
        const auto row = [&](int32_t v, const Changes& now) {
            const Changes changes = different(above, now);
            above = now;
            if (changes.empty())
                return;
            rows.Word(v);
            for (const int16_t h : changes)
                rows.Word(h);
            rows.Word(end_of_row);
        };
        for (size_t i = 0; i < rects.size();) {
            if (rects[i].top > bottom)
                row(bottom, {});
            const int32_t top = rects[i].top;
            bottom = rects[i].bottom;
            Changes band;
            for (; i < rects.size() && rects[i].top == top; ++i)
                band.insert(band.end(), {int16_t(rects[i].left), int16_t(rects[i].right)});
            row(top, band);
        }
        row(bottom, {});
        rows.Word(end_of_row);
    }
    Word(int(10 + rows.m_bytes.size()));
    Put(toolbox_rect(region.Bounds()));
    Put(rows.m_bytes);
}

NativeRegion PictureReader::Region()
{
    int left = uint16_t(Word()) - 10;
    const Rect bounds = Rectangle();
    if (left <= 0)
        return NativeRegion(native_rect(bounds));
    const auto next = [&] {
        left -= 2;
        return left < 0 || m_failed ? end_of_row : Word();
    };
    std::vector<RECT> runs;
    Changes row;
    for (int16_t v = next(); v != end_of_row;) {
        Changes changes;
        for (int16_t h = next(); h != end_of_row; h = next())
            changes.push_back(h);
        std::sort(changes.begin(), changes.end());
        row = different(row, changes);
        const int16_t below = next();
        const int32_t bottom = below == end_of_row ? bounds.bottom : below;
        for (size_t i = 0; i + 1 < row.size() && v < bottom; i += 2)
            runs.push_back({row[i], v, row[i + 1], bottom});
        v = below;
    }
    Skip(size_t(std::max(left, 0)));
    return region_from_runs(runs);
}

// Rows of pixels: below 8 bytes as they are, longer ones packed behind their packed length

void PictureWriter::PackedRow(std::span<const uint8_t> row, int row_bytes)
{
    if (row_bytes < 8) {
        Put(row);
        return;
    }
    std::vector<uint8_t> packed(row.size() + (row.size() + 126) / 127);
    const uint8_t* from = row.data();
    uint8_t* to = packed.data();
    PackBits(from, to, int32_t(row.size()));
    packed.resize(size_t(to - packed.data()));
    if (row_bytes > 250)
        Word(int(packed.size()));
    else
        Byte(int(packed.size()));
    Put(packed);
}

bool PictureReader::PackedRow(std::span<uint8_t> row, int row_bytes)
{
    if (row_bytes < 8) {
        Read(row.data(), row.size());
        return !m_failed;
    }
    std::vector<uint8_t> packed(size_t(row_bytes > 250 ? uint16_t(Word()) : Byte()));
    Read(packed.data(), packed.size());
    const uint8_t* from = packed.data();
    uint8_t* to = row.data();
    return !m_failed && UnpackBits(from, packed.data() + packed.size(), to, int32_t(row.size()));
}

// Bitmaps

namespace
{
struct BitsHeader {
    int row_bytes = 0;
    Rect bounds{};
    bool pixels = false; // more than a plain bitmap of one bit
    int pack_type = 0, pixel_size = 1, components = 1;
    std::vector<uint32_t> colours;

    int Width() const { return bounds.right - bounds.left; }
};

std::vector<uint32_t> read_colours(PictureReader& reader)
{
    reader.Long();
    const bool by_place = reader.Word() & 0x8000;
    const int last = reader.Word();
    std::vector<uint32_t> colours(256);
    for (int i = 0; i <= last && !reader.Failed(); ++i) {
        const int value = reader.Word();
        colours[size_t(by_place ? i : value) & 0xFF] = rgb_word(reader.Colour());
    }
    return colours;
}

BitsHeader read_bits_header(PictureReader& reader, uint16_t command)
{
    const bool direct = command == kDirectRectCommand || command == kDirectRegionCommand;
    BitsHeader header;
    if (direct)
        reader.Long();
    const int row_bytes = uint16_t(reader.Word());
    header.row_bytes = row_bytes & 0x3FFF;
    header.pixels = direct || row_bytes & 0x8000;
    header.bounds = reader.Rectangle();
    if (!header.pixels)
        return header;
    reader.Word();
    header.pack_type = reader.Word();
    reader.Skip(4 + 4 + 4 + 2); // packed size, resolutions, pixel type
    header.pixel_size = reader.Word();
    header.components = reader.Word();
    reader.Skip(2 + 4 + 4 + 4);
    if (!direct)
        header.colours = read_colours(reader);
    return header;
}

bool sound(const BitsHeader& header)
{
    const int size = header.pixel_size;
    const bool known = size == 1 || size == 2 || size == 4 || size == 8 || size == 16 || size == 32;
    const int bits = header.Width() * size;
    return known && header.Width() > 0 && header.bounds.bottom > header.bounds.top &&
           (size == 32 || bits <= header.row_bytes * 8);
}

uint32_t five_bit_colour(int word)
{
    const auto part = [&](int shift) { return uint32_t((word >> shift & 31) * 255 / 31); };
    return part(10) << 16 | part(5) << 8 | part(0);
}

// Words of 16 bits are packed word by word.
bool read_word_row(PictureReader& reader, const BitsHeader& header, std::vector<uint32_t>& row)
{
    const auto width = size_t(header.Width());
    if (header.row_bytes < 8 || header.pack_type == 1) {
        for (size_t x = 0; x < size_t(header.row_bytes) / 2; ++x) {
            const uint32_t colour = five_bit_colour(reader.Word());
            if (x < width)
                row[x] = colour;
        }
        return !reader.Failed();
    }
    int left = header.row_bytes > 250 ? uint16_t(reader.Word()) : reader.Byte();
    for (size_t x = 0; left > 0 && !reader.Failed();) {
        const int count = int8_t(reader.Byte());
        --left;
        const bool repeated = count < 0;
        uint32_t colour = 0;
        for (int i = 0; i <= (repeated ? -count : count); ++i, ++x) {
            if (i == 0 || !repeated) {
                colour = five_bit_colour(reader.Word());
                left -= 2;
            }
            if (x < width)
                row[x] = colour;
        }
    }
    return !reader.Failed();
}

// Pixels of 32 bits: component after component, each as long as the row.
bool read_direct_row(PictureReader& reader, const BitsHeader& header, std::vector<uint32_t>& row)
{
    const auto width = size_t(header.Width());
    std::vector<uint8_t> bytes;
    if (header.row_bytes < 8 || header.pack_type == 1 || header.pack_type == 2) {
        const size_t pixel = header.pack_type == 2 ? 3 : 4;
        bytes.resize(width * pixel);
        reader.Read(bytes.data(), bytes.size());
        for (size_t x = 0; x < width; ++x) {
            row[x] = 0;
            for (size_t i = 0; i < pixel; ++i)
                row[x] = row[x] << 8 | bytes[x * pixel + i];
        }
        return !reader.Failed();
    }
    const auto components = size_t(std::clamp(header.components, 3, 4));
    bytes.resize(width * components);
    if (!reader.PackedRow(bytes, header.row_bytes))
        return false;
    for (size_t x = 0; x < width; ++x) {
        row[x] = 0;
        for (size_t i = 0; i < components; ++i)
            row[x] = row[x] << 8 | bytes[i * width + x];
    }
    return true;
}

bool read_indexed_row(PictureReader& reader, const BitsHeader& header, std::vector<uint32_t>& row)
{
    std::vector<uint8_t> bytes(size_t(header.row_bytes));
    if (!reader.PackedRow(bytes, header.row_bytes))
        return false;
    const int size = header.pixel_size;
    for (size_t x = 0; x < row.size(); ++x) {
        const size_t bit = x * size_t(size);
        row[x] = header.colours[size_t(bytes[bit / 8] >> (8 - size - int(bit % 8)) & ((1 << size) - 1))];
    }
    return true;
}

// All rows until the data breaks off; memory grows with what is really there.
int read_rows(PictureReader& reader, const BitsHeader& header, std::vector<uint8_t>& pixels)
{
    std::vector<uint32_t> row(size_t(header.Width()));
    std::vector<uint8_t> bits(size_t(header.row_bytes));
    const int height = header.bounds.bottom - header.bounds.top;
    for (int y = 0; y < height; ++y) {
        const bool good = !header.pixels            ? reader.PackedRow(bits, header.row_bytes)
                          : header.pixel_size == 32 ? read_direct_row(reader, header, row)
                          : header.pixel_size == 16 ? read_word_row(reader, header, row)
                                                    : read_indexed_row(reader, header, row);
        if (!good) {
            reader.Fail();
            return y;
        }
        const auto* start = header.pixels ? reinterpret_cast<const uint8_t*>(row.data()) : bits.data();
        pixels.insert(pixels.end(), start, start + (header.pixels ? row.size() * 4 : bits.size()));
    }
    return height;
}
} // namespace

void skip_pixel_map(PictureReader& reader)
{
    const BitsHeader header = read_bits_header(reader, kPackedRectCommand);
    std::vector<uint8_t> pixels;
    if (reader.Failed() || !sound(header) || (header.pixels && header.colours.empty()))
        reader.Fail();
    else
        read_rows(reader, header, pixels);
}

PictureBits read_picture_bits(PictureReader& reader, uint16_t command)
{
    PictureBits bits;
    const BitsHeader header = read_bits_header(reader, command);
    bits.from = reader.Rectangle();
    bits.to = reader.Rectangle();
    bits.mode = reader.Word();
    if (command & 1)
        bits.mask = reader.Region();
    const bool indexed = header.pixels && header.pixel_size <= 8;
    if (reader.Failed() || !sound(header) || (indexed && header.colours.empty())) {
        reader.Fail();
        return bits;
    }
    const int rows = read_rows(reader, header, bits.pixels);
    bits.map.baseAddr = bits.pixels.data();
    bits.map.rowBytes = header.pixels ? header.Width() * 4 : header.row_bytes;
    bits.map.pixelSize = header.pixels ? 32 : 1;
    bits.map.bounds = header.bounds;
    bits.map.bounds.bottom = int16_t(header.bounds.top + rows);
    return bits;
}

namespace
{
void write_one_bit_rows(PictureWriter& writer, const PixMap& map, const RECT& part, int row_bytes)
{
    std::vector<uint8_t> row(static_cast<size_t>(row_bytes));
    for (int32_t v = part.top; v < part.bottom; ++v) {
        std::fill(row.begin(), row.end(), uint8_t(0));
        for (int32_t h = part.left; h < part.right; ++h) {
            const int x = h - part.left;
            row[size_t(x) / 8] |= uint8_t(read_pixel(map, h, v) << (7 - x % 8));
        }
        writer.PackedRow(row, row_bytes);
    }
}

void write_colour_rows(PictureWriter& writer, const PixMap& map, const RECT& part)
{
    const auto width = size_t(part.right - part.left);
    std::vector<uint8_t> row(width * 4);
    for (int32_t v = part.top; v < part.bottom; ++v) {
        for (size_t x = 0; x < width; ++x) {
            const uint32_t pixel = map_colour(map, read_pixel(map, part.left + int32_t(x), v));
            for (size_t i = 0; i < 4; ++i)
                row[i * width + x] = uint8_t(pixel >> (24 - 8 * i));
        }
        writer.PackedRow(row, int(width * 4));
    }
}
} // namespace

void write_picture_bits(PictureWriter& writer, const PixMap& map, const Rect& from, const Rect& to, int16_t mode,
                        const NativeRegion* mask)
{
    const RECT part = intersection(native_rect(from), native_rect(map.bounds));
    const int width = part.right - part.left;
    if (width <= 0)
        return;
    if (width > 4095) { // the length of a row has 14 bits
        Rect left = from, right = from, left_to = to, right_to = to;
        left.right = right.left = int16_t((from.left + from.right) / 2);
        left_to.right = right_to.left = int16_t((to.left + to.right) / 2);
        write_picture_bits(writer, map, left, left_to, mode, mask);
        write_picture_bits(writer, map, right, right_to, mode, mask);
        return;
    }
    const bool one_bit = map.pixelSize == 1;
    const int row_bytes = one_bit ? (width + 15) / 16 * 2 : width * 4;
    writer.Command(uint16_t((one_bit ? kPackedRectCommand : kDirectRectCommand) + (mask ? 1 : 0)));
    if (!one_bit)
        writer.Long(0xFF);
    writer.Word(one_bit ? row_bytes : row_bytes | 0x8000);
    writer.Put(toolbox_rect(part));
    if (!one_bit) {
        constexpr int whole_inch = 72;
        for (const int word : {0, 4, 0, 0, whole_inch, 0, whole_inch, 0, 16, 32, 4, 8, 0, 0, 0, 0, 0, 0})
            writer.Word(word);
    }
    writer.Put(from);
    writer.Put(to);
    writer.Word(mode);
    if (mask)
        writer.Put(*mask);
    if (one_bit)
        write_one_bit_rows(writer, map, part, row_bytes);
    else
        write_colour_rows(writer, map, part);
}
