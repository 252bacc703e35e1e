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
#include "tavolin/document/frisket.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/memory.h"
#include "tavolin/document/owned_cruiser.h"
#include "tavolin/document/picture_databases.h"
#include "tavolin/document/plugin_layer.h"
#include "tavolin/document/shape.h"
#include "tavolin/io/document_readers.h"
#include "tavolin/io/formats/embedded_profile.h"
#include "tavolin/io/native/record_reader.h"
#include "tavolin/io/native/resources.h"
#include "tavolin/layers/layer_changes.h"
#include "tavolin/painting/impasto.h"
#include "tavolin/painting/liquid_ink_layer.h"
#include "tavolin/painting/water_color_layer.h"
#include "tavolin/painting/wet_layers.h"
#include "tavolin/plugins/dynamic_layers.h"
#include "tavolin/plugins/plugin_registry.h"
#include "tavolin/selection/stored_selection.h"
#include "tavolin/shapes/path_conversion.h"
#include "tavolin/shapes/shape_outline.h"
#include "tavolin/shapes/shape_record.h"
#include "tavolin/text/text_block.h"
#include "tavolin/text/text_typing.h"

#include <algorithm>
#include <istream>

namespace
{

constexpr char text_plugin[] = "VKN Dynamic Text Flo"; // of older programs

constexpr int16_t message_damaged = 17;
constexpr int16_t message_no_database = 73;
constexpr int16_t message_unknown_kind = 210;
constexpr int16_t message_no_layer = 249;
constexpr int16_t message_bad_text = 548;
constexpr int16_t message_bad_shape = 549;
constexpr int16_t title_opening = 1;
constexpr int16_t undo_kind_of_wet_paint = 153;
constexpr uint32_t clear = 0xFF000000;

// Ends reading. The user is told by the message, if any.
struct reading_failed {
    int16_t message;
};

int64_t length_of(std::istream& stream)
{
    stream.seekg(0, std::ios::end);
    return stream.tellg();
}

class document_reader
{
public:
    document_reader(std::istream& stream, const TNxStringUTF8& path, const document_read_options& options,
                    int64_t start = 0)
        : stream_(stream),
          path_(path),
          options_(options),
          start_(start),
          length_(length_of(stream)),
          progress_(title_opening, length_)
    {
    }

    canvas* Read()
    {
        record_ = riff_record_reader::Open(stream_, start_);
        if (!record_ || !record_->has_pixels())
            throw reading_failed{message_damaged};
        if (record_->kind() != pixel_kind::grey && record_->kind() != pixel_kind::colour)
            throw reading_failed{message_unknown_kind};
        has_floaters_ = record_->header().version >= version_with_channels;
        ReadDocumentRecord();
        while (const std::optional<int64_t> next = record_->next()) {
            free_memory_to_desired_level();
            const bool goes_on = *next >= record_->start() + record_header::size;
            record_ = goes_on ? riff_record_reader::Open(stream_, *next) : nullptr;
            if (!record_)
                throw reading_failed{message_damaged};
            ReadLayerRecord();
        }
        Complete();
        return document_.release();
    }

private:
    // --- Rows

    // `store` is called on several threads.
    void ReadRows(const riff_record_reader::row_store& store)
    {
        const auto show_progress = [this] {
            if (progress_update(float(stream_.tellg()) / float(length_), true))
                throw reading_failed{0};
        };
        if (record_->ReadRows(store, show_progress) != row_result::delivered)
            throw reading_failed{message_damaged};
    }

    riff_record_reader::row_store RowsInto(const picture_database& database, int top, int left)
    {
        return [this, &database, top, left](int row, void* pixels) {
            database->pb_put(top + row, left, record_->header().width, static_cast<uint32_t*>(pixels));
        };
    }

    void EnsureWetPaint(picture& target)
    {
        if (!target.digital_wet)
            target.digital_wet = new DigitalWet(&target, undo_kind_of_wet_paint, true);
        if (!database_ref_is_valid(target.digital_wet_plane))
            throw reading_failed{message_no_database};
    }

