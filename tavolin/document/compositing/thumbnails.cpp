#include "tavolin/document/compositing/thumbnails.h"

#include "tavolin/colour/document_colours.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/channels.h"
#include "tavolin/document/compositing/document_run.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/compositing/shape_text_drawing.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_mask.h"

#include <algorithm>
#include <cmath>

namespace
{

constexpr int square = 4; // of the checkerboard under clear pixels, in pixels of the thumbnail

uint32_t checkerboard(int row, int column)
{
    return (row / square + column / square) % 2 ? 0x00FFFFFF : 0x00CCCCCC;
}

// Every pixel is the mean of so many by so many: thin lines would fall through single ones.
constexpr int samples = 3;

int sampled_place(int place, int sample, double step, int length)
{
    return std::min(length - 1, int((place + (sample + 0.5) / samples) * step));
}

struct PixelSum {
    uint32_t red = 0, green = 0, blue = 0, cover = 0; // colours weighed by how much they cover

    void Add(uint32_t pixel)
    {
        const uint32_t weight = 255 - (pixel >> 24);
        red += (pixel >> 16 & 0xFF) * weight;
        green += (pixel >> 8 & 0xFF) * weight;
        blue += (pixel & 0xFF) * weight;
        cover += weight;
    }

    uint32_t Over(uint32_t below) const
    {
        constexpr uint32_t full = 255 * samples * samples;
        const auto channel = [&](uint32_t sum, int shift) {
            return (sum + (below >> shift & 0xFF) * (full - cover) + full / 2) / full << shift;
        };
        return channel(red, 16) | channel(green, 8) | channel(blue, 0);
    }
};

void show_values(const uint8_t* values, int count, uint32_t* pixels)
{
    for (int i = 0; i < count; ++i)
        pixels[i] = values[i] * 0x010101u;
}

class CCanvasThumbnail : public CThumbnail
{
protected:
    void GetRow(canvas& document, int row, int count, uint32_t* pixels) const override
    {
        read_layer_row(&document, row, 0, count, pixels);
        set_transparency_bytes(pixels, 0, count);
    }
};

class CDocumentThumbnail : public CThumbnail
{
protected:
    void GetRow(canvas& document, int row, int count, uint32_t* pixels) const override
    {
        composite_row(&document, row, 0, count, pixels);
        set_transparency_bytes(pixels, 0, count);
    }
};

class CLayerThumbnail : public CThumbnail
{
public:
    explicit CLayerThumbnail(const picture& subject) : m_subject(subject) {}

protected:
    void GetRow(canvas&, int row, int count, uint32_t* pixels) const override
    {
        const DocumentRun run = {row, 0, count};
        const DocumentRun::Part part = run.Inside(m_subject.bounds);
        if (part.count > 0)
            read_painted_run(m_subject, run.From(part), pixels + part.start);
    }

private:
    const picture& m_subject;
};

// Shapes and texts
class CDrawnThumbnail : public CThumbnail
{
public:
    explicit CDrawnThumbnail(const cruiser& subject) : m_subject(subject) {}

protected:
    void GetRow(canvas&, int row, int count, uint32_t* pixels) const override
    {
        draw_shape_or_text(m_subject, DocumentRun{row, 0, count}, pixels, DrawingTarget::Transparent);
    }

private:
    const cruiser& m_subject;
};

class CUserMaskThumbnail : public CThumbnail
{
public:
    explicit CUserMaskThumbnail(const mask_channel& subject) : m_subject(subject) {}

protected:
    void GetRow(canvas&, int row, int count, uint32_t* pixels) const override
    {
        std::vector<uint8_t> values(size_t(count), 0);
        channel_get_mask_packed(&m_subject, row, 0, count, values.data());
        show_values(values.data(), count, pixels);
    }

private:
    const mask_channel& m_subject;
};

class CLayerMaskThumbnail : public CThumbnail
{
public:
    explicit CLayerMaskThumbnail(const layer_mask_channel& subject) : m_subject(subject) {}

protected:
    void GetRow(canvas&, int row, int count, uint32_t* pixels) const override
    {
        std::vector<uint8_t> values(size_t(count), 0);
        const Rect run = {int16_t(row), 0, int16_t(row + 1), int16_t(count)};
        read_layer_mask_block(m_subject, run, values.data());
        show_values(values.data(), count, pixels);
    }

private:
    const layer_mask_channel& m_subject;
};

} // namespace

const NativeBitmap* CThumbnail::GetPicture(int16_t size, canvas& document)
{
    constexpr uint32_t clear = 0xFF000000;
    if (m_finished && m_made_for == size)
        return m_finished.get();
    m_finished.reset();
    const int height = document.height, width = document.width;
    if (size <= 0 || height <= 0 || width <= 0)
        return nullptr;
    const double step = std::max(height, width) / double(size);
    const int rows = std::max(1, int(std::lround(height / step)));
    const int columns = std::max(1, int(std::lround(width / step)));
    auto made = std::make_unique<NativeBitmap>(columns, rows);
    std::vector<uint32_t> source(static_cast<size_t>(width));
    std::vector<PixelSum> sums(static_cast<size_t>(columns));
    for (int row = 0; row < rows; ++row) {
        std::ranges::fill(sums, PixelSum());
        for (int sample = 0; sample < samples; ++sample) {
            std::ranges::fill(source, clear);
            GetRow(document, sampled_place(row, sample, step, height), width, source.data());
            for (int column = 0; column < columns; ++column)
                for (int across = 0; across < samples; ++across)
                    sums[size_t(column)].Add(source[size_t(sampled_place(column, across, step, width))]);
        }
        for (int column = 0; column < columns; ++column)
            made->Row(row)[column] = 0xFF000000 | sums[size_t(column)].Over(checkerboard(row, column));
    }
    translate_for_screen(document, {made->Row(0), size_t(rows) * size_t(columns)});
    m_finished = std::move(made);
    m_made_for = size;
    return m_finished.get();
}

std::unique_ptr<CThumbnail> new_canvas_thumbnail()
{
    return std::make_unique<CCanvasThumbnail>();
}

std::unique_ptr<CThumbnail> new_document_thumbnail()
{
    return std::make_unique<CDocumentThumbnail>();
}

std::unique_ptr<CThumbnail> new_layer_thumbnail(const cruiser& object)
{
    switch (object.type) {
    case CruiserType::Group:
        return nullptr;
    case CruiserType::Shape:
    case CruiserType::Text:
        return std::make_unique<CDrawnThumbnail>(object);
    default:
        return std::make_unique<CLayerThumbnail>(static_cast<const picture&>(object));
    }
}

std::unique_ptr<CThumbnail> new_mask_thumbnail(const mask_channel& channel)
{
    return std::make_unique<CUserMaskThumbnail>(channel);
}

std::unique_ptr<CThumbnail> new_layer_mask_thumbnail(const layer_mask_channel& mask)
{
    return std::make_unique<CLayerMaskThumbnail>(mask);
}
