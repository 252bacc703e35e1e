#include "tavolin/layers/layer_removal.h"
#include "tavolin/layers/layer_rows.h"
#include "tavolin/selection/selection_floating.h"

#include "tavolin/commands/state_texts.h"
#include "tavolin/document/compositing/thumbnails.h"
#include "tavolin/document/current_layer.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers.h"
#include "tavolin/layers/layer_attributes.h"
#include "tavolin/layers/layer_changes.h"
#include "tavolin/layers/layer_dropping.h"
#include "tavolin/layers/layer_moves.h"
#include "tavolin/layers/layer_order.h"
#include "tavolin/layers/new_layers.h"
#include "tavolin/selection/selection_shapes.h"
#include "tavolin/undo/undo_commands.h"
#include "tests/tavolin/document/document_fixture.h"

#include <functional>
#include <initializer_list>
#include <utility>

namespace
{

struct LayerRows : DocumentTest {
    LayerRows()
    {
        group = new_cruiser_group();
        put_layer(*group, top_of(*document));
        put_layer(*inner, top_of(*group));
        group->open = true;
        put_layer(*top, top_of(*document));
    }

    std::vector<cruiser*> Items()
    {
        std::vector<cruiser*> items;
        for (const LayerRow& row : listed_layers(*document))
            items.push_back(row.item);
        return items;
    }

    // Each with its holder.
    std::vector<cruiser*> Stack()
    {
        std::vector<cruiser*> items;
        for_each_layer_and_group_in(*document, [&](cruiser& item) { items.insert(items.end(), {&item, item.holder}); });
        return items;
    }

    static void ExpectHolders(const cruiser_group& holder, const char* after)
    {
        for (const cruiser& member : list_members<cruiser>(holder.members)) {
            EXPECT_EQ(member.holder, &holder) << member.name.GetUTF8() << " after " << after;
            if (const auto* const inner = dynamic_cast<const cruiser_group*>(&member))
                ExpectHolders(*inner, after);
        }
    }

    layer* bottom = add_layer({0, 0, 100, 100});
    layer* inner = add_layer({0, 0, 100, 100});
    layer* top = add_layer({0, 0, 100, 100});
    cruiser_group* group;
};
using Rows = std::vector<cruiser*>;

} // namespace

TEST_F(LayerRows, ListOpenGroupsWithTheirMembersFromTheTop)
{
    EXPECT_EQ(Items(), (Rows{top, group, inner, bottom}));
    EXPECT_EQ(listed_layers(*document)[2].depth, 2);
    group->open = false;
    EXPECT_EQ(Items(), (Rows{top, group, bottom}));
    EXPECT_EQ(listed_row_index(*document, inner), 1) << "its group stands for it";
    EXPECT_EQ(listed_row_index(*document, document.get()), -1);
}

TEST_F(LayerRows, MoveIntoAndOutOfGroups)
{
    EXPECT_TRUE(move_layer_above(*document, *top, inner));
    EXPECT_EQ(Items(), (Rows{group, top, inner, bottom}));
    EXPECT_TRUE(move_layer_above(*document, *inner, nullptr));
    EXPECT_EQ(Items(), (Rows{group, top, bottom, inner}));
    EXPECT_FALSE(move_layer_above(*document, *inner, nullptr)) << "it is there already";
}

