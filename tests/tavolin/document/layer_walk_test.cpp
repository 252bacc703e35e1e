#include "tavolin/document/layer_walk.h"

#include "tavolin/document/canvas.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layers.h"

#include <memory>

namespace
{

struct ReleaseCruiser {
    void operator()(cruiser* object) const { release_cruiser(object); }
};
template <class Object>
using Owned = std::unique_ptr<Object, ReleaseCruiser>;

// A document's stack without a document: A at the bottom, a group with B and C, and D on top.
struct LayerWalk : testing::Test {
    LayerWalk() : a(add(*stack, "A")), g(add_group(*stack, "G")), b(add(*g, "B")), c(add(*g, "C")), d(add(*stack, "D"))
    {
    }

    static layer* add(cruiser_group& holder, const char* name)
    {
        auto* made = new layer;
        made->name = name;
        put_layer(*made, top_of(holder));
        return made;
    }

    static cruiser_group* add_group(cruiser_group& holder, const char* name)
    {
        auto* made = new cruiser_group;
        made->type = CruiserType::Group;
        made->name = name;
        put_layer(*made, top_of(holder));
        return made;
    }

    std::string walked(bool forwards, bool with_groups)
    {
        cruiser_iterator walk(stack->members, with_groups, forwards);
        std::string names;
        while (cruiser* item = forwards ? walk.next() : walk.prev())
            names += std::string(item->name);
        return names;
    }

    Owned<cruiser_group> stack{new cruiser_group};
    layer* a;
    cruiser_group* g;
    layer *b, *c, *d;
};

TEST_F(LayerWalk, GoesThroughGroupsInStackingOrder)
{
    EXPECT_EQ(walked(true, false), "ABCD");
    EXPECT_EQ(walked(true, true), "AGBCD");
    EXPECT_EQ(walked(false, false), "DCBA");
    EXPECT_EQ(walked(false, true), "DGCBA");
    EXPECT_EQ(a->depth, 1);
    EXPECT_EQ(b->depth, 2);
}

TEST_F(LayerWalk, MeetsALayerBeforeItsFloatersForwardsAndBehindThemBackwards)
{
    add(*a, "f");
    EXPECT_EQ(walked(true, false), "AfBCD");
    EXPECT_EQ(walked(false, false), "DCBfA");
}

TEST_F(LayerWalk, MembersOfAClosedGroupAreSelectedAsItIs)
{
    const auto selected = [this] {
        cruiser_iterator walk(stack->members, false, true);
        std::string names;
        while (cruiser* item = walk.next())
            if (walk.effective_selected)
                names += std::string(item->name);
        return names;
    };
    g->selected = true;
    EXPECT_EQ(selected(), "BC");
    g->open = true;
    c->selected = true;
    EXPECT_EQ(selected(), "C");
}

TEST_F(LayerWalk, EndsAtAGroupBelowTheFifteenthLevel)
{
    cruiser_group* innermost = stack.get();
    for (int level = 0; level < 16; ++level)
        innermost = add_group(*innermost, "-");
    add(*innermost, "X");
    add(*stack, "E");
    EXPECT_EQ(walked(true, false), "ABCD");
}

TEST_F(LayerWalk, FindsTheHolderOfALayerAtAnyDepth)
{
    EXPECT_EQ(find_parent_group(*stack, c), g);
    EXPECT_EQ(find_parent_group(*stack, g), stack.get());
    EXPECT_EQ(find_top_level_ancestor(*stack, c), g);
    const Owned<layer> stranger(new layer);
    EXPECT_EQ(find_parent_group(*stack, stranger.get()), nullptr);
}

TEST_F(LayerWalk, GroupsEncloseTheirMembers)
{
    b->bounds = {10, 10, 20, 20};
    c->bounds = {15, 5, 40, 12};
    EXPECT_EQ(get_layer_bounds(*g), (Rect{10, 5, 40, 20}));
    EXPECT_EQ(g->origin_h, 5);
    EXPECT_EQ(g->origin_v, 10);
}

TEST_F(LayerWalk, AGroupsBoundsLeaveThoseOfALayerWithFloatersAlone)
{
    b->bounds = {0, 0, 100, 100};
    add(*b, "f")->bounds = {50, 50, 60, 160};
    c->bounds = {0, 0, 1, 1};
    EXPECT_EQ(get_layer_bounds(*g), (Rect{0, 0, 100, 160}));
    EXPECT_EQ(b->bounds, (Rect{0, 0, 100, 100}));
}

TEST_F(LayerWalk, AVisitorMayReleaseTheLayerThatItIsGiven)
{
    b->selected = g->open = true;
    add(*a, "f");
    a->selected = true;
    for_each_selected_layer_in(
        *stack,
        [](cruiser& item) {
            take_layer_out(item);
            item.Release();
        },
        false);
    EXPECT_EQ(walked(true, false), "CD");
}

TEST_F(LayerWalk, CountsAClosedGroupAsOneItem)
{
    g->selected = b->selected = c->selected = d->selected = true;
    EXPECT_EQ(count_selected_layers(*stack), 2);
    g->open = true;
    EXPECT_EQ(count_selected_layers(*stack), 4);
}

} // namespace
