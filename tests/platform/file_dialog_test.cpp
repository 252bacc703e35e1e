#include "platform/screen/answers.h"
#include "platform/screen/memory_screen.h"
#include "platform/toolbox/text.h"
#include "platform/windows/dialogs.h"
#include "platform/windows/dialogs/file_names.h"
#include "platform/windows/dialogs/folder_listing.h"
#include "platform/windows/input.h"
#include "platform/windows/services.h"
#include "platform/windows/window.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>

namespace fs = std::filesystem;

TEST(PathPatterns, MatchNamesWithoutRegardToCase)
{
    EXPECT_TRUE(PathMatchSpecW(L"Sea.TIFF", L"*.tif; *.tiff"));
    EXPECT_TRUE(PathMatchSpecW(L"README", L"*.*"));
    EXPECT_TRUE(PathMatchSpecW(L"a.b.png", L"*.png"));
    EXPECT_TRUE(PathMatchSpecW(L"page7.ssk", L"page?.ss*k"));
    EXPECT_FALSE(PathMatchSpecW(L"sea.png.txt", L"*.png"));
    EXPECT_FALSE(PathMatchSpecW(L"sea", L""));
    EXPECT_TRUE(PathIsURL(L"https://example.org"));
    EXPECT_FALSE(PathIsURL(L"/home/me/a:b"));
}

TEST(FileNames, TakeTheExtensionOfTheChosenType)
{
    const std::vector<FileDialogFilter> filters{{L"", L"*.jpg;*.jpeg"}, {L"", L"*.png"}, {L"", L"*.*"}};
    EXPECT_EQ(name_for_filter(L"sea", filters, 0), L"sea.jpg");
    EXPECT_EQ(name_for_filter(L"sea.JPEG", filters, 0), L"sea.JPEG");
    EXPECT_EQ(name_for_filter(L"sea.jpeg", filters, 1), L"sea.png");
    EXPECT_EQ(name_for_filter(L"sea.v2", filters, 1), L"sea.v2.png") << "only a known extension is replaced";
    EXPECT_EQ(name_for_filter(L"sea", filters, 2), L"sea");
    EXPECT_EQ(filter_for_name(L"sea.PNG", filters, 0), 1);
    EXPECT_EQ(filter_for_name(L"sea.v2", filters, 0), 0);
}

namespace
{
struct FileDialogs : testing::Test {
    fs::path root;
    MemoryScreen screen{900, 600};
    FileDialog dialog;

    FileDialogs()
    {
        char name[] = "/tmp/file_dialog_XXXXXX";
        root = mkdtemp(name);
        setenv("XDG_CONFIG_HOME", (root / "settings").c_str(), 1);
        fs::create_directories(root / "files/Old");
        for (const char* file : {"b10.png", "b2.png", "A.png", ".hidden.png", "notes.txt"})
            std::ofstream(root / "files" / file) << "x";
        dialog.folder = utf8_to_wide((root / "files").string());
        dialog.filters = {{L"Pictures", L"*.png"}, {L"All", L"*.*"}};
    }
    ~FileDialogs() override { fs::remove_all(root); }

    std::wstring Path(const char* name) const { return utf8_to_wide((root / "files" / name).string()); }
};
} // namespace

TEST_F(FileDialogs, ListFoldersFirstThenMatchingFilesByNameAndNumber)
{
    std::vector<std::wstring> names;
    for (const FolderEntry& entry : list_folder(dialog.folder, L"*.png"))
        names.push_back(entry.name);
    EXPECT_THAT(names, testing::ElementsAre(L"Old", L"A.png", L"b2.png", L"b10.png"));
    EXPECT_EQ(parent_folder(L"/a/b/"), L"/a/");
    EXPECT_EQ(parent_folder(L"/"), L"/");
    EXPECT_EQ(typed_path(L"../c.png", L"/a/b/"), L"/a/c.png");
}

TEST_F(FileDialogs, AFileIsOpenedByKeysAlone)
{
    screen.TypeKey('B', L"b");
    screen.TypeKey(VK_DOWN);
    screen.TypeKey(VK_RETURN, L"\r");
    ASSERT_TRUE(dialog.Run());
    EXPECT_EQ(dialog.Path(), Path("b10.png"));
    EXPECT_EQ(dialog.filter, 0);
}

