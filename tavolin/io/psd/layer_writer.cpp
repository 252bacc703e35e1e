#include "tavolin/io/psd/layer_writer.h"

#include "riplib/picture_database.h"
#include "tavolin/base/toolbox/record_fields.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/impasto_runs.h"
#include "tavolin/document/compositing/layer_combine.h"
#include "tavolin/document/compositing/relief_weight.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/memory.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/wet_paint.h"
#include "tavolin/io/psd/channel_data.h"
#include "tavolin/io/psd/kept_block.h"
#include "tavolin/io/psd/kept_relief.h"
#include "tavolin/io/psd/layer_plan.h"
#include "tavolin/io/psd/methods.h"
#include "tavolin/io/psd/names.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <ostream>

namespace
{

using Kind = PsdRecord::Kind;

constexpr int16_t transparency = -1, selection_mask = -2;
constexpr size_t longest_old_name = 31;

std::vector<int16_t> channels_of(const PsdRecord& record)
{
    std::vector<int16_t> channels = {0, 1, 2};
    if (record.what != Kind::background)
        channels.push_back(transparency);
    if (record.mask)
        channels.push_back(selection_mask);
    return channels;
}

// --- The records in front of the pixels

void add_area(BigEndianWriter& out, const Rect& area)
{
    for (const int16_t side : {area.top, area.left, area.bottom, area.right})
        out.Add(int32_t(side));
}

// Other programs get paint that looks as dye does on white. Where there is none yet, the layer can stay what it is.
bool has_look_of_dye(const PsdRecord& record)
{
    return record.what == Kind::layer && !record.is_own && !is_empty_rect(record.area) &&
           static_cast<const layer&>(*record.pixels).composite_method == dye_method;
}

// Layers without transparency show nothing of their mask.
bool mask_counts(const PsdRecord& record)
{
    return record.mask && record.mask->mask_enabled && static_cast<const layer&>(*record.pixels).masking_on;
}

void add_mask(BigEndianWriter& out, const PsdRecord& record)
{
    constexpr uint32_t size = 20;
    constexpr uint8_t moves_alone = 1, disabled = 2;
    const layer_mask_channel* const mask = record.mask;
    if (!mask) {
        out.Add(uint32_t(0));
        return;
    }
    out.Add(size);
    add_area(out, mask_channel_get_bounds(*mask));
    out.Add(mask->outside_value);
    out.Add(uint8_t((mask->stored_flag ? 0 : moves_alone) | (mask_counts(record) ? 0 : disabled)));
    out.AddZeros(2);
}

// All levels blend.
void add_blending_ranges(BigEndianWriter& out)
{
    constexpr uint32_t ranges = 5, range_size = 8;
    out.Add(ranges * range_size);
    for (uint32_t i = 0; i < 2 * ranges; i++)
        out.Add(uint32_t(0x0000FFFF));
}

void add_old_name(BigEndianWriter& out, const TNxStringUTF8& name)
{
    const std::vector<uint8_t> text = psd_old_name(name, longest_old_name);
    out.AddBytes(text);
    out.AddZeros(-text.size() & 3);
}

void add_block_head(BigEndianWriter& out, uint32_t key, size_t size)
{
    out.Add(uint32_t('8BIM'));
    out.Add(key);
    out.Add(uint32_t(size));
}

void add_value(BigEndianWriter& out, uint32_t key, uint32_t value)
{
    add_block_head(out, key, 4);
    out.Add(value);
}

void add_name(BigEndianWriter& out, const TNxStringUTF8& name)
{
    const std::vector<uint8_t> text = psd_unicode_name(name);
    const size_t padding = -text.size() & 3;
    add_block_head(out, 'luni', text.size() + padding);
    out.AddBytes(text);
    out.AddZeros(padding);
}

void add_section(BigEndianWriter& out, const PsdRecord& record)
{
    constexpr uint32_t open_group = 1, closed_group = 2, start = 3;
    if (record.what == Kind::group_start) {
        add_value(out, 'lsct', start);
        return;
    }
    add_block_head(out, 'lsct', 12);
    out.Add(record.open ? open_group : closed_group);
    out.Add(uint32_t('8BIM'));
    out.Add(uint32_t('pass'));
}

// Only where the rest of the record says less.
void add_blending(BigEndianWriter& out, const PsdRecord& record)
{
    const auto& from = static_cast<const layer&>(*record.pixels);
    const bool is_told =
        method_of_psd_key(psd_key_of_method(from.composite_method)) == from.composite_method && from.opacity % 257 == 0;
    if (is_told || has_look_of_dye(record))
        return;
    add_block_head(out, psd_blending_key, 4);
    out.Add(from.composite_method);
    out.Add(from.opacity);
}

void add_extent(BigEndianWriter& out, const PsdRecord& record)
{
    constexpr size_t size = 16;
    if (record.pixels->bounds == record.area)
        return;
    add_block_head(out, psd_extent_key, size);
    add_area(out, record.pixels->bounds);
}

std::vector<uint8_t> further_parts(const PsdRecord& record)
{
    const bool is_group = record.what == Kind::group_start || record.what == Kind::group_end;
    const bool is_background = record.what == Kind::background;
    constexpr uint32_t blends_clipped_layers = 0x01000000, background_protection = 5;
    BigEndianWriter out;
    add_mask(out, record);
    add_blending_ranges(out);
    add_old_name(out, record.name);
    add_name(out, record.name);
    add_value(out, 'lnsr', is_group ? 'lset' : is_background ? 'bgnd' : 'layr');
    add_value(out, 'lyid', record.id);
    if (is_group)
        add_section(out, record);
    else {
        add_value(out, 'clbl', blends_clipped_layers);
        add_value(out, 'infx', 0);
        add_value(out, 'knko', 0);
    }
    add_value(out, 'lspf', is_background ? background_protection : 0);
    add_block_head(out, 'lclr', 8);
    out.AddZeros(8);
    add_block_head(out, 'fxrp', 16);
    out.AddZeros(16);
    if (record.what == Kind::layer) {
        add_blending(out, record);
        add_extent(out, record);
    }
    return out.bytes();
}

struct WrittenChannels {
    std::vector<int64_t> sizes;
    bool lies_on_paint = false; // not on white alone
    bool is_lit = false;        // light on relief has changed its pixels, or would do so
};

// Paint that darkens would vanish on colours as dark as its own, where dye is still seen.
uint32_t method_key(const PsdRecord& record, bool lies_on_paint)
{
    if (record.what != Kind::layer)
        return 'norm';
    const auto& from = static_cast<const layer&>(*record.pixels);
    if (has_look_of_dye(record) && (lies_on_paint || from.type == CruiserType::WaterColor || has_wet_paint(from)))
        return 'mul ';
    return psd_key_of_method(from.composite_method);
}

// Half as much dye is less than half as pale: its pixels have the opacity in them.
uint8_t opacity_of(const PsdRecord& record)
{
    if (record.what != Kind::layer)
        return 255;
    return has_look_of_dye(record) ? 255 : uint8_t(static_cast<const layer&>(*record.pixels).opacity / 257);
}

uint8_t flags_of(const PsdRecord& record)
{
    constexpr uint8_t hidden = 0x02, layer_flags = 0x28, background_flags = 0x29, group_flags = 0x38;
    const uint8_t flags = record.what == Kind::background ? background_flags
                          : record.what == Kind::layer    ? layer_flags
                                                          : group_flags;
    return record.hidden && !record.is_hidden_by_group ? flags | hidden : flags;
}

void add_record(BigEndianWriter& out, const PsdRecord& record, const WrittenChannels& written)
{
    add_area(out, record.area);
    const std::vector<int16_t> channels = channels_of(record);
    out.Add(uint16_t(channels.size()));
    for (size_t i = 0; i < channels.size(); i++) {
        out.Add(channels[i]);
        out.Add(uint32_t(written.sizes[i]));
    }
    out.Add(uint32_t('8BIM'));
    out.Add(method_key(record, written.lies_on_paint));
    out.Add(opacity_of(record));
    out.Add(uint8_t(0)); // not clipped to the layer below
    out.Add(flags_of(record));
    out.Add(uint8_t(0));
    const std::vector<uint8_t> further = further_parts(record);
    out.Add(uint32_t(further.size()));
    out.AddBytes(further);
}

// --- The pixels

// Also paint that flattens what lies below it, and relief that is turned off.
bool has_relief(const picture& object)
{
    int top, left, bottom, right;
    const auto* const above = object.is_canvas ? nullptr : static_cast<const layer*>(&object);
    if (above && !has_own_relief(*above))
        return false;
    return (above && above->depth_method == replacing_depth) ||
           (database_ref_is_valid(object.depth_plane) &&
            object.depth_plane->FindDatabaseTileBounds(top, left, bottom, right, 0xFFFFFFFF));
}

class ChannelWriter
{
public:
    ChannelWriter(std::ostream& stream, canvas& document, const std::function<void()>& advance)
        : m_stream(stream),
          m_document(document),
          m_advance(advance),
          m_painted(size_t(document.width) * size_t(document.height))
    {
    }

