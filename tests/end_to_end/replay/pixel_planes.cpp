#include "tests/end_to_end/replay/pixel_planes.h"

#include "riplib/picture_database.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/channels.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layer_walk.h"
#include "tests/end_to_end/replay/comparison.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

namespace
{

constexpr uint32_t clear_byte = 0xFF000000;

class Planes
{
public:
    explicit Planes(canvas& document) : m_document(document)
    {
        m_planes.push_back(look_of(document));
        AddDatabases(document, "canvas");
        for_each_layer_and_group_in(document, [this](cruiser& object) {
            const std::string name = object.name.GetUTF8();
            if (const auto* const image = dynamic_cast<const layer*>(&object))
                AddDatabases(*image, name);
            if (object.layer_mask)
                AddMask(*object.layer_mask, "mask of " + name);
        });
    }

    std::vector<PixelPlane> Take() { return std::move(m_planes); }

private:
    std::vector<uint32_t>& Add(std::string name)
    {
        const size_t count = size_t(m_document.width) * size_t(m_document.height);
        m_planes.push_back({std::move(name), m_document.width, std::vector<uint32_t>(count)});
        return m_planes.back().pixels;
    }

    void AddDatabases(const picture& owner, const std::string& name)
    {
        // The colour of what is clear isn't seen. The canvas keeps the selection there, whose place is another.
        std::vector<uint32_t>& colours = AddDatabase(owner, owner.pixels, name);
        for (uint32_t& pixel : colours)
            pixel = owner.is_canvas ? pixel & ~clear_byte : pixel >= clear_byte ? clear_byte : pixel;
        AddUnlessEven(owner, owner.depth_plane, "relief of " + name);
        if (owner.type == CruiserType::WaterColor) // the colour of liquid ink also lies where nobody sees it
            AddDatabase(owner, owner.wet_plane, "medium of " + name);
        AddUnlessEven(owner, owner.digital_wet_plane, "wet paint of " + name);
        for (const mask_channel& channel : list_members<mask_channel>(owner.mask_channels)) {
            std::vector<uint32_t>& values = Add("channel of " + name);
            std::vector<uint8_t> row(size_t(m_document.width));
            for (int v = 0; v < m_document.height; ++v) {
                channel_get_mask_packed(&channel, v - owner.origin_v, -owner.origin_h, m_document.width, row.data());
                std::ranges::copy(row, &values[size_t(v) * row.size()]);
            }
        }
    }

    std::vector<uint32_t>& AddDatabase(const picture& owner, const picture_database& database, std::string name)
    {
        std::vector<uint32_t>& pixels = Add(std::move(name));
        for (int v = 0; v < m_document.height; ++v)
            database->pb_get(v - owner.origin_v, -owner.origin_h, m_document.width,
                             &pixels[size_t(v) * size_t(m_document.width)]);
        return pixels;
    }

    // It may have been painted on before, or not.
    void AddUnlessEven(const picture& owner, const picture_database& database, std::string name)
    {
        if (!database_ref_is_valid(database))
            return;
        const std::vector<uint32_t>& pixels = AddDatabase(owner, database, std::move(name));
        if (std::ranges::adjacent_find(pixels, std::ranges::not_equal_to()) == pixels.end())
            m_planes.pop_back();
    }

    void AddMask(const layer_mask_channel& mask, std::string name)
    {
        std::vector<uint32_t>& pixels = Add(std::move(name));
        std::vector<uint8_t> values(pixels.size());
        read_layer_mask_block(mask, {0, 0, m_document.height, m_document.width}, values.data());
        std::ranges::copy(values, pixels.begin());
    }

    canvas& m_document;
    std::vector<PixelPlane> m_planes;
};

int largest_step(uint32_t a, uint32_t b)
{
    int largest = 0;
    for (const int shift : {0, 8, 16, 24})
        largest = std::max(largest, std::abs(int(a >> shift & 0xFF) - int(b >> shift & 0xFF)));
    return largest;
}

} // namespace

