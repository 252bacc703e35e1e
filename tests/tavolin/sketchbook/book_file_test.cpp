#include "tavolin/sketchbook/book_file.h"

#include "tavolin/base/pictures/native_picture.h"
#include "tavolin/base/toolbox/alert_silence.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/modified.h"
#include "tests/tavolin/app/scratch_folder.h"
#include "tests/tavolin/app/short_files.h"
#include "tests/tavolin/document/document_fixture.h"

#include <fcntl.h>
#include <map>
#include <numeric>
#include <random>
#include <sqlite3.h>
#include <sys/mount.h>
#include <unistd.h>

using namespace Drafton;

namespace
{

namespace fs = std::filesystem;

const BookParams small_pages = {60, 40, 0, 100, 0};

struct SketchbookFile : testing::Test {
    std::wstring Path(const char* name = "Kätzchen.sktp") const { return to_wide(folder.path / name); }

    static Owned<canvas> Painted(uint32_t colour)
    {
        Owned<canvas> picture(new_document(40, 60, L"", colour, false));
        return picture;
    }
    static uint32_t ColourOf(canvas* picture)
    {
        uint32_t colour = 0;
        composite_row(picture, 3, 3, 1, &colour);
        return colour & 0xFFFFFF;
    }

    // Pages 1, 2 and 3 in red, green and blue.
    void MakeBook(SketchbookSQLiteIO& book) const { MakeBook(book, Path()); }
    static void MakeBook(SketchbookSQLiteIO& book, const std::wstring& path)
    {
        book.OpenBook(path, small_pages);
        std::vector<NativePicturePromise> pages;
        for (const uint32_t colour : {0xFF0000, 0x00FF00, 0x0000FF}) {
            const TNxStringUTF8 id = book.NextPageId();
            EXPECT_TRUE(book.SavePage(Painted(colour).get(), id, false));
            pages.push_back(book.PromiseOf(id));
        }
        book.Pages().SetValue(pages);
        EXPECT_TRUE(book.SaveBook());
    }
    static std::vector<std::wstring> PagesOf(SketchbookSQLiteIO& book)
    {
        std::vector<std::wstring> ids;
        for (size_t i = 0; i < book.PageCount(); ++i)
            ids.push_back(book.PageIdAt(i));
        return ids;
    }
    using Ids = std::vector<std::wstring>;

    ScratchFolder folder;
    AlertSilence silence;
};

} // namespace

TEST_F(SketchbookFile, KeepsPagesTheirOrderAndSettings)
{
    {
        SketchbookSQLiteIO book;
        MakeBook(book);
        book.Page().SetValue(L"2");
        book.Params().dimension_unit = 2;
        std::vector<NativePicturePromise> pages = book.Pages().GetValue();
        std::swap(pages[0], pages[2]);
        book.Pages().SetValue(pages);
        EXPECT_TRUE(book.SaveBook());
    }
    SketchbookSQLiteIO book;
    book.OpenBook(Path(), {});
    EXPECT_EQ(PagesOf(book), (Ids{L"3", L"2", L"1"}));
    EXPECT_EQ(book.Page().GetValue(), L"2");
    EXPECT_EQ(book.Params(), (BookParams{60, 40, 2, 100, 0}));
    EXPECT_EQ(ColourOf(Owned<canvas>(book.LoadPage(L"3")).get()), 0x0000FFu);
    NativePicturePromise first = book.Pages().GetValue()[0];
    ASSERT_TRUE(first.Get());
    EXPECT_EQ(first.Get()->Width(), 60);
    EXPECT_FALSE(fs::exists(folder.path / "Kätzchen.sktp-journal"));
}

TEST_F(SketchbookFile, KeepsRemovedPagesInTheTrashAndGivesNoNumberTwice)
{
    SketchbookSQLiteIO book;
    MakeBook(book);
    EXPECT_TRUE(book.RemovePage(L"2"));
    EXPECT_EQ(book.HasPage(L"2"), SketchbookSQLiteIO::Stored::No);
    EXPECT_FALSE(book.LoadPreview(L"2"));
    EXPECT_EQ(book.NextPageId(), L"4");
    EXPECT_EQ(std::distance(fs::directory_iterator(folder.path / "data/Trash/files"), {}), 1);
    SketchbookSQLiteIO others;
    others.OpenBook(Path(), {});
    EXPECT_TRUE(others.RemovePage(L"3"));
    EXPECT_EQ(book.NextPageId(), L"4") << "it is still listed here";
}

