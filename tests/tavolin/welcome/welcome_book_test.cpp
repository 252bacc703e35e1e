#include "tavolin/welcome/welcome_book.h"

#include "tavolin/base/toolbox/alert_silence.h"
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
