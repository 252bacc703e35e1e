#include "tavolin/welcome/welcome_book.h"

#include "platform/toolbox/menus.h"
#include "platform/windows/window.h"
#include "tavolin/base/toolbox/alert_silence.h"
#include "tavolin/base/windows/program_windows.h"
#include "tavolin/framework/core/item_factory.h"
#include "tavolin/upcalls/window_procedures.h"
#include "tests/tavolin/views/document_window_fixture.h"

// Another program hands a file over while the painter still looks at the book.
TEST_F(DocumentOnScreen, TheWelcomeBookMakesWayForAFile)
{
    const AlertSilence silence;
    close_all_documents(false);
    bool is_in_the_way = false;
    run_after_event([&] {
        ASSERT_TRUE(welcome_book());
        handle_dropped_files(new DroppedFiles{{L"/nowhere/Bird.rif"}, {}});
        run_after_event([&] {
            is_in_the_way = welcome_book();
            close_welcome_book();
        });
    });
    answer_welcome_book_message(WPARAM(WelcomePage::Welcome), true);
    screen.Advance(1); // what was to run after the event does
    screen.RunUntilIdle();
    EXPECT_FALSE(is_in_the_way);
    EXPECT_TRUE(open_documents().empty()) << "there is one to come";
    open_dropped_files();
    EXPECT_EQ(open_documents().size(), 1u) << "it was none, so there is paper";
}

// A main window, where the book comes when its message is handled.
struct WelcomeOnScreen : DocumentOnScreen {
    WelcomeOnScreen()
    {
        constexpr wchar_t name[] = L"welcomes the painter";
        WindowClass description;
        description.name = name;
        description.procedure = [](HWND window, UINT message, WPARAM wparam, LPARAM lparam) -> LRESULT {
            if (message != kWelcomeBookMessage)
                return DefWindowProcW(window, message, wparam, lparam);
            answer_welcome_book_message(wparam, lparam);
            return 0;
        };
        RegisterClass(description);
        program_windows().main =
            CreateWindowExW(0, name, L"", WS_POPUP | WS_VISIBLE, 0, 0, 600, 500, nullptr, 0, nullptr, nullptr);
        show_welcome_book_soon(WelcomePage::Welcome);
    }
    ~WelcomeOnScreen() override
    {
        DestroyWindow(program_windows().main);
        program_windows().main = nullptr;
    }
};

// Whoever is quick opens one before the book is there.
TEST_F(WelcomeOnScreen, ComesWhenAnOpenMenuHasClosed)
{
    const MenuHandle menu = NewMenuUnicode(200, L"File");
    MacAppendMenu(menu, reinterpret_cast<ConstPascal>("\3New"));
    MacInsertMenu(menu, -1);
    bool has_come = false;
    run_after_event([&] {
        has_come = welcome_book();
        close_welcome_book();
    });
    EXPECT_EQ(PopUpMenuSelect(menu, 200, 200, 0), 0);
    EXPECT_FALSE(has_come);
    screen.RunUntilIdle();
    EXPECT_TRUE(has_come);
    DisposeMenu(menu);
}

TEST_F(WelcomeOnScreen, KeepsPressesFromThePictureAlsoWhileTheProgramChangesItsSize)
{
    HWND pressed = nullptr;
    run_after_event([&] {
        ASSERT_TRUE(welcome_book());
        MoveWindow(program_windows().main, 0, 0, 500, 400, true);
        const POINT place = OnScreen(500, 200);
        screen.MoveMouse(place.x, place.y);
        screen.PressButton(VK_LBUTTON);
        run_after_event([&] {
            pressed = GetCapture();
            close_welcome_book();
        });
    });
    screen.RunUntilIdle();
    EXPECT_EQ(pressed, nullptr);
    screen.ReleaseButton(VK_LBUTTON);
    screen.RunUntilIdle();
}
