#include "tavolin/document/layer.h"
#include "tavolin/document/layer_locks.h"
#include "tavolin/masks/layer_mask_commands.h"
#include "tavolin/upcalls/selections.h"

#include "tavolin/document/selection.h"
#include "tavolin/layers/layer_attributes.h"
#include "tavolin/layers/layer_changes.h"
#include "tavolin/layers/layer_conversion.h"
#include "tavolin/layers/layer_dropping.h"
#include "tavolin/layers/layer_flattening.h"
#include "tavolin/layers/layer_order.h"
#include "tavolin/layers/layer_rows.h"
#include "tavolin/layers/new_layers.h"
#include "tavolin/masks/mask_commands.h"
#include "tavolin/scripts/script_session.h"
#include "tests/tavolin/document/every_layer.h"
#include "tests/tavolin/scripts/script_texts.h"

#include <map>
#include <tuple>

namespace
{

class LockedLayers : public EveryLayer
{
protected:
    LockedLayers() { session_init(); }

    // What a lock keeps of a layer.
    struct Kept {
        const cruiser_group* holder;
        const ListLink* below;
        uint16_t opacity;
        int16_t method;
        const layer_mask_channel* mask;
        std::vector<uint32_t> pixels;
        bool operator==(const Kept&) const = default;
    };

    Kept StateOf(cruiser& item) const
    {
        const cruiser_group* const holder = find_parent_group(*document, &item);
        const LayerBlend blend = blend_of(&item).value_or(LayerBlend{});
        Kept kept = {holder, item.prev, blend.opacity, blend.method, item.layer_mask, {}};
        if (const layer* const painted = as_painted_layer(&item)) {
            std::vector<uint32_t> row(size_t(painted->width));
            for (int v = 0; v < painted->height; v += 7) {
                painted->pixels->pb_get(v, 0, painted->width, row.data());
                kept.pixels.insert(kept.pixels.end(), row.begin(), row.end());
            }
        }
        return kept;
    }

    std::vector<cruiser*> Rows() const
    {
        std::vector<cruiser*> rows;
        for (cruiser& item : list_members<cruiser>(document->members))
            rows.push_back(&item);
        return rows;
    }

    cruiser_group& Group() const
    {
        for (cruiser* const item : Rows())
            if (item->type == CruiserType::Group)
                return static_cast<cruiser_group&>(*item);
        throw std::logic_error("no group");
    }
};

TEST_F(LockedLayers, StayAsTheyAre)
{
    const std::map<std::string, void (*)()> commands = {
        {"collapse", [] { collapse_layers(); }},
        {"drop", drop_and_record},
        {"group", group_layers_command},
        {"ungroup", ungroup_layers_command},
        {"order", [] { move_current_layer(LayerStep::ToTop); }},
        {"order by hand", [] { move_layer_above(*current_document(), *current_document()->current_layer, nullptr); }},
        {"opacity", [] { set_selected_layers_opacity(*current_document(), 1000); }},
        {"method", [] { set_selected_layers_method(*current_document(), 5); }},
        {"depth method", [] { set_selected_layers_depth_method(*current_document(), 3); }},
        {"new mask", [] { create_layer_mask(*current_document()); }},
        {"convert", convert_selected_layers},
        {"transform", [] { play_text("free_transform\n"); }},
        {"place", [] { play_text("floating_name_and_options \"x\" top 5 left 5 algorithm 3\n"); }},
    };
    const std::vector<cruiser*> rows = Rows();
    for (cruiser* const item : rows) {
        lock_layer(*document, *item, true);
        for (const auto& [name, change] : commands) {
            unselect_all_layers(document);
            select_layer(document, item);
            const Kept before = StateOf(*item);
            change();
            ASSERT_EQ(Rows(), rows) << name << " of type " << int(item->type);
            EXPECT_EQ(StateOf(*item), before) << name << " of type " << int(item->type);
        }
    }
}

TEST_F(LockedLayers, LeaveTheOtherChosenOnesToBeDropped)
{
    const std::vector<cruiser*> rows = Rows();
    unselect_all_layers(document);
    select_layer(document, rows[0]);
    select_layer(document, rows[1], true);
    ASSERT_EQ(document->current_layer, rows[1]);
    lock_layer(*document, *rows[1], true);
    drop_and_record();
    EXPECT_EQ(Rows(), std::vector<cruiser*>(rows.begin() + 1, rows.end()));
}

TEST_F(LockedLayers, KeepTheirMasks)
{
    auto& inner = static_cast<cruiser_group&>(*static_cast<cruiser*>(Group().members.next));
    auto& masked = *static_cast<cruiser*>(inner.members.next);
    const auto values = [&masked] {
        std::vector<uint8_t> row(100);
        masked.layer_mask->database->pb_get_mask_packed(50, 0, int(row.size()), row.data(), false);
        return row;
    };
    clear_selection(document);
    select_layer(document, &masked);
    select_channel_item(document, find_channel_item(*document, ChannelKind::LayerMask, 1));
    const std::vector<uint8_t> before = values();
    invert_current_mask();
    clear_current_mask();
    Stroke({At(50, 50), At(50, 100)});
    EXPECT_EQ(values(), before);
    delete_layer_mask(*document);
    EXPECT_TRUE(masked.layer_mask);
    lock_layer(*document, masked, false);
    select_channel_item(document, find_channel_item(*document, ChannelKind::LayerMask, 1));
    invert_current_mask();
    EXPECT_NE(values(), before);
}

TEST_F(LockedLayers, OfAGroupAreFreedOneByOne)
{
    cruiser_group& group = Group();
    lock_layer(*document, group, true);
    auto& inner = static_cast<cruiser_group&>(*static_cast<cruiser*>(group.members.next));
    auto& member = *static_cast<cruiser*>(inner.members.next);
    EXPECT_TRUE(layer_is_locked(member));
    lock_layer(*document, member, false);
    EXPECT_FALSE(layer_is_locked(member));
}

TEST_F(LockedLayers, LockWhatTheyHoldInFilesOfOthers)
{
    cruiser_group& group = Group();
    auto& inner = static_cast<cruiser_group&>(*static_cast<cruiser*>(group.members.next));
    const auto& member = *static_cast<const cruiser*>(inner.members.next);
    group.flags |= cruiser_flag::locked;
    spread_locks(*document);
    EXPECT_TRUE(member.flags & cruiser_flag::locked);
    EXPECT_FALSE(Rows()[0]->flags & cruiser_flag::locked);
}

TEST_F(LockedLayers, TakeNoNewOnesIntoTheirGroup)
{
    cruiser_group& group = Group();
    lock_layer(*document, group, true);
    select_layer(document, static_cast<cruiser*>(group.members.next));
    const layer* const made = new_layer_command(false, true);
    ASSERT_TRUE(made);
    EXPECT_EQ(made->prev, &group);
    EXPECT_FALSE(layer_is_locked(*made));
}

} // namespace
