#include <gtest/gtest.h>

#include "platform/toolbox/paths.h"
#include "platform/toolbox/resources.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/pictures/native_picture.h"
#include "tavolin/materials/applied_textures.h"
#include "tavolin/materials/document_paper.h"
#include "tavolin/materials/paper_grain.h"
#include "tavolin/materials/paper_library.h"
#include "tavolin/materials/paper_settings.h"
#include "tavolin/scripts/script_text.h"
#include "tests/tavolin/document/document_fixture.h"
#include "tests/tavolin/materials/contents.h"

namespace
{

PaperTexture even_paper(uint8_t grey)
{
    return {8, 8, false, std::vector<uint8_t>(64, grey)};
}

// A shipped library with two papers.
class PaperLibrary : public Contents
{
protected:
    void SetUp() override
    {
        Contents::SetUp();
        CreateResFileW(to_wide(Shipped("Papers.papers")));
        ASSERT_TRUE(open_default_paper_library());
        ASSERT_TRUE(add_paper_to_library(even_paper(100), "Smooth", false));
        ASSERT_TRUE(add_paper_to_library(even_paper(200), "Rough", false));
    }
    void TearDown() override
    {
        forget_grain_states();
        get_current_paper() = {};
        GetContentsManager().CloseAll();
        Contents::TearDown();
    }

    static uint8_t Grain()
    {
        uint32_t grain = 0;
        get_grain_run_words(0, 0, 1, &grain);
        return uint8_t(grain);
    }
};

} // namespace

TEST_F(PaperLibrary, ADocumentBringsItsPaperBack)
{
    const Owned<canvas> first(new canvas), second(new canvas), foreign(new canvas);
    ASSERT_TRUE(select_paper("Smooth"));
    use_paper_of(*first);
    ASSERT_TRUE(select_paper("Rough"));
    use_paper_of(*second);
    use_paper_of(*first);
    EXPECT_EQ(get_current_paper().name, "Smooth");

    ASSERT_TRUE(select_paper(even_paper(50))) << "one that the library does not have";
    use_paper_of(*foreign);
    use_paper_of(*second);
    EXPECT_EQ(Grain(), 200);
    use_paper_of(*foreign);
    set_paper_brightness(0x9000);
    ASSERT_TRUE(reload_paper());
    EXPECT_EQ(Grain(), 66);
}

TEST_F(PaperLibrary, BringsEachPaperBackAsItWasSet)
{
    ASSERT_TRUE(select_paper("Smooth"));
    set_paper_brightness(0x9000);
    ASSERT_TRUE(reload_paper());
    EXPECT_EQ(Grain(), 116);
    ASSERT_TRUE(select_paper("Rough"));
    EXPECT_EQ(Grain(), 200);

    save_grain_states();
    forget_grain_states();
    ASSERT_TRUE(select_paper("Smooth"));
    EXPECT_EQ(Grain(), 116);
}

TEST_F(PaperLibrary, KeepsItsPapersWhenAnotherOneIsNone)
{
    const fs::path other = top / "Other.papers";
    Write(other, "no papers");
    EXPECT_FALSE(open_paper_library(to_wide(other)));
    EXPECT_FALSE(open_paper_library(to_wide(top / "missing")));
    EXPECT_EQ(paper_names(), (std::vector<std::string>{"Smooth", "Rough"}));
}

TEST_F(PaperLibrary, IsNamedInScriptsWithThePaper)
{
    session_init();
    std::string printed;
    set_script_text_sink([&](std::string_view text) { printed += text; });
    const auto session = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
    session->live = true;
    select_paper("Rough");
    session->live = false;
    select_paper("Smooth");
    for (const ScriptMode mode : {ScriptMode::PrintText, ScriptMode::PlayBack}) {
        const auto script = session_reopen(*session);
        ScriptRecordHeader header;
        ASSERT_EQ(session_get_header(*script, header), ScriptRead::Done);
        EXPECT_TRUE(script_opcode(header.opcode).proc({.mode = mode, .session = script.get(), .header = header}));
        EXPECT_EQ(session_get_header(*script, header), ScriptRead::End);
    }
    set_script_text_sink(nullptr);
    EXPECT_EQ(printed, "texture \"Papers.papers\" \"Rough\"\n");
    EXPECT_EQ(get_current_paper().name, "Rough");
}

TEST_F(PaperLibrary, GoesOnWithAPaperUnderItsNewName)
{
    ASSERT_TRUE(select_paper("Rough"));
    set_paper_scale(0x20000);
    rename_current_paper("Coarse");
    EXPECT_EQ(get_current_paper().name, "Coarse");
    EXPECT_EQ(fetch_grain_state("Coarse").scale, 0x20000);
}

TEST_F(PaperLibrary, ShowsPapersAsTextures)
{
    ASSERT_TRUE(select_paper("Rough"));
    std::vector<NativePicturePromise> papers = applied_texture_previews().All();
    ASSERT_EQ(papers.size(), 2u);
    EXPECT_EQ(papers[0].GetDisplayName(), L"Smooth");
    const NativePicture* const picture = papers[0].Get();
    ASSERT_TRUE(picture);
    EXPECT_EQ(picture->Width(), 256);
    EXPECT_EQ(get_current_paper().name, "Rough");
}