std::vector<PixelPlane> planes_of(canvas& document)
{
    return Planes(document).Take();
}

PixelPlane look_of(canvas& document)
{
    const std::string pixels = picture_of(document);
    PixelPlane plane = {"picture", document.width, std::vector<uint32_t>(pixels.size() / sizeof(uint32_t))};
    std::memcpy(plane.pixels.data(), pixels.data(), pixels.size());
    return plane;
}

PixelPlane selection_of(canvas& document)
{
    PixelPlane plane = {"selection", document.width, {}};
    plane.pixels.resize(size_t(document.width) * size_t(document.height));
    if (document.selection_active)
        for (int v = 0; v < document.height; ++v) {
            uint32_t* const row = &plane.pixels[size_t(v) * size_t(document.width)];
            document.pixels->pb_get(v, 0, document.width, row);
            std::transform(row, row + document.width, row, [](uint32_t pixel) { return pixel >> 24; });
        }
    return plane;
}

std::string difference_of(const PixelPlane& a, const PixelPlane& b)
{
    if (a.name != b.name)
        return a.name + " is " + b.name;
    if (a.width != b.width || a.pixels.size() != b.pixels.size())
        return a.name + " has another size";
    int count = 0, largest = 0, left = a.width, right = 0, top = INT32_MAX, bottom = 0;
    for (size_t i = 0; i < a.pixels.size(); ++i) {
        if (a.pixels[i] == b.pixels[i])
            continue;
        const int h = int(i) % a.width, v = int(i) / a.width;
        ++count;
        largest = std::max(largest, largest_step(a.pixels[i], b.pixels[i]));
        left = std::min(left, h);
        right = std::max(right, h);
        top = std::min(top, v);
        bottom = std::max(bottom, v);
    }
    if (!count)
        return {};
    const auto place = [](int h, int v) { return std::to_string(h) + "," + std::to_string(v); };
    return a.name + ": " + std::to_string(count) + " pixels by up to " + std::to_string(largest) + " in " +
           place(left, top) + " to " + place(right, bottom);
}

std::string difference_of(const std::vector<PixelPlane>& a, const std::vector<PixelPlane>& b)
{
    std::string told;
    for (size_t i = 0; i < std::min(a.size(), b.size()); ++i)
        if (const std::string difference = difference_of(a[i], b[i]); !difference.empty())
            told += (told.empty() ? "" : "; ") + difference;
    if (a.size() != b.size())
        told += "; " + std::to_string(a.size()) + " planes are " + std::to_string(b.size());
    return told;
}

int step_between(uint32_t a, uint32_t b, int channel)
{
    return int(a >> 8 * channel & 0xFF) - int(b >> 8 * channel & 0xFF);
}

LargestStep largest_step_of_means(const PixelPlane& a, const PixelPlane& b)
{
    constexpr int side = 5;
    LargestStep largest;
    const int width = a.width, height = int(a.pixels.size()) / width;
    for (int channel = 0; channel < 4; ++channel) {
        std::vector<int> sums(a.pixels.size()); // of all above and to the left
        const auto sum = [&](int h, int v) -> int& { return sums[size_t(v) * size_t(width) + size_t(h)]; };
        for (int v = 1; v < height; ++v)
            for (int h = 1; h < width; ++h) {
                const size_t i = size_t(v) * size_t(width) + size_t(h);
                sum(h, v) =
                    step_between(a.pixels[i], b.pixels[i], channel) + sum(h - 1, v) + sum(h, v - 1) - sum(h - 1, v - 1);
            }
        for (int v = side; v < height; ++v)
            for (int h = side; h < width; ++h)
                if (const int step =
                        std::abs(sum(h, v) - sum(h - side, v) - sum(h, v - side) + sum(h - side, v - side)) /
                        (side * side);
                    step > largest.size)
                    largest = {step, h, v};
    }
    return largest;
}
