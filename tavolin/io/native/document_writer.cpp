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
#include "tavolin/layers/dynamic_layers.h"
#include "tavolin/layers/wet/liquid_ink_layer.h"
#include "tavolin/shapes/shape_record.h"
#include "tavolin/text/text_block.h"

#include <algorithm>
#include <ostream>

namespace
{

constexpr int16_t title_saving = 2;
constexpr float document_value = 1.8f;

// What stands in the file as one record. Masks and reference sources follow the layer that they belong to.
struct PlannedRecord {
    enum Content { layer_itself, selection_mask };

    cruiser* object;
    int level; // 1 in the document itself
    Content part = layer_itself;
};

void plan_members(const ListLink& members, int level, std::vector<PlannedRecord>& plan);

void plan_object(cruiser& object, int level, std::vector<PlannedRecord>& plan)
{
    object.depth = int16_t(level);
    plan.push_back({&object, level});
    if (object.layer_mask)
        plan.push_back({&object, level, PlannedRecord::selection_mask});
    if (auto* image = dynamic_cast<layer*>(&object); image && is_reference_layer(*image))
        plan.push_back({source_of_reference(*image), level});
    // What is nested deeper than walks reach comes back beside its group.
    if (auto* group = dynamic_cast<cruiser_group*>(&object))
        plan_members(group->members, std::min(level + 1, cruiser_iterator::max_level + 1), plan);
}

void plan_members(const ListLink& members, int level, std::vector<PlannedRecord>& plan)
{
    for (cruiser& object : list_members<cruiser>(members))
        plan_object(object, level, plan);
}

// The part of a picture's databases that a record holds.
struct StoredArea {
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

class DocumentWriter
{
public:
    DocumentWriter(std::ostream& stream, canvas& document, const DocumentWriteOptions& options,
                   std::vector<PlannedRecord> plan)
        : m_stream(stream), m_document(document), m_options(options), m_fitted(document), m_plan(std::move(plan))
    {
    }

    bool Write()
    {
        DocumentProgress progress(title_saving, CountRows());
        m_progress = &progress;
        if (!WriteDocumentRecord())
            return false;
        for (size_t i = 0; i < m_plan.size(); i++) {
            free_memory_to_desired_level();
            if (!WriteLayerRecord(m_plan[i], i + 1 < m_plan.size()))
                return false;
        }
        return bool(m_stream.flush());
    }

private:
    StoredArea AreaOf(const picture& source) const
    {
        if (source.is_canvas)
            return {0, 0, source.height, source.width};
        const Rect& bounds = m_fitted.Of(source);
        return {bounds.top - source.origin_v, bounds.left - source.origin_h, std::max(rect_height(bounds), 1),
                std::max(rect_width(bounds), 1)};
    }

    bool HasPreviews() const { return m_options.with_resources && m_options.with_preview; }

    int64_t CountRows()
    {
        const auto rows_of = [this](const picture& source) {
            const int channels = 1 + database_ref_is_valid(source.wet_plane) + has_paint_in_water(source) +
                                 database_ref_is_valid(source.depth_plane) + list_count(&source.mask_channels);
            return int64_t(AreaOf(source).height) * channels;
        };
        int64_t rows = rows_of(m_document) + (HasPreviews() ? 2 * m_document.height : 0);
        for (const PlannedRecord& record : m_plan)
            if (auto* image = dynamic_cast<layer*>(record.object); image && record.part == PlannedRecord::layer_itself)
                rows += rows_of(*image);
        return rows;
    }

    uint16_t RowForm() const { return m_document.uncompressed ? record_flag::uncompressed : 0; }

    void ShowProgress(int rows)
    {
        m_rows_done += rows;
        m_progress->ShowPlace(m_rows_done);
    }

