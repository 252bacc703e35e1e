#include "tavolin/io/packed_objects.h"

#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layers.h"
#include "tavolin/layers/layer_changes.h"
#include "tavolin/text/text_layers.h"
#include "tavolin/undo/undo_commands.h"
#include "tavolin/undo/undo_steps.h"
#include "tests/tavolin/document/every_layer.h"

#include <random>

namespace
{

struct PackedObjects : EveryLayer {
    std::vector<uint32_t> Look() const
    {
        std::vector<uint32_t> look(size_t(document->width) * size_t(document->height));
        composite_rect(document, look.data(), document->height, document->width, document->Whole());
        return look;
    }

    // The place that an object had gets what is left of it.
    void Exchange(cruiser& object, OwnedCruiser<cruiser> other) const
    {
        const LayerPlace place = place_of(object);
        take_layer_out(object);
        put_layer(*other, place);
        give_texts_to(document, *other.release());
    }
};

TEST_F(PackedObjects, LookAsBeforeWhateverTheyAre)
{
    set_current_layer(document, nullptr);
    std::vector<cruiser*> objects;
    for (cruiser& object : list_members<cruiser>(document->members))
        objects.push_back(&object);
    for (cruiser* const object : objects) {
        SCOPED_TRACE(std::string(object->name.GetUTF8()) + " of type " + std::to_string(int(object->type)));
        create_layer_mask_channel(object, {10, 10, 100, 300}, document->Whole(), 0);
        const std::vector<uint32_t> before = Look();
        const OwnedCruiser<canvas> settings = settings_for_packing();
        const std::string packed = pack_object(*settings, *object);
        UnpackedObject found = unpack_object(packed);
        ASSERT_TRUE(found.object);
        EXPECT_EQ(found.object->type, object->type);
        EXPECT_EQ(found.object->bounds, object->bounds);
        EXPECT_EQ(found.object->origin_h, object->origin_h);
        EXPECT_EQ(found.object->origin_v, object->origin_v);
        EXPECT_EQ(found.object->name, object->name);
        Exchange(*object, std::move(found.object));
        EXPECT_TRUE(Look() == before);
        release_cruiser(object);
    }
}

// The step before may be that of another picture, and outlives what a script has brought.
TEST_F(PackedObjects, AreNotChangedByUndo)
{
    auto& moved = dynamic_cast<layer&>(*static_cast<cruiser*>(document->members.next));
    offset_layer(document, &moved, 30, 40);
    const std::string packed = pack_object(moved);
    ASSERT_TRUE(prepare_undo_layers(0, document));
    const UnpackedObject found = unpack_object(packed);
    const Rect bounds = found.object->bounds;
    const int16_t origin = found.object->origin_h;
    undo_last(false);
    EXPECT_EQ(found.object->bounds, bounds);
    EXPECT_EQ(found.object->origin_h, origin);
    EXPECT_EQ(origin, moved.origin_h);
}

TEST_F(PackedObjects, AreLeftOutWhereTheyAreDamaged)
{
    const OwnedCruiser<canvas> settings = settings_for_packing();
    const std::string packed = pack_object(*settings, *static_cast<cruiser*>(document->members.next));
    std::mt19937 random(1);
    for (int i = 0; i < 200; ++i) {
        std::string damaged = packed.substr(0, random() % 4 ? packed.size() : random() % packed.size());
        for (int change = 0; change < 3 && !damaged.empty(); ++change)
            damaged[random() % std::min<size_t>(damaged.size(), i % 2 ? 300 : packed.size())] = char(random());
        unpack_object(damaged); // ends without harm
    }
}

} // namespace