TEST_F(SketchbookFile, NewPicturesOfAPageReplaceTheOldOnes)
{
    SketchbookSQLiteIO book;
    MakeBook(book);
    NativePicturePromise before = book.Pages().GetValue()[1];
    ASSERT_TRUE(before.Get());
    const Owned<canvas> page(book.LoadPage(L"2"));
    ASSERT_TRUE(page);
    EXPECT_TRUE(book.SavePage(page.get(), {}, true)) << "has no changes";
    page->pixels->pb_put(3, 3, 1, std::vector<uint32_t>{0x123456}.data());
    mark_document_modified(page.get(), true);
    EXPECT_TRUE(book.SavePage(page.get(), {}, true));
    EXPECT_FALSE(page->modified);
    EXPECT_EQ(ColourOf(Owned<canvas>(book.LoadPage(L"2")).get()), 0x123456u);
    EXPECT_NE(NativePicturePromise(book.Pages().GetValue()[1]).Get(), before.Get());
}

TEST_F(SketchbookFile, LosesNothingWhenItCannotBeWritten)
{
    SketchbookSQLiteIO book;
    MakeBook(book);
    const Owned<canvas> page(book.LoadPage(L"1"));
    CppSQLite3DBUnicode other;
    other.Open(Path());
    other.Execute("alter table image_data rename to elsewhere;");
    mark_document_modified(page.get(), true);
    EXPECT_FALSE(book.SavePage(page.get(), {}, true));
    EXPECT_TRUE(page->modified);
    other.Execute("alter table elsewhere rename to image_data;");
    EXPECT_EQ(ColourOf(Owned<canvas>(book.LoadPage(L"1")).get()), 0xFF0000u);
    EXPECT_TRUE(book.SavePage(page.get(), {}, true));
}

// As sync tools and backups do.
TEST_F(SketchbookFile, GoesOnInAFileThatOthersPutInItsPlace)
{
    SketchbookSQLiteIO book;
    MakeBook(book);
    const fs::path file = to_path(Path()), other = folder.path / "other";
    const Owned<canvas> page(book.LoadPage(L"2"));
    const auto save_page = [&](uint32_t colour) {
        page->pixels->pb_put(3, 3, 1, &colour);
        mark_document_modified(page.get(), true);
        return book.SavePage(page.get(), {}, false);
    };
    fs::copy_file(file, other);
    fs::rename(other, file);
    EXPECT_TRUE(save_page(0x123456));

    fs::copy_file(file, other);
    fs::rename(other, file);
    book.Pages().SetValue({book.PromiseOf(L"3"), book.PromiseOf(L"2"), book.PromiseOf(L"1")});
    EXPECT_TRUE(book.SaveBook());
    {
        SketchbookSQLiteIO there;
        there.OpenBook(Path(), {});
        EXPECT_EQ(PagesOf(there), (Ids{L"3", L"2", L"1"}));
        EXPECT_EQ(ColourOf(Owned<canvas>(there.LoadPage(L"2")).get()), 0x123456u);
    }

    SketchbookSQLiteIO later;
    later.OpenBook(Path(), {});
    SketchbookSQLiteIO().OpenBook(to_wide(other), small_pages);
    fs::rename(other, file);
    EXPECT_TRUE(later.SaveBook()) << "nothing was painted in it";
    const Owned<canvas> last(later.LoadPage(L"3"));
    mark_document_modified(last.get(), true);
    EXPECT_FALSE(later.SavePage(last.get(), {}, false)) << "it lacks the other pages";
    EXPECT_TRUE(later.CopyBookTo(Path("all.sktp")));
    SketchbookSQLiteIO all;
    all.OpenBook(Path("all.sktp"), {});
    EXPECT_EQ(all.PageCount(), 3u);
}

