#include "bristlon/wet/digital_wet.h"
#include "platform/toolbox/memory.h"
#include "riplib/picture_database.h"
#include "tavolin/base/content/features.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/document_progress.h"
#include "tavolin/base/toolbox/record_fields.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/channels.h"
#include "tavolin/document/current_layer.h"
#include "tavolin/document/documents.h"
#include "tavolin/document/fitted_bounds.h"
#include "tavolin/document/frisket.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/memory.h"
#include "tavolin/document/owned_cruiser.h"
#include "tavolin/document/picture_databases.h"
#include "tavolin/document/plugin_layer.h"
#include "tavolin/document/save_format.h"
#include "tavolin/document/shape.h"
#include "tavolin/io/document_readers.h"
#include "tavolin/io/formats/embedded_profile.h"
#include "tavolin/io/native/record_reader.h"
#include "tavolin/io/native/resources.h"
#include "tavolin/layers/dynamic_layers.h"
#include "tavolin/layers/wet/impasto.h"
#include "tavolin/layers/wet/liquid_ink_layer.h"
#include "tavolin/layers/wet/water_color_layer.h"
#include "tavolin/plugins/plugin_registry.h"
#include "tavolin/selection/path_conversion.h"
#include "tavolin/selection/stored_selection.h"
#include "tavolin/shapes/shape_record.h"
#include "tavolin/text/text_block.h"
#include "tavolin/text/text_fonts.h"
#include "tavolin/text/text_typing.h"
#include "tavolin/upcalls/drawn_layers.h"

#include <algorithm>
#include <istream>

namespace
{

constexpr char text_plugin[] = "VKN Dynamic Text Flo"; // of older programs

constexpr int16_t message_damaged = 17;
constexpr int16_t message_unknown_kind = 210;
constexpr int16_t message_bad_text = 548;
constexpr int16_t message_bad_shape = 549;
constexpr int16_t title_opening = 1;
constexpr int16_t undo_kind_of_wet_paint = 153;
constexpr uint32_t clear = 0xFF000000;

// Ends reading. The user is told by the message, if any.
struct ReadingFailed {
    int16_t message;
};

int64_t length_of(std::istream& stream)
{
    stream.seekg(0, std::ios::end);
    return stream.tellg();
}

// The simplified edition lists only the layers in groups, and these only while the group is open.
bool lists_groups()
{
    return !feature_enabled("Drafton-UI");
}

class DocumentReader
{
public:
    DocumentReader(std::istream& stream, const TNxStringUTF8& path, const DocumentReadOptions& options,
                   int64_t start = 0)
        : m_stream(stream),
          m_path(path),
          m_options(options),
          m_start(start),
          m_length(length_of(stream)),
          m_progress(title_opening, m_length)
    {
    }

    canvas* Read()
    {
        m_record = RiffRecordReader::Open(m_stream, m_start);
        if (!m_record || !m_record->has_pixels())
            throw ReadingFailed{message_damaged};
        if (m_record->kind() != PixelKind::grey && m_record->kind() != PixelKind::colour)
            throw ReadingFailed{message_unknown_kind};
        m_has_floaters = m_record->header().version >= version_with_channels;
        ReadDocumentRecord();
        while (const std::optional<int64_t> next = m_record->next()) {
            free_memory_to_desired_level();
            const bool goes_on = *next >= m_record->start() + RecordHeader::size;
            m_record = goes_on ? RiffRecordReader::Open(m_stream, *next) : nullptr;
            if (!m_record)
                throw ReadingFailed{message_damaged};
            ReadLayerRecord();
        }
        Complete();
        return m_document.release();
    }

private:
    // --- Rows

    // `store` is called on several threads.
    void ReadRows(const RiffRecordReader::RowStore& store)
    {
        const auto show_progress = [this] {
            if (progress_update(float(m_stream.tellg()) / float(m_length), true))
                throw ReadingFailed{0};
        };
        if (m_record->ReadRows(store, show_progress) != RowResult::delivered)
            throw ReadingFailed{message_damaged};
    }

    RiffRecordReader::RowStore RowsInto(const picture_database& database, int top, int left)
    {
        return [this, &database, top, left](int row, void* pixels) {
            database->pb_put(top + row, left, m_record->header().width, static_cast<uint32_t*>(pixels));
        };
    }

    void EnsureWetPaint(picture& target)
    {
        if (!target.digital_wet)
            target.digital_wet = new DigitalWet(&target, undo_kind_of_wet_paint, true);
        if (!database_ref_is_valid(target.digital_wet_plane))
            throw ReadingFailed{message_no_new_document};
    }

