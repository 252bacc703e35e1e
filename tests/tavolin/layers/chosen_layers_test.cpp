#include "tavolin/layers/layer_attributes.h"
#include "tavolin/layers/layer_changes.h"
#include "tavolin/layers/layer_order.h"
#include "tavolin/layers/layer_picking.h"
#include "tavolin/layers/layer_removal.h"
#include "tests/tavolin/document/document_fixture.h"
#include "tests/tavolin/scripts/script_texts.h"

#include <functional>
#include <vector>

namespace
{

constexpr TNxRect area_between(int from, int to)
{
    return {from * 65536, from * 65536, to * 65536, to * 65536};
}

// A layer with a group above it.
struct ChosenLayersTest : DocumentTest {
    ChosenLayersTest()
    {
        session_init();
        alone = add_layer({0, 0, 10, 10});
        first = add_layer({20, 20, 30, 30});
        second = add_layer({40, 40, 50, 50});
        select_layer(document.get(), first);
        select_layer(document.get(), second, true);
        group_selected_layers();
        group = document->current_layer;
        open_group(*document, *group, true);
    }

    // The current one stands first.
    std::vector<cruiser*> Chosen() const
    {
        std::vector<cruiser*> chosen = {document->current_layer};
        for (cruiser* const one :
             {static_cast<cruiser*>(alone), group, static_cast<cruiser*>(first), static_cast<cruiser*>(second)})
            if (one->selected && one != document->current_layer)
                chosen.push_back(one);
        return chosen;
    }
    using Layers = std::vector<cruiser*>;

    layer *alone, *first, *second;
    cruiser* group;
};

// Whoever closes it: the painter, who chooses the group with the same click, or a script, which may choose nothing.
TEST_F(ChosenLayersTest, ClosedGroupStandsForWhatWasChosenInIt)
{
    const std::function<void()> ways[] = {
        [&] { open_group(*document, *group, false); },
        [&] { play_text("floater_list_attributes open 0 visible 1 item_size 4\n  string_data  (1)~"); }};
    for (const auto& close : ways) {
        open_group(*document, *group, true);
        select_layer(document.get(), alone);
        select_layer(document.get(), first, true);
        close();
        EXPECT_EQ(Chosen(), (Layers{group, alone}));
    }
    play_text("delete_floating_selection");
    EXPECT_TRUE(list_is_empty(&document->members));
}

TEST_F(ChosenLayersTest, OfAnOpenGroupAndItsMembersTheLastChosenCount)
{
    select_layer(document.get(), first);
    select_layer(document.get(), group, true);
    EXPECT_EQ(Chosen(), Layers{group});
    select_layer(document.get(), second, true);
    EXPECT_EQ(Chosen(), Layers{second});
    select_all_layers();
    EXPECT_EQ(Chosen().size(), 2u);
    EXPECT_TRUE(group->selected && alone->selected);
}

TEST_F(ChosenLayersTest, RectangleTakesClosedGroupsByWhatTheyShow)
{
    select_layers_in_rect(document.get(), area_between(15, 35), false);
    EXPECT_EQ(Chosen(), Layers{first});
    select_layer(document.get(), alone);
    open_group(*document, *group, false);
    select_layers_in_rect(document.get(), area_between(32, 38), true); // between its members
    EXPECT_EQ(Chosen(), Layers{alone});
    select_layers_in_rect(document.get(), area_between(15, 35), true);
    EXPECT_EQ(Chosen(), (Layers{alone, group}));
    first->flags |= cruiser_flag::hidden;
    select_layers_in_rect(document.get(), area_between(15, 35), true);
    EXPECT_TRUE(group->selected);
}

} // namespace

// Whatever was chosen first.
TEST_F(ChosenLayersTest, WhatFloatsOnADeletedLayerIsNotCurrentAnyMore)
{
    put_layer(*second, top_of(*alone));
    select_layer(document.get(), alone);
    select_layer(document.get(), second, true);
    delete_selected_layers(*document);
    EXPECT_EQ(document->current_layer, nullptr) << "there is none below";
}
