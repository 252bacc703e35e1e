#include "bristlon/wet/digital_wet.h"
#include "platform/toolbox/memory.h"
#include "riplib/picture_database.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/base/toolbox/document_progress.h"
#include "tavolin/base/toolbox/record_fields.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/fitted_bounds.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/memory.h"
#include "tavolin/document/plugin_layer.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/shape.h"
#include "tavolin/document/wet_paint.h"
#include "tavolin/io/document_writers.h"
#include "tavolin/io/native/record_writer.h"
#include "tavolin/io/native/resources.h"
#include "tavolin/painting/liquid_ink_layer.h"
#include "tavolin/plugins/dynamic_layers.h"
#include "tavolin/shapes/shape_record.h"
#include "tavolin/text/text_block.h"

#include <algorithm>
#include <ostream>

namespace
{

constexpr int16_t title_saving = 2;
constexpr float document_value = 1.8f;

// What stands in the file as one record. Masks and reference sources follow the layer that they belong to.
struct planned_record {
    enum content { layer_itself, selection_mask };

    cruiser* object;
    int level; // 1 in the document itself
    content part = layer_itself;
};

void plan_members(const ListLink& members, int level, std::vector<planned_record>& plan);

void plan_object(cruiser& object, int level, std::vector<planned_record>& plan)
{
    object.depth = int16_t(level);
    plan.push_back({&object, level});
    if (object.layer_mask)
        plan.push_back({&object, level, planned_record::selection_mask});
    if (auto* image = dynamic_cast<layer*>(&object); image && is_reference_layer(*image))
        plan.push_back({source_of_reference(*image), level});
    // What is nested deeper than walks reach comes back beside its group.
    if (auto* group = dynamic_cast<cruiser_group*>(&object))
        plan_members(group->members, std::min(level + 1, cruiser_iterator::max_level + 1), plan);
}

void plan_members(const ListLink& members, int level, std::vector<planned_record>& plan)
{
    for (cruiser& object : list_members<cruiser>(members))
        plan_object(object, level, plan);
}

// The part of a picture's databases that a record holds.
struct stored_area {
    int top, left, height, width;
};

// Wet paint of any kind, which has a channel of its own.
bool has_paint_in_water(const picture& source)
{
    if (source.type != CruiserType::WaterColor || !database_ref_is_valid(source.digital_wet_plane))
        return has_wet_paint(source);
    int top, left, bottom, right;
    return source.digital_wet_plane->FindDatabaseTileBounds(top, left, bottom, right, 0xFFFFFFFF);
}

class document_writer
{
public:
    document_writer(std::ostream& stream, canvas& document, const document_write_options& options,
                    std::vector<planned_record> plan)
        : stream_(stream), document_(document), options_(options), fitted_(document), plan_(std::move(plan))
    {
    }

    bool Write()
    {
        document_progress progress(title_saving, CountRows());
        progress_ = &progress;
        if (!WriteDocumentRecord())
            return false;
        for (size_t i = 0; i < plan_.size(); i++) {
            free_memory_to_desired_level();
            if (!WriteLayerRecord(plan_[i], i + 1 < plan_.size()))
                return false;
        }
        return bool(stream_.flush());
    }

private:
    stored_area AreaOf(const picture& source) const
    {
        if (source.is_canvas)
            return {0, 0, source.height, source.width};
        const Rect& bounds = fitted_.Of(source);
        return {bounds.top - source.origin_v, bounds.left - source.origin_h, std::max(rect_height(bounds), 1),
                std::max(rect_width(bounds), 1)};
    }

    int64_t CountRows()
    {
        const auto rows_of = [this](const picture& source) {
            const int channels = 1 + database_ref_is_valid(source.wet_plane) + has_paint_in_water(source) +
                                 database_ref_is_valid(source.depth_plane) + list_count(&source.mask_channels);
            return int64_t(AreaOf(source).height) * channels;
        };
        int64_t rows = rows_of(document_);
        for (const planned_record& record : plan_)
            if (auto* image = dynamic_cast<layer*>(record.object); image && record.part == planned_record::layer_itself)
                rows += rows_of(*image);
        return rows;
    }