    // Older documents keep only the rectangle that is wet, in the place of a layer's mask.
    void ReadOldWetPaint()
    {
        const RecordHeader& header = m_record->header();
        const Rect wet = {std::max<int16_t>(header.wet.top, 0), std::max<int16_t>(header.wet.left, 0),
                          std::min(header.wet.bottom, header.height), std::min(header.wet.right, header.width)};
        if (!(header.flags & record_flag::water_color) || wet.top >= wet.bottom || wet.left >= wet.right ||
            !m_record->SeekChannel(1))
            return;
        EnsureWetPaint(*m_document);
        std::vector<uint32_t> pixels(size_t(header.width));
        for (int row = wet.top; row < wet.bottom; row++) {
            if (m_record->ReadRow(pixels.data()) != RowResult::delivered)
                throw ReadingFailed{message_damaged};
            m_document->digital_wet_plane->pb_put(row, wet.left, wet.right - wet.left, pixels.data());
        }
        m_document->digital_wet->SetWetRect(m_document.get());
    }

    // What documents and layers have beside their pixels. `top` and `left` are those of the content.
    void ReadFurtherChannels(picture& target, int top, int left)
    {
        if (m_record->SeekChannel(2)) {
            if (target.type != CruiserType::WaterColor)
                EnsureWetPaint(target);
            ReadRows(RowsInto(target.digital_wet_plane, top, left));
            if (target.digital_wet)
                target.digital_wet->SetWetRect(&target);
        }
        int slot = 3;
        for (; m_record->SeekChannel(slot) && m_record->kind() == PixelKind::mask; slot++) {
            mask_channel* channel = new_mask_channel(m_document.get(), &target, {});
            if (!channel)
                break;
            channel->database->invert_mask_database(target.height, target.width); // nothing is selected around the rows
            ReadRows([&](int row, void* values) {
                channel->database->pb_put_mask_packed(top + row, left, m_record->header().width,
                                                      static_cast<uint8_t*>(values));
            });
        }
        read_channel_resources(*m_record, target);
        if (m_record->header().version >= version_with_channels && m_record->SeekChannel(slot + 1) &&
            m_record->kind() == PixelKind::depth && EnsureDepth(target))
            ReadRows(RowsInto(target.depth_plane, top, left));
    }

    // Older documents have paths that are no selection.
    void ConvertOldPaths()
    {
        if (m_has_floaters || !m_options.convert_paths || list_is_empty(&m_document->friskets))
            return;
        if (!m_options.use_stored_paths_answer)
            stored_paths_answer() = ask_convert_paths_to_shapes();
        if (stored_paths_answer() == PathsAnswer::Cancel)
            throw ReadingFailed{0};
        if (stored_paths_answer() == PathsAnswer::Convert)
            convert_friskets_for_saving(m_document->friskets, *m_document);
        else
            save_format_of(*m_document).file_holds_more = true;
        frisket_list_dispose(m_document->friskets);
    }

    bool EnsureDepth(picture& target)
    {
        return database_ref_is_valid(target.depth_plane) ||
               (target.is_canvas ? ensure_impasto_map(m_document.get()) : ensure_impasto_depth_database(&target));
    }

    // --- The document

    void ReadDocumentRecord()
    {
        const RecordHeader& header = m_record->header();
        m_document.reset(new_document(header.height, header.width, m_path, 0x00FFFFFF, true));
        if (!m_document)
            throw ReadingFailed{message_no_new_document};
        m_parents = {m_document.get()};
        m_document->uncompressed = header.flags & record_flag::uncompressed;
        m_document->resolution = float(header.opacity + header.resolution_fraction / 65536.0);
        m_document->level_count = header.levels;
        m_document->record_kind = header.kind;

        if (!m_record->SeekChannel(0))
            throw ReadingFailed{message_damaged};
        ReadRows([&](int row, void* pixels) {
            auto* words = static_cast<uint32_t*>(pixels);
            if (m_options.alpha_zero)
                std::for_each(words, words + header.width, [](uint32_t& pixel) { pixel &= 0xFFFFFF; });
            m_document->pixels->pb_put(row, 0, header.width, words);
        });
        ReadOldWetPaint();
        ReadFurtherChannels(*m_document, 0, 0);
        if (m_options.read_resources)
            read_document_resources(*m_record, *m_document);
        ConvertOldPaths();
        const bool is_copy = m_path.Length() == 0; // which keeps its profile
        if (!is_copy &&
            !take_embedded_profile(*m_document, m_record->ReadResource(resource_type("PRFL")), m_path, m_options))
            throw ReadingFailed{0};
        m_document->op_rect = m_document->Whole();
        take_stored_selection(*m_document);
        if (feature_enabled("Chromeless-Mode") || feature_enabled("Drafton-UI")) // where no command ends it
            m_document->path_mode_rests = std::exchange(m_document->path_mode, false);
    }

