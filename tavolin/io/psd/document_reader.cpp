#include "riplib/picture_database.h"
#include "tavolin/base/content/features.h"
#include "tavolin/base/files/file_messages.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/document_progress.h"
#include "tavolin/colour/colour_sources.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/canvas_grid.h"
#include "tavolin/document/channels.h"
#include "tavolin/document/fitted_bounds.h"
#include "tavolin/document/frisket.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/memory.h"
#include "tavolin/document/owned_cruiser.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/save_format.h"
#include "tavolin/io/document_readers.h"
#include "tavolin/io/formats/embedded_profile.h"
#include "tavolin/io/formats/reading.h"
#include "tavolin/io/psd/kept_relief.h"
#include "tavolin/io/psd/methods.h"
#include "tavolin/io/psd/paths.h"
#include "tavolin/io/psd/pixels.h"
#include "tavolin/io/psd/rows.h"
#include "tavolin/io/psd/stacking.h"
#include "tavolin/selection/path_conversion.h"

#include <algorithm>
#include <list>
#include <memory>
#include <optional>
#include <ranges>
#include <span>
#include <utility>
#include <vector>

namespace
{

constexpr int16_t title_opening = 34;
constexpr int16_t message_no_mask = 777;
constexpr uint32_t clear = 0xFF000000;

// Ends the reading. Whoever throws it has told the user why, unless that is the user's own wish.
struct ReadingEnded {
};

// What a layer keeps of an area: pixels far outside the document have no room in its databases.
Rect area_in_reach(const PsdArea& area, const canvas& document)
{
    constexpr int reach = 8000;
    const auto kept = [](int32_t side, int length) { return int16_t(std::clamp(side, -reach, length + reach)); };
    return {kept(area.top, document.height), kept(area.left, document.width), kept(area.bottom, document.height),
            kept(area.right, document.width)};
}

void check_area(const PsdArea& area)
{
    if (area.height() > longest_psd_side || area.width() > longest_psd_side)
        throw PsdProblem();
}

class PsdDocumentReader
{
public:
    PsdDocumentReader(std::istream& stream, const TNxStringUTF8& path, const DocumentReadOptions& options)
        : m_file(stream), m_path(path), m_options(options), m_contents(read_psd_contents(m_file))
    {
    }

    canvas* Read()
    {
        CheckColours();
        take_own_psd_layers(m_file, m_contents);
        m_stacking = stacking_of(m_contents.layers);
        std::vector<PsdRows> merged = rows_of_merged_image(m_file, m_contents);
        std::list<frisket_list> paths = ReadPaths();
        m_document.reset(new_document_for_picture(m_contents.height, m_contents.width, m_path, m_options.report));
        if (!m_document || !MayLeaveOutUnknownLayers())
            throw ReadingEnded();
        const bool leaves_paths = !m_contents.paths.empty() && paths.empty() &&
                                  m_contents.selection_mark != psd_selection_mark(m_contents.paths);
        for (frisket_list& outlines : paths | std::views::reverse) // the first path comes to lie on top
            convert_friskets_for_saving(outlines, *m_document);
        TakeSettings();

        const bool in_inks = m_contents.colours == PsdColours::cmyk;
        if (in_inks && !prepare_for_inks(*m_document, m_inks, m_contents.profile, m_path, m_options))
            throw ReadingEnded();
        m_pixels = std::make_unique<PsdPixels>(m_contents, m_inks);
        DocumentProgress progress(title_opening, CountRows());
        m_progress = &progress;
        ReadLayers();
        ReadDocumentPixels(merged);
        if (m_is_drawn)
            take_psd_relief(m_file, m_contents, *m_document, m_pictures);
        ReadChannels(merged);
        if (!in_inks && !take_embedded_profile(*m_document, m_contents.profile, m_path, m_options))
            throw ReadingEnded();
        save_format_of(*m_document).file_holds_more |= m_contents.has_unknown_layers ||
                                                       m_contents.has_more_than_pixels || m_stacking.looks_different ||
                                                       m_became_masks || leaves_paths;
        return m_document.release();
    }

private:
    void CheckColours() const
    {
        if (!m_contents.HasKnownColours() ||
            (m_contents.colours == PsdColours::cmyk && !feature_enabled("ft_PhotoShop_CMYK")))
            Refuse("Str#|1_33");
        if (m_contents.depth > 8) {
            if (m_options.report)
                tell_file_problem(L"16 bit Photoshop", m_path);
            throw ReadingEnded();
        }
    }