TEST_F(FileDialogs, TheirButtonsStayInSightWhenTheScreenIsTurned)
{
    RECT place{};
    screen.WhenWaiting([&, turned = false]() mutable {
        if (!std::exchange(turned, true)) {
            screen.Resize(600, 900);
            return true;
        }
        GetWindowRect(FindWindowExA(nullptr, nullptr, "PlatformDialog", nullptr), &place);
        screen.TypeKey(VK_ESCAPE);
        return true;
    });
    EXPECT_FALSE(dialog.Run());
    EXPECT_EQ(place.left, 0);
    EXPECT_EQ(place.right, 600);
}

TEST_F(FileDialogs, AnExtensionNeedNotBeTypedWhenOneFileIsMeant)
{
    const std::vector<FolderEntry> entries = {{L"sea", true}, {L"Sea.rif"}, {L"sky.rif"}, {L"sky.png"}, {L"plain"}};
    const std::pair<const wchar_t*, const wchar_t*> cases[] = {
        {L"sea", L"Sea.rif"}, {L"sky", L"sky"}, {L"plain", L"plain"}, {L"s", L"s"}};
    for (const auto& [typed, meant] : cases)
        EXPECT_EQ(only_file_named(entries, typed), meant);

    dialog.filter = 1;
    screen.TypeText(L"notes");
    screen.TypeKey(VK_RETURN, L"\r");
    ASSERT_TRUE(dialog.Run());
    EXPECT_EQ(dialog.Path(), Path("notes.txt"));
}

TEST_F(FileDialogs, ATypedPathIsTakenWhereverTheKeysGo)
{
    screen.TypeText(Path("Old") + L"/../A.png");
    screen.TypeKey(VK_RETURN, L"\r");
    ASSERT_TRUE(dialog.Run());
    EXPECT_EQ(dialog.Path(), Path("A.png"));
}

TEST_F(FileDialogs, ATypedPathMayBeginWithAFolderThatIsShown)
{
    std::ofstream(root / "files/Old/sea.png") << "x";
    screen.TypeText(L"Old/sea.png");
    screen.TypeKey(VK_RETURN, L"\r");
    ASSERT_TRUE(dialog.Run());
    EXPECT_EQ(dialog.Path(), Path("Old/sea.png"));
}

TEST_F(FileDialogs, ReplacingIsAskedForAndCancelChangesNothing)
{
    dialog.save = true;
    dialog.name = L"b2.png";
    queue_answer(Question::Alert, {IDNO, {}});
    screen.TypeKey(VK_RETURN, L"\r"); // asks, and stays
    screen.TypeKey(VK_ESCAPE);
    EXPECT_FALSE(dialog.Run());
    EXPECT_THAT(asked_questions(), testing::ElementsAre(testing::HasSubstr(L"b2.png")));
    EXPECT_EQ(dialog.name, L"b2.png");

    screen.TypeText(L"new"); // in place of the selected name
    screen.TypeKey(VK_RETURN, L"\r");
    ASSERT_TRUE(dialog.Run());
    EXPECT_EQ(dialog.Path(), Path("new.png"));
}

TEST_F(FileDialogs, ATypedExtensionChoosesTheType)
{
    dialog.save = true;
    dialog.name = L"sea";
    dialog.filters = {{L"Pictures", L"*.png"}, {L"Photographs", L"*.jpg;*.jpeg"}};
    screen.TypeText(L"sky.jpeg");
    screen.TypeKey(VK_RETURN, L"\r");
    ASSERT_TRUE(dialog.Run());
    EXPECT_EQ(dialog.Path(), Path("sky.jpeg"));
    EXPECT_EQ(dialog.filter, 1);
}

TEST_F(FileDialogs, AnotherTypeTicksOrClearsWhatBelongsToIt)
{
    using enum FileDialogCheck::Choice;
    dialog.save = true;
    dialog.name = L"sea";
    dialog.filters = {{L"Pictures", L"*.png"}, {L"Photographs", L"*.jpg"}};
    dialog.checks = {{L"Channels", false, {Free, Off}, {On, On}},
                     {L"Transparency", true, {}, {On, Off}},
                     {L"Uncompressed", false, {Free, On}, {}}};
    FileDialog same = dialog;
    screen.TypeKey(VK_RETURN, L"\r");
    ASSERT_TRUE(same.Run());
    EXPECT_FALSE(same.checks[0].checked);
    EXPECT_TRUE(same.checks[1].checked);

    screen.PressKey(VK_CONTROL);
    screen.TypeKey('A');
    screen.ReleaseKey(VK_CONTROL);
    screen.TypeText(L"sky.jpg");
    screen.TypeKey(VK_RETURN, L"\r");
    ASSERT_TRUE(dialog.Run());
    EXPECT_TRUE(dialog.checks[0].checked);
    EXPECT_FALSE(dialog.checks[1].checked);
    EXPECT_FALSE(dialog.checks[2].checked) << "what a type always does is not what the user chose";
}