    // From the lowest record to the uppermost. Own layers come without light.
    WrittenChannels Write(const PsdRecord& record)
    {
        m_lies_on_paint = false;
        m_is_lit = record.pixels && has_relief(*record.pixels);
        std::vector<PsdChannelData> channels(channels_of(record).size(),
                                             PsdChannelData(record.pixels && !m_document.uncompressed));
        if (record.pixels)
            AddPixels(record, channels);
        if (record.mask)
            AddMask(record, channels.back());
        WrittenChannels written = {.sizes = {}, .lies_on_paint = m_lies_on_paint, .is_lit = m_is_lit};
        for (const PsdChannelData& channel : channels)
            written.sizes.push_back(channel.Write(m_stream, m_checksum));
        return written;
    }

    uint32_t checksum() const { return m_checksum; } // of all that was written

private:
    void AddPixels(const PsdRecord& record, std::vector<PsdChannelData>& channels)
    {
        m_relief = ReliefOf(record);
        m_pixels.resize(size_t(rect_width(record.area)));
        m_values.resize(m_pixels.size());
        reset_impasto_row_cache();
        for (int v = record.area.top; v < record.area.bottom; v++) {
            ReadRow(record, v);
            NotePaint(record, v);
            for (size_t i = 0; i < 3; i++)
                AddValues(channels[i], [shift = 16 - 8 * i](uint32_t pixel) { return pixel >> shift; });
            if (record.what == Kind::layer)
                AddValues(channels[3], [](uint32_t pixel) { return ~pixel >> 24; });
            m_advance();
        }
    }