    [[noreturn]] void Refuse(const char* message) const
    {
        if (m_options.report)
            message_box_by_key(message);
        throw ReadingEnded();
    }

    [[noreturn]] void Refuse(int16_t message) const
    {
        if (m_options.report)
            show_alert_message(message);
        throw ReadingEnded();
    }

    // --- What belongs to the document as a whole

    // The outlines of each path that is to become shapes: only those of one path are cut out of each other.
    std::list<frisket_list> ReadPaths() const
    {
        std::list<frisket_list> paths;
        if (m_contents.paths.empty() || !m_options.report)
            return paths;
        if (!m_options.use_stored_paths_answer)
            stored_paths_answer() = ask_convert_paths_to_shapes();
        if (stored_paths_answer() == PathsAnswer::Cancel)
            throw ReadingEnded();
        if (stored_paths_answer() == PathsAnswer::Convert)
            for (const PsdPath& path : m_contents.paths)
                read_psd_path(path, int(m_contents.height), int(m_contents.width), paths.emplace_back());
        return paths;
    }

    bool MayLeaveOutUnknownLayers() const
    {
        return !(m_contents.has_unknown_layers || m_stacking.looks_different) || !m_options.report ||
               message_box_by_key("Str#|1_642", MessageBoxType::OkCancel) == 1;
    }

    void TakeSettings() const
    {
        constexpr int16_t inches = 1, centimetres = 2;
        m_document->resolution = m_contents.resolution;
        m_document->resolution_display_unit = m_contents.in_centimetres ? centimetres : inches;
        m_document->paper_color = get_current_paper_color();
        for (const PsdGuide& guide : m_contents.guides)
            add_guide(m_document.get(),
                      Fixed(std::clamp<int64_t>(guide.position * int64_t(2048), INT32_MIN, INT32_MAX)), guide.vertical);
        m_document->guides.shown = !m_document->guides.IsEmpty();
        GridSpec& grid = current_grid().lines;
        if (m_contents.grid_across > 0)
            grid.spacing_x = float(m_contents.grid_across);
        if (m_contents.grid_down > 0)
            grid.spacing_y = float(m_contents.grid_down);
    }

    int64_t CountRows() const
    {
        int64_t rows = m_document->height * int64_t(1 + m_contents.channels - m_contents.ColourChannels());
        for (const PsdLayer& layer : m_contents.layers)
            rows += std::max<int64_t>(layer.area.height(), 0);
        for (const auto& [number, parts] : m_contents.parts)
            for (const PsdLayer& part : parts)
                rows += std::max<int64_t>(part.area.height(), 0);
        return rows;
    }

    // --- Layers. Their records stand from the bottom up.

    void ReadLayers()
    {
        size_t first = 0;
        m_pictures.resize(m_contents.layers.size());
        if (!m_contents.layers.empty() && m_contents.layers.front().IsBackground()) {
            DrawLayer(m_contents.layers.front(), *m_document);
            SetHidden(*m_document, m_contents.layers.front().hidden);
            m_is_drawn = true;
            m_pictures[0] = m_document.get();
            first = 1;
        }
        m_holders = {m_document.get()};
        for (size_t i = first; i < m_contents.layers.size(); i++) {
            free_memory_to_desired_level();
            const PsdLayer& layer = m_contents.layers[i];
            if (const auto own = m_contents.parts.find(i); own != m_contents.parts.end())
                for (const PsdLayer& part : own->second)
                    ReadLayer(part);
            else if (layer.section == PsdSection::none || !feature_enabled("ft_PhotoShop_Group"))
                m_pictures[i] = ReadLayer(layer);
            else if (layer.section == PsdSection::group_start)
                StartGroup(layer);
            else
                EndGroup(layer);
        }
        if (m_holders.size() > 1)
            throw PsdProblem();
        ClipLayers();
        MaskMembersOfGroups();
        for (cruiser& object : list_members<cruiser>(m_document->members))
            if (object.type == CruiserType::Group)
                update_group_bounds(static_cast<cruiser_group&>(object));
    }

