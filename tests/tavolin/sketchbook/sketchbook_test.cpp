#include "tavolin/sketchbook/sketchbook.h"

#include "riplib/picture_database.h"

#include "tavolin/base/content/features.h"
#include "tavolin/base/toolbox/alert_silence.h"
#include "tavolin/commands/document_commands.h"
#include "tavolin/document/modified.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/touch/tactiva_dialogs.h"
#include "tavolin/upcalls/sketchbook_files.h"
#include "tests/tavolin/app/scratch_folder.h"
#include "tests/tavolin/document/document_fixture.h"
#include "tests/tavolin/scripts/script_texts.h"
#include "tests/tavolin/views/document_window_fixture.h"

using namespace Drafton;

namespace
{

// The program's book, on its first page, beside a document of its own.
struct SketchbookOnScreen : DocumentOnScreen {
    SketchbookOnScreen()
    {
        {
            SketchbookSQLiteIO made;
            made.OpenBook(path, {60, 40, 0, 100, 0});
        }
        Feature::Instance().Remove("SDIApplication");
        EXPECT_TRUE(open_sketchbook_file(path));
    }
    ~SketchbookOnScreen() override
    {
        close_all_documents(false);
        Feature::Instance().UseCompiledNames();
    }

    static std::vector<std::wstring> Pages()
    {
        std::vector<std::wstring> ids;
        for (const NativePicturePromise& page : get_sketchbook().Pages().GetValue())
            ids.push_back(page.GetKey());
        return ids;
    }
    static void Paint(canvas& page, uint32_t colour)
    {
        page.pixels->pb_put(3, 3, 1, &colour);
        mark_document_modified(&page, true);
    }
    static void PaintOnPage(uint32_t colour) { Paint(*get_sketchbook().CurrentPicture(), colour); }
    static uint32_t PaintOfPage()
    {
        uint32_t colour = 0;
        get_sketchbook().CurrentPicture()->pixels->pb_get(3, 3, 1, &colour);
        return colour & 0xFFFFFF;
    }
    using Ids = std::vector<std::wstring>;

    void CopyFile() const { std::filesystem::copy_file(to_path(path), folder.path / "copy"); }
    void PutCopyInItsPlace() const { std::filesystem::rename(folder.path / "copy", to_path(path)); }
    // All that is painted in the file, from the first page to the last.
    std::vector<uint32_t> StoredPaint() const
    {
        SketchbookSQLiteIO stored;
        stored.OpenBook(path, {});
        std::vector<uint32_t> paint;
        for (size_t i = 0; i < stored.PageCount(); ++i) {
            const Owned<canvas> page(stored.LoadPage(stored.PageIdAt(i)));
            page->pixels->pb_get(3, 3, 1, &paint.emplace_back());
            paint.back() &= 0xFFFFFF;
        }
        return paint;
    }
    using Paints = std::vector<uint32_t>;

    ScratchFolder folder;
    AlertSilence silence;
    const std::wstring path = to_wide(folder.path / "Sketches.sktp");
    Sketchbook& book = get_sketchbook();
};

} // namespace

TEST_F(SketchbookOnScreen, KeepsWhatIsPaintedWhilePagesTurn)
{
    PaintOnPage(0x112233);
    ASSERT_TRUE(book.NewPage(true, true));
    PaintOnPage(0x445566);
    ASSERT_TRUE(book.NewPage(false, true));
    EXPECT_EQ(Pages(), (Ids{L"1", L"3", L"2"}));
    EXPECT_EQ(open_documents().size(), 2u) << "one page, and the document";
    ASSERT_TRUE(book.StepPage(true));
    EXPECT_EQ(PaintOfPage(), 0x445566u);
    ASSERT_TRUE(book.GoToPage(L"1"));
    EXPECT_EQ(PaintOfPage(), 0x112233u);

    std::vector<NativePicturePromise> turned = book.Pages().GetValue();
    std::ranges::reverse(turned);
    book.Pages().SetValue(turned); // as a list of the interface does
    SketchbookSQLiteIO stored;
    stored.OpenBook(path, {});
    EXPECT_EQ(stored.PageIdAt(0), L"2");
    EXPECT_EQ(stored.Page().GetValue(), L"1");
}

TEST_F(SketchbookOnScreen, TakesPagesOutAndStaysOnTheLast)
{
    EXPECT_FALSE(book.RemoveCurrentPage(false));
    ASSERT_TRUE(book.NewPage(true, true));
    EXPECT_TRUE(book.RemoveCurrentPage(false));
    EXPECT_EQ(Pages(), Ids{L"1"});
    EXPECT_EQ(page_of(book.CurrentPicture()), L"1");
    ASSERT_TRUE(book.DuplicatePage());
    EXPECT_EQ(Pages(), (Ids{L"1", L"2"}));
}