    uint16_t RowForm() const { return document_.uncompressed ? record_flag::uncompressed : 0; }

    void ShowProgress(int rows)
    {
        rows_done_ += rows;
        progress_->ShowPlace(rows_done_);
    }

    // All channels of a document or layer, each in its slot. The channels of masks end with an empty one.
    void WriteChannels(riff_record_writer& writer, const picture& source)
    {
        const stored_area area = AreaOf(source);
        const auto after_some = [this](int rows) { ShowProgress(rows); };
        const auto rows_from = [&](const picture_database& database) -> riff_record_writer::row_source {
            return [&](int row, void* pixels) {
                database->pb_get(area.top + row, area.left, area.width, static_cast<uint32_t*>(pixels));
            };
        };
        const auto place = [&](const picture_database& database) -> row_origin {
            return {database_ref_get(database), area.top, area.left};
        };
        const auto write = [&](int slot, pixel_kind kind, const picture_database& database) {
            writer.WriteChannel(kind, slot, rows_from(database), after_some, place(database));
        };
        writer.UseKeptRows(options_.kept);
        if (options_.quickly)
            writer.WriteQuickly();
        writer.BuildCodeTable(rows_from(source.pixels), after_some, place(source.pixels));
        write(0, pixel_kind::colour, source.pixels);
        if (!source.is_canvas && database_ref_is_valid(source.wet_plane))
            write(1, pixel_kind::colour, source.wet_plane);
        if (has_paint_in_water(source))
            write(2, pixel_kind::colour, source.digital_wet_plane);
        int slot = 3;
        for (const mask_channel& channel : list_members<mask_channel>(source.mask_channels))
            writer.WriteChannel(
                pixel_kind::mask, slot++,
                [&](int row, void* values) {
                    channel.database->pb_get_mask_packed(area.top + row, area.left, area.width,
                                                         static_cast<uint8_t*>(values), !channel.view_masked);
                },
                after_some, {database_ref_get(channel.database), area.top, area.left, !channel.view_masked});
        if (database_ref_is_valid(source.depth_plane))
            write(slot + 1, pixel_kind::depth, source.depth_plane);
    }

    static int SlotsOf(const picture& source)
    {
        return list_count(&source.mask_channels) + 5 + database_ref_is_valid(source.depth_plane);
    }

    bool WriteDocumentRecord()
    {
        const auto resolution = uint32_t(double(document_.resolution) * 65536 + 0.5);
        record_header header;
        header.version = version_with_channels;
        header.height = document_.height;
        header.width = document_.width;
        header.flags = record_flag::document | RowForm();
        header.kind = int16_t(pixel_kind::colour);
        header.levels = 256;
        header.opacity = uint16_t(resolution >> 16);
        header.resolution_fraction = uint16_t(resolution);
        header.value = document_value;
        riff_record_writer writer(stream_, header, SlotsOf(document_));
        WriteChannels(writer, document_);
        write_channel_resources(writer, document_);
        if (options_.with_resources)
            write_document_resources(writer, document_, options_.with_preview);
        else if (options_.with_lights)
            write_relief_lights(writer, document_);
        return writer.Finish(!plan_.empty());
    }

    record_header LayerHeader(const cruiser& object) const
    {
        record_header header;
        header.version = version_plain;
        header.flags = record_flag::layer | record_flag::no_levels;
        if (document_.current_layer == &object)
            header.flags |= record_flag::current;
        header.kind = int16_t(pixel_kind::colour);
        header.levels = 256;
        const Rect& bounds = fitted_.Of(object);
        header.top = bounds.top;
        header.left = bounds.left;
        return header;
    }