    // --- What others do with several layers at once becomes a part of each layer's mask

    // A layer that others clip shows where the one below it does.
    void ClipLayers()
    {
        for (size_t i = 0; i < m_pictures.size(); i++) {
            const std::optional<size_t> number = m_stacking.places[i].base;
            if (!number || !m_pictures[i] || !m_pictures[*number])
                continue;
            picture& base = *m_pictures[*number];
            auto& clipped = static_cast<layer&>(*m_pictures[i]);
            if (m_contents.layers[*number].hidden)
                SetHidden(clipped, true);
            m_became_masks = true;
            if (base.is_canvas)
                continue;
            std::vector<uint32_t> pixels(size_t(rect_width(base.bounds)));
            MultiplyMask(clipped, base.bounds, 0, [&](const Rect& run, std::span<uint8_t> values) {
                base.pixels->pb_get(run.top - base.origin_v, run.left - base.origin_h, int(values.size()),
                                    pixels.data());
                if (base.layer_mask && base.layer_mask->mask_enabled)
                    read_layer_mask_block(*base.layer_mask, run, values.data());
                else
                    std::ranges::fill(values, uint8_t(255));
                for (size_t h = 0; h < values.size(); h++)
                    values[h] = product_of_masks(values[h], uint8_t(255 - (pixels[h] >> 24)));
            });
        }
    }

    void MaskMembersOfGroups()
    {
        for (size_t group = 0; group < m_contents.layers.size(); group++) {
            OwnedCruiser<cruiser_group> holder; // of the mask
            for (size_t i = 0; i < group; i++) {
                const std::vector<size_t>& groups = m_stacking.places[i].masked_groups;
                if (!m_pictures[i] || m_pictures[i]->is_canvas || std::ranges::count(groups, group) == 0)
                    continue;
                if (!holder) {
                    holder.reset(new_cruiser_group());
                    if (!holder)
                        Refuse(message_nothing_changed);
                    ReadMask(m_contents.layers[group], *holder);
                }
                const layer_mask_channel& mask = *holder->layer_mask;
                m_became_masks = true;
                MultiplyMask(static_cast<layer&>(*m_pictures[i]), mask_channel_get_bounds(mask), mask.outside_value,
                             [&](const Rect& run, std::span<uint8_t> values) {
                                 read_layer_mask_block(mask, run, values.data());
                             });
            }
        }
    }

    static uint8_t product_of_masks(uint8_t a, uint8_t b) { return uint8_t((a * b + 127) / 255); }

    // `read` gives the values of one row of another mask, which has `outside` everywhere beyond `area`.
    template <class Read>
    void MultiplyMask(layer& owner, const Rect& area, uint8_t outside, const Read& read) const
    {
        const std::unique_ptr<layer_mask_channel, decltype(&dispose_detached_layer_mask)> own(
            std::exchange(owner.layer_mask, nullptr), dispose_detached_layer_mask);
        const bool counts = own && own->mask_enabled;
        const Rect changed = counts && outside != 0 ? united_rects(area, mask_channel_get_bounds(*own)) : area;
        if (!create_layer_mask_channel(&owner, changed, m_document->bounds,
                                       counts ? product_of_masks(own->outside_value, outside) : outside))
            Refuse(message_no_mask);
        const Rect bounds = mask_channel_get_bounds(*owner.layer_mask);
        std::vector<uint8_t> values(size_t(rect_width(changed))), own_values(values.size(), 255);
        for (int16_t v = changed.top; v < changed.bottom; v++) {
            const Rect run = {v, changed.left, int16_t(v + 1), changed.right};
            read(run, std::span(values));
            if (counts)
                read_layer_mask_block(*own, run, own_values.data());
            std::ranges::transform(values, own_values, values.begin(), product_of_masks);
            owner.layer_mask->database->pb_put_mask_packed(v - bounds.top, changed.left - bounds.left,
                                                           rect_width(changed), values.data());
        }
    }

