#include "tavolin/scripts/script_library.h"

#include "platform/toolbox/events.h"
#include "platform/toolbox/paths.h"
#include "platform/toolbox/resources.h"
#include "tavolin/interface/button_item.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/materials/mover_library.h"
#include "tavolin/scripts/painters_scripts.h"
#include "tavolin/scripts/recordings.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/scripts/script_list.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_session.h"
#include "tavolin/scripts/script_storage.h"
#include "tavolin/scripts/script_transport.h"
#include "tests/tavolin/materials/contents.h"

#include <sys/stat.h>

namespace
{

class ScriptLibraries : public testing::Test
{
protected:
    void SetUp() override
    {
        path = fs::temp_directory_path() / ("scripts-" + std::to_string(getpid()) + ".scripts");
        fs::remove(path);
        current_script_library() = ScriptLibrary::Open(path.wstring());
        ASSERT_TRUE(current_script_library());
    }
    void TearDown() override
    {
        current_script_library().reset();
        fs::remove(path);
    }
    void Reopen()
    {
        current_script_library().reset();
        current_script_library() = ScriptLibrary::Open(path.wstring());
        ASSERT_TRUE(current_script_library());
    }

    static StoredScript Stored(int entry)
    {
        return {current_script_place(), entry, current_script_library()->Find(entry)->serial};
    }

    static int32_t SumOf(ScriptSession& session)
    {
        int32_t sum = 0;
        ScriptRecordHeader header;
        while (session_get_header(session, header) == ScriptRead::Done) {
            int32_t value = 0;
            EXPECT_TRUE(session_get_long(session, value));
            sum += value;
        }
        return sum;
    }

    static constexpr int records = 20000; // several pages
    static std::unique_ptr<ScriptSession> NewScript()
    {
        auto session = session_create(ScriptStorageKind::Library, ScriptContent::Script);
        for (int i = 0; i < records; ++i)
            session_put_control_long(*session, 1, 3);
        return session;
    }

    fs::path path;
};

} // namespace

TEST_F(ScriptLibraries, BeginAnewWhereTheirMakerWasKilled)
{
    const uintmax_t size = fs::file_size(path);
    current_script_library().reset();
    fs::resize_file(path, 0);
    fs::resize_file(path, size); // its header did not come any more
    Reopen();
    EXPECT_TRUE(current_script_library()->Entries().empty());
}

TEST_F(ScriptLibraries, KeepScriptsAcrossPagesAndSessions)
{
    session_finish(*NewScript());
    Reopen();
    const std::vector<int> entries = current_script_library()->Entries();
    ASSERT_EQ(entries.size(), 1u);
    const auto script = session_open(Stored(entries.front()));
    EXPECT_EQ(SumOf(*script), 3 * records);
    EXPECT_TRUE(session_seek(*script, 65528 - 4));
    EXPECT_FALSE(script->storage == nullptr);
}

TEST_F(ScriptLibraries, ReuseTheRoomOfDeletedScripts)
{
    session_finish(*NewScript());
    const auto size = fs::file_size(path);
    const auto recording = NewScript();
    const int first = current_script_library()->Entries().front();
    const int second = current_script_library()->Entries().back();
    EXPECT_TRUE(current_script_library()->Delete(first));
    EXPECT_FALSE(current_script_library()->Delete(second)); // still written
    session_finish(*recording);
    const auto both = fs::file_size(path);
    session_finish(*NewScript());
    EXPECT_LE(fs::file_size(path), both + 65536);
    EXPECT_GT(both, size);
    const auto script = session_open(Stored(second));
    EXPECT_EQ(SumOf(*script), 3 * records);
}

TEST_F(ScriptLibraries, GiveBackWhatDeletedScriptsTookOnTheDisk)
{
    const auto on_disk = [this] {
        struct stat status = {};
        return stat(path.c_str(), &status) == 0 ? int64_t(status.st_blocks) * 512 : -1;
    };
    ScriptLibrary& library = *current_script_library();
    session_finish(*NewScript());
    session_finish(*NewScript());
    const std::vector<int> scripts = library.Entries();
    ASSERT_TRUE(library.Rewrite(scripts.front(), std::vector<uint8_t>(4000000, 1)));
    const int64_t before = on_disk();
    EXPECT_TRUE(library.Delete(scripts.front()));
    EXPECT_LT(on_disk(), before - 3000000);
    session_finish(*NewScript()); // in pages that were given back
    for (const int script : library.Entries())
        EXPECT_EQ(SumOf(*session_open(Stored(script))), 3 * records);
}