    bool WriteLayerRecord(const planned_record& record, bool has_next)
    {
        cruiser& object = *record.object;
        if (record.part == planned_record::selection_mask)
            return WriteMaskRecord(*object.layer_mask, has_next);
        if (auto* made = dynamic_cast<cruiser_plugin*>(&object))
            return WritePluginRecords(*made, record.level, has_next);
        if (auto* image = dynamic_cast<layer*>(&object))
            return WriteImageRecord(*image, record.level, has_next);

        record_header header = LayerHeader(object);
        if (object.type == CruiserType::Shape) {
            header.flags |= record_flag::shape;
            riff_record_writer writer(stream_, header, 0);
            write_shape_record(static_cast<shape&>(object), stream_);
            write_text_resource(writer, resource_type("UniN"), 0, "", object.name); // the record cuts it
            return writer.Finish(has_next);
        }
        if (object.type == CruiserType::Text) {
            header.flags |= record_flag::text;
            riff_record_writer writer(stream_, header, 0);
            return WriteText(writer, static_cast<text_cruiser&>(object), record.level) && writer.Finish(has_next);
        }
        riff_record_writer writer(stream_, header, 0);
        write_layer_parameters(writer, object, record.level, document_.current_layer == &object);
        write_note_resources(writer, object.link_url);
        return writer.Finish(has_next);
    }

    // What the plug-in keeps, the layer's own pixels, and the layer that they were made from.
    bool WritePluginRecords(cruiser_plugin& object, int level, bool has_next)
    {
        record_header header = LayerHeader(object);
        header.flags |= record_flag::plugin_data;
        riff_record_writer writer(stream_, header, 0);
        writer.WriteResource(resource_type("PGFL"), 0, "", plugin_layer_data(object));
        auto* const source = dynamic_cast<layer*>(object.held);
        return writer.Finish(true) && WriteImageRecord(object, level, has_next || source) &&
               (!source || WriteImageRecord(*source, level, has_next));
    }

    bool WriteText(riff_record_writer& writer, const text_cruiser& object, int level)
    {
        const Handle stored = write_text_record(*object.text);
        if (!stored) {
            show_alert_message(message_out_of_memory);
            return false;
        }
        writer.WriteResource(resource_type("TEXT"), 0, "", {*stored, size_t(GetHandleSize(stored))});
        DisposeHandle(stored);
        write_text_resource(writer, resource_type("utxt"), 0, "", text_get_string(*object.text));
        big_endian_writer nesting;
        nesting.Add(int16_t(level));
        writer.WriteResource(resource_type("TXGL"), 0, "", nesting.bytes());
        big_endian_writer place;
        place.Add(text_place(*object.text).x);
        place.Add(text_place(*object.text).y);
        writer.WriteResource(resource_type("TXPL"), 0, "", place.bytes());
        write_layer_parameters(writer, object, level, document_.current_layer == &object); // hidden or locked
        write_note_resources(writer, object.link_url);
        return true;
    }

    bool WriteImageRecord(layer& object, int level, bool has_next)
    {
        if (!database_ref_is_valid(object.pixels))
            return false;
        const stored_area area = AreaOf(object);
        record_header header = LayerHeader(object);
        header.version = version_with_channels;
        header.height = int16_t(area.height);
        header.width = int16_t(area.width);
        header.flags |= RowForm();
        if (object.type == CruiserType::WaterColor)
            header.flags |= record_flag::water_color;
        if (object.type == CruiserType::LiquidInk)
            header.flags |= record_flag::liquid_ink;
        header.flags |= object.masking_on ? record_flag::masking_on : 0;
        header.flags |= object.masking_inverted ? record_flag::masking_inverted : 0;
        header.flags |= object.path_mode ? record_flag::path_mode : 0;
        header.flags |= object.path_mode_alt ? record_flag::path_mode_alt : 0;
        header.opacity = object.opacity;
        header.link = object.carried_value;
        if (object.digital_wet)
            header.wet = object.digital_wet->GetWetRect();
        riff_record_writer writer(stream_, header, SlotsOf(object));
        WriteChannels(writer, object);
        write_channel_resources(writer, object);
        write_layer_parameters(writer, object, level, document_.current_layer == &object);
        if (const auto* const ink = dynamic_cast<const liquid_ink_layer*>(&object))
            write_ink_parameters(writer, *ink);
        write_picture_resources(writer, object);
        return writer.Finish(has_next);
    }

