#include "tavolin/io/print/email.h"

#include "platform/screen/memory_screen.h"
#include "platform/windows/messages.h"

#include "tavolin/document/save_format.h"
#include "tests/platform/temporary_folder.h"
#include "tests/tavolin/document/document_fixture.h"
#include "tests/tavolin/failing_memory.h"

#include <chrono>
#include <cstdlib>
#include <fstream>
#include <thread>

namespace
{

// A mail program that keeps the attachment, and refuses empty texts. Pictures called "lost" it can't send.
struct Email : DocumentTest {
    Email()
    {
        const std::string program = folder / "xdg-email";
        std::ofstream(program) << "#!/bin/sh\nfor file; do test -n \"$file\" || exit 1; done\n"
                                  "case \"$file\" in */lost*) exit 3;; esac\ncp \"$file\" \""
                               << folder.Path() << "\"\n";
        std::filesystem::permissions(program, std::filesystem::perms::owner_all);
        setenv("PATH", (folder.Path() + ":/usr/bin:/bin").c_str(), 1);
        document->SetFilePath("/pictures/sea.psd");
        save_format_of(*document).SetType(file_type_id::photoshop);
    }
    ~Email() override { setenv("PATH", path.c_str(), 1); }

    bool Arrives(const char* name) const
    {
        for (int i = 0; i < 200 && !std::filesystem::exists(folder / name); i++)
            std::this_thread::sleep_for(std::chrono::milliseconds(20));
        return std::filesystem::exists(folder / name);
    }

    MemoryScreen screen{400, 300};
    const std::string path = std::getenv("PATH");
    TemporaryFolder folder;
};

} // namespace

TEST_F(Email, CarriesACopyAndLeavesTheDocumentAlone)
{
    document->modified = true;
    ASSERT_TRUE(save_copy_and_mail(*document, {L"../the sea", file_type_id::png}, [] {}));
    EXPECT_TRUE(Arrives("..-the sea.png"));
    EXPECT_EQ(document->GetFilePath(), L"/pictures/sea.psd");
    EXPECT_EQ(save_format_of(*document).format, file_type_id::photoshop);
    EXPECT_TRUE(document->modified);
}

TEST_F(Email, LeavesTheDocumentItsNameWhereMemoryRunsOut)
{
    setenv("PATH", "/nowhere", 1);
    document->follow_last_format = true;
    const auto send = [this] {
        try {
            save_copy_and_mail(*document, {L"sea", file_type_id::png}, [] {});
        } catch (const std::bad_alloc&) { // which the command tells
        }
    };
    try_without_memory(send, [this] {
        EXPECT_EQ(document->GetFilePath(), L"/pictures/sea.psd");
        EXPECT_EQ(save_format_of(*document).format, file_type_id::photoshop);
        EXPECT_TRUE(document->follow_last_format);
    });
}

TEST_F(Email, TellsThatThereIsNoMailProgram)
{
    int told = 0;
    const auto tell = [&told] { told++; };
    EXPECT_TRUE(save_copy_and_mail(*document, {L"lost", file_type_id::png}, tell));
    for (int i = 0; i < 200 && told == 0; i++) {
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
        screen.RunUntilIdle();
    }
    EXPECT_EQ(told, 1);
    setenv("PATH", "/nowhere", 1);
    EXPECT_FALSE(save_copy_and_mail(*document, {L"sea", file_type_id::png}, tell));
    EXPECT_EQ(told, 1);
}