    void NotePaint(const PsdRecord& record, int v)
    {
        const Rect inside = common_rect(record.area, m_document.bounds);
        if (v < inside.top || v >= inside.bottom)
            return;
        const size_t row = size_t(v) * size_t(m_document.width);
        for (int h = inside.left; h < inside.right; h++) {
            const uint32_t pixel = m_pixels[size_t(h - record.area.left)];
            if (record.what == Kind::background ? (pixel & 0xFFFFFF) == 0xFFFFFF : pixel >> 24 == 0xFF)
                continue;
            std::vector<bool>::reference painted = m_painted[row + size_t(h)];
            m_lies_on_paint = m_lies_on_paint || painted;
            painted = true;
        }
    }

    template <class Take>
    void AddValues(PsdChannelData& channel, Take take)
    {
        std::ranges::transform(m_pixels, m_values.begin(), [take](uint32_t pixel) { return uint8_t(take(pixel)); });
        channel.Add(m_values);
    }

    // Paint that covers what is below also hides the light on it, and has to bring its own: that of all relief up to
    // there, as the whole picture shows it. Other methods leave it, and add only the relief of the layer.
    enum class Relief { None, OfLayer, OfStack };

    Relief ReliefOf(const PsdRecord& record)
    {
        if (record.is_own)
            return Relief::None;
        if (record.what != Kind::layer || record.hidden || !shows_relief(m_document))
            return Relief::OfLayer;
        const int method = static_cast<const layer&>(*record.pixels).composite_method;
        if (!is_normal_method(method) && method != dissolve_method)
            return Relief::OfLayer;
        cruiser_iterator walk(m_document.members, false, true);
        bool is_above = false;
        while ((m_above = walk.next()) && !is_above)
            is_above = m_above == record.item;
        return Relief::OfStack;
    }

    // As it shows, without what floats on it.
    void ReadRow(const PsdRecord& record, int v)
    {
        const picture& from = *record.pixels;
        const int width = rect_width(record.area), left = record.area.left;
        const Rect inside = common_rect(record.area, from.bounds);
        std::ranges::fill(m_pixels, 0xFFFFFFFF);
        if (v >= inside.top && v < inside.bottom && inside.left < inside.right) {
            uint32_t* const start = &m_pixels[size_t(inside.left - left)];
            const int count = rect_width(inside);
            const int row = v - from.origin_v, column = inside.left - from.origin_h;
            if (m_relief == Relief::OfLayer)
                composite_layer_row_shaded(&m_document, &from, row, column, count, start);
            else
                read_layer_row(&from, row, column, count, start);
            if (record.what == Kind::layer)
                NormaliseTransparency(static_cast<const layer&>(from), start, count);
        }
        if (m_relief == Relief::OfStack) {
            m_unlit = m_pixels;
            apply_relief(m_document, m_above, {v, left, width}, m_pixels.data(), ReliefForm::KeepTransparency);
            m_is_lit = m_is_lit || m_unlit != m_pixels;
            std::ranges::replace_if(
                m_pixels, [](uint32_t pixel) { return pixel >> 24 == 0xFF; }, 0xFFFFFFFF);
        }
        if (has_look_of_dye(record))
            take_look_on_paper(m_pixels.data(), int(m_pixels.size()), static_cast<const layer&>(from).opacity);
    }

