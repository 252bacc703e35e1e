#include "riplib/picture_database.h"
#include "tavolin/base/content/features.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/document_progress.h"
#include "tavolin/colour/colour_sources.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/canvas_grid.h"
#include "tavolin/document/channels.h"
#include "tavolin/document/frisket.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/memory.h"
#include "tavolin/document/owned_cruiser.h"
#include "tavolin/document/rects.h"
#include "tavolin/io/document_readers.h"
#include "tavolin/io/file_messages.h"
#include "tavolin/io/formats/embedded_profile.h"
#include "tavolin/io/formats/reading.h"
#include "tavolin/io/psd/kept_relief.h"
#include "tavolin/io/psd/methods.h"
#include "tavolin/io/psd/paths.h"
#include "tavolin/io/psd/pixels.h"
#include "tavolin/io/psd/rows.h"
#include "tavolin/shapes/path_conversion.h"

#include <algorithm>
#include <memory>

namespace
{

constexpr int16_t title_opening = 34;
constexpr int16_t message_no_layer = 249;
constexpr int16_t message_no_mask = 777;
constexpr uint32_t clear = 0xFF000000;

// Ends the reading. Whoever throws it has told the user why, unless that is the user's own wish.
struct reading_ended {
};

// What a layer keeps of an area: pixels far outside the document have no room in its databases.
Rect area_in_reach(const psd_area& area, const canvas& document)
{
    constexpr int reach = 8000;
    const auto kept = [](int32_t side, int length) { return int16_t(std::clamp(side, -reach, length + reach)); };
    return {kept(area.top, document.height), kept(area.left, document.width), kept(area.bottom, document.height),
            kept(area.right, document.width)};
}

void check_area(const psd_area& area)
{
    if (area.height() > longest_psd_side || area.width() > longest_psd_side)
        throw psd_problem();
}

class psd_document_reader
{
public:
    psd_document_reader(std::istream& stream, const TNxStringUTF8& path, const document_read_options& options)
        : file_(stream), path_(path), options_(options), contents_(read_psd_contents(file_))
    {
    }

    canvas* Read()
    {
        CheckColours();
        take_own_psd_layers(file_, contents_);
        std::vector<psd_rows> merged = rows_of_merged_image(file_, contents_);
        frisket_list paths;
        ReadPaths(paths);
        document_.reset(new_document_for_picture(contents_.height, contents_.width, path_, options_.report));
        if (!document_ || !MayLeaveOutUnknownLayers())
            throw reading_ended();
        convert_friskets_for_saving(paths, *document_);
        TakeSettings();

        const bool in_inks = contents_.colours == psd_colours::cmyk;
        if (in_inks && !prepare_for_inks(*document_, inks_, contents_.profile, path_, options_))
            throw reading_ended();
        pixels_ = std::make_unique<psd_pixels>(contents_, inks_);
        document_progress progress(title_opening, CountRows());
        progress_ = &progress;
        ReadLayers();
        ReadDocumentPixels(merged);
        if (is_drawn_)
            take_psd_relief(file_, contents_, *document_, pictures_);
        ReadChannels(merged);
        if (!in_inks && !take_embedded_profile(*document_, contents_.profile, path_, options_))
            throw reading_ended();
        return document_.release();
    }

private:
    void CheckColours() const
    {
        if (!contents_.HasKnownColours() ||
            (contents_.colours == psd_colours::cmyk && !feature_enabled("ft_PhotoShop_CMYK")))
            Refuse("Str#|1_33");
        if (contents_.depth > 8) {
            if (options_.report)
                tell_file_problem(L"16 bit Photoshop", path_);
            throw reading_ended();
        }
    }

    [[noreturn]] void Refuse(const char* message) const
    {
        if (options_.report)
            message_box_by_key(message);
        throw reading_ended();
    }

    [[noreturn]] void Refuse(int16_t message) const
    {
        if (options_.report)
            show_alert_message(message);
        throw reading_ended();
    }

    // --- What belongs to the document as a whole

    void ReadPaths(frisket_list& paths) const
    {
        if (contents_.paths.empty() || !options_.report)
            return;
        if (!options_.use_stored_paths_answer)
            stored_paths_answer() = ask_convert_paths_to_shapes();
        if (stored_paths_answer() == PathsAnswer::Cancel)
            throw reading_ended();
        if (stored_paths_answer() == PathsAnswer::Convert)
            for (const psd_path& path : contents_.paths)
                read_psd_path(path, int(contents_.height), int(contents_.width), paths);
    }

    bool MayLeaveOutUnknownLayers() const
    {
        return !contents_.has_unknown_layers || !options_.report ||
               message_box_by_key("Str#|1_642", MessageBoxType::OkCancel) == 1;
    }

