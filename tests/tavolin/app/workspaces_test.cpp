#include "tavolin/upcalls/workspaces.h"

#include "platform/toolbox/paths.h"
#include "tavolin/app/startup/painters_contents.h"
#include "tavolin/base/binding/preference_file.h"
#include "tavolin/base/binding/string_preference.h"
#include "tavolin/base/content/zip_archive.h"
#include "tavolin/cloning/auto_painting.h"
#include "tavolin/cloning/painting_styles.h"
#include "tavolin/cloning/underpainting_presets.h"
#include "tavolin/scripts/painters_scripts.h"
#include "tavolin/scripts/recordings.h"
#include "tavolin/scripts/script_library.h"
#include "tavolin/scripts/script_storage.h"
#include "tests/tavolin/materials/contents.h"
#include "tests/tavolin/views/document_window_fixture.h"

namespace
{

// A painter at work in a workspace of his own.
struct Workspaces : Contents {
    void SetUp() override
    {
        Contents::SetUp();
        contents_start_check(false);
        open_content_libraries();
    }
    void TearDown() override
    {
        end_scripting();
        Contents::TearDown();
    }

    MemoryScreen screen{1024, 768};
};

std::vector<std::string> names_in(const ScriptPlace& place)
{
    std::vector<std::string> names;
    for (const ScriptListItem& script : list_scripts(place))
        names.push_back(script.name);
    return names;
}

// Whoever gets them would see all that the painter did lately, also what was thrown away.
TEST_F(Workspaces, AreGivenAwayWithoutTheProgramsOwnRecordings)
{
    const fs::path own = to_path(GetContentsManager().GetFolderPath(FolderKind::User));
    const std::vector<std::string> recorded = {"Trees", "Noon", "Deleted"};
    for (const char* const file : {"Scripts.scripts", "Other.scripts"}) {
        const std::shared_ptr<ScriptLibrary> library = ScriptLibrary::Open(to_wide(own / file));
        ASSERT_TRUE(library);
        for (const std::string& name : recorded) {
            const std::unique_ptr<ScriptStorage> script = library->WriteNew(name);
            const std::string content = "what is in " + name;
            ASSERT_TRUE(script->Write({reinterpret_cast<const uint8_t*>(content.data()), content.size()}));
            ASSERT_TRUE(script->Finish());
        }
        library->WriteThumbnail(library->FindNamed("Trees"), std::vector<uint8_t>(ScriptLibrary::thumbnail_size, 9));
        library->SetFlags(library->FindNamed("Noon"), ScriptLibrary::EntryFlags::Automatic);
        library->Delete(library->FindNamed("Deleted"));
    }
    const fs::path archive = top / "given.pws", unpacked = top / "unpacked";
    ASSERT_TRUE(export_workspace(to_wide(archive)));
    fs::create_directories(unpacked);
    ASSERT_EQ(zip_unpack_archive(archive, unpacked), Unpacking::Done);
    for (const char* const file : {"Scripts.scripts", "Other.scripts"}) {
        const std::string bytes = Read(unpacked / file);
        EXPECT_NE(bytes.find("what is in Trees"), bytes.npos) << file;
        EXPECT_EQ(bytes.find("what is in Noon"), bytes.npos) << file;
        EXPECT_EQ(bytes.find("what is in Deleted"), bytes.npos) << file;
        const ScriptPlace given = open_script_place(to_wide(unpacked / file));
        EXPECT_EQ(names_in(given), std::vector<std::string>{"Trees"});
        EXPECT_TRUE(read_script_thumbnail(list_scripts(given).front().script));
        EXPECT_EQ(names_in(open_script_place(to_wide(own / file))).size(), 2u) << "at home all stay";
    }
    EXPECT_EQ(workspace_names().size(), 1u);
}

TEST_F(Workspaces, LeaveLibrariesOfTheGiversFoldersBehind)
{
    const fs::path outside = top / "Giver.scripts", archive = top / "given.pws";
    ASSERT_TRUE(ScriptLibrary::Open(to_wide(outside)));
    DataBinding::StringPreference& library = DataBinding::string_preference("UserLibraries/scripts_file");
    DataBinding::StringPreference& own = DataBinding::string_preference("UserLibraries/weave_file");
    library.Set(to_wide(outside));
    own.Set(L"Mine.weaves");
    ASSERT_TRUE(export_workspace(to_wide(archive)));
    const auto kept = [&](const char* name) {
        const std::optional<std::wstring> imported = import_workspace(to_wide(archive));
        const fs::path folder = to_path(GetContentsManager().GetFolderPath(FolderKind::Workspaces) + *imported);
        return DataBinding::DataSourceSerializer(to_wide(folder / "UserPrefs.xml"))
            .ReadText("Daubery/Preferences/UserLibraries/" + std::string(name));
    };
    EXPECT_EQ(kept("scripts_file"), to_wide(outside)) << "it is here";
    fs::remove(outside);
    EXPECT_EQ(kept("scripts_file"), L"");
    EXPECT_EQ(kept("weave_file"), L"Mine.weaves") << "it came along";
    library.Set({});
    own.Set({});
}

TEST_F(Workspaces, KeepTheirOwnPaintingStyle)
{
    const std::wstring first = GetContentsManager().WorkspaceName();
    const AutoPaintingSettings usual = usual_painting_settings();
    AutoPaintingSettings own = usual;
    own.mode = AutoStrokeMode::Custom;
    own.length = 0x4000;
    set_auto_painting_settings(own);
    ASSERT_TRUE(switch_workspace(L"Second"));
    EXPECT_TRUE(is_same_style(usual_painting_settings(), usual));
    ASSERT_TRUE(switch_workspace(first));
    EXPECT_EQ(usual_painting_settings().length, own.length);
    set_auto_painting_settings(usual);
}

} // namespace