    static void NormaliseTransparency(const layer& from, uint32_t* pixels, int count)
    {
        if (!from.masking_on)
            set_transparency_bytes(pixels, 0, count);
        else if (from.masking_inverted)
            std::transform(pixels, pixels + count, pixels, [](uint32_t pixel) { return pixel ^ 0xFF000000; });
    }

    void AddMask(const PsdRecord& record, PsdChannelData& channel)
    {
        const layer_mask_channel& mask = *record.mask;
        const bool weakens_dye = mask_counts(record) && has_look_of_dye(record);
        const Rect bounds = mask_channel_get_bounds(mask);
        m_values.resize(size_t(std::max(rect_width(bounds), 0)));
        for (int row = 0; row < rect_height(bounds); row++) {
            mask.database->pb_get_mask_packed(row, 0, rect_width(bounds), m_values.data(), false);
            if (weakens_dye)
                TakeLookOfDye(record, bounds.top + row, bounds.left);
            channel.Add(m_values);
        }
    }

    // Half a mask leaves half of the dye, and that takes more than half of the light: multiplied paint needs as much
    // more of its mask, by its darkest colour.
    void TakeLookOfDye(const PsdRecord& record, int v, int left)
    {
        constexpr double least_light = 0.001; // that dye leaves
        const Rect& area = record.area;
        if (v < area.top || v >= area.bottom)
            return;
        ReadRow(record, v);
        const int end = std::min<int>(area.right, left + int(m_values.size()));
        for (int h = std::max<int>(area.left, left); h < end; h++) {
            const uint32_t pixel = m_pixels[size_t(h - area.left)];
            const uint32_t darkest = std::min({pixel >> 16 & 0xFF, pixel >> 8 & 0xFF, pixel & 0xFF});
            const double taken = (255 - (pixel >> 24)) * (255 - darkest) / (255.0 * 255);
            uint8_t& value = m_values[size_t(h - left)];
            if (taken > 0)
                value = uint8_t(std::min(
                    255.0, 0.5 + 255 * (1 - std::pow(std::max(1 - taken, least_light), value / 255.0)) / taken));
        }
    }

    std::ostream& m_stream;
    canvas& m_document;
    const std::function<void()>& m_advance;
    std::vector<uint32_t> m_pixels, m_unlit;
    Relief m_relief = Relief::OfLayer;
    const cruiser* m_above = nullptr; // the first item whose relief does not count; none: all does
    std::vector<uint8_t> m_values;
    std::vector<bool> m_painted; // the document's pixels that are no longer white
    bool m_lies_on_paint = false;
    bool m_is_lit = false;
    uint32_t m_checksum = 0;
};

// Dye, and layers with methods that files lack: what other programs get is made of them.
bool is_translated(const PsdLayerPlan& plan, size_t i)
{
    return has_look_of_dye(plan.records[i]) || plan.own[i].pixels != plan.records[i].pixels;
}

struct WrittenLayers {
    std::vector<WrittenChannels> channels;
    uint32_t checksum = 0;
};

// First their records, which are written again when the lengths of the pixels behind them are known.
WrittenLayers write_layers(std::ostream& stream, canvas& document, std::span<const PsdRecord> layers,
                           const std::function<void()>& advance)
{
    WrittenLayers written;
    for (const PsdRecord& record : layers)
        written.channels.push_back({.sizes = std::vector<int64_t>(channels_of(record).size())});
    const auto make_records = [&] {
        BigEndianWriter records;
        records.Add(int16_t(layers.size()));
        for (size_t i = 0; i < layers.size(); i++)
            add_record(records, layers[i], written.channels[i]);
        return records.bytes();
    };
    const int64_t start = stream.tellp();
    write_bytes(stream, std::vector<uint8_t>(make_records().size()));
    ChannelWriter channels(stream, document, advance);
    for (size_t i = 0; i < layers.size() && stream; i++) {
        free_memory_to_desired_level();
        written.channels[i] = channels.Write(layers[i]);
    }
    const int64_t end = stream.tellp();
    const std::vector<uint8_t> records = make_records();
    stream.seekp(start);
    write_bytes(stream, records);
    stream.seekp(end);
    written.checksum = channels.checksum();
    add_to_checksum(written.checksum, records);
    return written;
}

// What this program has in the place of a record.
struct OwnLayers {
    uint16_t number;
    std::span<const PsdRecord> layers;
};

// The numbers of the records and how many layers each becomes, then the layers; `checksum` is that of those that other
// programs see, `most` what the block may take. False: it needs more, or memory ran out.
bool write_own_layers(std::ostream& stream, canvas& document, std::span<const OwnLayers> places, uint32_t checksum,
                      int64_t most, const std::function<void()>& advance)
{
    if (places.empty())
        return true;
    int64_t bytes = 0;
    std::vector<PsdRecord> layers;
    BigEndianWriter head;
    head.Add(uint16_t(places.size()));
    for (const OwnLayers& place : places) {
        head.Add(place.number);
        head.Add(uint16_t(place.layers.size()));
        layers.insert(layers.end(), place.layers.begin(), place.layers.end());
    }
    for (const PsdRecord& own : layers) {
        bytes += most_bytes_of(*own.pixels);
        if (document.uncompressed)
            bytes += int64_t(rect_height(own.area)) * rect_width(own.area) * 5;
    }
    if (bytes > most)
        return false;
    PsdKeptBlock block(stream, psd_own_layers_key);
    write_bytes(stream, head.bytes());
    bool is_complete = false;
    try {
        BigEndianWriter end;
        end.Add(write_layers(stream, document, layers, advance).checksum);
        write_bytes(stream, end.bytes());
        is_complete = true;
    } catch (const std::bad_alloc&) { // the file is good without
    }
    block.Finish(checksum, is_complete);
    return is_complete;
}

} // namespace