    // Older documents keep only the rectangle that is wet, in the place of a layer's mask.
    void ReadOldWetPaint()
    {
        const record_header& header = record_->header();
        const Rect wet = {std::max<int16_t>(header.wet.top, 0), std::max<int16_t>(header.wet.left, 0),
                          std::min(header.wet.bottom, header.height), std::min(header.wet.right, header.width)};
        if (!(header.flags & record_flag::water_color) || wet.top >= wet.bottom || wet.left >= wet.right ||
            !record_->SeekChannel(1))
            return;
        EnsureWetPaint(*document_);
        std::vector<uint32_t> pixels(size_t(header.width));
        for (int row = wet.top; row < wet.bottom; row++) {
            if (record_->ReadRow(pixels.data()) != row_result::delivered)
                throw reading_failed{message_damaged};
            document_->digital_wet_plane->pb_put(row, wet.left, wet.right - wet.left, pixels.data());
        }
        document_->digital_wet->SetWetRect(document_.get());
    }

    // What documents and layers have beside their pixels. `top` and `left` are those of the content.
    void ReadFurtherChannels(picture& target, int top, int left)
    {
        if (record_->SeekChannel(2)) {
            if (target.type != CruiserType::WaterColor)
                EnsureWetPaint(target);
            ReadRows(RowsInto(target.digital_wet_plane, top, left));
            if (target.digital_wet)
                target.digital_wet->SetWetRect(&target);
        }
        int slot = 3;
        for (; record_->SeekChannel(slot) && record_->kind() == pixel_kind::mask; slot++) {
            mask_channel* channel = new_mask_channel(document_.get(), &target, {});
            if (!channel)
                break;
            ReadRows([&](int row, void* values) {
                channel->database->pb_put_mask_packed(top + row, left, record_->header().width,
                                                      static_cast<uint8_t*>(values));
            });
        }
        read_channel_resources(*record_, target);
        if (record_->header().version >= version_with_channels && record_->SeekChannel(slot + 1) &&
            record_->kind() == pixel_kind::depth && EnsureDepth(target))
            ReadRows(RowsInto(target.depth_plane, top, left));
    }

    // Older documents have paths that are no selection.
    void ConvertOldPaths()
    {
        if (has_floaters_ || !options_.convert_paths || list_is_empty(&document_->friskets))
            return;
        if (!options_.use_stored_paths_answer)
            stored_paths_answer() = ask_convert_paths_to_shapes();
        if (stored_paths_answer() == PathsAnswer::Cancel)
            throw reading_failed{0};
        if (stored_paths_answer() == PathsAnswer::Convert)
            convert_friskets_for_saving(document_->friskets, *document_);
        frisket_list_dispose(document_->friskets);
    }

    bool EnsureDepth(picture& target)
    {
        return database_ref_is_valid(target.depth_plane) ||
               (target.is_canvas ? ensure_impasto_map(document_.get()) : ensure_impasto_depth_database(&target));
    }

    // --- The document

    void ReadDocumentRecord()
    {
        const record_header& header = record_->header();
        document_.reset(new_document(header.height, header.width, path_, 0x00FFFFFF, true));
        if (!document_)
            throw reading_failed{message_no_database};
        parents_ = {document_.get()};
        document_->uncompressed = header.flags & record_flag::uncompressed;
        document_->resolution = float(header.opacity + header.resolution_fraction / 65536.0);
        document_->level_count = header.levels;
        document_->record_kind = header.kind;

        if (!record_->SeekChannel(0))
            throw reading_failed{message_damaged};
        ReadRows([&](int row, void* pixels) {
            auto* words = static_cast<uint32_t*>(pixels);
            if (options_.alpha_zero)
                std::for_each(words, words + header.width, [](uint32_t& pixel) { pixel &= 0xFFFFFF; });
            document_->pixels->pb_put(row, 0, header.width, words);
        });
        ReadOldWetPaint();
        ReadFurtherChannels(*document_, 0, 0);
        if (options_.read_resources)
            read_document_resources(*record_, *document_);
        ConvertOldPaths();
        const bool is_copy = path_.Length() == 0; // which keeps its profile
        if (!is_copy &&
            !take_embedded_profile(*document_, record_->ReadResource(resource_type("PRFL")), path_, options_))
            throw reading_failed{0};
        document_->op_rect = document_->Whole();
        take_stored_selection(*document_);
    }

