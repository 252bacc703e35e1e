#include "tavolin/effects/express_in_image.h"

#include "tavolin/materials/fill_source.h"
#include "tests/tavolin/dialogs/dialog_fixture.h"
#include "tests/tavolin/painting/painter.h"

#include <utility>

namespace
{

struct ExpressInImage : Painter, ShippedDialogs {
};

TEST_F(ExpressInImage, LeavesWhatFillsPourWhenItIsCancelled)
{
    document->op_rect = document->Whole();
    screen.WhenWaiting([this, chosen = false]() mutable {
        if (std::exchange(chosen, true))
            return false;
        set_fill_source(FillSource::Gradation); // as the dialog's list of gradients does
        screen.TypeKey(VK_ESCAPE);
        return true;
    });
    express_in_image_command();
    EXPECT_EQ(fill_source(), FillSource::Colour);
    EXPECT_TRUE(document->history.undo.empty());
}

} // namespace
