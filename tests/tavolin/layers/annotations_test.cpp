#include "tavolin/layers/annotations.h"

#include "riplib/picture_database.h"
#include "tavolin/colour/colour_set.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layers.h"
#include "tavolin/fills/paint_bucket.h"
#include "tavolin/io/print/postscript_annotations.h"
#include "tavolin/layers/layer_conversion.h"
#include "tavolin/layers/layer_dropping.h"
#include "tavolin/layers/layer_flattening.h"
#include "tavolin/layers/layer_order.h"
#include "tavolin/layers/new_layers.h"
#include "tavolin/undo/undo_commands.h"
#include "tests/tavolin/scripts/script_texts.h"
#include "tests/tavolin/views/document_window_fixture.h"

namespace
{

struct Annotations : DocumentOnScreen {
    Annotations()
    {
        session_init();
        ColorSet set;
        set.squares = {{.rgb = 0xFFFFFF, .name = "Chalk"},
                       {.rgb = 0xFF0000, .name = "A red with a very long name, longer than any"},
                       {.rgb = 0xFE0000, .name = ""}};
        use_color_set(std::move(set));
    }
    ~Annotations() override { use_color_set({}); }

    static annotation& Last(picture& owner) { return static_cast<annotation&>(*owner.annotations.prev); }
    static std::string TextOf(const annotation& note) { return note.text.GetUTF8(); }
};

} // namespace

TEST_F(Annotations, AreNamedAfterTheNearestColourThatHasAName)
{
    add_annotation(*document, *document, {40, 100}, {40, 300});
    EXPECT_EQ(TextOf(Last(*document)), "Chalk");
    relabel_annotation(*document, Last(*document), 0xFF0000);
    EXPECT_EQ(TextOf(Last(*document)), "A red with a very long name, longer than any");
    relabel_annotation(*document, Last(*document), 0xFE0000);
    EXPECT_EQ(TextOf(Last(*document)), "A red with a very long name, lo*");
    use_color_set({});
    relabel_annotation(*document, Last(*document), 0xFF0000);
    EXPECT_EQ(TextOf(Last(*document)), "");
}

TEST_F(Annotations, ShowOverThePictureAndAreFoundByTheirLabels)
{
    document->modified = false;
    add_annotation(*document, *document, {40, 100}, {40, 300});
    EXPECT_TRUE(document->modified);
    screen.RunUntilIdle();
    EXPECT_EQ(Shown(200, 40), 0u);
    EXPECT_EQ(Shown(200, 60), 0xFFFFFFu);

    const auto at = [&](int16_t h, int16_t v) {
        return find_annotation_at(*document, document->PictureToWindowPoint({v, h}));
    };
    EXPECT_EQ(at(304, 40), &Last(*document));
    EXPECT_EQ(at(200, 40), nullptr) << "the line";

    toggle_show_annotations();
    screen.RunUntilIdle();
    EXPECT_EQ(Shown(200, 40), 0xFFFFFFu);
    EXPECT_EQ(annotations_to_postscript(*document, 1), "");
    toggle_show_annotations();
    EXPECT_NE(annotations_to_postscript(*document, 1).find("(Chalk) show"), std::string::npos);

    document->modified = false;
    remove_annotation(*document, Last(*document));
    EXPECT_TRUE(document->modified);
    screen.RunUntilIdle();
    EXPECT_EQ(Shown(200, 40), 0xFFFFFFu);
}

TEST_F(Annotations, StayInPlaceOnALayerThatWasMoved)
{
    layer* const above = AddLayer();
    above->opacity = 0xFFFF;
    above->masking_on = true;
    EXPECT_EQ(&annotated_picture_at(*document, {40, 100}), document) << "the layer is clear";
    constexpr uint32_t opaque = 0;
    above->pixels->pb_put(40, 100, 1, &opaque);
    EXPECT_EQ(&annotated_picture_at(*document, {40, 100}), above);

    above->origin_h = 10;
    above->origin_v = 20;
    add_annotation(*document, *above, {40, 100}, {80, 300});
    EXPECT_EQ(Last(*above).area, (Rect{20, 90, 60, 290}));
    EXPECT_EQ(annotation_line(*above, Last(*above)).source, (Point{40, 100}));
}

TEST_F(Annotations, GoWithThePaintOfALayerThatIsMerged)
{
    const auto add_layer = [this](int16_t v) {
        layer* const made = new_layer_in_rect(document, {v, 60, int16_t(v + 40), 160});
        fill_picture_rect(made, made->Whole(), 0xFF0000, true, false);
        add_annotation(*document, *made, {int16_t(v + 10), 100}, {int16_t(v + 10), 300});
        return made;
    };
    layer* const lower = add_layer(30);
    layer* const upper = add_layer(90);
    lower->selected = upper->selected = true;
    ASSERT_TRUE(group_selected_layers());
    ASSERT_TRUE(commit_dynamic_layer(document->current_layer)); // as effects do that need pixels
    EXPECT_EQ(list_count(&static_cast<layer&>(*document->current_layer).annotations), 2);
    undo_last(false);
    ASSERT_TRUE(collapse_layers());
    auto& made = static_cast<layer&>(*document->current_layer);
    ASSERT_EQ(list_count(&made.annotations), 2);
    EXPECT_EQ(annotation_line(made, Last(made)).source, (Point{100, 100}));

    ASSERT_TRUE(drop_selected_layers(document, true));
    ASSERT_EQ(list_count(&document->annotations), 2);
    EXPECT_EQ(Last(*document).area, (Rect{100, 100, 100, 300}));
    remove_annotation(*document, Last(*document));
    undo_last(false);
    EXPECT_EQ(list_count(&document->annotations), 0);
    EXPECT_EQ(list_count(&made.annotations), 2);
    redo_last();
    EXPECT_EQ(list_count(&document->annotations), 1) << "without the one that was removed";
}

TEST_F(Annotations, TakeTheNameOfWhatIsPouredOverTheirSource)
{
    add_annotation(*document, *document, {40, 100}, {40, 300});
    set_selected_color_rgb(0xFF0000);
    fill_from_point(document, {10, 10});
    EXPECT_EQ(TextOf(Last(*document)).substr(0, 5), "A red");
}

TEST_F(Annotations, AreMadeByScripts)
{
    const std::string line = "annotation source x 100 y 40 dest x 300 y 45\n";
    EXPECT_EQ(text_of(*script_of(line)), line);
    play_text(line);
    ASSERT_EQ(list_count(&document->annotations), 1);
    EXPECT_EQ(Last(*document).area, (Rect{40, 100, 45, 300}));
    EXPECT_EQ(selected_annotation(), nullptr) << "which the dialog alone does";
}
