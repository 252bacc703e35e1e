#pragma once

#include "platform/screen/region.h"
#include "platform/toolbox/quickdraw.h"

#include <optional>
#include <span>
#include <vector>

// The commands inside a picture, for its writer and its player: big-endian words, regions, packed pixels.

enum PictureCommand : uint16_t {
    kClipCommand = 0x01,
    kBackPatternCommand = 0x02,
    kTextFontCommand = 0x03,
    kTextFaceCommand = 0x04,
    kTextModeCommand = 0x05,
    kPenSizeCommand = 0x07,
    kPenModeCommand = 0x08,
    kPenPatternCommand = 0x09,
    kFillPatternCommand = 0x0A,
    kOvalSizeCommand = 0x0B,
    kOriginCommand = 0x0C,
    kTextSizeCommand = 0x0D,
    kVersionCommand = 0x11,
    kBackPixelPatternCommand = 0x12,
    kPenPixelPatternCommand = 0x13,
    kFillPixelPatternCommand = 0x14,
    kForeColourCommand = 0x1A,
    kBackColourCommand = 0x1B,
    kLineCommand = 0x20,
    kLineFromCommand = 0x21,
    kShortLineCommand = 0x22,
    kShortLineFromCommand = 0x23,
    kLongTextCommand = 0x28,
    kDHTextCommand = 0x29,
    kDVTextCommand = 0x2A,
    kDHDVTextCommand = 0x2B,
    kRectangleCommands = 0x30, // + verb; + 8: the same shape again
    kRoundRectangleCommands = 0x40,
    kOvalCommands = 0x50,
    kArcCommands = 0x60,
    kPolygonCommands = 0x70,
    kRegionCommands = 0x80,
    kBitsRectCommand = 0x90,
    kBitsRegionCommand = 0x91,
    kPackedRectCommand = 0x98,
    kPackedRegionCommand = 0x99,
    kDirectRectCommand = 0x9A,
    kDirectRegionCommand = 0x9B,
    kShortCommentCommand = 0xA0,
    kLongCommentCommand = 0xA1,
    kEndCommand = 0xFF,
    kHeaderCommand = 0x0C00
};

class PictureWriter
{
public:
    void Byte(int value) { m_bytes.push_back(uint8_t(value)); }
    void Word(int value);
    void Long(int64_t value);
    void Put(const Rect& rect);
    void Put(Point point);
    void Put(const NativeRegion& region);
    void Put(const RGBColor& colour);
    void Put(std::span<const uint8_t> data) { m_bytes.insert(m_bytes.end(), data.begin(), data.end()); }
    void Command(uint16_t command); // starts at an even offset
    void PackedRow(std::span<const uint8_t> row, int row_bytes);

    const std::vector<uint8_t>& Bytes() const { return m_bytes; }

private:
    std::vector<uint8_t> m_bytes;
};

// Reads from memory or from a port's own procedure. After the end of the data everything reads as 0 and Failed() holds.
class PictureReader
{
public:
    explicit PictureReader(std::span<const uint8_t> data) : m_data(data) {}
    explicit PictureReader(const StdProcs& procedures) : m_procedures(&procedures) {}

    void Read(uint8_t* to, size_t count);
    void Skip(size_t count);
    int Byte();
    int16_t Word();
    int32_t Long();
    Rect Rectangle();
    Point Place();
    RGBColor Colour();
    Pattern Bits();
    NativeRegion Region();
    bool PackedRow(std::span<uint8_t> row, int row_bytes);

    bool Failed() const { return m_failed; }
    void Fail() { m_failed = true; }
    size_t Position() const { return m_position; }

private:
    std::span<const uint8_t> m_data;
    const StdProcs* m_procedures = nullptr;
    size_t m_position = 0;
    bool m_failed = false;
};

// The pixels of a bitmap command with what it says about drawing them.
struct PictureBits {
    PixMap map{}; // over `pixels`; ends at the last row that could be read
    std::vector<uint8_t> pixels;
    Rect from{}, to{};
    int16_t mode = 0;
    std::optional<NativeRegion> mask;
};
PictureBits read_picture_bits(PictureReader& reader, uint16_t command);
void skip_pixel_map(PictureReader& reader); // of a pattern
void write_picture_bits(PictureWriter& writer, const PixMap& map, const Rect& from, const Rect& to, int16_t mode,
                        const NativeRegion* mask);