TEST_F(ScriptLibraries, LetTheRunningScriptBeRead)
{
    const auto recording = NewScript();
    const auto reader = session_open_live(*recording);
    EXPECT_EQ(SumOf(*reader), 3 * records);
    session_put_control_long(*recording, 1, 5); // as playing it does
    EXPECT_EQ(SumOf(*reader), 0);
}

// As when a backup is copied back, or folders of two computers are kept alike.
TEST_F(ScriptLibraries, KeepWhatIsRecordedWhileTheirFileIsReplacedOrDeleted)
{
    const fs::path backup = path.string() + ".backup";
    session_finish(*NewScript());
    ASSERT_TRUE(rename_script(Stored(1), "Old"));
    fs::copy_file(path, backup, fs::copy_options::overwrite_existing);
    ASSERT_TRUE(delete_script(Stored(1)));
    const auto recording = NewScript();
    fs::rename(backup, path);
    session_finish(*recording);
    ASSERT_TRUE(rename_script(recording->storage->Stored(), "New"));
    Reopen();
    for (const char* const name : {"Old", "New"}) {
        const std::optional<StoredScript> script = find_script(name);
        ASSERT_TRUE(script) << name;
        EXPECT_EQ(SumOf(*session_open(*script)), 3 * records) << name;
    }

    size_t count = 2;
    for (const bool is_moved : {false, true}) {
        const auto last = NewScript();
        is_moved ? fs::rename(path, backup) : void(fs::remove(path));
        session_finish(*last);
        Reopen();
        EXPECT_EQ(current_script_library()->Entries().size(), ++count) << is_moved;
    }
    fs::remove(backup);
}

TEST_F(ScriptLibraries, TellAScriptFromTheNextInItsPlace)
{
    session_finish(*NewScript());
    const int entry = current_script_library()->Entries().front();
    const StoredScript first = Stored(entry);
    ASSERT_TRUE(delete_script(first));
    session_finish(*NewScript());
    ASSERT_EQ(current_script_library()->Entries(), std::vector<int>{entry});
    EXPECT_FALSE(first.Exists());
    EXPECT_FALSE(rename_script(first, "Trees"));
    EXPECT_EQ(open_script(first), nullptr);
}

TEST_F(ScriptLibraries, KeepNamesOfEveryLanguageWhole)
{
    session_finish(*NewScript());
    for (const char* const name :
         {"Übermäßig schöne Bäume für Öl", "Деревья у тихой реки",
          "木の葉が揺れる静かな森の朝の光と影を描くための練習その一番目", "木の葉が揺れる静かな", "木"}) {
        ASSERT_TRUE(rename_script(Stored(current_script_library()->Entries().front()), name));
        Reopen();
        EXPECT_TRUE(find_script(name)) << name;
    }
}

TEST_F(ScriptLibraries, ChangeValuesInPlace)
{
    session_finish(*NewScript());
    const auto script = session_open(Stored(current_script_library()->Entries().front()));
    const int32_t seven = 7;
    ASSERT_TRUE(session_seek(*script, 8));
    session_overwrite_bytes(*script, &seven, sizeof seven, ScriptValueType::Longs);
    Reopen();
    EXPECT_EQ(SumOf(*session_open(Stored(current_script_library()->Entries().front()))), 3 * records + 4);
}

TEST_F(ScriptLibraries, RewriteScriptsOfOlderPrograms)
{
    const fs::path old = path.native() + ".SSK";
    fs::remove(old);
    CreateResFileW(old.wstring());
    const int16_t file = OpenResFileW(old.wstring(), kChangeResources);
    const ScriptPlace place = {nullptr, std::make_shared<ScriptResourceFile>(file)};
    const auto add = [&place](const char* name, size_t size) {
        const std::unique_ptr<ScriptStorage> script = new_resource_script(place.file);
        EXPECT_TRUE(script->Write(std::vector<uint8_t>(size, uint8_t(name[0]))) && script->Finish());
        EXPECT_TRUE(rename_script(script->Stored(), name));
        return script->Stored();
    };
    StoredScript first = add("First", 100);
    add("Second", 70000); // two pages
    for (const size_t size : {80, 200000}) {
        const std::optional<StoredScript> changed = rewrite_script(first, std::vector<uint8_t>(size, 7));
        ASSERT_TRUE(changed);
        first = *changed;
        const std::vector<ScriptListItem> scripts = list_scripts(place);
        ASSERT_EQ(scripts.size(), 2u);
        for (const ScriptListItem& script : scripts)
            EXPECT_EQ(script.size, script.name == "First" ? int(size) : 70000) << script.name;
    }
    EXPECT_EQ(find_script("First", place), first);
    fs::remove(old);
}