    // Masks are stored as grey pixels, without what is of the outside value around them. Records have a pixel or more.
    bool WriteMaskRecord(const layer_mask_channel& mask, bool has_next)
    {
        constexpr int first_flag = 0x100, second_flag = 0x200;
        const Rect covered = mask_channel_get_bounds(mask), painted = layer_mask_painted_area(mask);
        const Rect bounds = is_empty_rect(painted)
                                ? Rect{covered.top, covered.left, int16_t(covered.top + 1), int16_t(covered.left + 1)}
                                : painted;
        const int top = bounds.top - covered.top, left = bounds.left - covered.left;
        record_header header;
        header.version = version_plain;
        header.height = int16_t(bounds.bottom - bounds.top);
        header.width = int16_t(bounds.right - bounds.left);
        header.flags = record_flag::layer | record_flag::no_levels | record_flag::layer_mask | RowForm();
        header.kind = int16_t(pixel_kind::colour);
        header.levels = 256;
        header.top = bounds.top;
        header.left = bounds.left;
        header.value =
            float(mask.outside_value + (mask.stored_flag ? first_flag : 0) + (mask.mask_enabled ? second_flag : 0));
        riff_record_writer writer(stream_, header, 0);
        const auto after_some = [this](int rows) { ShowProgress(rows); };
        const auto read_row = [&](int row, void* pixels) {
            std::vector<uint8_t> values(size_t(header.width));
            mask.database->pb_get_mask_packed(top + row, left, header.width, values.data(), false);
            std::ranges::transform(values, static_cast<uint32_t*>(pixels),
                                   [](uint8_t value) { return 0xFF000000 | value * 0x010101u; });
        };
        const row_origin from = {database_ref_get(mask.database), top, left};
        writer.UseKeptRows(options_.kept);
        writer.BuildCodeTable(read_row, after_some, from);
        writer.WriteChannel(pixel_kind::colour, 0, read_row, after_some, from);
        return writer.Finish(has_next);
    }

    std::ostream& stream_;
    canvas& document_;
    const document_write_options& options_;
    const FittedBounds fitted_;
    const std::vector<planned_record> plan_;
    document_progress* progress_ = nullptr;
    int64_t rows_done_ = 0;
};

} // namespace

SaveResult write_riff_document(std::ostream& stream, canvas& document, const document_write_options& options)
{
    const busy_cursor busy;
    if (!database_ref_is_valid(document.pixels))
        return SaveResult::Failed;
    std::vector<planned_record> plan;
    plan_members(document.members, 1, plan);
    if (document_writer(stream, document, options, std::move(plan)).Write())
        return SaveResult::Saved;
    if (!stream)
        show_alert_message(message_not_saved);
    return SaveResult::Failed;
}

bool write_pictures_alone(std::ostream& stream, canvas& document, std::span<layer* const> layers)
{
    std::vector<planned_record> plan;
    for (layer* const object : layers) {
        plan.push_back({object, 1});
        if (object->layer_mask)
            plan.push_back({object, 1, planned_record::selection_mask});
    }
    document_write_options options;
    options.with_resources = false;
    options.with_lights = true;
    return document_writer(stream, document, options, std::move(plan)).Write();
}

bool write_object_alone(std::ostream& stream, canvas& document, cruiser& object)
{
    std::vector<planned_record> plan;
    plan_object(object, 1, plan);
    return document_writer(stream, document, {.with_preview = false, .quickly = true}, std::move(plan)).Write();
}
