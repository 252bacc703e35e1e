#include "tavolin/document/layer_locks.h"
#include "tavolin/layers/layer_script.h"

#include "riplib/combine_methods.h"
#include "riplib/picture_database.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/current_layer.h"
#include "tavolin/document/layers.h"
#include "tavolin/layers/layer_rows.h"
#include "tavolin/layers/new_layers.h"
#include "tavolin/undo/undo_commands.h"
#include "tests/tavolin/document/document_fixture.h"
#include "tests/tavolin/scripts/script_texts.h"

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
        put_layer(*group, top_of(*document));
        for (layer*& inner : members) {
            inner = add_layer({0, 0, 50, 50});
            put_layer(*inner, top_of(*group));
        }
        top = add_layer({0, 0, 80, 80});
    }
    ~LayerScripts() override { set_current_document(nullptr); }

    cruiser_group* group;
    layer* members[3];
    layer* top;
};

} // namespace

TEST_F(LayerScripts, NameLayersByTheirPlaces)
{
    EXPECT_EQ(layer_path_text(*document, top), "/1");
    EXPECT_EQ(layer_path_text(*document, members[0]), "/2/3");
    for (cruiser* const item :
         {static_cast<cruiser*>(top), static_cast<cruiser*>(group), static_cast<cruiser*>(members[1])})
        EXPECT_EQ(layers_from_path_text(*document, layer_path_text(*document, item)).layers, std::vector{item});
    constexpr int16_t no_group = 243, not_understood = 244, no_layer = 245;
    const std::pair<const char*, int16_t> faults[] = {
        {"", not_understood},  {"/", not_understood},   {"/4", no_layer},
        {"/1/1", no_group},    {"/2/9", no_layer},      {"/x", not_understood},
        {"2", not_understood}, {"/2x", not_understood}, {"/99999999999", not_understood},
        {"/1,9", no_layer}};
    for (const auto& [text, fault] : faults) {
        EXPECT_EQ(layers_from_path_text(*document, text).fault, fault) << text;
        EXPECT_TRUE(layers_from_path_text(*document, text).layers.empty()) << text;
    }
}

TEST_F(LayerScripts, OfOlderProgramsChooseSeveralLayers)
{
    play_text("floating_select \"/2/1,1\"");
    EXPECT_EQ(document->current_layer, members[2]);
    EXPECT_TRUE(members[2]->selected && top->selected);
    EXPECT_FALSE(members[0]->selected);
    play_text("floating_select \"/0\"");
    EXPECT_EQ(document->current_layer, document->members.next);
}

TEST_F(LayerScripts, PrintAsTheyWereWritten)
{
    const std::string path = "(0*(1" + std::string(98, '0') + "))~";
    const std::string texts[] = {
        "floater_list_attributes open 1 visible 0 item_size 4\n  string_data  (1)~\n",
        "floater_list_attributes open 1 visible 0 item_size 106\n  string_data  " + path.substr(0, 64) +
            "\n  string_data  " + path.substr(64) + "\n",
        "layer_lock 1 item_size 4\n  string_data  (1)~\n",
        "floater_move item_size 4\n  string_data  (1)~\n  floater_move2 to_size 2\n  string_data  @~\n",
        "floating_select \"/2/3\"\n",
        "floating_open_group\n",
        "floating_close_group\n",
        "delete_floating_selection\n",
        "drop_floating_selection\n",
        "drop_floating_selection masked\n",
        "trim\n",
        "floating_restore_frisket\n",
        "floating_feather    2.50000\n",
        "shape_fill is_on 1\n",
        "shape_linewidth   12.00000\n",
        "begin_undo_group 72\n",
        "end_undo_group\n",
        "liquid_ink_options threshold 0.25000 amount 1.50000\n",
        "create_new_water_color_layer\n",
        "floating_name_and_options \"Sky\" top -3 left 12 algorithm 1\n",
        "float_selection top 1 left 2 bottom 3 right 4 rectangular option\n",
    };
    for (const std::string& text : texts)
        EXPECT_EQ(text_of(*script_of(text)), text);
}

TEST_F(LayerScripts, DoAgainWhatWasDoneInTheList)
{
    play_text("floater_move item_size 4\n  string_data  (1)~\n  floater_move2 to_size 8\n  string_data  (0*(1))~\n");
    EXPECT_EQ(top->prev, members[1]);
    play_text("floater_move item_size 8\n  string_data  (0*(2))~\n  floater_move2 to_size 2\n  string_data  @~\n");
    EXPECT_EQ(document->members.next, top);
    play_text("floater_move item_size 4\n  string_data  (1)~\n  floater_move2 to_size 8\n  string_data  (1*(1))~\n");
    EXPECT_EQ(document->members.prev, group) << "not into itself";
    play_text("floater_list_attributes open 0 visible 0 item_size 4\n  string_data  (1)~\n");
    EXPECT_FALSE(group->open);
    EXPECT_TRUE(members[2]->IsHidden());
    play_text("layer_lock 1 item_size 4\n  string_data  (1)~\n");
    EXPECT_TRUE(layer_is_locked(*members[2]));
    play_text("layer_lock 0 item_size 4\n  string_data  (1)~\n");
    EXPECT_FALSE(layer_is_locked(*members[2]));
}

TEST_F(LayerScripts, GoOnWhereALayerIsMissing)
{
    for (const std::string command :
         {"floater_list_attributes open 1 visible 0 item_size 4\n  string_data  (9)~\n",
          "layer_lock 1 item_size 4\n  string_data  (9)~\n",
          "floater_move item_size 4\n  string_data  (9)~\n  floater_move2 to_size 2\n  string_data  @~\n"}) {
        set_current_layer(document.get(), members[0]);
        play_text(command + "floating_select \"/1\"\n");
        EXPECT_EQ(document->current_layer, top) << command;
    }
}