bool needs_psd_layers(const canvas& document, const PsdLayerPlan& plan)
{
    return plan.records.size() > 1 || has_relief(document);
}

PsdLayers write_psd_layers(std::ostream& stream, canvas& document, const PsdLayerPlan& plan,
                           const std::function<void()>& advance)
{
    constexpr int64_t lengths = 8, most = INT32_MAX;
    const int64_t start = stream.tellp();
    write_bytes(stream, std::array<uint8_t, lengths>{});
    const WrittenLayers written = write_layers(stream, document, plan.records, advance);
    write_bytes(stream, std::vector<uint8_t>(size_t((start - stream.tellp()) & 3))); // some readers skip that much
    const int64_t layers_end = stream.tellp();
    write_bytes(stream, std::array<uint8_t, 4>{}); // no mask for all layers
    if (!stream || layers_end - start > most - lengths || plan.records.size() > INT16_MAX)
        return PsdLayers::failed;

    std::vector<OwnLayers> translated;
    std::vector<PsdLitLayer> lit;
    auto drawing = plan.drawings.begin();
    for (size_t i = 1; i < plan.records.size(); i++) {
        if (drawing != plan.drawings.end() && i == drawing->end)
            ++drawing;
        if (drawing != plan.drawings.end() && i >= drawing->first)
            translated.push_back({uint16_t(i), i == drawing->first ? drawing->layers : std::span<const PsdRecord>()});
        else if (written.channels[i].is_lit && !is_empty_rect(plan.own[i].area))
            lit.push_back({uint16_t(i), &plan.own[i]});
        else if (is_translated(plan, i))
            translated.push_back({uint16_t(i), {&plan.own[i], 1}});
    }
    const auto room = [&] { return most - (int64_t(stream.tellp()) - start); };
    bool is_whole = write_own_layers(stream, document, translated, written.checksum, room(), advance);
    if (std::ranges::any_of(written.channels, &WrittenChannels::is_lit))
        is_whole &= write_psd_relief(stream, document, lit, written.checksum, room());

    const int64_t end = stream.tellp();
    BigEndianWriter head;
    head.Add(uint32_t(end - start - 4));
    head.Add(uint32_t(layers_end - start - lengths));
    stream.seekp(start);
    write_bytes(stream, head.bytes());
    stream.seekp(end);
    return !stream ? PsdLayers::failed : is_whole ? PsdLayers::whole : PsdLayers::look_alone;
}

int64_t count_psd_rows(const PsdLayerPlan& plan)
{
    int64_t rows = 0;
    for (size_t i = 0; i < plan.records.size(); i++)
        rows += rect_height(plan.records[i].area) + (is_translated(plan, i) ? rect_height(plan.own[i].area) : 0);
    for (const PsdDrawing& drawing : plan.drawings)
        for (const PsdRecord& own : drawing.layers)
            rows += rect_height(own.area);
    return rows;
}
