#include "bristlon/shared/fixed_math.h"
#include "platform/toolbox/memory.h"
#include "platform/toolbox/picture_data.h"
#include "platform/toolbox/pictures.h"
#include "riplib/picture_database.h"
#include "tavolin/base/files/file_messages.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/document_progress.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/channels.h"
#include "tavolin/io/document_readers.h"
#include "tavolin/io/document_writers.h"
#include "tavolin/io/formats/file_bytes.h"
#include "tavolin/io/formats/reading.h"
#include "tavolin/io/formats/shown_rows.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <ostream>

// Pictures made of drawing commands. They are played to be read, and written as bands of pixels.

namespace
{

constexpr int16_t title_opening = 29;
constexpr int16_t title_saving = 30;
constexpr size_t unused_header = 512;
constexpr float whole_inch = 72;
constexpr int widest = 4095; // the length of a row has 14 bits
constexpr int bytes_of_band = 262144;
constexpr uint32_t white = 0x00FFFFFF, mask_byte = 0xFF000000;
constexpr int top_byte = 3;

struct FreePicture {
    void operator()(Picture** picture) const { DisposeHandle(plain_handle(picture)); }
};
using OwnedPicture = std::unique_ptr<Picture*, FreePicture>;

// The commands, behind their frame; null when there are none.
OwnedPicture load_picture(std::istream& stream)
{
    FileBytes file(stream);
    if (file.size() <= unused_header + sizeof(Picture))
        return nullptr;
    OwnedPicture picture(reinterpret_cast<PicHandle>(NewHandle(int64_t(file.size() - unused_header))));
    if (!picture)
        return nullptr;
    file.Seek(unused_header);
    uint8_t* const bytes = *plain_handle(picture.get());
    file.Read({bytes, size_t(file.size() - unused_header)});
    PictureReader reader(std::span<const uint8_t>(bytes, sizeof(Picture)));
    const int16_t size = reader.Word();
    const Rect frame = reader.Rectangle();
    **picture = {size, frame};
    return picture;
}

struct PictureSize {
    int height = 0;
    int width = 0;
    float resolution = whole_inch;
};

// An extended header tells the size in pixels; else the frame does.
PictureSize size_of(PicHandle picture)
{
    PictureSize size;
    const auto length = size_t(GetHandleSize(plain_handle(picture)));
    PictureReader reader(std::span(*plain_handle(picture), length).subspan(sizeof(Picture)));
    Rect area = (*picture)->picFrame;
    const bool extended = reader.Word() == kVersionCommand && reader.Word() == 0x02FF &&
                          reader.Word() == kHeaderCommand && reader.Word() == -2;
    if (extended) {
        reader.Word();
        size.resolution = float(reader.Long()) / 65536;
        reader.Long();
        area = reader.Rectangle();
    }
    size.height = area.bottom - area.top;
    size.width = area.right - area.left;
    return size;
}

// A port over some rows of the picture.
class BandPort
{
public:
    BandPort(uint32_t* pixels, int first_row, int rows, int width)
    {
        GetPort(&m_previous);
        m_map.baseAddr = reinterpret_cast<Ptr>(pixels);
        m_map.rowBytes = width * 4;
        m_map.bounds = {int16_t(first_row), 0, int16_t(first_row + rows), int16_t(width)};
        m_map.pixelSize = 32;
        m_map.cmpCount = 4;
        m_map.cmpSize = 8;
        OpenCPort(&m_port);
        SetPortPix(&m_map_handle);
        m_port.portRect = m_map.bounds;
    }
    ~BandPort()
    {
        CloseCPort(&m_port);
        MacSetPort(m_previous);
    }
    BandPort(const BandPort&) = delete;
    BandPort& operator=(const BandPort&) = delete;

private:
    GrafPort* m_previous = nullptr;
    GrafPort m_port = {};
    PixMap m_map = {};
    PixMap* m_map_handle = &m_map;
};

enum class Played { opaque, with_alpha, stopped }; // alpha: there are values in the top bytes

Played play_picture(PicHandle picture, canvas& document)
{
    constexpr int pixels_at_once = 1 << 24;
    const int rows_at_once = std::clamp(pixels_at_once / document.width, 1, int(document.height));
    const Rect whole = document.Whole();
    DocumentProgress progress(title_opening, (document.height + rows_at_once - 1) / rows_at_once);
    std::vector<uint32_t> pixels(size_t(rows_at_once) * size_t(document.width));
    bool has_alpha = false;
    for (int first = 0; first < document.height; first += rows_at_once) {
        const int rows = std::min(rows_at_once, document.height - first);
        std::ranges::fill(pixels, white);
        {
            const BandPort port(pixels.data(), first, rows, document.width);
            DrawPicture(picture, &whole);
        }
        for (int i = 0; i < rows; i++)
            document.pixels->pb_put(first + i, 0, document.width, &pixels[size_t(i) * size_t(document.width)]);
        has_alpha = has_alpha || std::ranges::any_of(pixels, [](uint32_t pixel) { return pixel & mask_byte; });
        if (!progress.AdvanceUnlessStopped())
            return Played::stopped;
    }
    return has_alpha ? Played::with_alpha : Played::opaque;
}

bool move_top_bytes_to_channel(canvas& document)
{
    mask_channel* const channel = new_mask_channel(&document, &document, {});
    if (!channel || !new_channel_item(&document, nullptr, ChannelKind::DocumentChannel, channel->name, channel))
        return false;
    std::vector<uint32_t> row(size_t(document.width));
    for (int v = 0; v < document.height; v++) {
        document.pixels->pb_get(v, 0, document.width, row.data());
        channel_put_mask(channel, v, 0, document.width, row.data(), top_byte);
        std::ranges::for_each(row, [](uint32_t& pixel) { pixel &= ~mask_byte; });
        document.pixels->pb_put(v, 0, document.width, row.data());
    }
    return true;
}

// --- Writing

class PictWriter
{
public:
    PictWriter(canvas& document, const mask_channel* alpha)
        : m_height(document.height),
          m_width(document.width),
          m_resolution(document.resolution > 0 ? document.resolution : whole_inch),
          m_components(alpha ? 4 : 3)
    {
    }

