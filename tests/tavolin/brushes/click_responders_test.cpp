#include "tavolin/base/binding/click_responder.h"
#include "tavolin/brushes/brush_values.h"
#include "tests/tavolin/painting/painter.h"

using ClickResponders = Painter;

TEST_F(ClickResponders, TakeTheTextOfTheButton)
{
    struct SizeButton : DataBinding::IClickSender {
        std::wstring GetValueText() const override { return L"24"; }
    };
    DataBinding::Event click(DataBinding::EventKind::Click);
    ASSERT_TRUE(DataBinding::bind_event_to_responder("event-responder:brush-size-selector-click", click));
    const SizeButton button;
    click.Fire(intptr_t(&button));
    EXPECT_EQ(brush_radius(), 12);
}