// Also while steps of undo hold them, and after.
TEST_F(LayerRows, KnowTheirGroupWhateverHappens)
{
    const auto choose = [this](std::initializer_list<cruiser*> items) {
        deselect_all_layers();
        for (cruiser* const item : items)
            select_layer(document.get(), item, item != *items.begin());
    };
    const std::pair<const char*, std::function<void()>> steps[] = {
        {"drag into a group", [&] { EXPECT_TRUE(move_layer_above(*document, *top, inner)); }},
        {"drag out of it", [&] { EXPECT_TRUE(move_layer_above(*document, *inner, nullptr)); }},
        {"group",
         [&] {
             choose({bottom, group});
             EXPECT_TRUE(group_selected_layers());
         }},
        {"copy", [&] { duplicate_selected_layers(*document); }},
        {"ungroup", [] { EXPECT_TRUE(ungroup_selected()); }},
        {"float",
         [&] {
             select_covered(
                 document.get(), {20, 20, 60, 60},
                 [](int, int, int count, uint8_t* to) { std::fill_n(to, count, 255); }, SelectionMode::Replace);
             EXPECT_TRUE(float_selection_to_layer(document.get(), bottom, {.rectangular = true}));
         }},
        {"drop on a layer", [&] { EXPECT_TRUE(drop_layer(document.get(), nullptr, false)); }},
        {"delete",
         [&] {
             choose({inner});
             delete_selected_layers(*document);
         }},
        {"drop", [&] { drop_all_layers(document.get(), true); }},
    };
    const Rows at_first = Stack();
    for (const auto& [name, act] : steps) {
        const Rows before = Stack();
        act();
        EXPECT_NE(Stack(), before) << name;
        ExpectHolders(*document, name);
    }
    while (!document->history.undo.empty()) {
        undo_last(false);
        ExpectHolders(*document, "undo");
    }
    EXPECT_EQ(Stack(), at_first);
    while (!document->history.redo.empty()) {
        redo_last();
        ExpectHolders(*document, "redo");
    }
}

TEST_F(LayerRows, RefuseToMoveALayerIntoItself)
{
    EXPECT_FALSE(move_layer_above(*document, *group, inner));
    EXPECT_FALSE(move_layer_above(*document, *group, group));
    layer* const floater = add_layer({0, 0, 10, 10});
    put_layer(*floater, top_of(*bottom));
    EXPECT_FALSE(move_layer_above(*document, *top, floater)) << "floaters keep among themselves";
    EXPECT_EQ(Items(), (Rows{top, group, inner, bottom, floater}));
}

TEST_F(LayerRows, AreDeletedWithoutLockedOnes)
{
    inner->flags |= cruiser_flag::locked;
    group->selected = true;
    delete_selected_layers(*document);
    EXPECT_EQ(Items(), (Rows{top, group, inner, bottom}));
    top->selected = true;
    delete_selected_layers(*document);
    EXPECT_EQ(Items(), (Rows{group, inner, bottom}));
}

TEST_F(LayerRows, CountNamesOfNewLayersOn)
{
    bottom->name = L"Sheet 7 b";
    inner->name = L"Sheet 9";
    top->name = L"Sheet x b";
    EXPECT_EQ(make_numbered_layer_name(document.get(), L"Sheet %d b"), TNxStringUTF8(L"Sheet 8 b"));
    EXPECT_EQ(make_numbered_layer_name(nullptr, L"Sheet %d"), TNxStringUTF8(L"Sheet 1"));
}

TEST_F(LayerRows, HaveSmallPicturesInTheDocumentsShape)
{
    const NativeBitmap* const picture = get_layer_thumbnail(*document, *bottom, 60);
    ASSERT_NE(picture, nullptr);
    EXPECT_EQ(picture->Width(), 60);
    EXPECT_EQ(picture->Height(), 40);
    EXPECT_EQ(picture->Row(4)[4], 0xFFFF0000u);
    EXPECT_EQ(picture->Row(20)[30] & 0xFF, picture->Row(20)[30] >> 16 & 0xFF) << "clear: a grey checkerboard";
    EXPECT_EQ(get_layer_thumbnail(*document, *group, 60), nullptr);

    document->width = 600;
    document->height = 1;
    EXPECT_EQ(get_document_thumbnail(*document, 32)->Height(), 1) << "however flat";
}

