#include "platform/toolbox/resources.h"

#include "platform/toolbox/memory.h"
#include "platform/toolbox/text.h"
#include "temporary_folder.h"

#include <fstream>

namespace
{

constexpr OSType kPaper = 'PAPR';
constexpr OSType kNumber = 'LONG';

std::string text_of(Handle handle)
{
    return handle ? std::string(reinterpret_cast<char*>(*handle), size_t(GetHandleSize(handle))) : "(none)";
}

void add(const std::string& text, OSType type, int16_t id, const char* pascal_name = "")
{
    const Handle handle = NewHandle(0);
    PtrAndHand(text.data(), handle, int64_t(text.size()));
    AddResource(handle, type, id, reinterpret_cast<ConstPascal>(pascal_name));
    EXPECT_EQ(ResError(), 0);
}

} // namespace

class Resources : public testing::Test
{
protected:
    int16_t Open(const char* name, int8_t permission = kChangeResources)
    {
        return OpenResFileW(utf8_to_wide(m_folder / name), permission);
    }

    int16_t Make(const char* name)
    {
        CreateResFileW(utf8_to_wide(m_folder / name));
        return Open(name);
    }

    void TearDown() override
    {
        while (CurResFile())
            CloseResFile(CurResFile());
    }

    TemporaryFolder m_folder;
};

TEST_F(Resources, SurviveClosingWithNumbersNamesAndOrder)
{
    int16_t file = Make("papers");
    add("fine", kPaper, 300, "\4Fine");
    add("rough", kPaper, -5);
    add("", kNumber, 1);
    add("watercolour", kPaper, 7, "\5Caf\x8E!");
    CloseResFile(file);

    file = Open("papers", kReadResources);
    ASSERT_GT(file, 0);
    EXPECT_EQ(CountResources(kPaper), 3);
    const std::pair<int16_t, const char*> expected[] = {{300, "fine"}, {-5, "rough"}, {7, "watercolour"}};
    for (int16_t index = 0; index < 3; ++index) {
        const Handle paper = Get1IndResource(kPaper, int16_t(index + 1));
        int16_t id = 0;
        GetResInfo(paper, &id, nullptr, nullptr);
        EXPECT_EQ(id, expected[index].first);
        EXPECT_EQ(text_of(paper), expected[index].second);
    }
    EXPECT_EQ(text_of(GetNamedResource(kPaper, reinterpret_cast<ConstPascal>("\5Caf\x8E!"))), "watercolour");
    EXPECT_EQ(GetResource(kPaper, 8), nullptr);
    EXPECT_EQ(ResError(), kResourceNotFound);
}

TEST_F(Resources, AreFoundInFilesOpenedBefore)
{
    const int16_t first = Make("first");
    add("old", kPaper, 1);
    add("only here", kPaper, 2);
    Make("second");
    add("new", kPaper, 1);
    EXPECT_EQ(text_of(GetResource(kPaper, 1)), "new");
    EXPECT_EQ(text_of(GetResource(kPaper, 2)), "only here");
    EXPECT_EQ(Get1Resource(kPaper, 2), nullptr);
    UseResFile(first);
    EXPECT_EQ(text_of(GetResource(kPaper, 1)), "old");
}

TEST_F(Resources, ReleasingDropsChangesThatNobodyAnnounced)
{
    const int16_t file = Make("papers");
    add("fine", kPaper, 1);
    UpdateResFile(file);
    **GetResource(kPaper, 1) = 'm';
    ReleaseResource(GetResource(kPaper, 1));
    EXPECT_EQ(text_of(GetResource(kPaper, 1)), "fine");
}

TEST_F(Resources, DetachedHandlesOutliveTheFile)
{
    Make("papers");
    add("fine", kPaper, 1);
    const Handle paper = GetResource(kPaper, 1);
    DetachResource(paper);
    CloseResFile(CurResFile());
    EXPECT_EQ(text_of(paper), "fine");
    GetResInfo(paper, nullptr, nullptr, nullptr);
    EXPECT_NE(ResError(), 0);
    DisposeHandle(paper);
    Open("papers");
    EXPECT_EQ(text_of(GetResource(kPaper, 1)), "fine");
}

TEST_F(Resources, ComeEmptyWhileLoadingIsOff)
{
    const int16_t file = Make("papers");
    add("fine", kPaper, 1);
    CloseResFile(file);
    Open("papers");
    SetResLoad(false);
    const Handle paper = GetResource(kPaper, 1);
    SetResLoad(true);
    ASSERT_NE(paper, nullptr);
    EXPECT_EQ(*paper, nullptr);
    EXPECT_EQ(GetResourceSizeOnDisk(paper), 4);
    MacLoadResource(paper);
    EXPECT_EQ(text_of(paper), "fine");
}

