#include "tavolin/base/content/features.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/save_format.h"
#include "tavolin/io/document_saving.h"
#include "tavolin/io/file_scripts.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/upcalls/document_windows.h"
#include "tests/tavolin/app/scratch_folder.h"
#include "tests/tavolin/document/document_fixture.h"

namespace
{

class FileScripts : public DocumentTest
{
protected:
    FileScripts()
    {
        session_init();
        Feature::Instance().LoadEdition(settings.Write(
            "Edition.xml",
            R"(<edition><add feature="ft_RIFF"/><add feature="ft_PNG"/><add feature="ft_GIF"/></edition>)"));
    }
    ~FileScripts() override
    {
        set_current_document(nullptr);
        Feature::Instance().UseCompiledNames();
    }

    // The record of a command's text.
    static std::unique_ptr<ScriptSession> Parse(const std::string& line)
    {
        const size_t blank = std::min(line.find(' '), line.size());
        const ScriptKeyword* const keyword = find_script_keyword(line.substr(0, blank));
        ScriptTextCursor cursor(line.substr(blank));
        const auto written = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
        EXPECT_TRUE(keyword && keyword->proc({.mode = ScriptMode::ParseText,
                                              .session = written.get(),
                                              .text = &cursor,
                                              .first_mark = keyword->mark}))
            << line;
        session_finish(*written);
        return session_reopen(*written);
    }

    static std::string Print(ScriptSession& session)
    {
        std::string text;
        set_script_text_sink([&text](std::string_view part) { text += part; });
        ScriptRecordHeader header;
        EXPECT_EQ(session_get_header(session, header), ScriptRead::Done);
        EXPECT_TRUE(
            script_opcode(header.opcode).proc({.mode = ScriptMode::PrintText, .session = &session, .header = header}));
        set_script_text_sink(nullptr);
        return text;
    }

    ScratchFolder folder;
    ScratchFolder settings; // made last: the program's own files go there
};

} // namespace

TEST_F(FileScripts, ReadAsTheyAreWritten)
{
    const std::pair<const char*, const char*> lines[] = {
        {"open \"/a/Übung\"", "daubery5_open convert_paths 0 \"/a/Übung\"\n"},
        {"daubery5_open convert_paths 2 \"/a/b.rif\"", "daubery5_open convert_paths 2 \"/a/b.rif\"\n"},
        {"save_as \"/a/b.png\" type 3 flags 1", "save_as \"/a/b.png\" type 3 flags 1\n"},
        {"save_as_eps \"/a/b.eps\" type 10 flags 1 flags2 65 spot_type 2",
         "save_as_eps \"/a/b.eps\" type 10 flags 1 flags2 65 spot_type 2\n"},
        {"save", "save\n"},
        {"revert", "revert\n"},
        {"close", "close\n"},
    };
    for (const auto& [written, printed] : lines)
        EXPECT_EQ(Print(*Parse(written)), printed);
}

TEST_F(FileScripts, SaveUnderTheRecordedNameAndType)
{
    play_script_now(Parse("save_as \"" + (folder.path / "Bild.png").string() + "\" type 3 flags 1"),
                    PlaybackMode::Script);
    EXPECT_EQ(folder.Read("Bild.png").substr(1, 3), "PNG");
    EXPECT_EQ(document->file_name, "Bild.png");

    play_script_now(Parse("save_as \"" + (folder.path / "Bild").string() + "\" type 1 flags 2"), PlaybackMode::Script);
    EXPECT_FALSE(folder.Read("Bild.rif").empty());
    EXPECT_TRUE(document->uncompressed);
}

TEST_F(FileScripts, SpareFilesThatTheyHaveNotMade)
{
    const auto save_as = [&](const std::string& name, int type) {
        return "save_as \"" + (folder.path / name).string() + "\" type " + std::to_string(type) + " flags 1";
    };
    folder.Write("letter.txt", "Dear reader");
    folder.Write("photo.png", "a photo");
    document->SetFilePath((folder.path / "mine.rif").wstring());
    play_script_now(Parse(save_as("letter.txt", 3)), PlaybackMode::Script);
    play_script_now(Parse(save_as("photo.png", 3)), PlaybackMode::Script);
    EXPECT_EQ(folder.Read("letter.txt"), "Dear reader");
    EXPECT_EQ(folder.Read("photo.png"), "a photo");
    EXPECT_EQ(document->file_name, "mine.rif") << "the next Save must not go there either";
    document->SetFilePath((folder.path / "photo.png").wstring());
    document->from_file = true;
    play_script_now(Parse("save"), PlaybackMode::Script);
    EXPECT_EQ(folder.Read("photo.png"), "a photo") << "that a script has opened";
}

TEST_F(FileScripts, TellWhatWasSaved)
{
    document->SetFilePath((folder.path / "Bild.rif").wstring());
    document->from_file = true;
    const auto session = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
    session->live = true;
    ASSERT_TRUE(save_document(document.get()));
    ASSERT_TRUE(save_document(document.get()));
    document->SetFileName("Bild_001.rif"); // the next version
    ASSERT_TRUE(save_document(document.get()));
    session_finish(*session);
    const auto written = session_reopen(*session);
    const auto save_as = [&](const char* name) {
        return "save_as \"" + (folder.path / name).string() + "\" type 1 flags 1\n";
    };
    EXPECT_EQ(Print(*written), save_as("Bild.rif"));
    EXPECT_EQ(Print(*written), "save\n");
    EXPECT_EQ(Print(*written), save_as("Bild_001.rif"));
}

TEST_F(FileScripts, SaveAgainAsTheySavedWithoutQuestions)
{
    play_script_now(Parse("save_as \"" + (folder.path / "Bild.gif").string() + "\" type 8 flags 0"),
                    PlaybackMode::Script);
    EXPECT_TRUE(save_document(document.get())) << "nobody is there to answer";
    EXPECT_FALSE(save_format_of(*document).keep_alpha);
}

TEST_F(FileScripts, LeaveThePictureItsFileWhenTheyCannotSave)
{
    document->SetFilePath((folder.path / "mine.rif").wstring());
    save_format_of(*document).keep_alpha = false; // as the painter chose
    play_script_now(Parse("save_as \"" + (folder.path / "gone" / "Bild.png").string() + "\" type 3 flags 1"),
                    PlaybackMode::Script);
    EXPECT_EQ(document->GetFilePath(), (folder.path / "mine.rif").string());
    EXPECT_EQ(save_format_of(*document).format, file_type_id::riff);
    EXPECT_FALSE(save_format_of(*document).keep_alpha);
    EXPECT_FALSE(document->from_file);
}

TEST_F(FileScripts, RevertAPaintingToItsOwnFileNotToThePhotograph)
{
    document->SetFilePath((folder.path / "painting.rif").wstring());
    document->source_file_name = "photo.png";
    document->from_file = true;
    ASSERT_TRUE(save_document(document.get()));
    EXPECT_TRUE(revert_to_saved());
    EXPECT_EQ(document->file_name, "painting.rif");
}