TEST_F(LayerRows, DuplicateAboveTheirOriginalAndComeBackWithUndo)
{
    ShownPixels view(*document);
    set_current_layer(document.get(), top);
    const size_t before = Items().size();
    duplicate_selected_layers(*document);
    ASSERT_EQ(Items().size(), before + 1);
    EXPECT_EQ(Items()[0], document->current_layer);
    EXPECT_EQ(Items()[1], top);
    delete_selected_layers(*document);
    EXPECT_EQ(Items().size(), before);
    EXPECT_EQ(document->current_layer, top) << "the one below takes over";
}

TEST_F(LayerRows, DuplicateWithTheirFloaters)
{
    ShownPixels view(*document);
    layer* const floater = add_layer({10, 10, 20, 20}, 0x00123456);
    put_layer(*floater, top_of(*top));
    set_current_layer(document.get(), top);
    duplicate_selected_layers(*document);
    auto* const copy = static_cast<layer*>(document->current_layer);
    ASSERT_EQ(list_count(&copy->members), 1);
    const auto& copied = static_cast<const layer&>(*static_cast<cruiser*>(copy->members.next));
    EXPECT_NE(&copied, floater);
    EXPECT_EQ(copied.pixels->GetPixel(15 - copied.origin_v, 15 - copied.origin_h), 0x00123456u);
}

TEST_F(LayerRows, StepPastTheNextLayerThatTheyOverlap)
{
    layer* const aside = add_layer({200, 200, 300, 300});
    const Rows before = {aside, top, group, inner, bottom};
    ASSERT_EQ(Items(), before);
    move_layer(*document, *bottom, LayerStep::UpOne);
    EXPECT_EQ(Items(), (Rows{aside, top, bottom, group, inner}));
    undo_last(false);
    set_layer_name_and_position(*document, *inner, L"Moved", 300, 300);
    move_layer(*document, *bottom, LayerStep::UpOne);
    EXPECT_EQ(Items(), (Rows{aside, bottom, top, group, inner})) << "nothing of the group is there any more";
    move_layer(*document, *aside, LayerStep::DownOne);
    EXPECT_EQ(Items().back(), aside) << "nothing overlaps it";
    undo_last(false);
    undo_last(false);
    undo_last(false);
    EXPECT_EQ(Items(), before);
}

TEST_F(LayerRows, ComeTogetherInGroupsAndApart)
{
    ShownPixels view(*document);
    set_current_layer(document.get(), top);
    bottom->selected = true;
    const Rows before = Items();
    ASSERT_TRUE(group_selected_layers());
    auto* const made = static_cast<cruiser_group*>(document->current_layer);
    ASSERT_EQ(made->type, CruiserType::Group);
    EXPECT_EQ(list_count(&made->members), 2);
    EXPECT_EQ(made->members.prev, top) << "their order stays";
    ASSERT_TRUE(ungroup_selected());
    EXPECT_EQ(Items(), (Rows{top, bottom, group, inner}));
    EXPECT_EQ(undo_menu_text(), L"Undo Ungroup");
    undo_last(false);
    EXPECT_EQ(undo_menu_text(), L"Undo Group");
    undo_last(false);
    EXPECT_EQ(Items(), before);
}

TEST_F(LayerRows, RefuseGroupsThatLieTooDeepToBeShown)
{
    ShownPixels view(*document);
    cruiser_group* holder = group;
    for (int level = 1; level < cruiser_iterator::max_level; ++level) {
        cruiser_group* const deeper = new_cruiser_group();
        deeper->open = true;
        put_layer(*deeper, top_of(*holder));
        holder = deeper;
    }
    put_layer(*inner, top_of(*holder));
    EXPECT_TRUE(move_layer_above(*document, *bottom, inner)) << "a layer has room";
    set_current_layer(document.get(), inner);
    EXPECT_FALSE(group_selected_layers());

    cruiser_group* const another = new_cruiser_group();
    put_layer(*another, top_of(*document));
    EXPECT_FALSE(move_layer_above(*document, *another, inner));
}
