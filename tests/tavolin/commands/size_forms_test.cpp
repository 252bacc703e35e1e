#include "platform/windows/input.h"
#include "tavolin/base/binding/source_registry.h"
#include "tavolin/commands/new_document_dialog.h"
#include "tavolin/commands/new_documents.h"
#include "tavolin/commands/size_forms.h"
#include "tavolin/layers/layer_margins.h"
#include "tests/tavolin/document/document_fixture.h"
#include "tests/tavolin/framework/layout_windows.h"

using DataBinding::find_source;
using DataBinding::set_source_value;

namespace
{

struct SizeForms : LayoutWindows {
    // What the painter does once the dialog is open; it ends with `key`.
    void Then(std::function<void()> act, int key = VK_RETURN)
    {
        screen.WhenWaiting([this, act = std::move(act), key, done = false]() mutable {
            if (std::exchange(done, true))
                return false;
            act();
            screen.TypeKey(key, key == VK_RETURN ? L"\r" : L"");
            return true;
        });
    }
};

TEST_F(SizeForms, PortraitExchangesTheSidesOfANewPicture)
{
    NewDocumentSettings settings;
    NewDocumentChoice choice;
    const auto fill = [] {
        set_source_value<float>("Dialog-FileNew-Width", 800);
        set_source_value<float>("Dialog-FileNew-Height", 600);
        set_source_value<bool>("Dialog-FileNew-Orientation", false);
        set_source_value<int16_t>("Dialog-FileNew-DimUnit", 1);
        set_source_value<std::wstring>("Dialog-FileNew-Name", L"Portrait");
    };
    Then(fill, VK_ESCAPE);
    EXPECT_FALSE(run_file_new_dialog(settings, choice));
    EXPECT_EQ(settings.width, NewDocumentSettings().width);
    Then(fill);
    ASSERT_TRUE(run_file_new_dialog(settings, choice));
    EXPECT_EQ(settings.width, 600);
    EXPECT_EQ(settings.height, 800);
    EXPECT_EQ(settings.width_unit, 2);
    EXPECT_EQ(choice.name, TNxStringUTF8(L"Portrait"));
}

TEST_F(SizeForms, UnitsOnlyChangeHowLengthsRead)
{
    LengthFormatters lengths(2);
    lengths.SetResolution(300);
    DataBinding::DataSource<int32_t> width("", 600 * 65536);
    EXPECT_EQ(lengths.For(1)->Format(width), L"2.00");
    EXPECT_EQ(lengths.For(2)->Format(width), L"5.08");
    lengths.For(1)->Parse(L"1.5", width);
    EXPECT_EQ(width.GetValue(), 450 * 65536);
    lengths.For(1)->Parse(L"40", width);
    EXPECT_EQ(width.GetValue(), 5100 * 65536);
    EXPECT_EQ(lengths.For(3), nullptr);
}

TEST_F(SizeForms, ACanvasGrowsAtBothSides)
{
    ASSERT_TRUE(RIP_instance().init());
    const Owned<canvas> document(new_document(50, 100, "", 0xFFFFFF, false));
    CanvasMargins margins;
    Then([] { set_source_value<int32_t>("Dialog-CanvasSize-NewWidth", 105 * 65536); });
    ASSERT_TRUE(canvas_size_dialog(*document, margins));
    EXPECT_EQ(margins.left, 2);
    EXPECT_EQ(margins.right, 3);
    EXPECT_EQ(margins.top + margins.bottom, 0);
}

} // namespace
