#include "dialog_fixture.h"

#include "tavolin/layers/layer_margins.h"
#include "tavolin/sketchbook/page_dialogs.h"
#include "tavolin/sketchbook/page_settings.h"
#include "tavolin/transforms/resize_dialog.h"
#include "tests/tavolin/document/document_fixture.h"

namespace
{

struct SizeDialogs : DialogsOnScreen {
    // In the field that is selected when the dialog opens. When it is refused, a message has to be answered first.
    void TypeSize(const std::wstring& text)
    {
        screen.TypeKey(VK_BACKSPACE);
        screen.TypeText(text);
        screen.TypeKey(VK_RETURN);
    }
};

TEST_F(SizeDialogs, TakeNothingThatIsNoSize)
{
    ASSERT_TRUE(RIP_instance().init());
    const Owned<canvas> document(new_document(50, 100, "", 0xFFFFFF, false));
    Drafton::SketchbookSQLiteIO book;
    book.Params() = {600, 400, 0, 100, 0};
    for (const wchar_t* const text : {L"1,200", L"", L"99999999", L"wide"}) {
        CanvasMargins margins;
        TypeSize(text);
        screen.TypeKey(VK_RETURN);
        TypeSize(L"110");
        EXPECT_TRUE(ask_canvas_margins(*document, margins));
        EXPECT_EQ(margins.left + margins.right, 10) << "the field waits for another number";

        Drafton::NewPageBookDialogData page(&book);
        TypeSize(text);
        screen.TypeKey(VK_RETURN);
        TypeSize(L"110");
        EXPECT_TRUE(Drafton::run_new_page_dialog(page));
        EXPECT_EQ(page.Params().width, 110);
    }
}

} // namespace
