#include "tavolin/effects/esoterica/place_elements.h"

#include "tests/tavolin/dialogs/dialog_fixture.h"
#include "tests/tavolin/painting/painter.h"

#include "tavolin/undo/undo_commands.h"

namespace
{

struct PlaceElements : Painter, ShippedDialogs {
};

TEST_F(PlaceElements, IsStoppedByEscapeWhileItShowsItsSteps)
{
    document->op_rect = document->Whole();
    for (const bool is_stopped : {true, false}) {
        screen.TypeKey(VK_RETURN);
        for (int i = 0; is_stopped && i < 50; ++i)
            screen.TypeKey(VK_ESCAPE);
        place_elements_command();
        EXPECT_EQ(document->history.undo.empty(), is_stopped);
        screen.RunUntilIdle();
    }
}

// Nothing but the end of a stroke dries a marker.
TEST_F(PlaceElements, ArePartOfThePictureWhenAMarkerPaintsThem)
{
    BrushVariant marker = PlainBrush();
    marker.pen_type = PaintMethod::GrainMarkerOpacity;
    Use(marker);
    document->op_rect = document->Whole();
    const std::vector<uint32_t> before = Pixels(*document);
    screen.TypeKey(VK_RETURN);
    place_elements_command();
    EXPECT_NE(Pixels(*document), before);
    undo_last(false);
    EXPECT_EQ(Pixels(*document), before);
    Use(PlainBrush());
}

} // namespace
