#include "riplib/picture_database.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/document_progress.h"
#include "tavolin/base/toolbox/record_fields.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/canvas_grid.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/frisket.h"
#include "tavolin/document/save_format.h"
#include "tavolin/document/selection.h"
#include "tavolin/io/document_writers.h"
#include "tavolin/io/formats/embedded_profile.h"
#include "tavolin/io/psd/channel_data.h"
#include "tavolin/io/psd/layer_plan.h"
#include "tavolin/io/psd/layer_writer.h"
#include "tavolin/io/psd/names.h"
#include "tavolin/io/psd/paths.h"
#include "tavolin/shapes/frisket_picking.h"
#include "tavolin/shapes/frisket_widening.h"
#include "tavolin/upcalls/selections.h"

#include <algorithm>
#include <array>
#include <ostream>

namespace
{

constexpr int16_t title_saving = 35;
constexpr int16_t message_selection_is_lost = 209;
constexpr int16_t message_too_many_paths = 597;

std::vector<const mask_channel*> channels_of(const canvas& document, bool keep_alpha)
{
    std::vector<const mask_channel*> channels;
    if (keep_alpha)
        for (const mask_channel& channel : list_members<const mask_channel>(document.mask_channels))
            channels.push_back(&channel);
    return channels;
}

// --- What belongs to the picture as a whole

class ResourceBlocks
{
public:
    void Add(uint16_t id, std::span<const uint8_t> data, const TNxStringUTF8& name = {})
    {
        const std::vector<uint8_t> text = psd_old_name(name);
        m_out.Add(uint32_t('8BIM'));
        m_out.Add(id);
        m_out.AddBytes(text);
        m_out.AddZeros(text.size() & 1);
        m_out.Add(uint32_t(data.size()));
        m_out.AddBytes(data);
        m_out.AddZeros(data.size() & 1);
    }

    // The filling byte counts as a part of the data.
    void AddEven(uint16_t id, BigEndianWriter& data)
    {
        data.AddZeros(data.bytes().size() & 1);
        Add(id, data.bytes());
    }

