#include "platform/toolbox/events.h"
#include "tavolin/scripts/undo_commands.h"
#include "tavolin/text/text_layers.h"
#include "tavolin/text/text_object.h"
#include "tavolin/text/text_settings.h"
#include "tavolin/text/text_typing.h"
#include "tavolin/views/current_tool.h"
#include "tests/tavolin/views/document_window_fixture.h"

namespace
{

struct TextDrags : DocumentOnScreen {
    TextDrags() { FlushEvents(everyEvent, 0); } // no loop has taken what other tests left
    ~TextDrags() override { new_tool(ToolKind::Brush); }
};

} // namespace

TEST_F(TextDrags, TurnTheCurveAndBack)
{
    text_cruiser* const layer = add_text_layer(*document, {200 << 16, 150 << 16});
    for (const wchar_t letter : std::wstring(L"Turning"))
        text_layer_insert(document, letter);
    change_text_style([](text_style& style) { style.curve_mode = CurveMode::Turning; });
    new_tool(ToolKind::LayerAdjuster);
    screen.RunUntilIdle();

    const auto end = [&] { return layer->text->curve.Nodes().back().end; };
    const text_point before = end();
    const Rect bounds = layer->bounds;
    screen.PressKey(VK_CONTROL);
    Drag({bounds.bottom, bounds.right}, {int16_t(bounds.bottom + 60), bounds.right});
    screen.ReleaseKey(VK_CONTROL);
    EXPECT_GT((end() - before).Length(), 5);
    undo_last(false);
    EXPECT_LT((end() - before).Length(), 0.01);
    EXPECT_EQ(layer->bounds, bounds);
}