// Or pasted commands would go into the middle of the stroke.
TEST_F(ScriptLibraries, SelectNothingInsideOfClosedStrokes)
{
    session_init();
    const auto script = session_create(ScriptStorageKind::Library, ScriptContent::Script);
    for (const uint16_t opcode : {1, 35, 3}) // a stroke with something in it
        session_put_opcode(*script, opcode);
    session_finish(*script);
    ASSERT_TRUE(rename_script(script->storage->Stored(), "Stroke"));
    select_script_by_name("Stroke");
    const auto click = [](int16_t v, int16_t h) {
        EventRecord event{};
        event.where = {v, h};
        ScriptItemList().Click(event, {0, 0, 300, 200}, {});
    };
    click(10, 10);
    ASSERT_EQ(script_list_range().rows, 3);
    click(30, 200);
    EXPECT_TRUE(script_rows_selected());
    click(10, 10);
    EXPECT_FALSE(script_rows_selected());
    script_list_close();
}

// What is shown is what can be played and changed.
TEST_F(Contents, ScriptsAreShownFromTheLibraryThatIsOpen)
{
    session_init();
    const auto add = [this](const char* library, const char* name, int commands) {
        const std::wstring path = to_wide(top / library);
        const std::unique_ptr<ScriptStorage> script = ScriptLibrary::Open(path)->WriteNew(name);
        for (int i = 0; i < commands; ++i)
            script->Write(std::vector<uint8_t>{0, 35, 0, 0, 0, 0, 0, 8});
        return script->Finish() ? path : std::wstring();
    };
    const std::wstring first = add("first.scripts", "Gray", 1), second = add("second.scripts", "Gray", 2),
                       third = add("third.scripts", "Red", 3);
    ASSERT_TRUE(open_script_library(first));
    select_script_by_name("Gray");
    EXPECT_EQ(script_list_range().rows, 1);
    ASSERT_TRUE(open_script_library(second));
    EXPECT_EQ(script_list_range().rows, 2);

    ButtonItem play("ScriptPlay", {}, {}, objects::script_play);
    register_interface_object(true, objects::script_play, &play);
    ASSERT_TRUE(playback_start(open_script_named("Gray"), PlaybackMode::Script));
    ASSERT_TRUE(open_script_library(third));
    EXPECT_EQ(running_playbacks(), 1) << "goes on";
    EXPECT_TRUE(play.IsEnabled()) << "also after a pause";
    EXPECT_EQ(selected_script(), "");
    press_stop_button();
    EXPECT_FALSE(play.IsEnabled());
    register_interface_object(false, objects::script_play, &play);
    EXPECT_FALSE(script_list_is_open());
    close_script_library();
}

TEST_F(ScriptLibraries, KeepTheChosenScriptUnderItsNewName)
{
    const StoredScript script = NewScript()->storage->Stored();
    ASSERT_TRUE(rename_script(script, "Gray"));
    select_script_by_name("Gray");
    ASSERT_TRUE(rename_script(script, "Grey"));
    current_library_changed(LibraryKind::Scripts, "Gray", "Grey");
    EXPECT_EQ(selected_script(), "Grey");
    ASSERT_TRUE(delete_script(script));
    current_library_changed(LibraryKind::Scripts, "Grey", {});
    EXPECT_EQ(selected_script(), "");
}

