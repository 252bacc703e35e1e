#include "tavolin/base/content/features.h"
#include "tavolin/commands/document_commands.h"
#include "tavolin/document/documents.h"
#include "tavolin/io/document_opening.h"
#include "tavolin/io/document_writers.h"
#include "tavolin/io/recent_documents.h"
#include "tests/tavolin/app/scratch_folder.h"
#include "tests/tavolin/views/document_window_fixture.h"

namespace
{

struct RecentPictures : DocumentOnScreen {
    RecentPictures()
    {
        Feature::Instance().Remove("SDIApplication"); // several documents
        while (!recent_documents().empty())
            remove_recent_document(recent_documents().front().path);
        for (const char* const name : {"old.png", "middle.png", "new.png"}) {
            std::ofstream file(folder.path / name, std::ios::binary);
            EXPECT_EQ(write_png_document(file, *document, {}), SaveResult::Saved);
        }
    }

    void Open(const char* name) const { EXPECT_TRUE(open_document_by_path(to_wide(folder.path / name))); }

    static std::string Listed()
    {
        std::string names;
        for (const RecentDocument& recent : recent_documents())
            names += to_path(recent.path).stem().string() + ' ';
        return names;
    }

    ScratchFolder folder;
};

} // namespace

TEST_F(RecentPictures, BeginWithTheOneThatWasOpenedOrSavedLast)
{
    for (const char* const name : {"old.png", "middle.png", "new.png"})
        Open(name);
    EXPECT_EQ(Listed(), "new middle old ");
    document_was_saved(*open_documents()[1]);
    EXPECT_EQ(Listed(), "old new middle ");
    ASSERT_TRUE(close_document(open_documents()[2], false));
    Open("middle.png");
    EXPECT_EQ(Listed(), "middle old new ");
}

TEST_F(RecentPictures, KeepTheirOrderWhenTheyOpenAgainAtTheStart)
{
    for (const char* const name : {"old.png", "middle.png", "new.png"})
        add_recent_document(to_wide(folder.path / name), to_wide(std::filesystem::path(name)), {});
    reopen_documents_switch() = true;
    ASSERT_TRUE(reopen_documents_at_start());
    EXPECT_EQ(Listed(), "new middle old ");
    EXPECT_EQ(current_document()->file_name, "new.png") << "which was painted on last";
}