    // All channels of a document or layer, each in its slot. The channels of masks end with an empty one.
    void WriteChannels(RiffRecordWriter& writer, const picture& source)
    {
        const StoredArea area = AreaOf(source);
        const auto after_some = [this](int rows) { ShowProgress(rows); };
        const auto rows_from = [&](const picture_database& database) -> RiffRecordWriter::RowSource {
            return [&](int row, void* pixels) {
                database->pb_get(area.top + row, area.left, area.width, static_cast<uint32_t*>(pixels));
            };
        };
        const auto place = [&](const picture_database& database) -> RowOrigin {
            return {database_ref_get(database), area.top, area.left};
        };
        const auto write = [&](int slot, PixelKind kind, const picture_database& database) {
            writer.WriteChannel(kind, slot, rows_from(database), after_some, place(database));
        };
        writer.UseKeptRows(m_options.kept);
        if (m_options.quickly)
            writer.WriteQuickly();
        writer.BuildCodeTable(rows_from(source.pixels), after_some, place(source.pixels));
        write(0, PixelKind::colour, source.pixels);
        if (!source.is_canvas && database_ref_is_valid(source.wet_plane))
            write(1, PixelKind::colour, source.wet_plane);
        if (has_paint_in_water(source))
            write(2, PixelKind::colour, source.digital_wet_plane);
        int slot = 3;
        for (const mask_channel& channel : list_members<mask_channel>(source.mask_channels))
            writer.WriteChannel(
                PixelKind::mask, slot++,
                [&](int row, void* values) {
                    channel.database->pb_get_mask_packed(area.top + row, area.left, area.width,
                                                         static_cast<uint8_t*>(values), !channel.view_masked);
                },
                after_some, {database_ref_get(channel.database), area.top, area.left, !channel.view_masked});
        if (database_ref_is_valid(source.depth_plane))
            write(slot + 1, PixelKind::depth, source.depth_plane);
    }

    static int SlotsOf(const picture& source)
    {
        return list_count(&source.mask_channels) + 5 + database_ref_is_valid(source.depth_plane);
    }

    bool WriteDocumentRecord()
    {
        const auto resolution = uint32_t(double(m_document.resolution) * 65536 + 0.5);
        RecordHeader header;
        header.version = version_with_channels;
        header.height = m_document.height;
        header.width = m_document.width;
        header.flags = record_flag::document | RowForm();
        header.kind = int16_t(PixelKind::colour);
        header.levels = 256;
        header.opacity = uint16_t(resolution >> 16);
        header.resolution_fraction = uint16_t(resolution);
        header.value = document_value;
        RiffRecordWriter writer(m_stream, header, SlotsOf(m_document));
        WriteChannels(writer, m_document);
        write_channel_resources(writer, m_document);
        if (HasPreviews())
            write_document_previews(writer, m_document, [this](int rows) { ShowProgress(rows); });
        if (m_options.with_resources)
            write_document_resources(writer, m_document);
        else if (m_options.with_lights)
            write_relief_lights(writer, m_document);
        return writer.Finish(!m_plan.empty());
    }

    RecordHeader LayerHeader(const cruiser& object) const
    {
        RecordHeader header;
        header.version = version_plain;
        header.flags = record_flag::layer | record_flag::no_levels;
        if (m_document.current_layer == &object)
            header.flags |= record_flag::current;
        header.kind = int16_t(PixelKind::colour);
        header.levels = 256;
        const Rect& bounds = m_fitted.Of(object);
        header.top = bounds.top;
        header.left = bounds.left;
        return header;
    }

    bool WriteLayerRecord(const PlannedRecord& record, bool has_next)
    {
        cruiser& object = *record.object;
        if (record.part == PlannedRecord::selection_mask)
            return WriteMaskRecord(*object.layer_mask, has_next);
        if (auto* made = dynamic_cast<cruiser_plugin*>(&object))
            return WritePluginRecords(*made, record.level, has_next);
        if (auto* image = dynamic_cast<layer*>(&object))
            return WriteImageRecord(*image, record.level, has_next);

        RecordHeader header = LayerHeader(object);
        if (object.type == CruiserType::Shape) {
            header.flags |= record_flag::shape;
            RiffRecordWriter writer(m_stream, header, 0);
            write_shape_record(static_cast<shape&>(object), m_stream);
            write_text_resource(writer, resource_type("UniN"), 0, "", object.name); // the record cuts both texts
            write_note_resources(writer, object.link_url);
            return writer.Finish(has_next);
        }
        if (object.type == CruiserType::Text) {
            header.flags |= record_flag::text;
            RiffRecordWriter writer(m_stream, header, 0);
            return WriteText(writer, static_cast<text_cruiser&>(object), record.level) && writer.Finish(has_next);
        }
        RiffRecordWriter writer(m_stream, header, 0);
        write_layer_parameters(writer, object, record.level, m_document.current_layer == &object);
        write_note_resources(writer, object.link_url);
        return writer.Finish(has_next);
    }

    // What the plug-in keeps, the layer's own pixels, and the layer that they were made from.
    bool WritePluginRecords(cruiser_plugin& object, int level, bool has_next)
    {
        RecordHeader header = LayerHeader(object);
        header.flags |= record_flag::plugin_data;
        RiffRecordWriter writer(m_stream, header, 0);
        writer.WriteResource(resource_type("PGFL"), 0, "", plugin_layer_data(object));
        auto* const source = dynamic_cast<layer*>(object.held);
        return writer.Finish(true) && WriteImageRecord(object, level, has_next || source) &&
               (!source || WriteImageRecord(*source, level, has_next));
    }