TEST_F(ScriptLibraries, KeepWhatTheProgramRecordedUnderAPaintersName)
{
    ScriptLibrary& library = *current_script_library();
    for (const char* const name : {"30/12/2026 16:17", "30/12/2026 18:02", "30/12/2026 19:30"}) {
        const std::unique_ptr<ScriptStorage> script = library.WriteNew(name);
        ASSERT_TRUE(script->Finish());
        ScriptLibrary::Entry entry = *library.Find(script->Id());
        entry.flags = ScriptLibrary::EntryFlags::Automatic;
        entry.time = 1; // long ago
        ASSERT_TRUE(library.UpdateEntry(script->Id(), entry));
    }
    ASSERT_TRUE(rename_script(*find_script("30/12/2026 16:17"), "Waterfall"));
    purge_old_sessions();
    const std::vector<ScriptListItem> kept = list_scripts();
    ASSERT_EQ(kept.size(), 2u) << "nobody knows when the last one ended";
    EXPECT_EQ(kept.front().name, "Waterfall");
    EXPECT_FALSE(kept.front().automatic) << "the palette lists it";
}

// Else the key takes away a layer of the picture.
TEST_F(ScriptLibraries, LoseTheChosenRowsAtTheDeleteKey)
{
    session_init();
    const auto script = session_create(ScriptStorageKind::Library, ScriptContent::Script);
    session_put_opcode(*script, 35);
    session_put_opcode(*script, 154);
    session_finish(*script);
    ASSERT_TRUE(rename_script(script->storage->Stored(), "Keys"));
    ScriptItemList list;
    EventRecord key{}, press{};
    key.message = kDeleteCharacter;
    press.where = {10, 200};
    script_list_close();
    EXPECT_FALSE(list.Key(key, {0, 0, 300, 200})) << "no script is shown";
    select_script_by_name("Keys");
    show_selected_script();
    list.Click(press, {0, 0, 300, 200}, {});
    for (const char* const time : {"first", "second"}) {
        EXPECT_TRUE(list.Key(key, {0, 0, 300, 200})) << time;
        EXPECT_EQ(script_list_range().rows, 1) << time;
    }
    script_list_close();
}

TEST_F(ScriptLibraries, KeepWhatTheProgramRecordedForDaysUntilTheyHavePassedSinceItsEnd)
{
    constexpr uint32_t day = 86400;
    const uint32_t now = GetDateTime(nullptr);
    ScriptLibrary& library = *current_script_library();
    for (const uint32_t age : {5 * day, 4 * day, day / 2, 0u}) {
        const std::unique_ptr<ScriptStorage> script = library.WriteNew(std::to_string(age / day));
        ASSERT_TRUE(script->Finish());
        ScriptLibrary::Entry entry = *library.Find(script->Id());
        entry.flags = ScriptLibrary::EntryFlags::Automatic;
        entry.time = now - age;
        ASSERT_TRUE(library.UpdateEntry(script->Id(), entry));
    }
    purge_old_sessions();
    EXPECT_EQ(library.FindNamed("5"), -1);
    EXPECT_NE(library.FindNamed("4"), -1) << "it went on until half a day ago";
    EXPECT_EQ(library.Entries().size(), 3u);
}

TEST_F(ScriptLibraries, KeepWhichRowsAreOpened)
{
    session_init();
    const fs::path old = path.native() + ".SSK";
    fs::remove(old);
    CreateResFileW(old.wstring());
    const auto file = std::make_shared<ScriptResourceFile>(OpenResFileW(old.wstring(), kChangeResources));
    for (const ScriptPlace& place : {current_script_place(), ScriptPlace{nullptr, file}}) {
        current_script_place() = place;
        const auto script = session_create(script_storage_kind(), ScriptContent::Script);
        session_put_header(*script, {263, 0, 10}); // as recordings begin
        session_put_short(*script, 1);
        session_finish(*script);
        const StoredScript stored = script->storage->Stored();
        ASSERT_TRUE(rename_script(stored, "Tree"));
        select_script_by_name("Tree");
        show_selected_script();
        ASSERT_EQ(script_list_range().rows, 1);
        EventRecord on_triangle{};
        on_triangle.where = {10, 10};
        ScriptItemList().Click(on_triangle, {0, 0, 300, 200}, {});
        EXPECT_EQ(script_list_range().rows, 2);
        script_list_close();
        show_selected_script();
        EXPECT_EQ(script_list_range().rows, 2) << "kept " << (place.file ? "in resources" : "in the library");
        script_list_close();
    }
    current_script_place() = {};
    fs::remove(old);
}