TEST_F(FileDialogs, TheLastFolderIsRememberedByPurpose)
{
    std::ofstream(root / "files/Old/x.png") << "x";
    dialog.memory_key = "open";
    screen.TypeKey('O', L"o");
    screen.TypeKey(VK_RETURN, L"\r"); // into the folder, to its first file
    screen.TypeKey(VK_DOWN);
    screen.TypeKey(VK_UP);
    screen.TypeKey(VK_TAB, L"\t");
    screen.TypeText(L"x");
    screen.TypeKey(VK_RETURN, L"\r");
    ASSERT_TRUE(dialog.Run());
    EXPECT_EQ(dialog.Path(), Path("Old/x.png"));

    FileDialog next = dialog;
    next.folder = L"/";
    next.name.clear();
    screen.TypeKey(VK_TAB, L"\t");
    screen.TypeText(L"x");
    screen.TypeKey(VK_RETURN, L"\r");
    ASSERT_TRUE(next.Run());
    EXPECT_EQ(next.Path(), Path("Old/x.png"));
}

namespace
{
constexpr int first_line = -1; // of the list

// Presses what it is told of the file dialog that is open, one after the other, and types the name after it. Of an item
// whose number is below `first_line`, it presses the lower end.
void click_in_dialog(MemoryScreen& screen, std::vector<int> items, std::wstring typed = {})
{
    screen.WhenWaiting([&screen, items = std::move(items), typed = std::move(typed), next = size_t(0)]() mutable {
        const HWND dialog = FindWindowExA(nullptr, nullptr, "PlatformDialog", nullptr);
        if (next == items.size() && !typed.empty()) {
            screen.TypeText(std::exchange(typed, {}));
            screen.TypeKey(VK_RETURN, L"\r");
            return true;
        }
        if (next >= items.size() || !dialog)
            return false;
        const HWND list = FindWindowExA(dialog, nullptr, "PlatformFileList", nullptr);
        RECT place{};
        GetWindowRect(items[next] == first_line ? list : GetDlgItem(dialog, std::abs(items[next])), &place);
        screen.Click(place.left + 20, items[next] < first_line ? place.bottom - 10 : place.top + 10);
        ++next;
        return true;
    });
}
} // namespace

TEST_F(FileDialogs, AChosenFolderCountsMoreThanTheNameWhicheverButtonIsPressed)
{
    std::ofstream(root / "files/Old/x.png") << "x";
    screen.TypeKey('B', L"b"); // a picture, before
    click_in_dialog(screen, {first_line, IDOK, IDOK});
    ASSERT_TRUE(dialog.Run());
    EXPECT_EQ(dialog.Path(), Path("Old/x.png")) << "the first file there is highlighted";

    FileDialog saved = dialog;
    saved.save = true;
    saved.folder = Path("");
    screen.TypeText(L"second");
    click_in_dialog(screen, {first_line, IDOK, IDOK});
    ASSERT_TRUE(saved.Run());
    EXPECT_EQ(saved.Path(), Path("Old/second.png"));
}

TEST_F(FileDialogs, WhatIsTypedAfterAClickIsTheName)
{
    constexpr int places = 100, up = 101, path = 102, type = 106, option = 117, check = 200;
    const struct {
        std::vector<int> clicks;
        const char* saved;
    } cases[] = {{{places}, "Old/New/pears.png"},
                 {{-places}, "Old/pears.png"}, // below the last of them
                 {{up}, "pears.png"},
                 {{first_line, first_line}, "Old/New/pears.png"},
                 {{path, path}, "Old/pears.png"}, // opened and closed
                 {{type, type}, "Old/pears.png"},
                 {{option, option}, "Old/pears.png"},
                 {{check}, "Old/pears.png"},
                 {{IDOK, IDNO}, "Old/pears.png"}}; // to the question whether to replace the sea
    fs::create_directories(root / "files/Old/New/Inner");
    std::ofstream(root / "files/Old/sea.png") << "x";
    dialog.save = true;
    dialog.name = L"sea";
    dialog.folder = Path("Old");
    dialog.places = {{L"New", Path("Old/New")}};
    dialog.filters = {{L"Pictures", L"*.png"}, {L"Photoshop", L"*.psd"}};
    dialog.options = {{{L"Best", L"Poor"}}};
    dialog.checks = {{L"Uncompressed", false, {}, {}}};
    for (const auto& [clicks, saved] : cases) {
        FileDialog asked = dialog;
        click_in_dialog(screen, clicks, L"pears");
        ASSERT_TRUE(asked.Run());
        EXPECT_EQ(asked.Path(), Path(saved)) << clicks.front();
        EXPECT_EQ(asked.options[0].selected, 0);
    }
}