    // --- Layers

    void ReadLayerRecord()
    {
        const RecordHeader& header = m_record->header();
        if (header.flags & record_flag::layer_mask) {
            if (std::exchange(m_is_left_out, false))
                return; // with its layer
            ReadMask();
            return;
        }
        m_is_left_out = false;
        if (header.flags & record_flag::plugin_data)
            NotePluginRecords();
        else if (m_record->has_pixels())
            ReadImageLayer();
        else if (header.flags & record_flag::shape)
            LeaveOutUnless(ReadShape(), message_bad_shape);
        else if (header.flags & record_flag::text)
            LeaveOutUnless(ReadText(), message_bad_text);
        else if (feature_enabled("LayerGroups"))
            ReadGroup();
        else
            m_is_left_out = true;
    }

    // One damaged object does not take those above it along.
    void LeaveOutUnless(bool is_sound, int16_t message)
    {
        m_is_left_out = !is_sound;
        if (!is_sound)
            show_alert_message(message);
    }

    Rect RecordArea() const
    {
        const RecordHeader& header = m_record->header();
        if (header.top + header.height > INT16_MAX || header.left + header.width > INT16_MAX)
            throw ReadingFailed{message_damaged};
        return {header.top, header.left, int16_t(header.top + header.height), int16_t(header.left + header.width)};
    }

    OwnedCruiser<layer> MakeImageLayer(const Rect& area)
    {
        const uint16_t flags = m_record->header().flags;
        if (m_next_is_of_plugin)
            return MakePluginLayer(area);
        OwnedCruiser<layer> made(
            flags & record_flag::liquid_ink    ? new_liquid_ink_layer_for_rect(m_document.get(), &area)
            : flags & record_flag::water_color ? new_water_color_layer(m_document.get(), &area)
                                               : new_layer_for_rect(m_document.get(), area, clear));
        if (!made)
            throw ReadingFailed{message_nothing_changed};
        return made;
    }

    OwnedCruiser<layer> MakePluginLayer(const Rect& area)
    {
        cruiser_plugin* const made = new_plugin_layer(*m_document, area);
        if (!made)
            throw ReadingFailed{message_nothing_changed};
        take_plugin_data(*made, *std::exchange(m_next_is_of_plugin, {}));
        m_awaiting_plugin_source = m_plugin_source_follows ? made : nullptr;
        return OwnedCruiser<layer>(made);
    }

    void ReadImageLayer()
    {
        const RecordHeader& header = m_record->header();
        OwnedCruiser<layer> made = MakeImageLayer(RecordArea());
        made->masking_on = header.flags & record_flag::masking_on;
        made->masking_inverted = header.flags & record_flag::masking_inverted;
        made->path_mode = header.flags & record_flag::path_mode;
        made->path_mode_alt = header.flags & record_flag::path_mode_alt;
        made->opacity = header.opacity;

        const int top = made->content_v, left = made->content_h;
        if (m_record->SeekChannel(0))
            ReadRows(RowsInto(made->pixels, top, left));
        if (m_record->SeekChannel(1)) {
            if (!database_ref_is_valid(made->wet_plane) &&
                !new_database_ref(made->wet_plane, made.get(), made->width, made->height, 0xFFFFFFFF))
                throw ReadingFailed{message_no_new_document};
            ReadRows(RowsInto(made->wet_plane, top, left));
        }
        ReadFurtherChannels(*made, top, left);
        const int level = read_layer_parameters(*m_record, *made);
        read_picture_resources(*m_record, *made);
        take_stored_extent(*made, read_layer_extent(*m_record), *m_document);
        if (water_color_layer* const flowing = as_water_color(made.get()))
            flowing->FindWetArea();
        if (auto* const ink = dynamic_cast<liquid_ink_layer*>(made.get()))
            read_ink_parameters(*m_record, *ink);

        if (m_awaiting_source) {
            GiveSource(std::move(made));
            return;
        }
        if (m_awaiting_plugin_source && made.get() != m_awaiting_plugin_source) {
            std::exchange(m_awaiting_plugin_source, nullptr)->held = made.release();
            return;
        }
        if (std::exchange(m_source_alone_follows, false))
            return; // the picture that a plug-in made of it is missing
        if (made->reference_kind != ReferenceKind::None)
            m_awaiting_source = made.get();
        if (const auto* const by_plugin = dynamic_cast<const cruiser_plugin*>(made.get()))
            if (OwnedCruiser<text_cruiser> text = TextOf(*by_plugin))
                return Append(std::move(text), level, nullptr);
        layer* const container = m_has_floaters ? made.get() : nullptr;
        Append(std::move(made), level, container);
    }

