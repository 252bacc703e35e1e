#include "platform/screen/memory_screen.h"
#include "platform/toolbox/text.h"
#include "platform/windows/input.h"
#include "platform/windows/messages.h"
#include "platform/windows/services.h"
#include "platform/windows/services/failure.h"
#include "platform/windows/services/only_instance.h"
#include "platform/windows/window.h"

#include <csignal>
#include <cstdlib>
#include <exception>
#include <filesystem>
#include <fstream>
#include <unistd.h>

namespace fs = std::filesystem;
using testing::ElementsAre;

namespace
{
std::vector<std::wstring>* dropped = nullptr;

LRESULT drop_procedure(HWND window, UINT message, WPARAM w, LPARAM l)
{
    if (message != WM_DROPFILES)
        return DefWindowProc(window, message, w, l);
    if (dropped)
        dropped->insert(dropped->end(), HDROP(w)->paths.begin(), HDROP(w)->paths.end());
    DragFinish(HDROP(w));
    return 0;
}

struct Services : testing::Test {
    fs::path root;
    MemoryScreen screen{300, 200};
    HWND window = nullptr;

    Services()
    {
        char name[] = "/tmp/services_XXXXXX";
        root = mkdtemp(name);
        setenv("XDG_RUNTIME_DIR", root.c_str(), 1);
        setenv("XDG_DATA_HOME", (root / "data").c_str(), 1);
        WindowClass description;
        description.name = L"ServiceTest";
        description.procedure = drop_procedure;
        RegisterClass(description);
        window = CreateWindowExW(0, L"ServiceTest", L"", WS_OVERLAPPEDWINDOW | WS_VISIBLE, 0, 0, 300, 200, nullptr, 0,
                                 nullptr, nullptr);
    }
    ~Services() override
    {
        dropped = nullptr;
        fs::remove_all(root);
    }
};

struct Source : DragSource {
    uint32_t QueryContinueDrag(bool escape, bool held) override
    {
        return escape ? DRAGDROP_S_CANCEL : held ? DRAGDROP_S_OK : DRAGDROP_S_DROP;
    }
    uint32_t GiveFeedback(uint32_t) override { return DRAGDROP_S_USEDEFAULTCURSORS; }
};

struct Target : DropTarget {
    std::vector<std::string> calls;
    std::vector<uint8_t> bytes;

    void DragEnter(const DragPayload&, POINT, uint32_t*) override { calls.push_back("enter"); }
    void DragOver(POINT, uint32_t*) override { calls.push_back("over"); }
    void DragLeave() override { calls.push_back("leave"); }
    void Drop(const DragPayload& payload, POINT, uint32_t*) override
    {
        calls.push_back("drop");
        bytes = payload.bytes;
    }
};
} // namespace

TEST_F(Services, ADragTellsTargetsAndDropsItsPayload)
{
    const HWND area =
        CreateWindowExW(0, L"ServiceTest", L"", WS_CHILD | WS_VISIBLE, 100, 0, 100, 100, window, 0, nullptr, nullptr);
    Target target;
    Source source;
    RegisterDragDrop(area, &target);
    const DragPayload payload{CF_PRIVATEFIRST, {1, 2, 3}};
    screen.MoveMouse(10, 10);
    screen.PressButton(VK_LBUTTON);
    screen.RunUntilIdle();
    screen.MoveMouse(110, 10);
    screen.MoveMouse(120, 10);
    screen.MoveMouse(10, 10);
    screen.MoveMouse(130, 10);
    screen.ReleaseButton(VK_LBUTTON);
    uint32_t effect = 0;
    EXPECT_EQ(DoDragDrop(source, payload, DROPEFFECT_MOVE, &effect), DRAGDROP_S_DROP);
    EXPECT_EQ(effect, DROPEFFECT_MOVE);
    EXPECT_THAT(target.calls, ElementsAre("enter", "over", "leave", "enter", "over", "drop"));
    EXPECT_EQ(target.bytes, payload.bytes);

    screen.PressButton(VK_LBUTTON);
    screen.RunUntilIdle();
    screen.TypeKey(VK_ESCAPE);
    EXPECT_EQ(DoDragDrop(source, payload, DROPEFFECT_MOVE, &effect), DRAGDROP_S_CANCEL);
    EXPECT_EQ(effect, DROPEFFECT_NONE);
}