TEST_F(LayerScripts, ChooseHowReliefMeetsWhatLiesBelow)
{
    set_current_layer(document.get(), top);
    play_text("depth_compositing_method 3\n");
    EXPECT_EQ(top->depth_method, 3);
    play_text("depth_compositing_method 4\n");
    EXPECT_EQ(top->depth_method, 3) << "there is no such method";
    undo_last(false);
    EXPECT_EQ(top->depth_method, 0);
}

TEST_F(LayerScripts, ChooseTheLastMethodOfAll)
{
    set_current_layer(document.get(), top);
    play_text("compositing_method " + std::to_string(method_count - 1) + "\n");
    EXPECT_EQ(top->composite_method, method_count - 1);
}

TEST_F(LayerScripts, SayHowTransparencyCounts)
{
    set_current_layer(document.get(), top);
    const bool before = top->masking_on;
    play_text("floating_background_masking 2\n");
    EXPECT_EQ(top->masking_on, before);
    play_text("floating_item_masking 2\n");
    EXPECT_TRUE(top->masking_on && top->masking_inverted);
    play_text("floating_item_masking 1\n");
    EXPECT_FALSE(top->masking_on);
    undo_last(false);
    undo_last(false);
    EXPECT_EQ(top->masking_on, before);
    EXPECT_FALSE(top->masking_inverted);
}

TEST_F(LayerScripts, ChooseOneOfSeveralAlone)
{
    set_current_layer(document.get(), members[0]);
    members[0]->selected = top->selected = true;
    play_text("floating_select \"/1\"");
    EXPECT_EQ(document->current_layer, top);
    EXPECT_TRUE(top->selected);
    EXPECT_FALSE(members[0]->selected);
}

TEST_F(LayerScripts, GiveAllOfAGroupItsOpacity)
{
    group->open = false;
    set_current_layer(document.get(), group);
    play_text("floating_opacity 0.5\n");
    for (const layer* member : members)
        EXPECT_EQ(member->opacity, 0x8000);
    EXPECT_EQ(top->opacity, 0xFFFF);
    undo_last(false);
    EXPECT_EQ(members[0]->opacity, 0xFFFF);
}

TEST_F(LayerScripts, FindNewLayersWhereTheyWereMade)
{
    const auto recording = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
    recording->live = true;
    set_current_layer(document.get(), members[0]);
    const cruiser* const made = new_layer_command(false, true);
    recording->live = false;
    session_finish(*recording);
    EXPECT_EQ(made->prev, members[0]);
    const std::string name = made->name;
    undo_last(false);
    ASSERT_EQ(members[0]->next, members[1]);

    play_script_now(session_reopen(*recording), PlaybackMode::Script);
    EXPECT_EQ(static_cast<const cruiser*>(members[0]->next)->name, TNxStringUTF8(name.c_str()));
    EXPECT_EQ(document->members.prev, top);
}

// Which no menu has.
TEST_F(LayerScripts, WorkOnTheCurrentLayer)
{
    set_current_layer(document.get(), top);
    fill(*top, top->bounds, 0x80204060);
    uint32_t before = 0, shown = 0;
    composite_row(document.get(), 60, 60, 1, &shown);
    play_text("drop_floating_selection masked");
    EXPECT_EQ(document->pixels->GetPixel(60, 60) & 0xFFFFFF, shown & 0xFFFFFF);
    undo_last(false);
    play_text("drop_floating_selection");
    EXPECT_EQ(document->pixels->GetPixel(60, 60) & 0xFFFFFF, 0x204060u);
    undo_last(false);
    document->pixels->pb_get(60, 60, 1, &before);
    EXPECT_EQ(before & 0xFFFFFF, white);

    members[0]->selected = top->selected = true;
    play_text("delete_floating_selection");
    EXPECT_EQ(list_count(&document->members), 1);
    EXPECT_EQ(list_count(&group->members), 2);
    undo_last(false);
    EXPECT_EQ(list_count(&document->members), 2);

    set_current_layer(document.get(), group);
    play_text("floating_close_group");
    EXPECT_FALSE(group->open);
}

TEST_F(LayerScripts, MoveToPlacesOneAfterTheOther)
{
    set_current_layer(document.get(), top);
    document->op_rect = top->bounds;
    play_text("float_move top 10 left 20 bottom 90 right 100");
    play_text("float_move top 30 left 50 bottom 110 right 130");
    EXPECT_EQ(top->bounds, (Rect{30, 50, 110, 130}));
}

// Several steps of a recording that were one for the painter are one again, also when it ends too early.
TEST_F(LayerScripts, GroupStepsOfUndo)
{
    set_current_layer(document.get(), top);
    const std::unique_ptr<ScriptSession> parts[] = {
        script_of("begin_undo_group 72"), script_of("float_move_delta x 5 y 0"), script_of("float_move_delta x 0 y 7")};
    const auto script = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
    {
        const RecordInto recording(*script);
        for (const auto& part : parts)
            play_script_now(session_reopen(*part), PlaybackMode::Script);
    }
    session_finish(*script);
    undo_last(false);
    undo_last(false);
    ASSERT_EQ(top->bounds.left, 0);
    play_script_now(session_reopen(*script), PlaybackMode::Script);
    EXPECT_EQ(top->bounds.left, 5);
    EXPECT_EQ(document->history.undo.size(), 1u);
    undo_last(false);
    EXPECT_EQ(top->bounds, (Rect{0, 0, 80, 80}));
}
