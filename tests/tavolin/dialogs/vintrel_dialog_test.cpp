#include "dialog_fixture.h"

#include "tavolin/base/dialogs/dialog_placing.h"
#include "tavolin/effects/vintrel/vintrel_dialog.h"
#include "tests/tavolin/document/document_fixture.h"

#include "riplib/picture_database.h"

namespace
{

// Dialog 185; rows are counted from the top of a list.
struct VintrelDialogs : DocumentTest {
    static constexpr int16_t bar = 7, channels = 8, operators = 11, numbers = 17;

    VintrelDialogs()
    {
        const DialogPtr dialog = get_new_dialog_centered(185);
        corner = window_global_origin(dialog);
        for (int16_t item = 1; item <= 28; ++item)
            GetDialogItem(dialog, item, nullptr, nullptr, &places[size_t(item)]);
        DisposeDialog(dialog);
    }

    POINT On(int16_t item, int h, int v) const
    {
        const Rect& place = places[size_t(item)];
        return {corner.h + place.left + h, corner.v + place.top + v};
    }
    void Click(int16_t item) { shipped.screen.Click(On(item, 8, 8).x, On(item, 8, 8).y); }
    void DragToEnd(int16_t list, int row) { shipped.screen.Drag(On(list, 8, row * 16 + 8), On(bar, 600, 10)); }

    ShippedDialogs shipped;
    ShownPixels view{*document};
    Point corner = {};
    std::array<Rect, 29> places = {};
};

} // namespace

TEST_F(VintrelDialogs, PutProgramsTogetherByDragging)
{
    constexpr int16_t apply = 6;
    fill(*document, {0, 0, 400, 600}, 0x102030);
    DragToEnd(channels, 0);  // A red
    DragToEnd(operators, 0); // =
    DragToEnd(operators, 1); // +, which Backspace takes away
    shipped.screen.TypeKey(VK_BACK);
    DragToEnd(channels, 2); // A blue
    Click(apply);
    shipped.screen.TypeKey(VK_RETURN);
    const std::optional<VintrelChoice> choice = vintrel_dialog(VintrelTargets::Find);
    ASSERT_TRUE(choice);
    ASSERT_EQ(choice->program.size(), 4u);
    EXPECT_EQ(choice->program[2].type, VintrelType(int(VintrelType::FirstChannel) + 2));
    EXPECT_EQ(choice->program[3].type, VintrelType::End);
    EXPECT_EQ(document->pixels->GetPixel(100, 100) & 0xFFFFFF, 0x302030u);

    shipped.screen.TypeKey(VK_TAB); // brings the last one back
    shipped.screen.TypeKey(VK_RETURN);
    EXPECT_EQ(vintrel_dialog(VintrelTargets::Find)->program.size(), 4u);
    shipped.screen.TypeKey(VK_ESCAPE);
    EXPECT_FALSE(vintrel_dialog(VintrelTargets::Find));
}