TEST_F(Resources, OfListedTypesAreNativeInMemoryAndBigEndianOnDisk)
{
    static constexpr OSType kTypes[] = {kPaper, kNumber, 0};
    set_resource_conversion({kTypes, [](int32_t, int16_t type, int32_t size, void* record) {
                                 EXPECT_EQ(type, 1);
                                 std::reverse(static_cast<uint8_t*>(record), static_cast<uint8_t*>(record) + size);
                                 return 1;
                             }});
    const int16_t file = Make("numbers");
    add("1234", kNumber, 1);
    UpdateResFile(file);
    EXPECT_EQ(text_of(GetResource(kNumber, 1)), "1234");
    std::ifstream stream(m_folder / "numbers");
    const std::string bytes(std::istreambuf_iterator<char>(stream), {});
    EXPECT_NE(bytes.find("4321"), std::string::npos);
    ReleaseResource(GetResource(kNumber, 1));
    EXPECT_EQ(text_of(GetResource(kNumber, 1)), "1234");
    set_resource_conversion({});
}

TEST_F(Resources, FreeNumbersBeginAt1024)
{
    Make("papers");
    add("", kPaper, 3);
    EXPECT_EQ(Unique1ID(kPaper), 1024);
    add("", kPaper, 1024);
    EXPECT_EQ(UniqueID(kPaper), 1025);
}

TEST_F(Resources, OfDamagedFilesAreRefused)
{
    const int16_t file = Make("papers");
    add(std::string(500, 'x'), kPaper, 1, "\4Fine");
    CloseResFile(file);
    std::ifstream stream(m_folder / "papers");
    const std::string good(std::istreambuf_iterator<char>(stream), {});
    for (size_t at = 0; at < good.size(); at += at < 16 || at > 760 ? 1 : 97) {
        std::string bad = good;
        bad[at] = char(bad[at] ^ 0xFF);
        std::ofstream(m_folder / "bad") << bad;
        const int16_t number = Open("bad");
        if (number < 0)
            continue;
        for (int16_t index = 1; index <= CountResources(kPaper); ++index)
            text_of(Get1IndResource(kPaper, index));
        CloseResFile(number);
    }
    std::ofstream(m_folder / "short") << good.substr(0, 300);
    EXPECT_EQ(Open("short"), -1);
    EXPECT_EQ(Open("missing"), -1);
}

TEST_F(Resources, AFailedUpdateKeepsTheOldFile)
{
    const int16_t file = Make("papers");
    add("fine", kPaper, 1);
    UpdateResFile(file);
    const std::string longest_name(256, '\xFF');
    for (int16_t id = 2; id < 300; ++id) // more names than a file has room for
        add("", kPaper, id, longest_name.c_str());
    UpdateResFile(file);
    EXPECT_NE(ResError(), 0);
    std::filesystem::copy(m_folder / "papers", m_folder / "copy");
    Open("copy");
    EXPECT_EQ(text_of(Get1Resource(kPaper, 1)), "fine");
    EXPECT_EQ(Get1Resource(kPaper, 2), nullptr);
}

TEST_F(Resources, MayBeLarge)
{
    const int16_t file = Make("papers");
    const std::string large(0x1000000, 'x');
    add(large, kPaper, 1);
    add("behind the large one", kPaper, 2, "\4Fine");
    CloseResFile(file);
    Open("papers");
    EXPECT_EQ(text_of(Get1NamedResource(kPaper, reinterpret_cast<ConstPascal>("\4Fine"))), "behind the large one");
    EXPECT_TRUE(text_of(Get1Resource(kPaper, 1)) == large);
}

TEST_F(Resources, GoBackToWhatWasWritten)
{
    const int16_t file = Make("papers");
    add("first", kPaper, 1);
    UpdateResFile(file);
    add("second", kPaper, 2);
    const Handle removed = Get1Resource(kPaper, 1); // whoever removes it owns it
    RemoveResource(removed);
    DisposeHandle(removed);
    RevertResFile(file);
    EXPECT_EQ(CountResources(kPaper), 1);
    EXPECT_EQ(text_of(Get1Resource(kPaper, 1)), "first");
    add("third", kPaper, 3);
    UpdateResFile(file);
    EXPECT_EQ(ResError(), 0);
    EXPECT_EQ(CountResources(kPaper), 2);
}

TEST_F(Resources, TakeUpWhatAnotherProgramWrote)
{
    const int16_t file = Make("papers");
    add("ours", kPaper, 1);
    UpdateResFile(file);
    const int16_t theirs = Make("theirs");
    add("theirs", kPaper, 2);
    UpdateResFile(theirs);
    std::filesystem::rename(m_folder / "theirs", m_folder / "papers");
    UseResFile(file);
    add("not written yet", kPaper, 3);
    RenewResFile(file);
    EXPECT_EQ(CountResources(kPaper), 2) << "changes of one's own are not lost";
    RevertResFile(file);
    RenewResFile(file);
    EXPECT_EQ(text_of(Get1Resource(kPaper, 2)), "theirs");
    EXPECT_EQ(CountResources(kPaper), 1);
}