    void StartGroup(const PsdLayer& record)
    {
        if (m_holders.size() > cruiser_iterator::max_level) { // its members stand beside it
            m_holders.push_back(m_holders.back());
            return;
        }
        cruiser_group* const group = new_cruiser_group();
        if (!group)
            Refuse(message_nothing_changed);
        SetHidden(*group, record.hidden);
        put_layer(*group, top_of(*m_holders.back()));
        m_holders.push_back(group);
    }

    void EndGroup(const PsdLayer& record)
    {
        if (m_holders.size() == 1)
            return;
        cruiser_group* const group = m_holders.back();
        m_holders.pop_back();
        if (group == m_holders.back())
            return;
        m_became_masks |= record.mask.has_value(); // or is left out, where it is switched off
        SetHidden(*group, record.hidden);
        if (record.hidden) // and all in it, whatever they say themselves
            for_each_layer_and_group_in(*group, [](cruiser& member) { SetHidden(member, true); });
        group->name = record.name;
        group->open = record.section == PsdSection::open_group;
    }

    static void SetHidden(cruiser& object, bool hidden)
    {
        object.flags = hidden ? object.flags | cruiser_flag::hidden : object.flags & ~cruiser_flag::hidden;
    }

    picture* ReadLayer(const PsdLayer& record)
    {
        Rect area = area_in_reach(record.area, *m_document);
        if (is_empty_rect(area))
            area = m_document->bounds;
        layer* const made = new_layer_for_rect(m_document.get(), area, clear);
        if (!made)
            Refuse(message_nothing_changed);
        put_layer(*made, top_of(*m_holders.back()));
        made->name = record.name;
        made->masking_on = true;
        TakeBlending(record, *made);
        TakeOpacityOfFill(record, *made);
        SetHidden(*made, record.hidden);
        DrawLayer(record, *made);
        take_stored_extent(*made, area_in_reach(record.extent, *m_document), *m_document);
        ReadMask(record, *made);
        return made;
    }

    static void TakeBlending(const PsdLayer& record, layer& target)
    {
        target.opacity = uint16_t(record.opacity * 257);
        if (const std::optional<int16_t> method = method_of_psd_key(record.method))
            target.composite_method = *method;
        if (!record.blending || psd_key_of_method(record.blending->method) != record.method ||
            record.blending->opacity / 257 != record.opacity)
            return;
        target.opacity = record.blending->opacity;
        target.composite_method = record.blending->method;
    }

    static void TakeOpacityOfFill(const PsdLayer& record, layer& target)
    {
        target.opacity = uint16_t((target.opacity * record.fill_opacity + 127) / 255);
    }

    // The part of a layer's area that the picture has room for.
    void DrawLayer(const PsdLayer& record, picture& target)
    {
        if (record.area.IsEmpty())
            return;
        check_area(record.area);
        const Rect kept = common_rect(area_in_reach(record.area, *m_document), target.bounds);
        PsdPlanes planes = planes_of_layer(m_file, record, m_contents.ColourChannels());
        const auto left = size_t(kept.left - int64_t(record.area.left));
        for (int v = kept.top; v < kept.bottom && kept.left < kept.right; v++) {
            const std::span<uint32_t> row = m_pixels->Read(planes, int64_t(v) - record.area.top);
            if (target.is_canvas)
                MarkSelection(row);
            target.pixels->pb_put(v - target.origin_v, kept.left - target.origin_h, rect_width(kept), &row[left]);
            m_progress->Advance();
        }
    }

    // The top bytes of a document's own pixels tell what is selected.
    void MarkSelection(std::span<uint32_t> row) const
    {
        const uint32_t unselected = m_options.alpha_zero ? 0 : 0xFF000000;
        for (uint32_t& pixel : row)
            pixel = (pixel & 0xFFFFFF) | unselected;
    }