    // Texts were layers of a plug-in once, and become texts again. Null: it is no such layer, or its data is unusable.
    OwnedCruiser<text_cruiser> TextOf(const cruiser_plugin& object) const
    {
        if (object.plugin != text_plugin || find_plugin(object.plugin))
            return nullptr;
        OwnedCruiser<text_cruiser> text = MakeText(object.settings, {object.bounds.top, object.bounds.left});
        if (!text)
            return nullptr;
        text->name = object.name;
        const Rect letters = get_layer_bounds(*text);
        offset_layer(nullptr, text.get(), object.bounds.left - letters.left, object.bounds.top - letters.top);
        return text;
    }

    void GiveSource(OwnedCruiser<layer> source)
    {
        layer& reference = *std::exchange(m_awaiting_source, nullptr);
        reference.transform.source_x += source->bounds.left << 16;
        reference.transform.source_y += source->bounds.top << 16;
        source->reference_kind = ReferenceKind::None; // it has no source of its own
        reference.reference_source = source.release();
    }

    void ReadGroup()
    {
        OwnedCruiser<cruiser_group> made(new_cruiser_group());
        if (!made)
            throw ReadingFailed{message_nothing_changed};
        made->bounds = RecordArea();
        const int level = read_layer_parameters(*m_record, *made);
        made->open = made->open || !lists_groups();
        made->link_url = read_note_resources(*m_record);
        cruiser_group* const container = made.get();
        Append(std::move(made), level, container);
    }

    bool ReadShape()
    {
        OwnedCruiser<shape> made(new shape);
        m_stream.clear();
        m_stream.seekg(m_record->start() + RecordHeader::size);
        if (!read_shape_record(m_stream, *made))
            return false;
        read_text_resource(*m_record, resource_type("UniN"), 0, made->name);
        read_text_resource(*m_record, resource_type("NTEU"), 0, made->link_url);
        shape_compute_bounds(*made);
        const int level = made->depth;
        Append(std::move(made), level, nullptr);
        return true;
    }

    OwnedCruiser<text_cruiser> MakeText(std::span<const uint8_t> stored, Point place) const
    {
        OwnedCruiser<text_cruiser> made(
            stored.empty() ? nullptr : new_text_layer({place.h << 16, place.v << 16}, m_document.get()));
        const Handle block = made ? NewHandle(int64_t(stored.size())) : nullptr;
        if (!block)
            return nullptr;
        std::ranges::copy(stored, *block);
        const bool is_sound = read_text_record(*made->text, block);
        DisposeHandle(block);
        return is_sound ? std::move(made) : nullptr;
    }

    bool ReadText()
    {
        const RecordHeader& header = m_record->header();
        OwnedCruiser<text_cruiser> made =
            MakeText(m_record->ReadResource(resource_type("TEXT")), {int16_t(header.top), int16_t(header.left)});
        if (!made)
            return false;
        TNxStringUTF8 text;
        if (read_text_resource(*m_record, resource_type("utxt"), 0, text))
            text_set_string(*made->text, text);
        PlaceText(*made);
        made->name = L"";
        read_layer_parameters(*m_record, *made);
        made->link_url = read_note_resources(*m_record);
        if (made->name.Length() == 0)
            name_layer_from_text(*made);
        const std::vector<uint8_t> level = m_record->ReadResource(resource_type("TXGL"));
        Append(std::move(made), level.size() < 2 ? 1 : BigEndianReader(level).Get<int16_t>(), nullptr);
        return true;
    }

    // Older files tell whole pixels only, in the text's own record.
    void PlaceText(text_cruiser& made) const
    {
        const std::vector<uint8_t> stored = m_record->ReadResource(resource_type("TXPL"));
        BigEndianReader place(stored);
        const int32_t x = place.Get<int32_t>(), y = place.Get<int32_t>();
        if (!place.ended_early())
            place_text(*made.text, {x, y});
    }

