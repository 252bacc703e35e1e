#include "tavolin/io/packed_objects.h"

#include "tavolin/base/toolbox/record_fields.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/documents.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/rects.h"
#include "tavolin/io/document_readers.h"
#include "tavolin/io/document_writers.h"
#include "tavolin/layers/layer_databases.h"
#include "tavolin/text/text_layers.h"

#include <algorithm>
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

// Documents give each layer databases of their own size, and recorded strokes count from the corner of these.
void write_extents(std::ostream& stream, cruiser& object)
{
    const std::vector<layer*> layers = layers_of(object);
    big_endian_writer words;
    words.Add(uint16_t(layers.size()));
    for (const layer* const each : layers)
        for (const int16_t value : {each->origin_v, each->origin_h, each->height, each->width, each->content_v,
                                    each->content_h, int16_t(each->extendable)})
            words.Add(value);
    stream.write(reinterpret_cast<const char*>(words.bytes().data()), std::streamsize(words.bytes().size()));
}

struct Extent {
    int16_t top, left, height, width, content_v, content_h;
    bool extendable;

    void GiveTo(layer& object) const
    {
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

std::vector<Extent> read_extents(std::istream& stream)
{
    const auto next = [&stream] {
        uint8_t bytes[2] = {};
        stream.read(reinterpret_cast<char*>(bytes), sizeof bytes);
        return int16_t(bytes[0] << 8 | bytes[1]);
    };
    std::vector<Extent> extents;
    for (int count = uint16_t(next()); count > 0 && stream; --count) {
        int16_t values[7];
        std::ranges::generate(values, next);
        extents.push_back({values[0], values[1], values[2], values[3], values[4], values[5], values[6] != 0});
    }
    return extents;
}

} // namespace

owned_cruiser<canvas> settings_for_packing()
{
    return owned_cruiser<canvas>(new_document(1, 1, {}, 0xFFFFFF, true));
}

std::string pack_object(canvas& settings, cruiser& object)
{
    if (const auto* const pixels = dynamic_cast<const layer*>(&object))
        settings.resolution = pixels->resolution;
    std::ostringstream stream;
    write_extents(stream, object);
    return write_object_alone(stream, settings, object) ? std::move(stream).str() : std::string();
}

UnpackedObject unpack_object(const std::string& packed)
{
    std::istringstream stream(packed);
    const std::vector<Extent> extents = read_extents(stream);
    UnpackedObject found = {owned_cruiser<canvas>(stream ? read_pictures_alone(stream) : nullptr), nullptr};
    if (!found.settings || list_is_empty(&found.settings->members))
        return {};
    found.object.reset(static_cast<cruiser*>(found.settings->members.next));
    list_remove(found.object.get());
    found.settings->current_layer = nullptr;
    give_texts_to(nullptr, *found.object);
    const std::vector<layer*> layers = layers_of(*found.object);
    for (size_t i = 0; i < std::min(layers.size(), extents.size()); ++i)
        extents[i].GiveTo(*layers[i]);
    return found;
}