// As a stick that is carried about: what is open on it when it is pulled out may stay unreadable for good.
TEST_F(SketchbookFile, GoesOnOnADiskThatWasAwayAndPaintedInElsewhere)
{
    const fs::path disk = folder.path / "disk", file = disk / "Book.sktp", elsewhere = folder.path / "elsewhere";
    fs::create_directory(disk);
    const auto plug_in = [&] { return mount("disk", disk.c_str(), "tmpfs", 0, nullptr) == 0; };
    const auto pull_out = [&] { umount2(disk.c_str(), MNT_DETACH); };
    const auto paint = [](SketchbookSQLiteIO& book, const wchar_t* id, uint32_t colour) {
        const Owned<canvas> page(book.LoadPage(id));
        if (!page)
            return false;
        page->pixels->pb_put(3, 3, 1, &colour);
        mark_document_modified(page.get(), true);
        return book.SavePage(page.get(), {}, false);
    };
    for (const bool stays_readable : {true, false}) {
        if (!plug_in())
            GTEST_SKIP() << "needs somebody who may mount disks";
        {
            SketchbookSQLiteIO made;
            MakeBook(made, to_wide(file));
        }
        SketchbookSQLiteIO book;
        book.OpenBook(to_wide(file), {});
        EXPECT_TRUE(paint(book, L"1", 0x111111));
        fs::copy_file(file, elsewhere, fs::copy_options::overwrite_existing);
        {
            SketchbookSQLiteIO others;
            others.OpenBook(to_wide(elsewhere), {});
            EXPECT_TRUE(paint(others, L"1", 0x123456));
            EXPECT_TRUE(stays_readable || others.RemovePage(L"3"));
        }
        const int unreadable = open(disk.c_str(), O_RDONLY);
        std::error_code error;
        for (const fs::directory_entry& opened : fs::directory_iterator("/proc/self/fd"))
            if (!stays_readable && fs::read_symlink(opened, error) == file)
                dup2(unreadable, std::stoi(opened.path().filename()));
        close(unreadable);
        pull_out();
        EXPECT_TRUE(plug_in());
        fs::copy_file(elsewhere, file);
        EXPECT_TRUE(paint(book, L"2", 0x654321)) << stays_readable;
        {
            SketchbookSQLiteIO stored;
            stored.OpenBook(to_wide(file), {});
            EXPECT_EQ(ColourOf(Owned<canvas>(stored.LoadPage(L"1")).get()), 0x123456u) << stays_readable;
            EXPECT_EQ(ColourOf(Owned<canvas>(stored.LoadPage(L"2")).get()), 0x654321u) << stays_readable;
        }
        pull_out();
    }
}

TEST_F(SketchbookFile, TakesLargePagesAlongWhenAnOlderCopyTakesItsPlace)
{
    constexpr int side = 1000; // noise of that size is more than SQLite keeps in memory
    std::minstd_rand noise;
    std::vector<uint32_t> row(side);
    std::vector<Owned<canvas>> pages;
    SketchbookSQLiteIO book;
    book.OpenBook(Path(), small_pages);
    for (const wchar_t* const id : {L"1", L"2"})
        EXPECT_TRUE(book.SavePage(pages.emplace_back(new_document(side, side, L"", 0, false)).get(), id, false));
    const fs::path file = to_path(Path()), copy = folder.path / "copy";
    fs::copy_file(file, copy);
    for (const Owned<canvas>& page : pages) {
        for (int y = 0; y < side; ++y) {
            std::ranges::generate(row, [&] { return noise() & 0xFFFFFF; });
            page->pixels->pb_put(y, 0, side, row.data());
        }
        mark_document_modified(page.get(), true);
        EXPECT_TRUE(book.SavePage(page.get(), {}, false));
    }
    fs::rename(copy, file);
    {
        const ShortFiles full(fs::file_size(file) + 1'000'000);
        EXPECT_FALSE(book.SaveBook());
    }
    EXPECT_FALSE(fs::exists(folder.path / "Kätzchen.sktp-journal")) << "it would damage the next file there";
    EXPECT_TRUE(book.SaveBook());
    SketchbookSQLiteIO stored;
    stored.OpenBook(Path(), {});
    for (const Owned<canvas>& page : pages)
        EXPECT_EQ(ColourOf(Owned<canvas>(stored.LoadPage(page_of(page.get()))).get()), ColourOf(page.get()));
}