    // --- Layers

    void ReadLayerRecord()
    {
        const record_header& header = record_->header();
        if (header.flags & record_flag::layer_mask) {
            if (std::exchange(is_left_out_, false))
                return; // with its layer
            ReadMask();
            return;
        }
        is_left_out_ = false;
        if (header.flags & record_flag::plugin_data)
            NotePluginRecords();
        else if (record_->has_pixels())
            ReadImageLayer();
        else if (header.flags & record_flag::shape)
            LeaveOutUnless(ReadShape(), message_bad_shape);
        else if (header.flags & record_flag::text)
            LeaveOutUnless(ReadText(), message_bad_text);
        else if (feature_enabled("LayerGroups"))
            ReadGroup();
        else
            is_left_out_ = true;
    }

    // One damaged object does not take those above it along.
    void LeaveOutUnless(bool is_sound, int16_t message)
    {
        is_left_out_ = !is_sound;
        if (!is_sound)
            show_alert_message(message);
    }

    Rect RecordArea() const
    {
        const record_header& header = record_->header();
        if (header.top + header.height > INT16_MAX || header.left + header.width > INT16_MAX)
            throw reading_failed{message_damaged};
        return {header.top, header.left, int16_t(header.top + header.height), int16_t(header.left + header.width)};
    }

    owned_cruiser<layer> MakeImageLayer(const Rect& area)
    {
        const uint16_t flags = record_->header().flags;
        if (next_is_of_plugin_)
            return MakePluginLayer(area);
        owned_cruiser<layer> made(
            flags & record_flag::liquid_ink    ? new_liquid_ink_layer_for_rect(document_.get(), &area)
            : flags & record_flag::water_color ? new_water_color_layer(document_.get(), &area)
                                               : new_layer_for_rect(document_.get(), area, clear));
        if (!made)
            throw reading_failed{message_no_layer};
        return made;
    }

    owned_cruiser<layer> MakePluginLayer(const Rect& area)
    {
        cruiser_plugin* const made = new_plugin_layer(*document_, area);
        if (!made)
            throw reading_failed{message_no_layer};
        take_plugin_data(*made, *std::exchange(next_is_of_plugin_, {}));
        awaiting_plugin_source_ = plugin_source_follows_ ? made : nullptr;
        return owned_cruiser<layer>(made);
    }

    void ReadImageLayer()
    {
        const record_header& header = record_->header();
        owned_cruiser<layer> made = MakeImageLayer(RecordArea());
        made->masking_on = header.flags & record_flag::masking_on;
        made->masking_inverted = header.flags & record_flag::masking_inverted;
        made->path_mode = header.flags & record_flag::path_mode;
        made->path_mode_alt = header.flags & record_flag::path_mode_alt;
        made->opacity = header.opacity;

        const int top = made->content_v, left = made->content_h;
        if (record_->SeekChannel(0))
            ReadRows(RowsInto(made->pixels, top, left));
        if (record_->SeekChannel(1)) {
            if (!database_ref_is_valid(made->wet_plane) &&
                !new_database_ref(made->wet_plane, made.get(), made->width, made->height, 0xFFFFFFFF))
                throw reading_failed{message_no_database};
            ReadRows(RowsInto(made->wet_plane, top, left));
        }
        ReadFurtherChannels(*made, top, left);
        const int level = read_layer_parameters(*record_, *made);
        read_picture_resources(*record_, *made);
        if (water_color_layer* const flowing = as_water_color(made.get()))
            flowing->FindWetArea();
        if (auto* const ink = dynamic_cast<liquid_ink_layer*>(made.get()))
            read_ink_parameters(*record_, *ink);

        if (awaiting_source_) {
            GiveSource(std::move(made));
            return;
        }
        if (awaiting_plugin_source_ && made.get() != awaiting_plugin_source_) {
            std::exchange(awaiting_plugin_source_, nullptr)->held = made.release();
            return;
        }
        if (std::exchange(source_alone_follows_, false))
            return; // the picture that a plug-in made of it is missing
        if (made->reference_kind != ReferenceKind::None)
            awaiting_source_ = made.get();
        if (const auto* const by_plugin = dynamic_cast<const cruiser_plugin*>(made.get()))
            if (owned_cruiser<text_cruiser> text = TextOf(*by_plugin))
                return Append(std::move(text), level, nullptr);
        layer* const container = has_floaters_ ? made.get() : nullptr;
        Append(std::move(made), level, container);
    }