    const std::vector<uint8_t>& bytes() const { return m_out.bytes(); }

private:
    BigEndianWriter m_out;
};

void add_resolution(ResourceBlocks& blocks, const canvas& document)
{
    constexpr int16_t inches = 1, centimetres = 2;
    const int16_t unit = document.resolution_display_unit == centimetres ? centimetres : inches;
    BigEndianWriter out;
    for (int axis = 0; axis < 2; axis++) {
        out.Add(uint32_t(double(document.resolution) * 65536 + 0.5)); // per inch, however it is shown
        out.Add(unit);
        out.Add(unit);
    }
    blocks.Add(1005, out.bytes());
}

void add_channels(ResourceBlocks& blocks, const std::vector<const mask_channel*>& channels)
{
    if (channels.empty())
        return;
    BigEndianWriter names, unicode_names, looks;
    for (const mask_channel* const channel : channels) {
        names.AddBytes(psd_old_name(channel->name));
        unicode_names.AddBytes(psd_unicode_name(channel->name));
        looks.Add(uint16_t(0)); // the colour is RGB
        for (const int shift : {16, 8, 0})
            looks.Add(uint16_t((channel->color >> shift & 0xFF) * 257));
        looks.Add(uint16_t(0));
        looks.Add(uint16_t((channel->opacity * 100 + 32768) >> 16));
        looks.Add(uint8_t(channel->view_masked ? 0 : 1));
        looks.Add(uint8_t(0));
    }
    blocks.AddEven(1006, names);
    blocks.Add(1045, unicode_names.bytes());
    blocks.Add(1007, looks.bytes());
}

void add_guides(ResourceBlocks& blocks, const GuideSettings& guides)
{
    constexpr int parts_of_pixel = 32;
    if (guides.IsEmpty())
        return;
    const GridSpec& grid = current_grid().lines;
    BigEndianWriter out;
    out.Add(uint32_t(1)); // version
    out.Add(uint32_t(grid.spacing_x * parts_of_pixel));
    out.Add(uint32_t(grid.spacing_y * parts_of_pixel));
    out.Add(uint32_t(guides.vertical.size() + guides.horizontal.size()));
    for (const bool vertical : {true, false})
        for (const RulerGuide& guide : guides.Along(vertical)) {
            out.Add(int32_t(guide.position / (0x10000 / parts_of_pixel)));
            out.Add(uint8_t(vertical ? 0 : 1));
        }
    blocks.AddEven(1032, out);
}

// Files cannot tell that one path is cut out of others: then they get the outline of what is selected.
std::vector<PsdPath> paths_of_selection(const canvas& document)
{
    const std::vector<frisket*> selecting = selecting_friskets(document.friskets);
    if (std::ranges::none_of(selecting, [](const frisket* path) { return path->flags & frisket_flag::inverted; }))
        return make_psd_paths(document.friskets, document.height, document.width);
    frisket_list united;
    for (OwnedFrisket& path : united_friskets(selecting, document.Whole()))
        list_append(&united, path.release());
    return make_psd_paths(united, document.height, document.width);
}

void add_paths(ResourceBlocks& blocks, const canvas& document)
{
    constexpr size_t first_path = 2000, most_paths = 998;
    if (!picture_has_selection(&document)) // what one left behind that has ended
        return;
    std::vector<PsdPath> paths = paths_of_selection(document);
    if (paths.size() > most_paths) {
        show_alert_message(message_too_many_paths);
        paths.resize(most_paths);
    }
    for (size_t i = 0; i < paths.size(); i++)
        blocks.Add(uint16_t(first_path + i), paths[i].records, paths[i].name);
    if (!paths.empty())
        blocks.Add(psd_selection_mark_id, psd_selection_mark(paths));
}

std::vector<uint8_t> make_head(canvas& document, const std::vector<const mask_channel*>& channels)
{
    constexpr uint16_t version = 1, colours = 3, depth = 8, rgb = 3;
    ResourceBlocks blocks;
    add_resolution(blocks, document);
    add_channels(blocks, channels);
    add_guides(blocks, document.guides);
    if (const std::vector<uint8_t> profile = profile_to_embed(document); !profile.empty())
        blocks.Add(1039, profile);
    add_paths(blocks, document);

    BigEndianWriter head;
    head.Add(uint32_t('8BPS'));
    head.Add(version);
    head.AddZeros(6);
    head.Add(uint16_t(colours + channels.size()));
    head.Add(uint32_t(document.height));
    head.Add(uint32_t(document.width));
    head.Add(depth);
    head.Add(rgb);
    head.Add(uint32_t(0)); // no table of colours
    head.Add(uint32_t(blocks.bytes().size()));
    head.AddBytes(blocks.bytes());
    return head.bytes();
}

// --- The picture as it looks, and the alpha channels

void write_merged_image(std::ostream& stream, canvas& document, const std::vector<const mask_channel*>& channels,
                        DocumentProgress& progress)
{
    const bool packs = !document.uncompressed;
    const auto width = size_t(document.width);
    std::vector<PsdChannelData> colours(3, PsdChannelData(packs));
    std::vector<uint32_t> pixels(width);
    std::vector<uint8_t> values(width);
    reset_impasto_row_cache();
    for (int v = 0; v < document.height; v++) {
        composite_row(&document, v, 0, document.width, pixels.data());
        for (size_t i = 0; i < colours.size(); i++) {
            std::ranges::transform(pixels, values.begin(),
                                   [shift = 16 - 8 * i](uint32_t pixel) { return uint8_t(pixel >> shift); });
            colours[i].Add(values);
        }
        progress.Advance();
    }

    // The lengths of all rows stand in front and are written again when they are known.
    BigEndianWriter head;
    head.Add(uint16_t(packs));
    const int64_t start = stream.tellp();
    const size_t lengths = packs ? (colours.size() + channels.size()) * size_t(document.height) * 2 : 0;
    write_bytes(stream, std::vector<uint8_t>(head.bytes().size() + lengths));
    for (PsdChannelData& colour : colours) {
        colour.AppendLengths(head);
        colour.WriteRows(stream);
    }
    for (const mask_channel* const channel : channels) {
        PsdChannelData data(packs);
        for (int v = 0; v < document.height; v++) {
            channel->database->pb_get_mask_packed(v, 0, document.width, values.data(), false);
            data.Add(values);
            progress.Advance();
        }
        data.AppendLengths(head);
        data.WriteRows(stream);
    }
    const int64_t end = stream.tellp();
    stream.seekp(start);
    write_bytes(stream, head.bytes());
    stream.seekp(end);
}

// Only paths are kept of a selection.
bool may_lose_selection(const canvas& document)
{
    const bool has_selection = document.selection_active && (document.selection_is_rect || document.selection_is_mask);
    return !has_selection || any_selection_path_marked(&document) || caution_alert(message_selection_is_lost) != 2;
}

} // namespace

SaveResult write_psd_document(std::ostream& stream, canvas& document, const DocumentWriteOptions& options)
{
    if (options.ask && !may_lose_selection(document))
        return SaveResult::Cancelled;
    const std::optional<PsdLayerPlan> plan = plan_psd_layers(document);
    if (!plan) {
        message_box_by_key("Str#|1_11");
        return SaveResult::Failed;
    }
    const std::vector<const mask_channel*> channels = channels_of(document, options.keep_alpha);
    const bool has_layers = needs_psd_layers(document, *plan);
    const int64_t layer_rows = has_layers ? count_psd_rows(*plan) : 0;
    DocumentProgress progress(title_saving, layer_rows + document.height * int64_t(1 + channels.size()));

    write_bytes(stream, make_head(document, channels));
    PsdLayers written = PsdLayers::whole;
    if (has_layers)
        written = write_psd_layers(stream, document, *plan, [&] { progress.Advance(); });
    else
        write_bytes(stream, std::array<uint8_t, 4>{}); // no layers
    if (written != PsdLayers::failed)
        write_merged_image(stream, document, channels, progress);
    save_format_of(document).lacks_paint = written == PsdLayers::look_alone;
    if (written != PsdLayers::failed && stream)
        return SaveResult::Saved;
    message_box_by_key("Str#|1_20");
    return SaveResult::Failed;
}