    void TakeSettings() const
    {
        constexpr int16_t inches = 1, centimetres = 2;
        document_->resolution = contents_.resolution;
        document_->resolution_display_unit = contents_.in_centimetres ? centimetres : inches;
        document_->paper_color = get_current_paper_color();
        for (const psd_guide& guide : contents_.guides)
            add_guide(document_.get(), Fixed(std::clamp<int64_t>(guide.position * int64_t(2048), INT32_MIN, INT32_MAX)),
                      guide.vertical);
        document_->guides.shown = !document_->guides.IsEmpty();
        GridSpec& grid = current_grid().lines;
        if (contents_.grid_across > 0)
            grid.spacing_x = float(contents_.grid_across);
        if (contents_.grid_down > 0)
            grid.spacing_y = float(contents_.grid_down);
    }

    int64_t CountRows() const
    {
        int64_t rows = document_->height * int64_t(1 + contents_.channels - contents_.ColourChannels());
        for (const psd_layer& layer : contents_.layers)
            rows += std::max<int64_t>(layer.area.height(), 0);
        for (const auto& [number, parts] : contents_.parts)
            for (const psd_layer& part : parts)
                rows += std::max<int64_t>(part.area.height(), 0);
        return rows;
    }

    // --- Layers. Their records stand from the bottom up.

    void ReadLayers()
    {
        size_t first = 0;
        pictures_.resize(contents_.layers.size());
        if (!contents_.layers.empty() && contents_.layers.front().IsBackground()) {
            DrawLayer(contents_.layers.front(), *document_);
            SetHidden(*document_, contents_.layers.front().hidden);
            is_drawn_ = true;
            pictures_[0] = document_.get();
            first = 1;
        }
        holders_ = {document_.get()};
        for (size_t i = first; i < contents_.layers.size(); i++) {
            free_memory_to_desired_level();
            const psd_layer& layer = contents_.layers[i];
            if (const auto own = contents_.parts.find(i); own != contents_.parts.end())
                for (const psd_layer& part : own->second)
                    ReadLayer(part);
            else if (layer.section == psd_section::none || !feature_enabled("ft_PhotoShop_Group"))
                pictures_[i] = ReadLayer(layer);
            else if (layer.section == psd_section::group_start)
                StartGroup(layer);
            else
                EndGroup(layer);
        }
        if (holders_.size() > 1)
            throw psd_problem();
        for (cruiser& object : list_members<cruiser>(document_->members))
            if (object.type == CruiserType::Group)
                update_group_bounds(static_cast<cruiser_group&>(object));
    }

    void StartGroup(const psd_layer& record)
    {
        if (holders_.size() > cruiser_iterator::max_level) { // its members stand beside it
            holders_.push_back(holders_.back());
            return;
        }
        cruiser_group* const group = new_cruiser_group();
        if (!group)
            Refuse(message_no_layer);
        SetHidden(*group, record.hidden);
        put_layer(*group, top_of(*holders_.back()));
        holders_.push_back(group);
    }

    void EndGroup(const psd_layer& record)
    {
        if (holders_.size() == 1)
            return;
        cruiser_group* const group = holders_.back();
        holders_.pop_back();
        if (group == holders_.back())
            return;
        SetHidden(*group, record.hidden);
        if (record.hidden) // and all in it, whatever they say themselves
            for_each_layer_and_group_in(*group, [](cruiser& member) { SetHidden(member, true); });
        group->name = record.name;
        group->open = record.section == psd_section::open_group;
    }

    static void SetHidden(cruiser& object, bool hidden)
    {
        object.flags = hidden ? object.flags | cruiser_flag::hidden : object.flags & ~cruiser_flag::hidden;
    }

    picture* ReadLayer(const psd_layer& record)
    {
        Rect area = area_in_reach(record.area, *document_);
        if (is_empty_rect(area))
            area = document_->bounds;
        layer* const made = new_layer_for_rect(document_.get(), area, clear);
        if (!made)
            Refuse(message_no_layer);
        put_layer(*made, top_of(*holders_.back()));
        made->name = record.name;
        made->masking_on = true;
        TakeBlending(record, *made);
        SetHidden(*made, record.hidden);
        DrawLayer(record, *made);
        ReadMask(record, *made);
        return made;
    }

    static void TakeBlending(const psd_layer& record, layer& target)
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

    // The part of a layer's area that the picture has room for.
    void DrawLayer(const psd_layer& record, picture& target)
    {
        if (record.area.IsEmpty())
            return;
        check_area(record.area);
        const Rect kept = common_rect(area_in_reach(record.area, *document_), target.bounds);
        psd_planes planes = planes_of_layer(file_, record, contents_.ColourChannels());
        const auto left = size_t(kept.left - int64_t(record.area.left));
        for (int v = kept.top; v < kept.bottom && kept.left < kept.right; v++) {
            const std::span<uint32_t> row = pixels_->Read(planes, int64_t(v) - record.area.top);
            if (target.is_canvas)
                MarkSelection(row);
            target.pixels->pb_put(v - target.origin_v, kept.left - target.origin_h, rect_width(kept), &row[left]);
            progress_->Advance();
        }
    }

