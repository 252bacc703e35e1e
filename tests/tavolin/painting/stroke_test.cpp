#include "riplib/picture_database.h"
#include "tavolin/document/layer.h"
#include "tavolin/scripts/undo_commands.h"
#include "tests/tavolin/painting/painter.h"

using PaintedStroke = Painter;

TEST_F(PaintedStroke, ComesAndGoesWithUndoAndRedo)
{
    const std::vector<uint32_t> blank = Pixels(*document);
    Stroke({At(50, 150), At(550, 150)});
    const std::vector<uint32_t> first = Pixels(*document);
    EXPECT_EQ(Pixel(300, 150), 0u);
    EXPECT_EQ(Pixel(300, 170), 0xFFFFFFu);
    Stroke({At(300, 20), At(300, 280)});
    const std::vector<uint32_t> both = Pixels(*document);

    undo_last(false);
    EXPECT_EQ(Pixels(*document), first);
    undo_last(false);
    EXPECT_EQ(Pixels(*document), blank);
    undo_last(false); // nothing left
    redo_last();
    redo_last();
    EXPECT_EQ(Pixels(*document), both);
}

TEST_F(PaintedStroke, GoesIntoTheCurrentLayer)
{
    layer* const target = AddLayer();
    const std::vector<uint32_t> blank = Pixels(*target);
    Stroke({At(50, 150), At(550, 150)});
    EXPECT_EQ(Pixel(300, 150), 0xFFFFFFu);
    EXPECT_EQ(target->pixels->GetPixel(150, 300), 0u); // opaque black
    undo_last(false);
    EXPECT_EQ(Pixels(*target), blank);
}

TEST_F(PaintedStroke, LeavesNoTraceOnALockedLayer)
{
    layer* const target = AddLayer();
    target->flags |= cruiser_flag::locked;
    const std::vector<uint32_t> blank = Pixels(*target);
    Stroke({At(50, 150), At(550, 150)});
    EXPECT_EQ(Pixels(*target), blank);
    EXPECT_EQ(document->history.LastUndoEntry(), nullptr);
}