TEST_F(FileDialogs, ALetterAfterAClickInTheListIsANameAlthoughItFitsALine)
{
    dialog.save = true;
    dialog.name = L"sea";
    click_in_dialog(screen, {first_line}, L"o"); // on the folder "Old"
    ASSERT_TRUE(dialog.Run());
    EXPECT_EQ(dialog.Path(), Path("o.png"));
}

TEST_F(FileDialogs, AChosenFolderStillCountsAfterAnotherClick)
{
    dialog.save = true;
    dialog.name = L"sea";
    dialog.checks = {{L"Uncompressed", false, {}, {}}};
    click_in_dialog(screen, {first_line, 200, IDOK, IDOK});
    ASSERT_TRUE(dialog.Run());
    EXPECT_EQ(dialog.Path(), Path("Old/sea.png"));
}

TEST_F(FileDialogs, SpacesAfterANameAndATypeWithoutOneAreNoNames)
{
    dialog.save = true;
    dialog.name = L"sea";
    queue_answer(Question::Alert, {IDOK, {}});
    for (const wchar_t* const typed : {L".png", L"  ", L"cloud.png "}) {
        screen.PressKey(VK_CONTROL);
        screen.TypeKey('A');
        screen.ReleaseKey(VK_CONTROL);
        screen.TypeText(typed);
        screen.TypeKey(VK_RETURN, L"\r");
    }
    ASSERT_TRUE(dialog.Run());
    EXPECT_EQ(dialog.Path(), Path("cloud.png"));
}

TEST_F(FileDialogs, TheProposedNameStaysWhenAFolderIsTyped)
{
    dialog.save = true;
    dialog.name = L"sea";
    screen.TypeText(Path("Old"));
    screen.TypeKey(VK_RETURN, L"\r");
    screen.TypeKey(VK_RETURN, L"\r");
    ASSERT_TRUE(dialog.Run());
    EXPECT_EQ(dialog.Path(), Path("Old/sea.png"));
}

TEST_F(FileDialogs, ANameThatFitsNoLineIsTypedOn)
{
    std::ofstream(root / "files/A2.txt") << "x";
    screen.TypeText(L"A2.txt"); // "A.png" is shown, text files are not
    screen.TypeKey(VK_RETURN, L"\r");
    ASSERT_TRUE(dialog.Run());
    EXPECT_EQ(dialog.Path(), Path("A2.txt"));
}

TEST_F(FileDialogs, SticksAndCardsArePlaces)
{
    const fs::path table = root / "mounts";
    std::ofstream(table) << "/dev/sda1 / ext4 rw 0 0\n"
                            "/dev/sdb1 /media/me/Blue\\040Stick vfat rw 0 0\n"
                            "/dev/sdc1 /run/media/me/Карта exfat rw 0 0\n"
                            "tmpfs /run/user/1000 tmpfs rw 0 0\n";
    EXPECT_THAT(removable_disks(table.c_str()), testing::ElementsAre(L"/media/me/Blue Stick", L"/run/media/me/Карта"));
}

TEST_F(FileDialogs, AltAndTheArrowUpwardsLeaveTheFolder)
{
    dialog.folder = Path("Old");
    screen.PressKey(VK_MENU);
    screen.TypeKey('T', L"t");
    screen.TypeKey(VK_DOWN);
    screen.TypeKey(VK_UP); // only closes the list of types
    screen.TypeKey(VK_UP);
    screen.ReleaseKey(VK_MENU);
    screen.TypeKey('B', L"b");
    screen.TypeKey(VK_RETURN, L"\r");
    ASSERT_TRUE(dialog.Run());
    EXPECT_EQ(dialog.Path(), Path("b2.png"));
}