    void ReadMask(const PsdLayer& record, cruiser& owner)
    {
        const PsdChannel* const channel = record.Find(psd_channel_id::mask);
        if (channel && !record.mask)
            throw PsdProblem();
        if (!record.mask)
            return;
        check_area(record.mask->area);
        const Rect area = area_in_reach(record.mask->area, *m_document);
        if (!create_layer_mask_channel(&owner, is_empty_rect(area) ? m_document->bounds : area, m_document->bounds,
                                       record.mask->outside))
            Refuse(message_no_mask);
        layer_mask_channel& mask = *owner.layer_mask;
        mask.stored_flag = !record.mask->moves_alone;
        mask.mask_enabled = !record.mask->disabled;
        if (!channel || is_empty_rect(area) || record.mask->area.IsEmpty())
            return;
        const Rect bounds = mask_channel_get_bounds(mask);
        PsdRows rows = rows_of_layer_channel(m_file, *channel, record.mask->area);
        std::vector<uint8_t> values(size_t(record.mask->area.width()));
        for (int v = area.top; v < area.bottom; v++) {
            rows.Read(v - record.mask->area.top, values);
            mask.database->pb_put_mask_packed(v - bounds.top, area.left - bounds.left, rect_width(area),
                                              &values[size_t(area.left - int64_t(record.mask->area.left))]);
        }
    }

    // --- What lies below all layers, and the alpha channels

    void ReadDocumentPixels(const std::vector<PsdRows>& merged)
    {
        if (m_is_drawn)
            return;
        std::vector<uint32_t> paper(m_contents.width, m_document->paper_color);
        PsdPlanes planes = planes_of_merged_image(merged, m_contents);
        for (int v = 0; v < m_document->height; v++) {
            const std::span<uint32_t> row = m_contents.is_see_through ? paper : m_pixels->Read(planes, v);
            MarkSelection(row);
            m_document->pixels->pb_put(v, 0, m_document->width, row.data());
            m_progress->Advance();
        }
    }

    void ReadChannels(std::vector<PsdRows>& merged)
    {
        std::vector<uint8_t> values(m_contents.width);
        const auto first = size_t(m_contents.ColourChannels());
        const size_t end = std::min(merged.size(), first + max_picture_channels);
        for (size_t i = first + m_contents.has_transparency_channel; i < end; i++) {
            free_memory_to_desired_level();
            const size_t number = i - first;
            TNxStringUTF8 name = number < m_contents.channel_names.size() ? m_contents.channel_names[number] : L"";
            mask_channel* const channel = new_mask_channel(m_document.get(), m_document.get(), name);
            if (!channel)
                Refuse("Str#|1_11");
            if (number < m_contents.channel_looks.size()) {
                const PsdChannelLook& look = m_contents.channel_looks[number];
                channel->view_masked = look.shows_selected;
                channel->opacity = look.opacity;
                channel->color = look.colour;
            }
            for (int v = 0; v < m_document->height; v++) {
                merged[i].Read(v, values);
                channel->database->pb_put_mask_packed(v, 0, m_document->width, values.data());
                m_progress->Advance();
            }
        }
    }

    PsdInput m_file;
    const TNxStringUTF8& m_path;
    const DocumentReadOptions& m_options;
    PsdContents m_contents;
    PsdStacking m_stacking;
    bool m_became_masks = false; // what others do with several layers at once
    OwnedCruiser<canvas> m_document;
    CMYKConverter m_inks;
    std::unique_ptr<PsdPixels> m_pixels;
    DocumentProgress* m_progress = nullptr;
    std::vector<cruiser_group*> m_holders; // the document and the groups that are open
    std::vector<picture*> m_pictures;      // that the records became, where they did
    bool m_is_drawn = false;               // the document's own pixels came with the layers
};

} // namespace

canvas* read_psd_document(std::istream& stream, const TNxStringUTF8& path, const DocumentReadOptions& options)
{
    try {
        return PsdDocumentReader(stream, path, options).Read();
    } catch (const ReadingEnded&) {
        return nullptr;
    } catch (const PsdProblem& problem) {
        if (!options.report)
            return nullptr;
        switch (problem.what_is_wrong) {
        case PsdProblem::lengths_differ:
            tell_file_problem(L"File could not be opened", path);
            break;
        case PsdProblem::unknown_compression:
            message_box_by_key("Str#|1_209");
            break;
        case PsdProblem::damaged:
            message_box_by_key("Str#|1_31");
            break;
        }
        return nullptr;
    }
}