// The first try finds the page changed by others, the second does not.
TEST_F(SketchbookFile, KeepsAPagesNumberWhenItIsWrittenASecondTime)
{
    SketchbookSQLiteIO book;
    MakeBook(book);
    const fs::path file = to_path(Path()), former = folder.path / "former";
    const Owned<canvas> page(book.LoadPage(L"2"));
    const auto save_page = [](SketchbookSQLiteIO& into, canvas* changed, uint32_t colour) {
        changed->pixels->pb_put(3, 3, 1, &colour);
        mark_document_modified(changed, true);
        return into.SavePage(changed, {}, false);
    };
    fs::copy_file(file, former);
    {
        SketchbookSQLiteIO others;
        others.OpenBook(Path(), {});
        EXPECT_TRUE(save_page(others, Owned<canvas>(others.LoadPage(L"2")).get(), 0x654321));
    }
    fs::rename(former, file);
    EXPECT_TRUE(save_page(book, page.get(), 0x123456));
    SketchbookSQLiteIO there;
    there.OpenBook(Path(), {});
    EXPECT_EQ(PagesOf(there), (Ids{L"1", L"2", L"3"}));
    EXPECT_EQ(ColourOf(Owned<canvas>(there.LoadPage(L"2")).get()), 0x123456u);
}

// An unfinished change that it names another file for, which SQLite would delete once the change is taken back.
static std::string journal_naming(const std::string& file, uint32_t pages, uint32_t page_size)
{
    const std::string magic = "\xD9\xD5\x05\xF9\x20\xA1\x63\xD7";
    const auto number = [](uint32_t value) {
        return std::string{char(value >> 24), char(value >> 16), char(value >> 8), char(value)};
    };
    constexpr uint32_t sector = 512, lock_place = 0x40000000;
    std::string journal = magic + number(0) + number(0) + number(pages) + number(sector) + number(page_size);
    journal.resize(sector);
    const uint32_t sum = std::accumulate(file.begin(), file.end(), 0u);
    return journal + number(lock_place / page_size + 1) + file + number(uint32_t(file.size())) + number(sum) + magic;
}

TEST_F(SketchbookFile, DeletesNoFileThatAJournalNames)
{
    {
        SketchbookSQLiteIO book;
        MakeBook(book);
    }
    folder.Write("My drawing.riff", "drawing");
    constexpr uint32_t page_size = 4096;
    const auto pages = uint32_t(fs::file_size(folder.path / "Kätzchen.sktp") / page_size);
    folder.Write("Kätzchen.sktp-journal", journal_naming(folder.path / "My drawing.riff", pages, page_size));
    SketchbookSQLiteIO book;
    book.OpenBook(Path(), {});
    EXPECT_EQ(book.PageCount(), 3u);
    EXPECT_FALSE(fs::exists(folder.path / "Kätzchen.sktp-journal"));
    EXPECT_EQ(folder.Read("My drawing.riff"), "drawing");
}

TEST_F(SketchbookFile, KeepsAllThatTwoProgramsAddAndPaint)
{
    SketchbookSQLiteIO here, there;
    MakeBook(here);
    there.OpenBook(Path(), {});
    const auto paint_second_page = [](SketchbookSQLiteIO& book, uint32_t colour) {
        Owned<canvas> page(book.LoadPage(L"2"));
        page->pixels->pb_put(3, 3, 1, &colour);
        mark_document_modified(page.get(), true);
        return page;
    };
    const Owned<canvas> ours = paint_second_page(here, 0x111111), theirs = paint_second_page(there, 0x222222);
    here.Page().SetValue(L"2");
    EXPECT_TRUE(there.SavePage(theirs.get(), {}, false));
    const Owned<canvas> added = Painted(0x333333);
    EXPECT_TRUE(there.SavePage(added.get(), L"4", false));
    there.Pages().SetValue(
        {there.PromiseOf(L"4"), there.PromiseOf(L"1"), there.PromiseOf(L"2"), there.PromiseOf(L"3")});
    EXPECT_TRUE(there.SaveBook());
    EXPECT_TRUE(here.SaveBook());
    there.LoadBook();
    EXPECT_EQ(PagesOf(there), (Ids{L"4", L"1", L"2", L"3"})) << "nothing was changed here";

    EXPECT_TRUE(here.SavePage(ours.get(), {}, false));
    EXPECT_EQ(PagesOf(here), (Ids{L"1", L"2", L"5", L"3"}));
    EXPECT_EQ(here.Page().GetValue(), L"5");
    const Owned<canvas> second = Painted(0x444444);
    EXPECT_TRUE(here.SavePage(second.get(), L"4", false)) << "a number that was free when it was asked for";
    EXPECT_EQ(page_of(second.get()), L"6");
    EXPECT_TRUE(here.SaveBook());
    there.LoadBook();
    EXPECT_EQ(PagesOf(there), (Ids{L"1", L"2", L"5", L"3", L"4", L"6"}));
    const std::map<std::wstring, uint32_t> painted = {{L"2", 0x222222}, {L"4", 0x333333}, {L"5", 0x111111}};
    for (const auto& [id, colour] : painted)
        EXPECT_EQ(ColourOf(Owned<canvas>(there.LoadPage(id)).get()), colour) << w_to_utf8(id);
}

