#include "tests/tavolin/document/every_layer.h"
#include "tests/tavolin/scripts/script_texts.h"

#include "tavolin/base/toolbox/alert_silence.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/undo/undo_commands.h"

// Effects on whatever can be current. What has no pixels of its own becomes some first, and Undo brings all of it back.

namespace
{

struct EveryLayerEffects : EveryLayer {
    std::vector<uint32_t> Look() const
    {
        std::vector<uint32_t> look(size_t(document->width) * size_t(document->height));
        composite_rect(document, look.data(), document->height, document->width, document->Whole());
        return look;
    }
    cruiser* Item(int index) const
    {
        ListLink* item = document->members.next;
        while (index-- > 0)
            item = item->next;
        return static_cast<cruiser*>(item);
    }

    AlertSilence silence;
};

} // namespace

TEST_F(EveryLayerEffects, ChangeItAndCanBeUndone)
{
    session_init();
    const char* const effects[] = {"negative\n", "super_soften radius 8 wraps 0\n",
                                   "quick_warp type 0 power 2 angle_factor 2\n"};
    const int count = list_count(&document->members);
    for (const bool selected : {false, true})
        for (int index = 0; index < count; ++index)
            for (const char* const effect : effects) {
                SCOPED_TRACE(std::string(effect) + " on " + Item(index)->name.GetUTF8() + " of type " +
                             std::to_string(int(Item(index)->type)));
                set_current_layer(document, Item(index));
                if (selected)
                    make_rectangle_selection(document, {30, 30, 150, 250}, SelectionMode::Replace);
                const std::vector<uint32_t> before = Look();
                const size_t steps = document->history.undo.size();
                play_text(effect);
                const std::vector<uint32_t> after = Look();
                EXPECT_EQ(after == before, Item(index)->type == CruiserType::Group);
                const size_t made = document->history.undo.size() - steps;
                while (document->history.undo.size() > steps)
                    undo_last(false);
                EXPECT_TRUE(Look() == before);
                while (document->history.undo.size() < steps + made)
                    redo_last();
                EXPECT_TRUE(Look() == after);
                while (document->history.undo.size() > steps)
                    undo_last(false);
            }
}