TEST_F(SketchbookOnScreen, ClosesWithItsPage)
{
    PaintOnPage(0x778899);
    ASSERT_TRUE(close_document(book.CurrentPicture()));
    EXPECT_FALSE(book.IsOpen());
    EXPECT_EQ(open_documents().size(), 1u);
    ASSERT_TRUE(open_sketchbook_file(path));
    EXPECT_EQ(PaintOfPage(), 0x778899u);

    EXPECT_TRUE(book.SaveAs(to_wide(folder.path / "Copy.sktp")));
    PaintOnPage(0x123456);
    EXPECT_TRUE(save_sketchbook(true));
    ASSERT_TRUE(open_sketchbook_file(path));
    EXPECT_EQ(PaintOfPage(), 0x778899u) << "the copy has its own pages";
}

TEST_F(SketchbookOnScreen, LeavesNoPictureBelowItWhereThereIsOneAtATime)
{
    ASSERT_TRUE(close_document(book.CurrentPicture()));
    ASSERT_EQ(open_documents(), std::vector{document});
    Feature::Instance().Add("SDIApplication");
    ASSERT_TRUE(open_sketchbook_file(path));
    EXPECT_EQ(open_documents(), std::vector{book.CurrentPicture()});
}

TEST_F(SketchbookOnScreen, IsSavedAgainWhereOthersRemovedIt)
{
    PaintOnPage(0x112233);
    ASSERT_TRUE(book.NewPage(true, true));
    const std::filesystem::path renamed = folder.path / "Renamed.sktp";
    std::filesystem::rename(to_path(path), renamed);
    EXPECT_TRUE(save_sketchbook(true)) << "all of it is still there";
    std::filesystem::rename(renamed, to_path(path));
    std::filesystem::remove(to_path(path));
    EXPECT_FALSE(save_sketchbook(true));
    PaintOnPage(0x445566);
    EXPECT_TRUE(book.SaveAs(path));
    ASSERT_TRUE(close_document(book.CurrentPicture()));
    ASSERT_TRUE(open_sketchbook_file(path));
    EXPECT_EQ(PaintOfPage(), 0x445566u);
    ASSERT_TRUE(book.StepPage(false));
    EXPECT_EQ(PaintOfPage(), 0x112233u);
}

// As sync tools and backups do that began to copy before.
TEST_F(SketchbookOnScreen, KeepsItsPagesWhenAnOlderCopyTakesThePlaceOfItsFile)
{
    PaintOnPage(0x111111);
    ASSERT_TRUE(book.NewPage(true, true));
    PaintOnPage(0x222222);
    ASSERT_TRUE(book.StepPage(false));
    CopyFile();
    PaintOnPage(0x111112);
    ASSERT_TRUE(book.NewPage(true, true));
    PaintOnPage(0x333333);
    ASSERT_TRUE(save_sketchbook(true));
    PutCopyInItsPlace();
    ASSERT_TRUE(book.StepPage(false));
    EXPECT_EQ(PaintOfPage(), 0x111112u);
    EXPECT_EQ(StoredPaint(), (Paints{0x111112, 0x333333, 0x222222}));

    CopyFile();
    PaintOnPage(0x111113);
    ASSERT_TRUE(book.StepPage(true));
    PutCopyInItsPlace();
    ASSERT_TRUE(close_document(book.CurrentPicture())) << "nothing was painted since";
    EXPECT_EQ(StoredPaint(), (Paints{0x111113, 0x333333, 0x222222}));
}

TEST_F(SketchbookOnScreen, KeepsWhatOthersPaintedInACopyThatTakesThePlaceOfItsFile)
{
    PaintOnPage(0x111111);
    ASSERT_TRUE(book.NewPage(true, true));
    ASSERT_TRUE(book.StepPage(false));
    CopyFile();
    {
        SketchbookSQLiteIO others;
        others.OpenBook(to_wide(folder.path / "copy"), {});
        const Owned<canvas> page(others.LoadPage(L"1"));
        Paint(*page, 0xAAAAAA);
        ASSERT_TRUE(others.SavePage(page.get(), {}, false));
    }
    PaintOnPage(0x222222);
    ASSERT_TRUE(save_sketchbook(true));
    PaintOnPage(0x333333);
    PutCopyInItsPlace();
    ASSERT_TRUE(save_sketchbook(true));
    EXPECT_EQ(Pages(), (Ids{L"1", L"3", L"2"}));
    EXPECT_EQ(StoredPaint(), (Paints{0xAAAAAA, 0x333333, 0xFFFFFF}));
    ASSERT_TRUE(book.StepPage(false));
    EXPECT_EQ(PaintOfPage(), 0xAAAAAAu);
}