    // The layer's own picture and what it was made from follow. Without the plug-in it looks as it did.
    void NotePluginRecords()
    {
        StoredPluginLayer stored = plugin_layer_from_data(m_record->ReadResource(resource_type("PGFL")));
        m_plugin_source_follows = stored.has_source && stored.has_picture;
        m_source_alone_follows = stored.has_source && !stored.has_picture;
        if (m_path.Length() > 0 && m_options.report && stored.plugin != text_plugin)
            tell_missing_plugin(stored.plugin);
        if (stored.has_picture)
            m_next_is_of_plugin = std::move(stored);
    }

    void ReadMask()
    {
        constexpr int first_flag = 0x100, second_flag = 0x200;
        const Rect area = RecordArea();
        const int flags = int(std::clamp(m_record->header().value, 0.0f, 1023.0f));
        const Rect whole = m_document->Whole();
        if (!m_last || m_last->layer_mask || !m_record->SeekChannel(0) ||
            !create_layer_mask_channel(m_last, area, whole, uint8_t(flags)))
            throw ReadingFailed{message_damaged};
        layer_mask_channel& mask = *m_last->layer_mask;
        mask.stored_flag = flags & first_flag;
        mask.mask_enabled = flags & second_flag;
        const Rect bounds = mask_channel_get_bounds(mask);
        ReadRows([&](int row, void* pixels) {
            std::vector<uint8_t> values(size_t(m_record->header().width));
            const auto* words = static_cast<const uint32_t*>(pixels);
            std::transform(words, words + values.size(), values.begin(), [](uint32_t p) { return uint8_t(p >> 8); });
            mask.database->pb_put_mask_packed(area.top - bounds.top + row, area.left - bounds.left, int(values.size()),
                                              values.data());
        });
    }

    // --- The stack. `container` is the object itself when others can stand in it.

    void Append(OwnedCruiser<cruiser> object, int level, cruiser_group* container)
    {
        const size_t depth = feature_enabled("LayerGroups") ? size_t(std::max(level, 1)) : 1;
        const size_t deepest = cruiser_iterator::max_level + (object->type != CruiserType::Group);
        m_parents.resize(std::min({depth, m_parents.size(), deepest}));
        put_layer(*object, top_of(*m_parents.back()));
        if (container)
            m_parents.push_back(container);
        m_last = object.release();
        if (m_record->header().flags & record_flag::current && (m_last->type != CruiserType::Group || lists_groups()))
            m_current = m_last;
    }

    void Complete()
    {
        if (m_awaiting_source) // its source is missing: it stays as it looks
            m_awaiting_source->reference_kind = ReferenceKind::None;
        for (cruiser& object : list_members<cruiser>(m_document->members))
            if (object.type == CruiserType::Group)
                update_group_bounds(static_cast<cruiser_group&>(object));
        if (m_current)
            set_current_layer(m_document.get(), m_current);
        if (m_path.Length() > 0 && m_options.report)
            tell_missing_fonts(*m_document);
    }

    std::istream& m_stream;
    const TNxStringUTF8& m_path;
    const DocumentReadOptions& m_options;
    const int64_t m_start; // of the document in the stream
    const int64_t m_length;
    DocumentProgress m_progress;
    std::unique_ptr<RiffRecordReader> m_record;
    OwnedCruiser<canvas> m_document;
    bool m_has_floaters = false;
    std::vector<cruiser_group*> m_parents; // the last container of each level, the document first
    cruiser* m_last = nullptr;
    bool m_is_left_out = false; // the object of the last record
    cruiser* m_current = nullptr;
    layer* m_awaiting_source = nullptr;
    std::optional<StoredPluginLayer> m_next_is_of_plugin;
    bool m_plugin_source_follows = false, m_source_alone_follows = false;
    cruiser_plugin* m_awaiting_plugin_source = nullptr;
};

} // namespace

canvas* read_riff_document(std::istream& stream, const TNxStringUTF8& path, const DocumentReadOptions& options)
{
    try {
        return DocumentReader(stream, path, options).Read();
    } catch (const ReadingFailed& failure) {
        if (failure.message != 0)
            show_alert_message(failure.message);
        return nullptr;
    }
}

canvas* read_pictures_alone(std::istream& stream)
{
    const TNxStringUTF8 no_path;
    const DocumentReadOptions options;
    try {
        return DocumentReader(stream, no_path, options, stream.tellg()).Read();
    } catch (const ReadingFailed&) {
        return nullptr;
    }
}