    bool WriteText(RiffRecordWriter& writer, const text_cruiser& object, int level)
    {
        const Handle stored = write_text_record(*object.text);
        if (!stored) {
            show_alert_message(message_out_of_memory);
            return false;
        }
        writer.WriteResource(resource_type("TEXT"), 0, "", {*stored, size_t(GetHandleSize(stored))});
        DisposeHandle(stored);
        write_text_resource(writer, resource_type("utxt"), 0, "", text_get_string(*object.text));
        BigEndianWriter nesting;
        nesting.Add(int16_t(level));
        writer.WriteResource(resource_type("TXGL"), 0, "", nesting.bytes());
        BigEndianWriter place;
        place.Add(text_place(*object.text).x);
        place.Add(text_place(*object.text).y);
        writer.WriteResource(resource_type("TXPL"), 0, "", place.bytes());
        write_layer_parameters(writer, object, level, m_document.current_layer == &object); // hidden or locked
        write_note_resources(writer, object.link_url);
        return true;
    }

    bool WriteImageRecord(layer& object, int level, bool has_next)
    {
        if (!database_ref_is_valid(object.pixels))
            return false;
        const StoredArea area = AreaOf(object);
        RecordHeader header = LayerHeader(object);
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
        RiffRecordWriter writer(m_stream, header, SlotsOf(object));
        WriteChannels(writer, object);
        write_channel_resources(writer, object);
        write_layer_parameters(writer, object, level, m_document.current_layer == &object);
        if (source_had_room(object))
            write_layer_extent(writer, m_document.bounds);
        else if (object.bounds != m_fitted.Of(object))
            write_layer_extent(writer, object.bounds);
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
        RecordHeader header;
        header.version = version_plain;
        header.height = int16_t(bounds.bottom - bounds.top);
        header.width = int16_t(bounds.right - bounds.left);
        header.flags = record_flag::layer | record_flag::no_levels | record_flag::layer_mask | RowForm();
        header.kind = int16_t(PixelKind::colour);
        header.levels = 256;
        header.top = bounds.top;
        header.left = bounds.left;
        header.value =
            float(mask.outside_value + (mask.stored_flag ? first_flag : 0) + (mask.mask_enabled ? second_flag : 0));
        RiffRecordWriter writer(m_stream, header, 0);
        const auto after_some = [this](int rows) { ShowProgress(rows); };
        const auto read_row = [&](int row, void* pixels) {
            std::vector<uint8_t> values(size_t(header.width));
            mask.database->pb_get_mask_packed(top + row, left, header.width, values.data(), false);
            std::ranges::transform(values, static_cast<uint32_t*>(pixels),
                                   [](uint8_t value) { return 0xFF000000 | value * 0x010101u; });
        };
        const RowOrigin from = {database_ref_get(mask.database), top, left};
        writer.UseKeptRows(m_options.kept);
        writer.BuildCodeTable(read_row, after_some, from);
        writer.WriteChannel(PixelKind::colour, 0, read_row, after_some, from);
        return writer.Finish(has_next);
    }

    std::ostream& m_stream;
    canvas& m_document;
    const DocumentWriteOptions& m_options;
    const FittedBounds m_fitted;
    const std::vector<PlannedRecord> m_plan;
    DocumentProgress* m_progress = nullptr;
    int64_t m_rows_done = 0;
};

} // namespace

SaveResult write_riff_document(std::ostream& stream, canvas& document, const DocumentWriteOptions& options)
{
    const BusyCursor busy;
    if (!database_ref_is_valid(document.pixels))
        return SaveResult::Failed;
    std::vector<PlannedRecord> plan;
    plan_members(document.members, 1, plan);
    if (DocumentWriter(stream, document, options, std::move(plan)).Write())
        return SaveResult::Saved;
    if (!stream)
        show_alert_message(message_not_saved);
    return SaveResult::Failed;
}

bool write_pictures_alone(std::ostream& stream, canvas& document, std::span<layer* const> layers)
{
    std::vector<PlannedRecord> plan;
    for (layer* const object : layers) {
        plan.push_back({object, 1});
        if (object->layer_mask)
            plan.push_back({object, 1, PlannedRecord::selection_mask});
    }
    DocumentWriteOptions options;
    options.with_resources = false;
    options.with_lights = true;
    return DocumentWriter(stream, document, options, std::move(plan)).Write();
}

bool write_object_alone(std::ostream& stream, canvas& document, cruiser& object)
{
    std::vector<PlannedRecord> plan;
    plan_object(object, 1, plan);
    return DocumentWriter(stream, document, {.with_preview = false, .quickly = true}, std::move(plan)).Write();
}
