#include "dialog_fixture.h"

#include "tavolin/layers/document_info.h"
#include "tavolin/layers/layer_attributes.h"
#include "tavolin/layers/layer_masking.h"
#include "tavolin/undo/undo_commands.h"
#include "tests/tavolin/document/document_fixture.h"

namespace
{

struct LayerDialogs : DocumentTest, ShippedDialogs {
    ~LayerDialogs() override { set_current_document(nullptr); }

    void Fill(std::initializer_list<const wchar_t*> fields)
    {
        for (const wchar_t* const text : fields) {
            screen.TypeText(text);
            screen.TypeKey(VK_TAB);
        }
    }

    layer* const object = add_layer({10, 20, 60, 90});
    const std::wstring long_address = L"https://example.org/" + std::wstring(300, L'a');
};

TEST_F(LayerDialogs, NameMoveAndLinkALayerInOneStep)
{
    object->name = L"Layer 1";
    Fill({L"Sky", L"12", L"-5", L"there"});
    screen.TypeKey(VK_RETURN);
    ASSERT_TRUE(edit_layer_attributes(*document, *object));
    EXPECT_EQ(object->name.GetWide(), std::wstring(L"Sky"));
    EXPECT_EQ(object->bounds, (Rect{12, -5, 62, 65}));
    EXPECT_EQ(object->link_url.GetWide(), std::wstring(L"there"));
    EXPECT_EQ(get_layer_masking_mode(object), LayerMasking::Used);

    object->flags |= cruiser_flag::hidden; // which makes no step
    undo_last(false);
    EXPECT_EQ(object->name.GetWide(), std::wstring(L"Layer 1"));
    EXPECT_EQ(object->bounds, (Rect{10, 20, 60, 90}));
    EXPECT_EQ(object->link_url.Length(), 0);
    EXPECT_TRUE(object->IsHidden());
}

TEST_F(LayerDialogs, ChangeTheMaskingInTheSameStep)
{
    constexpr int16_t ignored = 18;
    object->name = L"Layer 1";
    Fill({L"Sky"});
    Answer({ignored}, VK_RETURN);
    ASSERT_TRUE(edit_layer_attributes(*document, *object));
    EXPECT_EQ(object->name.GetWide(), std::wstring(L"Sky"));
    EXPECT_EQ(get_layer_masking_mode(object), LayerMasking::Ignored);
    undo_last(false);
    EXPECT_EQ(object->name.GetWide(), std::wstring(L"Layer 1"));
    EXPECT_EQ(get_layer_masking_mode(object), LayerMasking::Used);
    EXPECT_TRUE(document->history.undo.empty());
}

TEST_F(LayerDialogs, WaitForANumberAndMayBeCancelled)
{
    object->name = L"Layer 1";
    Fill({L"Sky", L"far up"});
    screen.TypeKey(VK_RETURN);
    screen.TypeKey(VK_RETURN); // answers the message
    screen.TypeKey(VK_ESCAPE);
    EXPECT_FALSE(edit_layer_attributes(*document, *object));
    EXPECT_EQ(object->name.GetWide(), std::wstring(L"Layer 1"));
    EXPECT_TRUE(document->history.undo.empty());
}

TEST_F(LayerDialogs, LeaveWhatWasNotChanged)
{
    object->name = L"Layer 1";
    object->link_url = long_address;
    screen.TypeKey(VK_RETURN);
    ASSERT_TRUE(edit_layer_attributes(*document, *object));
    EXPECT_TRUE(document->history.undo.empty());
}

TEST_F(LayerDialogs, KeepAllOfALongAddressThatIsChanged)
{
    const auto add_a_letter = [this] {
        screen.TypeKey(VK_END);
        screen.TypeText(L"b");
        screen.TypeKey(VK_RETURN);
    };
    object->name = L"Layer 1";
    object->link_url = document->link_url = long_address;
    for (int i = 0; i < 3; ++i)
        screen.TypeKey(VK_TAB);
    add_a_letter();
    ASSERT_TRUE(edit_layer_attributes(*document, *object));
    EXPECT_EQ(object->link_url.GetWide(), long_address + L"b");
    add_a_letter();
    document_info_dialog();
    EXPECT_EQ(document->link_url.GetWide(), long_address + L"b");
}

} // namespace