    // Texts were layers of a plug-in once, and become texts again. Null: it is no such layer, or its data is unusable.
    owned_cruiser<text_cruiser> TextOf(const cruiser_plugin& object) const
    {
        if (object.plugin != text_plugin || find_plugin(object.plugin))
            return nullptr;
        owned_cruiser<text_cruiser> text = MakeText(object.settings, {object.bounds.top, object.bounds.left});
        if (!text)
            return nullptr;
        text->name = object.name;
        const Rect letters = get_layer_bounds(*text);
        offset_layer(nullptr, text.get(), object.bounds.left - letters.left, object.bounds.top - letters.top);
        return text;
    }

    void GiveSource(owned_cruiser<layer> source)
    {
        layer& reference = *std::exchange(awaiting_source_, nullptr);
        reference.transform.source_x += source->bounds.left << 16;
        reference.transform.source_y += source->bounds.top << 16;
        source->reference_kind = ReferenceKind::None; // it has no source of its own
        reference.reference_source = source.release();
    }

    void ReadGroup()
    {
        owned_cruiser<cruiser_group> made(new_cruiser_group());
        if (!made)
            throw reading_failed{message_no_layer};
        made->bounds = RecordArea();
        const int level = read_layer_parameters(*record_, *made);
        made->link_url = read_note_resources(*record_);
        cruiser_group* const container = made.get();
        Append(std::move(made), level, container);
    }

    bool ReadShape()
    {
        owned_cruiser<shape> made(new shape);
        stream_.clear();
        stream_.seekg(record_->start() + record_header::size);
        if (!read_shape_record(stream_, *made))
            return false;
        read_text_resource(*record_, resource_type("UniN"), 0, made->name);
        shape_compute_bounds(*made);
        const int level = made->depth;
        Append(std::move(made), level, nullptr);
        return true;
    }

    owned_cruiser<text_cruiser> MakeText(std::span<const uint8_t> stored, Point place) const
    {
        owned_cruiser<text_cruiser> made(
            stored.empty() ? nullptr : new_text_layer({place.h << 16, place.v << 16}, document_.get()));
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
        const record_header& header = record_->header();
        owned_cruiser<text_cruiser> made =
            MakeText(record_->ReadResource(resource_type("TEXT")), {int16_t(header.top), int16_t(header.left)});
        if (!made)
            return false;
        TNxStringUTF8 text;
        if (read_text_resource(*record_, resource_type("utxt"), 0, text))
            text_set_string(*made->text, text);
        PlaceText(*made);
        made->name = L"";
        read_layer_parameters(*record_, *made);
        made->link_url = read_note_resources(*record_);
        if (made->name.Length() == 0)
            name_layer_from_text(*made);
        const std::vector<uint8_t> level = record_->ReadResource(resource_type("TXGL"));
        Append(std::move(made), level.size() < 2 ? 1 : big_endian_reader(level).Get<int16_t>(), nullptr);
        return true;
    }

    // Older files tell whole pixels only, in the text's own record.
    void PlaceText(text_cruiser& made) const
    {
        const std::vector<uint8_t> stored = record_->ReadResource(resource_type("TXPL"));
        big_endian_reader place(stored);
        const int32_t x = place.Get<int32_t>(), y = place.Get<int32_t>();
        if (!place.ended_early())
            place_text(*made.text, {x, y});
    }