TEST_F(Services, ALaterStartHandsItsFilesOver)
{
    std::vector<std::wstring> paths;
    dropped = &paths;
    ASSERT_TRUE(become_only_instance(L"painting", {}));
    EXPECT_FALSE(become_only_instance(L"painting", {L"/tmp/a \"b\"\n.png", L"/tmp/ö.png"}));
    receive_files_of_later_starts(window); // what comes while the program still starts waits
    MSG message;
    while (paths.empty()) {
        GetMessage(&message, nullptr, 0, 0);
        DispatchMessage(&message);
    }
    EXPECT_THAT(paths, ElementsAre(L"/tmp/a \"b\"\n.png", L"/tmp/ö.png"));
    receive_files_of_later_starts(nullptr);
    leave_only_instance();
    EXPECT_TRUE(become_only_instance(L"painting", {})) << "while the first one still says goodbye";
    leave_only_instance();
}

TEST_F(Services, TheTrashKeepsFilesOfTheSameNameApart)
{
    for (int i = 0; i < 2; ++i) {
        std::ofstream(root / "old 1.png") << i;
        ASSERT_TRUE(move_to_trash(utf8_to_wide((root / "old 1.png").string())));
        EXPECT_FALSE(fs::exists(root / "old 1.png"));
    }
    EXPECT_FALSE(move_to_trash(utf8_to_wide((root / "old 1.png").string())));
    int files = 0;
    std::string notes;
    for (const auto& entry : fs::recursive_directory_iterator(root / "data")) {
        if (entry.path().extension() == ".png")
            ++files;
        if (entry.path().extension() == ".trashinfo")
            notes += std::string(std::istreambuf_iterator<char>(std::ifstream(entry.path()).rdbuf()), {});
    }
    EXPECT_EQ(files, 2);
    EXPECT_THAT(notes, testing::HasSubstr("Path=" + root.string() + "/old%201.png"));
}

TEST_F(Services, AModuleOfResourcesIsAFolder)
{
    std::ofstream(root / "strings.xml")
        << "<strings><category key='Texts'><string key='2176' value='Prog &#246;'/></category></strings>";
    const HMODULE module = LoadLibraryW(utf8_to_wide(root.string()));
    ASSERT_TRUE(module);
    EXPECT_EQ(LoadString(module, 2176), L"Prog ö");
    EXPECT_EQ(LoadString(module, 1), L"");
    EXPECT_EQ(LoadIcon(module, L"Missing"), nullptr);
    FreeLibrary(module);
    EXPECT_EQ(LoadLibraryW(L"/nowhere"), nullptr);
}

TEST(FailureDeathTest, RescuesBeforeTheProgramEndsButNotWhenItEndsRegularly)
{
    constexpr int rescued = 7, ended = 3;
    const struct {
        void (*end)();
        int code;
    } cases[] = {
        {[] { std::exit(1); }, rescued}, // as libraries do that get no memory
        {[] { std::terminate(); }, rescued},
#if !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__)
        {[] { std::raise(SIGTRAP); }, rescued},
#endif
        {[] { expect_exit(), std::exit(1); }, ended},
    };
    for (const auto& each : cases) {
        const auto run = [&] {
            std::atexit([] { _exit(ended); });
            when_program_fails([] { _exit(rescued); });
            expect_no_exit();
            each.end();
        };
        EXPECT_EXIT(run(), testing::ExitedWithCode(each.code), "") << &each - cases;
    }
}
