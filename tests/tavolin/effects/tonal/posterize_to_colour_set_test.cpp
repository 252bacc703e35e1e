#include "tavolin/effects/tonal/posterize_to_colour_set.h"

#include "tests/tavolin/document/document_fixture.h"

#include "platform/drawing/graphics.h"
#include "riplib/picture_database.h"
#include "tavolin/colour/colour_set.h"
#include "tavolin/document/current_layer.h"
#include "tavolin/selection/selection_shapes.h"
#include "tavolin/undo/undo_commands.h"
#include "tavolin/undo/undo_steps.h"

namespace
{

struct Posterizing : DocumentTest {
    Posterizing()
    {
        ColorSet set;
        for (const uint32_t rgb : {0xFF0000, 0xFFFFFF})
            set.squares.emplace_back().rgb = rgb;
        use_color_set(std::move(set));
    }
    ~Posterizing() override { use_color_set({}); }

    static constexpr uint32_t dark_red = 0x00A01010;
    ShownPixels view{*document};
};

} // namespace

TEST_F(Posterizing, TakesTheNearestColourWhereSomethingIsSelected)
{
    fill(*document, {0, 0, 100, 100}, dark_red);
    select_shape(document.get(), Path().Ellipse({20, 20, 50, 50}), SelectionMode::Replace);
    posterize_using_color_set();
    EXPECT_EQ(document->pixels->GetPixel(45, 45) & 0xFFFFFF, 0xFF0000u);
    EXPECT_EQ(document->pixels->GetPixel(10, 10) & 0xFFFFFF, dark_red);
    undo_last(false);
    EXPECT_EQ(document->pixels->GetPixel(45, 45) & 0xFFFFFF, dark_red);
}

TEST_F(Posterizing, ChangesOnlyTheCurrentLayerAndKeepsItsTransparency)
{
    fill(*document, {0, 0, 400, 600}, dark_red);
    layer* const above = add_layer({50, 60, 150, 160}, 0x40A01010);
    set_current_layer(document.get(), above);
    posterize_using_color_set();
    EXPECT_EQ(above->pixels->GetPixel(100 - above->origin_v, 100 - above->origin_h), 0x40FF0000u);
    EXPECT_EQ(document->pixels->GetPixel(100, 100) & 0xFFFFFF, dark_red);
}

TEST_F(Posterizing, MakesNoStepWhereAllThatIsSeenHasColoursOfTheSet)
{
    layer* const above = add_layer({50, 60, 150, 160}, 0x40FF0000);
    fill(*above, {50, 60, 100, 160}, 0xFF102030); // clear
    set_current_layer(document.get(), above);
    const undo_stack_entry* const before = newest_undo_entry(document.get());
    posterize_using_color_set();
    EXPECT_EQ(newest_undo_entry(document.get()), before);

    set_current_layer(document.get(), nullptr);
    fill(*document, {0, 0, 100, 100}, dark_red);
    select_shape(document.get(), Path().Ellipse({200, 200, 50, 50}), SelectionMode::Replace);
    const undo_stack_entry* const selected = newest_undo_entry(document.get());
    posterize_using_color_set();
    EXPECT_EQ(newest_undo_entry(document.get()), selected) << "what differs is not selected";
}