    // The layer's own picture and what it was made from follow. Without the plug-in it looks as it did.
    void NotePluginRecords()
    {
        StoredPluginLayer stored = plugin_layer_from_data(record_->ReadResource(resource_type("PGFL")));
        plugin_source_follows_ = stored.has_source && stored.has_picture;
        source_alone_follows_ = stored.has_source && !stored.has_picture;
        if (path_.Length() > 0 && options_.report && stored.plugin != text_plugin)
            tell_missing_plugin(stored.plugin);
        if (stored.has_picture)
            next_is_of_plugin_ = std::move(stored);
    }

    void ReadMask()
    {
        constexpr int first_flag = 0x100, second_flag = 0x200;
        const Rect area = RecordArea();
        const int flags = int(std::clamp(record_->header().value, 0.0f, 1023.0f));
        const Rect whole = document_->Whole();
        if (!last_ || last_->layer_mask || !record_->SeekChannel(0) ||
            !create_layer_mask_channel(last_, area, whole, uint8_t(flags)))
            throw reading_failed{message_damaged};
        layer_mask_channel& mask = *last_->layer_mask;
        mask.stored_flag = flags & first_flag;
        mask.mask_enabled = flags & second_flag;
        const Rect bounds = mask_channel_get_bounds(mask);
        ReadRows([&](int row, void* pixels) {
            std::vector<uint8_t> values(size_t(record_->header().width));
            const auto* words = static_cast<const uint32_t*>(pixels);
            std::transform(words, words + values.size(), values.begin(), [](uint32_t p) { return uint8_t(p >> 8); });
            mask.database->pb_put_mask_packed(area.top - bounds.top + row, area.left - bounds.left, int(values.size()),
                                              values.data());
        });
    }

    // --- The stack. `container` is the object itself when others can stand in it.

    void Append(owned_cruiser<cruiser> object, int level, cruiser_group* container)
    {
        const size_t depth = feature_enabled("LayerGroups") ? size_t(std::max(level, 1)) : 1;
        const size_t deepest = cruiser_iterator::max_level + (object->type != CruiserType::Group);
        parents_.resize(std::min({depth, parents_.size(), deepest}));
        put_layer(*object, top_of(*parents_.back()));
        if (container)
            parents_.push_back(container);
        last_ = object.release();
        if (record_->header().flags & record_flag::current)
            current_ = last_;
    }

    void Complete()
    {
        if (awaiting_source_) // its source is missing: it stays as it looks
            awaiting_source_->reference_kind = ReferenceKind::None;
        for (cruiser& object : list_members<cruiser>(document_->members))
            if (object.type == CruiserType::Group)
                update_group_bounds(static_cast<cruiser_group&>(object));
        if (current_)
            set_current_layer(document_.get(), current_);
    }

    std::istream& stream_;
    const TNxStringUTF8& path_;
    const document_read_options& options_;
    const int64_t start_; // of the document in the stream
    const int64_t length_;
    document_progress progress_;
    std::unique_ptr<riff_record_reader> record_;
    owned_cruiser<canvas> document_;
    bool has_floaters_ = false;
    std::vector<cruiser_group*> parents_; // the last container of each level, the document first
    cruiser* last_ = nullptr;
    bool is_left_out_ = false; // the object of the last record
    cruiser* current_ = nullptr;
    layer* awaiting_source_ = nullptr;
    std::optional<StoredPluginLayer> next_is_of_plugin_;
    bool plugin_source_follows_ = false, source_alone_follows_ = false;
    cruiser_plugin* awaiting_plugin_source_ = nullptr;
};

} // namespace

canvas* read_riff_document(std::istream& stream, const TNxStringUTF8& path, const document_read_options& options)
{
    try {
        return document_reader(stream, path, options).Read();
    } catch (const reading_failed& failure) {
        if (failure.message != 0)
            show_alert_message(failure.message);
        return nullptr;
    }
}

canvas* read_pictures_alone(std::istream& stream)
{
    const TNxStringUTF8 no_path;
    const document_read_options options;
    try {
        return document_reader(stream, no_path, options, stream.tellg()).Read();
    } catch (const reading_failed&) {
        return nullptr;
    }
}