TEST_F(SketchbookOnScreen, IsSavedAgainWhereItsFileLacksPages)
{
    PaintOnPage(0x111111);
    ASSERT_TRUE(book.NewPage(true, true));
    ASSERT_TRUE(close_document(book.CurrentPicture()));
    ASSERT_TRUE(open_sketchbook_file(path));
    PaintOnPage(0x222222);
    ASSERT_TRUE(save_sketchbook(true));
    SketchbookSQLiteIO().OpenBook(to_wide(folder.path / "copy"), {60, 40, 0, 100, 0});
    PutCopyInItsPlace();
    EXPECT_FALSE(save_sketchbook(true)) << "page 1 would be lost";
    book.Pages().SetValue({book.PromiseOf(L"2"), book.PromiseOf(L"1")});
    const std::filesystem::path trash = folder.path / "data/Trash";
    folder.Write("data/Trash", "no folder");
    EXPECT_FALSE(book.SaveAs(path)) << "what others put there would be lost";
    std::filesystem::remove(trash);
    EXPECT_TRUE(book.SaveAs(path));
    EXPECT_TRUE(std::filesystem::exists(trash / "files/Sketches.sktp"));
    EXPECT_EQ(StoredPaint(), (Paints{0x222222, 0x111111}));
    EXPECT_TRUE(save_sketchbook(true));
}

TEST_F(SketchbookOnScreen, StaysOpenWhenAnotherBookCannotBeRead)
{
    const std::wstring damaged = to_wide(folder.path / "Damaged.sktp");
    {
        SketchbookSQLiteIO made;
        made.OpenBook(damaged, {60, 40, 0, 100, 0});
    }
    {
        CppSQLite3DBUnicode db;
        db.Open(damaged);
        db.Execute("delete from book_params;");
    }
    EXPECT_FALSE(open_sketchbook_file(damaged));
    EXPECT_EQ(book.GetPath(), path);
    EXPECT_NE(book.CurrentPicture(), nullptr);
}

TEST_F(SketchbookOnScreen, SavesItsPageInTheTouchModeWithoutAFileOfItsOwn)
{
    PaintOnPage(0x224466);
    touch_save_command();
    EXPECT_FALSE(book.CurrentPicture()->modified);
    EXPECT_FALSE(book.CurrentPicture()->from_file);
}

TEST_F(SketchbookOnScreen, GoesBackToWhatTheBookHasOfAPage)
{
    PaintOnPage(0x224466);
    ASSERT_TRUE(save_sketchbook(true));
    PaintOnPage(0xAA0000);
    EXPECT_TRUE(revert_to_saved());
    EXPECT_EQ(PaintOfPage(), 0x224466u);
    EXPECT_EQ(open_documents().size(), 2u);
    EXPECT_TRUE(book.IsOpen());
}

// Else it would close the picture that it is played on, and with it the book.
TEST_F(SketchbookOnScreen, TurnsItsPagesInRecordingsWithoutClosingAPicture)
{
    session_init();
    ASSERT_TRUE(book.NewPage(true, true));
    const auto recorded = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
    recorded->live = true;
    ASSERT_TRUE(book.StepPage(false));
    EXPECT_TRUE(revert_to_saved());
    ASSERT_TRUE(book.DuplicatePage());
    const std::wstring other = to_wide(folder.path / "Other.sktp");
    {
        SketchbookSQLiteIO made;
        made.OpenBook(other, {60, 40, 0, 100, 0});
    }
    ASSERT_TRUE(open_sketchbook_file(other));
    recorded->live = false;
    session_finish(*recorded);
    const std::string text = text_of(*session_reopen(*recorded));
    EXPECT_EQ(text.find("close"), text.npos);
    EXPECT_EQ(text.find("(2)"), text.npos) << "a stored page has the name of the one that it replaces";
    play_script_now(session_reopen(*recorded), PlaybackMode::Script);
    EXPECT_TRUE(book.IsOpen());
}

TEST_F(SketchbookOnScreen, LetsAScriptGoOnWhosePageWasTurnedMeanwhile)
{
    session_init();
    const auto line = [](int v) {
        const std::string y = std::to_string(v);
        return "stroke_start\npnt x 5 y " + y + " time 0\npnt x 35 y " + y + " time 9\nstroke_end\n";
    };
    playback_start(script_of(line(10) + line(20)), PlaybackMode::Script);
    while (book.CurrentPicture()->history.undo.empty())
        playback_idle_step();
    pause_playback();
    while (is_script_playing())
        playback_idle_step();
    ASSERT_TRUE(book.NewPage(true, true));
    ASSERT_TRUE(book.StepPage(false));
    ASSERT_TRUE(book.RevertPage());
    resume_playback();
    while (is_script_playing())
        playback_idle_step();
    const auto paint_at = [this](int v) { return book.CurrentPicture()->pixels->GetPixel(v, 20) & 0xFF; };
    EXPECT_LT(paint_at(10), 128u);
    EXPECT_LT(paint_at(20), 128u);
}
