#include "tavolin/io/print/email.h"

#include "tavolin/io/save_format.h"
#include "tests/platform/temporary_folder.h"
#include "tests/tavolin/document/document_fixture.h"

#include <chrono>
#include <cstdlib>
#include <fstream>
#include <thread>

namespace
{

// A mail program that keeps the attachment.
struct Email : DocumentTest {
    Email()
    {
        const std::string program = folder / "xdg-email";
        std::ofstream(program) << "#!/bin/sh\nfor file; do :; done\ncp \"$file\" \"" << folder.Path() << "\"\n";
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

    const std::string path = std::getenv("PATH");
    TemporaryFolder folder;
};

} // namespace

TEST_F(Email, CarriesACopyAndLeavesTheDocumentAlone)
{
    document->modified = true;
    ASSERT_TRUE(save_copy_and_mail(*document, {L"../the sea", file_type_id::png}));
    EXPECT_TRUE(Arrives("..-the sea.png"));
    EXPECT_EQ(document->GetFilePath(), L"/pictures/sea.psd");
    EXPECT_EQ(save_format_of(*document).format, file_type_id::photoshop);
    EXPECT_TRUE(document->modified);
}

TEST_F(Email, TellsThatThereIsNoMailProgram)
{
    setenv("PATH", "/nowhere", 1);
    EXPECT_FALSE(save_copy_and_mail(*document, {L"sea", file_type_id::png}));
}
