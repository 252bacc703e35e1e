#include "tavolin/io/packed_objects.h"

#include "tavolin/base/toolbox/record_fields.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/documents.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/rects.h"
#include "tavolin/io/document_opening.h"
#include "tavolin/io/document_readers.h"
#include "tavolin/io/document_writers.h"
#include "tavolin/layers/layer_databases.h"
#include "tavolin/text/text_layers.h"
#include "tavolin/undo/undo_changes.h"

#include <algorithm>
#include <span>
#include <sstream>
#include <vector>

namespace
{

std::vector<layer*> layers_of(cruiser& object)
{
    std::vector<layer*> found;
    const auto add = [&found](cruiser& item) {
        if (auto* const pixels = dynamic_cast<layer*>(&item))
            found.push_back(pixels);
    };
    add(object);
    if (auto* const group = dynamic_cast<cruiser_group*>(&object))
        for_each_layer_in(*group, add);
    return found;
}

// Documents give each layer databases of their own size, and recorded strokes count from the corner of these. So that
// is told behind the document, whose readers pass it over; the last two bytes tell how many layers there are.
constexpr size_t extent_size = 14, count_size = 2;

void write_extents(std::ostream& stream, cruiser& object)
{
    const std::vector<layer*> layers = layers_of(object);
    BigEndianWriter words;
    for (const layer* const each : layers)
        for (const int16_t value : {each->origin_v, each->origin_h, each->height, each->width, each->content_v,
                                    each->content_h, int16_t(each->extendable)})
            words.Add(value);
    words.Add(uint16_t(layers.size()));
    stream.seekp(0, std::ios::end);
    stream.write(reinterpret_cast<const char*>(words.bytes().data()), std::streamsize(words.bytes().size()));
}

struct Extent {
    int16_t top, left, height, width, content_v, content_h;
    bool extendable;

    void GiveTo(layer& object) const
    {
        if (object.origin_v == top && object.origin_h == left && object.height == height && object.width == width)
            return;
        const Rect bounds = object.bounds;
        object.extendable = false; // else it takes what room it likes
        if (set_layer_area(object, {top, left, to_short(top + height), to_short(left + width)})) {
            object.bounds = bounds;
            object.content_v = content_v;
            object.content_h = content_h;
        }
        object.extendable = extendable;
    }
};

std::vector<Extent> read_extents(const std::string& packed)
{
    const std::span bytes(reinterpret_cast<const uint8_t*>(packed.data()), packed.size());
    if (bytes.size() < count_size)
        return {};
    const size_t count = BigEndianReader(bytes.last(count_size)).Get<uint16_t>();
    const size_t size = count * extent_size + count_size;
    if (bytes.size() < size)
        return {};
    BigEndianReader words(bytes.last(size));
    std::vector<Extent> extents(count);
    for (Extent& extent : extents) {
        for (int16_t* const value :
             {&extent.top, &extent.left, &extent.height, &extent.width, &extent.content_v, &extent.content_h})
            *value = words.Get<int16_t>();
        extent.extendable = words.Get<int16_t>() != 0;
    }
    return extents;
}

void give_extents(const std::string& packed, cruiser& object)
{
    const std::vector<layer*> layers = layers_of(object);
    const std::vector<Extent> extents = read_extents(packed);
    const UndoRecordingPause pause;
    for (size_t i = 0; i < std::min(layers.size(), extents.size()); ++i)
        extents[i].GiveTo(*layers[i]);
}

// Growing again and again would take longer than packing. What is not filled costs no memory.
std::string room_for(const cruiser& object)
{
    constexpr size_t most = size_t(1) << 28;
    const size_t pixels =
        size_t(std::max(rect_width(object.bounds), 0)) * size_t(std::max(rect_height(object.bounds), 0));
    std::string room;
    room.reserve(std::min(pixels * sizeof(uint32_t), most));
    return room;
}

} // namespace

OwnedCruiser<canvas> settings_for_packing()
{
    return OwnedCruiser<canvas>(new_document(1, 1, {}, 0xFFFFFF, true));
}

std::string pack_object(canvas& settings, cruiser& object)
{
    if (const auto* const pixels = dynamic_cast<const layer*>(&object))
        settings.resolution = pixels->resolution;
    std::ostringstream stream(room_for(object));
    if (!write_object_alone(stream, settings, object))
        return {};
    write_extents(stream, object);
    return std::move(stream).str();
}

std::string pack_object(cruiser& object)
{
    const OwnedCruiser<canvas> settings = settings_for_packing();
    return settings ? pack_object(*settings, object) : std::string();
}

UnpackedObject unpack_object(const std::string& packed)
{
    std::istringstream stream(packed);
    UnpackedObject found = {OwnedCruiser<canvas>(read_pictures_alone(stream)), nullptr};
    if (!found.settings || list_is_empty(&found.settings->members))
        return {};
    found.object.reset(static_cast<cruiser*>(found.settings->members.next));
    take_layer_out(*found.object);
    found.settings->current_layer = nullptr;
    give_texts_to(nullptr, *found.object);
    give_extents(packed, *found.object);
    return found;
}

std::string pack_document(canvas& document)
{
    std::ostringstream stream(room_for(document));
    if (write_riff_document(stream, document, {.with_preview = false, .quickly = true}) != SaveResult::Saved)
        return {};
    write_extents(stream, document);
    return std::move(stream).str();
}

canvas* unpack_document(const std::shared_ptr<const std::string>& packed)
{
    DocumentOpening request;
    request.path = L"/Untitled.rif"; // what kind of file it is
    request.contents = packed;
    request.library_item = true;
    request.reading.report = false;
    canvas* const document = open_document_dialog(request);
    if (document)
        give_extents(*packed, *document);
    return document;
}
