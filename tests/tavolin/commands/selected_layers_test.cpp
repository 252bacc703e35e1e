#include "tavolin/document/current_layer.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/owned_cruiser.h"
#include "tavolin/document/shape.h"
#include "tavolin/layers/wet/liquid_ink_layer.h"
#include "tavolin/layers/wet/water_color_layer.h"
#include "tavolin/shapes/shape_creation.h"
#include "tavolin/text/text_block.h"
#include "tavolin/upcalls/interface_state.h"
#include "tavolin/upcalls/ui_conditions.h"
#include "tests/tavolin/document/document_fixture.h"

#include <string>

namespace
{

struct SelectedLayersTest : DocumentTest {
    cruiser* Make(char kind)
    {
        constexpr Rect area = {20, 20, 60, 60};
        switch (kind) {
        case 's':
            return &new_shape_from_rect(*document, area, ShapeKind::Oval);
        case 't':
            return new_text_layer({20 << 16, 20 << 16}, document.get());
        case 'w':
            return new_water_color_layer(document.get(), &area);
        case 'l':
            return new_liquid_ink_layer_for_rect(document.get(), &area);
        default:
            return add_layer(area);
        }
    }

    ShownPixels view{*document};
};

} // namespace

// Else a speech balloon with its words could not be flipped.
TEST_F(SelectedLayersTest, AreAlikeInAGroupAsWithoutIt)
{
    constexpr struct {
        const char* members; // shape, text, image, watercolor, liquid ink
        bool alike, shapes;
    } groups[] = {{"st", true, true},  {"t", true, true},    {"it", true, false}, {"iw", true, false},
                  {"il", true, false}, {"si", false, false}, {"", false, false}};
    for (const auto& [members, alike, shapes] : groups) {
        cruiser_group* const group = new_cruiser_group();
        put_layer(*group, top_of(*document));
        for (const char kind : std::string(members))
            put_layer(*Make(kind), top_of(*group));
        for_each_layer_and_group_in(*document, [](cruiser& item) { item.selected = false; });
        ASSERT_TRUE(set_current_layer(document.get(), group));
        EXPECT_EQ(query_ui_condition(kSelectedLayersAreAlike), alike) << members;
        EXPECT_EQ(query_ui_condition(kOnlyShapesSelected), shapes) << members;
    }
    set_current_layer(document.get(), nullptr);
}