TEST_F(SketchbookFile, ReplacesOnlyWhatIsNoSketchbook)
{
    folder.Write("Kätzchen.sktp", std::string(5000, 'x'));
    {
        SketchbookSQLiteIO book;
        book.OpenBook(Path(), small_pages);
        EXPECT_EQ(book.PageCount(), 0u);
        EXPECT_EQ(book.Page().GetValue(), L"1");
    }
    EXPECT_EQ(folder.Read("Kätzchen.sktp.invalid").size(), 5000u);

    SketchbookSQLiteIO nowhere;
    EXPECT_THROW(nowhere.OpenBook(Path("missing/book.sktp"), small_pages), CppSQLite3Exception);
    EXPECT_FALSE(nowhere.IsOpen());
}

TEST_F(SketchbookFile, BelievesNoDamagedList)
{
    {
        SketchbookSQLiteIO book;
        MakeBook(book);
    }
    {
        CppSQLite3DBUnicode db;
        db.Open(Path());
        db.Execute("insert into page_order values(2); insert into page_order values(-5);"
                   "insert into page_order values('../x'); update book_params set width=70000, resolution=0;");
    }
    SketchbookSQLiteIO book;
    book.OpenBook(Path(), {});
    EXPECT_EQ(PagesOf(book), (Ids{L"1", L"2", L"3"}));
    EXPECT_EQ(book.Params().width, default_page_width());
    EXPECT_GT(book.Params().resolution, 0);
}

TEST_F(SketchbookFile, CopiesItselfWhereNothingIs)
{
    SketchbookSQLiteIO book, copy;
    MakeBook(book);
    EXPECT_TRUE(book.CopyBookTo(Path("copy.sktp")));
    EXPECT_FALSE(book.CopyBookTo(Path("copy.sktp")));
    copy.OpenBook(Path("copy.sktp"), {});
    book.TakeOver(copy);
    EXPECT_EQ(PagesOf(book), (Ids{L"1", L"2", L"3"}));
    EXPECT_EQ(book.GetPath(), Path("copy.sktp"));
    EXPECT_TRUE(book.SaveBook());
}

TEST(Database, TellsWhatWentWrong)
{
    CppSQLite3DB db;
    EXPECT_THROW(db.Execute("select 1"), CppSQLite3Exception);
    db.Open(":memory:");
    db.Execute("create table pages( id decimal );");
    EXPECT_TRUE(db.HasTable("pages"));
    EXPECT_FALSE(db.HasTable("it's"));
    EXPECT_EQ(db.QueryInt("select max(id) from pages"), 0);
    try {
        db.Execute("select 1 from sheets");
        ADD_FAILURE();
    } catch (const CppSQLite3Exception& error) {
        EXPECT_STREQ(error.Message(), "SQLITE_ERROR[1]: no such table: sheets");
    }
    CppSQLite3Statement insert = db.Prepare("insert into pages values( ? );");
    try {
        insert.BindInt(2, 5);
        ADD_FAILURE();
    } catch (const CppSQLite3Exception& error) {
        EXPECT_STREQ(error.Message(), "SQLITE_RANGE[25]: Error binding int param");
    }
    for (const int id : {5, 6}) {
        insert.BindInt(1, id);
        EXPECT_EQ(insert.Execute(), 1);
    }
    CppSQLite3Table table = db.GetTable("select * from pages");
    EXPECT_EQ(table.RowCount(), 2);
    table.SelectRow(1);
    EXPECT_EQ(table.FieldInt("id", 0), 6);
    EXPECT_THROW(table.SelectRow(2), CppSQLite3Exception);
    EXPECT_THROW(static_cast<void>(table.FieldInt("name", 0)), CppSQLite3Exception);
}