    // The top bytes of a document's own pixels tell what is selected.
    void MarkSelection(std::span<uint32_t> row) const
    {
        const uint32_t unselected = options_.alpha_zero ? 0 : 0xFF000000;
        for (uint32_t& pixel : row)
            pixel = (pixel & 0xFFFFFF) | unselected;
    }

    void ReadMask(const psd_layer& record, layer& owner)
    {
        const psd_channel* const channel = record.Find(psd_channel_id::mask);
        if (channel && !record.mask)
            throw psd_problem();
        if (!record.mask)
            return;
        check_area(record.mask->area);
        const Rect area = area_in_reach(record.mask->area, *document_);
        if (!create_layer_mask_channel(&owner, is_empty_rect(area) ? document_->bounds : area, document_->bounds,
                                       record.mask->outside))
            Refuse(message_no_mask);
        layer_mask_channel& mask = *owner.layer_mask;
        mask.stored_flag = !record.mask->moves_alone;
        mask.mask_enabled = !record.mask->disabled;
        if (!channel || is_empty_rect(area) || record.mask->area.IsEmpty())
            return;
        const Rect bounds = mask_channel_get_bounds(mask);
        psd_rows rows = rows_of_layer_channel(file_, *channel, record.mask->area);
        std::vector<uint8_t> values(size_t(record.mask->area.width()));
        for (int v = area.top; v < area.bottom; v++) {
            rows.Read(v - record.mask->area.top, values);
            mask.database->pb_put_mask_packed(v - bounds.top, area.left - bounds.left, rect_width(area),
                                              &values[size_t(area.left - int64_t(record.mask->area.left))]);
        }
    }

    // --- What lies below all layers, and the alpha channels

    void ReadDocumentPixels(const std::vector<psd_rows>& merged)
    {
        if (is_drawn_)
            return;
        std::vector<uint32_t> paper(contents_.width, document_->paper_color);
        psd_planes planes = planes_of_merged_image(merged, contents_);
        for (int v = 0; v < document_->height; v++) {
            const std::span<uint32_t> row = contents_.is_see_through ? paper : pixels_->Read(planes, v);
            MarkSelection(row);
            document_->pixels->pb_put(v, 0, document_->width, row.data());
            progress_->Advance();
        }
    }

    void ReadChannels(std::vector<psd_rows>& merged)
    {
        std::vector<uint8_t> values(contents_.width);
        const auto first = size_t(contents_.ColourChannels());
        const size_t end = std::min(merged.size(), first + max_picture_channels);
        for (size_t i = first + contents_.has_transparency_channel; i < end; i++) {
            free_memory_to_desired_level();
            const size_t number = i - first;
            TNxStringUTF8 name = number < contents_.channel_names.size() ? contents_.channel_names[number] : L"";
            mask_channel* const channel = new_mask_channel(document_.get(), document_.get(), name);
            if (!channel)
                Refuse("Str#|1_11");
            if (number < contents_.channel_looks.size()) {
                const psd_channel_look& look = contents_.channel_looks[number];
                channel->view_masked = look.shows_selected;
                channel->opacity = look.opacity;
                channel->color = look.colour;
            }
            for (int v = 0; v < document_->height; v++) {
                merged[i].Read(v, values);
                channel->database->pb_put_mask_packed(v, 0, document_->width, values.data());
                progress_->Advance();
            }
        }
    }

    psd_input file_;
    const TNxStringUTF8& path_;
    const document_read_options& options_;
    psd_contents contents_;
    owned_cruiser<canvas> document_;
    CMYKConverter inks_;
    std::unique_ptr<psd_pixels> pixels_;
    document_progress* progress_ = nullptr;
    std::vector<cruiser_group*> holders_; // the document and the groups that are open
    std::vector<picture*> pictures_;      // that the records became, where they did
    bool is_drawn_ = false;               // the document's own pixels came with the layers
};

} // namespace

canvas* read_psd_document(std::istream& stream, const TNxStringUTF8& path, const document_read_options& options)
{
    try {
        return psd_document_reader(stream, path, options).Read();
    } catch (const reading_ended&) {
        return nullptr;
    } catch (const psd_problem& problem) {
        if (!options.report)
            return nullptr;
        switch (problem.what_is_wrong) {
        case psd_problem::lengths_differ:
            tell_file_problem(L"File could not be opened", path);
            break;
        case psd_problem::unknown_compression:
            message_box_by_key("Str#|1_209");
            break;
        case psd_problem::damaged:
            message_box_by_key("Str#|1_31");
            break;
        }
        return nullptr;
    }
}
