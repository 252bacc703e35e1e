#include "tavolin/effects/esoterica/place_elements.h"

#include "tests/tavolin/dialogs/dialog_fixture.h"
#include "tests/tavolin/painting/painter.h"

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

} // namespace
