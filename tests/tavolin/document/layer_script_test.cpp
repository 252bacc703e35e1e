#include "tavolin/document/layer_script.h"

#include "tavolin/document/layer_rows.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_text.h"
#include "tests/tavolin/document/document_fixture.h"

#include <sstream>

namespace
{

class LayerScripts : public DocumentTest
{
protected:
    LayerScripts()
    {
        session_init();
        group = new_cruiser_group();
        group->open = true;
        list_append(&document->members, group);
        for (layer*& inner : members) {
            inner = add_layer({0, 0, 50, 50});
            list_remove(inner);
            list_append(&group->members, inner);
        }
        top = add_layer({0, 0, 80, 80});
    }
    ~LayerScripts() override { set_current_document(nullptr); }

    // The record of a command's text.
    static std::unique_ptr<ScriptSession> Parse(const std::string& text)
    {
        auto lines = std::make_shared<std::istringstream>(text);
        std::string first;
        std::getline(*lines, first);
        const size_t blank = std::min(first.find(' '), first.size());
        const ScriptKeyword* const keyword = find_script_keyword(first.substr(0, blank));
        ScriptTextCursor cursor(first.substr(blank),
                                [lines](std::string& line) { return bool(std::getline(*lines, line)); });
        const auto written = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
        EXPECT_TRUE(keyword && keyword->proc({.mode = ScriptMode::ParseText,
                                              .session = written.get(),
                                              .text = &cursor,
                                              .first_mark = keyword->mark}))
            << text << int(cursor.Error());
        session_finish(*written);
        return session_reopen(*written);
    }

    static std::string Print(std::unique_ptr<ScriptSession> session)
    {
        std::string text;
        set_script_text_sink([&text](std::string_view part) { text += part; });
        ScriptRecordHeader header;
        EXPECT_EQ(session_get_header(*session, header), ScriptRead::Done);
        EXPECT_EQ(header.length % 2, 0);
        EXPECT_TRUE(script_opcode(header.opcode)
                        .proc({.mode = ScriptMode::PrintText, .session = session.get(), .header = header}));
        set_script_text_sink(nullptr);
        return text;
    }

    void Play(const std::string& text) const { play_script_now(Parse(text), PlaybackMode::Script); }

    cruiser_group* group;
    layer* members[3];
    layer* top;
};

} // namespace

TEST_F(LayerScripts, NameLayersByTheirPlaces)
{
    EXPECT_EQ(layer_path_text(*document, top), "/1");
    EXPECT_EQ(layer_path_text(*document, members[0]), "/2/3");
    for (const cruiser* item : {static_cast<cruiser*>(top), static_cast<cruiser*>(group),
                                static_cast<cruiser*>(members[1]), static_cast<cruiser*>(document.get())})
        EXPECT_EQ(layer_from_path_text(*document, layer_path_text(*document, item)), item);
    for (const char* nowhere : {"", "/", "/0", "/4", "/1/1", "/2/9", "/x", "2", "/2x", "/99999999999"})
        EXPECT_EQ(layer_from_path_text(*document, nowhere), nullptr) << nowhere;
}

TEST_F(LayerScripts, PrintAsTheyWereWritten)
{
    const std::string path = "(0*(1" + std::string(98, '0') + "))~";
    const std::string texts[] = {
        "floater_list_attributes open 1 visible 0 item_size 4\n  string_data  (1)~\n",
        "floater_list_attributes open 1 visible 0 item_size 106\n  string_data  " + path.substr(0, 64) +
            "\n  string_data  " + path.substr(64) + "\n",
        "floater_move item_size 4\n  string_data  (1)~\n  floater_move2 to_size 2\n  string_data  @~\n",
        "floating_select \"/2/3\"\n",
        "liquid_ink_options threshold 0.25000 amount 1.50000\n",
        "create_new_water_color_layer\n",
        "floating_name_and_options \"Sky\" top -3 left 12 algorithm 1\n",
        "float_selection top 1 left 2 bottom 3 right 4 rectangular option\n",
    };
    for (const std::string& text : texts)
        EXPECT_EQ(Print(Parse(text)), text);
}

TEST_F(LayerScripts, DoAgainWhatWasDoneInTheList)
{
    Play("floater_move item_size 4\n  string_data  (1)~\n  floater_move2 to_size 8\n  string_data  (0*(1))~\n");
    EXPECT_EQ(top->prev, members[1]);
    Play("floater_move item_size 8\n  string_data  (0*(2))~\n  floater_move2 to_size 2\n  string_data  @~\n");
    EXPECT_EQ(document->members.next, top);
    Play("floater_move item_size 4\n  string_data  (1)~\n  floater_move2 to_size 8\n  string_data  (1*(1))~\n");
    EXPECT_EQ(document->members.prev, group) << "not into itself";
    Play("floater_list_attributes open 0 visible 0 item_size 4\n  string_data  (1)~\n");
    EXPECT_FALSE(group->open);
    EXPECT_TRUE(members[2]->IsHidden());
}