    int rows_of_band() const { return std::min(m_height, bytes_of_band / (4 * m_width)); }

    void PutHeader(PictureWriter& out) const
    {
        const auto at_whole_inch = [this](int pixels) {
            return int16_t(std::min(std::lround(pixels * whole_inch / m_resolution), 32767l));
        };
        out.Word(0); // the file's length, when it is known
        out.Put({0, 0, at_whole_inch(m_height), at_whole_inch(m_width)});
        out.Word(kVersionCommand);
        out.Word(0x02FF);
        out.Word(kHeaderCommand);
        out.Word(-2);
        out.Word(0);
        PutResolution(out);
        out.Put(Rows(0, m_height));
        out.Long(0);
        out.Word(kClipCommand);
        out.Word(10); // bytes of the region: a rectangle
        out.Put(Rows(0, m_height));
    }

    void PutBandHeader(PictureWriter& out, int first, int rows) const
    {
        constexpr int direct_pixels = 16, packed_by_component = 4;
        out.Word(kDirectRectCommand);
        out.Long(0xFF);
        out.Word(4 * m_width | 0x8000);
        out.Put(Rows(0, rows));
        out.Word(0);
        out.Word(packed_by_component);
        out.Long(0);
        PutResolution(out);
        for (const int word : {direct_pixels, 32, m_components, 8})
            out.Word(word);
        for (int i = 0; i < 3; i++)
            out.Long(0);
        out.Put(Rows(0, rows));
        out.Put(Rows(first, rows));
        out.Word(ditherCopy);
    }

    void PutRow(PictureWriter& out, std::span<const uint32_t> pixels) const
    {
        std::vector<uint8_t> bytes;
        bytes.reserve(4 * pixels.size());
        if (pixels.size() < 2) { // too short to be packed: pixel by pixel
            for (const uint32_t pixel : pixels)
                out.Long(pixel);
            return;
        }
        for (int shift = 8 * (m_components - 1); shift >= 0; shift -= 8)
            for (const uint32_t pixel : pixels)
                bytes.push_back(uint8_t(pixel >> shift));
        out.PackedRow(bytes, 4 * m_width);
    }

private:
    Rect Rows(int first, int count) const { return {int16_t(first), 0, int16_t(first + count), int16_t(m_width)}; }

    void PutResolution(PictureWriter& out) const
    {
        const auto fixed = nearest_fixed(m_resolution);
        out.Long(fixed);
        out.Long(fixed);
    }

    const int m_height;
    const int m_width;
    const float m_resolution;
    const int m_components;
};

} // namespace

canvas* read_pict_document(std::istream& stream, const TNxStringUTF8& path, const DocumentReadOptions& options)
{
    const OwnedPicture picture = load_picture(stream);
    const PictureSize size = picture ? size_of(picture.get()) : PictureSize();
    if (size.height <= 1 || size.width <= 1) {
        if (options.report)
            tell_file_problem(L"File could not be opened", path);
        return nullptr;
    }
    canvas* const document = new_document_for_picture(size.height, size.width, path, options.report);
    if (!document)
        return nullptr;
    const Played result = play_picture(picture.get(), *document);
    if (result == Played::stopped || (result == Played::with_alpha && !move_top_bytes_to_channel(*document))) {
        if (result != Played::stopped)
            show_alert_message(message_out_of_memory);
        release_cruiser(document);
        return nullptr;
    }
    document->resolution = size.resolution;
    return document;
}

SaveResult write_pict_document(std::ostream& stream, canvas& document, const DocumentWriteOptions& options)
{
    if (document.width > widest) {
        tell_file_problem(L"PICT Too Wide", options.own_name);
        return SaveResult::Failed;
    }
    const mask_channel* const alpha = first_alpha_channel(document);
    const PictWriter writer(document, alpha);
    PictureWriter out;
    const auto flush = [&] {
        if (out.Bytes().size() % 2 != 0) // commands start at even places
            out.Byte(0);
        stream.write(reinterpret_cast<const char*>(out.Bytes().data()), std::streamsize(out.Bytes().size()));
        out = {};
    };
    const std::string unused(unused_header, '\0');
    const std::streamoff start = stream.tellp();
    stream.write(unused.data(), std::streamsize(unused.size()));
    writer.PutHeader(out);
    DocumentProgress progress(title_saving, document.height);
    ShownRows rows(document, progress, alpha);
    for (int first = 0; first < document.height && stream; first += writer.rows_of_band()) {
        const int count = std::min(writer.rows_of_band(), document.height - first);
        writer.PutBandHeader(out, first, count);
        for (int v = first; v < first + count; v++)
            writer.PutRow(out, rows.Row(v));
        flush();
    }
    out.Word(kEndCommand);
    flush();
    out.Word(int(stream.tellp() - start));
    stream.seekp(start + std::streamoff(unused_header));
    flush();
    stream.seekp(0, std::ios::end);
    if (stream.flush())
        return SaveResult::Saved;
    show_alert_message(message_not_saved);
    return SaveResult::Failed;
}
