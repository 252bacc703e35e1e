#include "tavolin/selection/clipboard.h"

#include "platform/renderer/density_tables.h"
#include "platform/screen/answers.h"
#include "platform/toolbox/memory.h"
#include "platform/toolbox/pictures.h"
#include "platform/toolbox/scrap.h"
#include "platform/windows/services.h"
#include "tavolin/base/toolbox/alert_silence.h"
#include "tavolin/colour/document_colours.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/current_layer.h"
#include "tavolin/document/fitted_bounds.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/selection.h"
#include "tavolin/document/wet_paint.h"
#include "tavolin/layers/layer_changes.h"
#include "tavolin/layers/layer_dropping.h"
#include "tavolin/layers/layer_options.h"
#include "tavolin/layers/layer_removal.h"
#include "tavolin/layers/new_layers.h"
#include "tavolin/layers/wet/water_color_commands.h"
#include "tavolin/layers/wet/water_color_layer.h"
#include "tavolin/scripts/recording_headers.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_session.h"
#include "tavolin/selection/deletion.h"
#include "tavolin/selection/selection_commands.h"
#include "tavolin/selection/selection_floating.h"
#include "tavolin/selection/selection_shapes.h"
#include "tavolin/selection/system_clipboard.h"
#include "tavolin/text/text_block.h"
#include "tavolin/text/text_clipboard.h"
#include "tavolin/transforms/canvas_size.h"
#include "tavolin/transforms/reference_layers.h"
#include "tavolin/undo/undo_commands.h"
#include "tavolin/upcalls/event_loop.h"
#include "tests/tavolin/colour/exchanged_profile.h"
#include "tests/tavolin/document/document_fixture.h"
#include "tests/tavolin/document/wet_area.h"
#include "tests/tavolin/views/document_window_fixture.h"

#include "platform/drawing/bitmap.h"
#include "riplib/picture_database.h"

#include <functional>

namespace
{

class Clipboard : public DocumentTest
{
protected:
    Clipboard() { get_clipboard_contents().Clear(); }
    ~Clipboard() override
    {
        get_clipboard_contents().Clear();
        set_current_document(nullptr);
    }

    static uint32_t PixelOf(const picture& source, int h, int v)
    {
        return source.pixels->GetPixel(v - source.origin_v, h - source.origin_h);
    }
    layer* Current() const { return dynamic_cast<layer*>(document->current_layer); }
    void MakeCurrent(cruiser* wanted) const { set_current_layer(document.get(), wanted); }

    ShownPixels view{*document};
};

struct NewPictures : DocumentOnScreen {
    NewPictures() { RIP_instance().SetAbsorbtionDensityTables(getAbsorptionTable(), getDensityTable()); }
    ~NewPictures() override
    {
        RIP_instance().SetAbsorbtionDensityTables(nullptr, nullptr);
        get_clipboard_contents().Clear();
    }

    static std::vector<uint32_t> LookOf(canvas& shown, const Rect& area)
    {
        std::vector<uint32_t> pixels;
        std::vector<uint32_t> row(size_t(rect_width(area)));
        for (int v = area.top; v < area.bottom; ++v) {
            composite_row(&shown, v, area.left, int(row.size()), row.data());
            for (const uint32_t pixel : row)
                pixels.push_back(pixel & 0xFFFFFF);
        }
        return pixels;
    }
};

// What another program would paste, and copy.
std::unique_ptr<NativeBitmap> picture_for_others()
{
    return decode_bitmap(clipboard_png());
}

} // namespace

TEST_F(Clipboard, LaysAWholePictureExactlyOntoOneOfItsSize)
{
    make_rectangle_selection(document.get(), document->Whole(), SelectionMode::Replace);
    ASSERT_TRUE(copy_selection());
    document->view_state.view_centre = {(300 << 16) + 0x9000,
                                        (200 << 16) - 0x9000}; // as where it doesn't fit the window
    ASSERT_TRUE(paste_clipboard());
    EXPECT_EQ(Current()->bounds, document->Whole());

    make_rectangle_selection(document.get(), {0, 0, 101, 201}, SelectionMode::Replace);
    ASSERT_TRUE(copy_selection());
    document->view_state.view_centre = {(100 << 16) + 0x8000, (50 << 16) + 0x8000};
    ASSERT_TRUE(paste_clipboard());
    EXPECT_EQ(Current()->bounds, (Rect{0, 0, 101, 201}));
}

TEST_F(Clipboard, LaysPaintWhereItLayOrInTheMiddleOfSmallerPictures)
{
    layer* const source = add_layer(document->Whole(), clear);
    fill(*source, {20, 30, 60, 90}, 0x000000FF);
    offset_layer(document.get(), source, 20, 10);
    for (const int beyond_edge : {0, 30}) { // as strokes leave it that go there
        source->bounds.left = int16_t(source->bounds.left - beyond_edge);
        MakeCurrent(source);
        ASSERT_TRUE(copy_selection());
        ASSERT_TRUE(paste_clipboard());
        EXPECT_EQ(painted_bounds(*document, *Current()), (Rect{30, 50, 70, 110}));
    }

    const Owned<canvas> smaller(new_document(150, 200, "", white, false));
    set_current_document(smaller.get());
    {
        const ShownPixels shown(*smaller);
        smaller->view_state.view_centre = {100 << 16, 75 << 16};
        ASSERT_TRUE(paste_clipboard());
        EXPECT_EQ(painted_bounds(*smaller, *smaller->current_layer), (Rect{55, 70, 95, 130}));
    }
    set_current_document(document.get());
}

TEST_F(Clipboard, FillsAPictureThatIsAsLargeAsThePiece)
{
    const Rect piece = {50, 100, 250, 500};
    const Owned<canvas> made(new_document(200, 400, "", white, false));
    for (const auto copy : {copy_selection, copy_merged}) {
        set_current_document(document.get());
        make_rectangle_selection(document.get(), piece, SelectionMode::Replace);
        ASSERT_TRUE(copy());
        set_current_document(made.get());
        for (const bool closed : {false, true}) {
            if (closed)
                forget_copied_document(document.get());
            ASSERT_TRUE(paste_clipboard());
            EXPECT_EQ(made->current_layer->bounds, made->Whole()) << closed;
        }
    }
    set_current_document(document.get());
}

// Only one page of a sketchbook is open.
TEST_F(Clipboard, KeepsThePlaceOfALayerOnTheNextPage)
{
    layer* const source = add_layer({0, -30, 400, 600}, clear); // strokes went over the edge
    fill(*source, {20, 30, 60, 90}, 0x000000FF);
    offset_layer(document.get(), source, 20, 10);
    const Rect painted = painted_bounds(*document, *source);
    MakeCurrent(source);
    ASSERT_TRUE(copy_selection());
    forget_copied_document(document.get());
    const Owned<canvas> next(new_document(400, 600, "", white, false));
    set_current_document(next.get());
    ASSERT_TRUE(paste_clipboard());
    EXPECT_EQ(painted_bounds(*next, *next->current_layer), painted);
    set_current_document(document.get());
}

TEST_F(Clipboard, PastesIntoAPictureThatWasCroppedSince)
{
    layer* const source = add_layer(document->Whole(), clear);
    fill(*source, {300, 500, 320, 540}, 0x000000FF);
    MakeCurrent(source);
    ASSERT_TRUE(copy_selection());
    ASSERT_TRUE(set_canvas_area(document.get(), {0, 0, 200, 300}));
    view.Show(0x10000); // in the corner of a window that is as large as before
    for (const TNxPoint middle : {TNxPoint{310 << 16, 210 << 16}, {290 << 16, 190 << 16}}) {
        document->view_state.view_centre = middle;
        ASSERT_TRUE(paste_clipboard());
        EXPECT_EQ(painted_bounds(*document, *Current()), (Rect{90, 130, 110, 170}));
    }
}

// Else the next transform would bring it back from the source.
TEST_F(Clipboard, TakesAwayWhatPlacedPicturesShow)
{
    const auto float_part = [this] {
        EXPECT_TRUE(float_selection_to_layer(document.get(), Current(), {.rectangular = true}));
        EXPECT_TRUE(drop_layer(document.get(), nullptr, false));
    };
    const std::function<void()> commands[] = {delete_selection, clear_selection_contents, [] { cut_selection(); },
                                              float_part};
    for (const auto& command : commands) {
        MakeCurrent(add_layer({0, 0, 100, 100}, 0x000000FF));
        free_transform_current_layer();
        ASSERT_TRUE(is_reference_layer(*Current()));
        make_rectangle_selection(document.get(), {10, 10, 50, 50}, SelectionMode::Replace);
        command();
        EXPECT_TRUE(is_plain_image(*Current()));
    }
}

TEST_F(Clipboard, PastesWhatWasCopiedAsOftenAsWanted)
{
    fill(*document, {100, 100, 120, 140}, 0x00FF0000);
    make_rectangle_selection(document.get(), {100, 100, 120, 140}, SelectionMode::Replace);
    ASSERT_TRUE(copy_selection());
    ASSERT_TRUE(paste_in_place());
    layer* const first = Current();
    EXPECT_EQ(first->bounds, (Rect{100, 100, 120, 140}));
    EXPECT_EQ(PixelOf(*first, 139, 119), 0x00FF0000u);
    EXPECT_FALSE(picture_has_selection(document.get()));

    ASSERT_TRUE(paste_at(-10, 5));
    EXPECT_NE(Current(), first);
    EXPECT_EQ(Current()->bounds, (Rect{5, -10, 25, 30}));
    EXPECT_EQ(PixelOf(*Current(), -10, 5), 0x00FF0000u);

    undo_last(false);
    EXPECT_EQ(Current(), first);
    undo_last(false);
    EXPECT_TRUE(list_is_empty(&document->members));
    EXPECT_TRUE(picture_has_selection(document.get()));
}

TEST_F(Clipboard, TakesOnlyWhatIsSelected)
{
    layer* const source = add_layer({0, 0, 100, 100}, 0x400000FF);
    MakeCurrent(source);
    make_oval_selection(document.get(), {10, 10, 50, 50}, SelectionMode::Replace);
    ASSERT_TRUE(copy_selection());
    const auto* copied = dynamic_cast<layer*>(get_clipboard_contents().item);
    ASSERT_TRUE(copied);
    EXPECT_EQ(PixelOf(*copied, 11, 11) >> 24, 0xFFu);
    EXPECT_EQ(PixelOf(*copied, 30, 30), 0x400000FFu);
}

// Beside a layer, or where it is clear. What was copied before stays.
TEST_F(Clipboard, SaysThatThereIsNothingToCopy)
{
    layer* const source = add_layer({0, 0, 100, 100}, 0x000000FF);
    MakeCurrent(source);
    make_rectangle_selection(document.get(), {10, 10, 50, 50}, SelectionMode::Replace);
    ASSERT_TRUE(copy_selection());
    ASSERT_TRUE(cut_selection());
    const cruiser* const copied = get_clipboard_contents().item;
    set_alerts_silenced(false);
    for (const Rect& clear : {Rect{20, 20, 40, 40}, Rect{200, 200, 240, 240}}) {
        make_rectangle_selection(document.get(), clear, SelectionMode::Replace);
        queue_answer(Question::Alert, {1, {}});
        EXPECT_FALSE(copy_selection());
        EXPECT_FALSE(has_queued_answer(Question::Alert)) << "said nothing";
        EXPECT_EQ(get_clipboard_contents().item, copied);
    }
    deselect();
    MakeCurrent(add_layer({2000, 2000, 2100, 2100}, 0x000000FF));
    queue_answer(Question::Alert, {1, {}});
    EXPECT_FALSE(copy_merged());
    EXPECT_FALSE(has_queued_answer(Question::Alert)) << "said nothing";
    EXPECT_EQ(get_clipboard_contents().item, copied);
    set_alerts_silenced(true);
    clear_queued_answers();
}

TEST_F(Clipboard, CutsOutOfALayerWhatItPastesBack)
{
    layer* const source = add_layer({0, 0, 100, 100}, 0x000000FF);
    MakeCurrent(source);
    EXPECT_FALSE(cut_selection()); // nothing is selected
    make_rectangle_selection(document.get(), {10, 10, 50, 50}, SelectionMode::Replace);
    ASSERT_TRUE(cut_selection());
    EXPECT_EQ(PixelOf(*source, 30, 30) >> 24, 0xFFu);
    EXPECT_EQ(PixelOf(*source, 60, 60), 0x000000FFu);
    ASSERT_TRUE(paste_in_place());
    EXPECT_EQ(PixelOf(*Current(), 30, 30), 0x000000FFu);
    undo_last(false);
    undo_last(false);
    EXPECT_EQ(PixelOf(*source, 30, 30), 0x000000FFu);
    EXPECT_TRUE(picture_has_selection(document.get()));
}

TEST_F(Clipboard, LeavesHiddenWhatALayersMaskHides)
{
    layer* const source = add_layer({0, 0, 100, 100}, 0x000000FF);
    ASSERT_TRUE(create_layer_mask_covering(source, document->bounds, 0));
    MakeCurrent(source);
    make_rectangle_selection(document.get(), {10, 10, 50, 50}, SelectionMode::Replace);
    ASSERT_TRUE(copy_selection());
    ASSERT_TRUE(paste_at(200, 200));
    ASSERT_TRUE(Current()->layer_mask);
    uint8_t value = 255;
    read_layer_mask_block(*Current()->layer_mask, {200, 200, 201, 201}, &value);
    EXPECT_EQ(value, 0);
}

TEST_F(Clipboard, MergesWhatIsSeen)
{
    fill(*document, {0, 0, 100, 100}, 0x0000FF00);
    add_layer({0, 0, 50, 100}, 0x000000FF);
    make_rectangle_selection(document.get(), {40, 10, 60, 50}, SelectionMode::Replace);
    ASSERT_TRUE(copy_merged());
    const auto& copied = *dynamic_cast<layer*>(get_clipboard_contents().item);
    EXPECT_EQ(PixelOf(copied, 20, 45), 0x000000FFu);
    EXPECT_EQ(PixelOf(copied, 20, 55), 0x0000FF00u);
}

TEST_F(Clipboard, MergesWhatIsClearWithoutACanvas)
{
    document->flags |= cruiser_flag::hidden;
    add_layer({0, 0, 50, 50}, 0x800000FF);
    make_rectangle_selection(document.get(), {0, 0, 100, 100}, SelectionMode::Replace);
    ASSERT_TRUE(copy_merged());
    const auto& copied = *dynamic_cast<layer*>(get_clipboard_contents().item);
    EXPECT_EQ(PixelOf(copied, 20, 45), 0x800000FFu);
    EXPECT_EQ(PixelOf(copied, 70, 45) >> 24, 0xFFu);
}

TEST_F(Clipboard, KeepsColoursInPicturesWithOtherProfiles)
{
    cruiser_group* const group = new_cruiser_group();
    put_layer(*group, top_of(*document));
    layer* const red = add_layer({10, 10, 50, 50}, 0x00FF0000);
    put_layer(*red, top_of(*group));
    MakeCurrent(group);
    colours_of(*document).OpenProfileFromMemory(make_srgb_profile());
    ASSERT_TRUE(copy_selection());
    const auto pasted = [this] {
        EXPECT_TRUE(paste_at(100, 100));
        const auto& copy = dynamic_cast<const cruiser_group&>(*document->current_layer);
        return PixelOf(static_cast<const layer&>(*copy.members.next), 120, 120);
    };
    EXPECT_EQ(pasted(), 0x00FF0000u);
    colours_of(*document).OpenProfileFromMemory(exchanged_profile());
    EXPECT_EQ(pasted(), 0x000000FFu);
    EXPECT_EQ(PixelOf(*red, 20, 20), 0x00FF0000u);
}

TEST_F(Clipboard, KeepsWatercolourWet)
{
    ASSERT_TRUE(create_water_color_layer(true));
    ASSERT_TRUE(as_water_color(Current()));
    auto& source = *as_water_color(Current());
    const uint32_t pigment = 0x3FF003FF;
    source.bounds = {0, 0, 100, 100};
    source.Pigment()->pb_put(20 - source.origin_v, 20 - source.origin_h, 1, &pigment);
    source.Pigment()->pb_put(80 - source.origin_v, 20 - source.origin_h, 1, &pigment);
    source.RenderDensity(nullptr, false);
    make_rectangle_selection(document.get(), {10, 10, 50, 50}, SelectionMode::Replace);
    ASSERT_TRUE(copy_selection());
    const water_color_layer* const copied = as_water_color(get_clipboard_contents().item);
    ASSERT_TRUE(copied);
    EXPECT_EQ(copied->Pigment()->GetPixel(20 - copied->origin_v, 20 - copied->origin_h), pigment);
    EXPECT_EQ(copied->Pigment()->GetPixel(80 - copied->origin_v, 20 - copied->origin_h), 0u);
}

TEST_F(Clipboard, TakesTheTurnOfAFloater)
{
    layer* const holder = add_layer({0, 0, 100, 100}, 0x000000FF);
    MakeCurrent(holder);
    make_rectangle_selection(document.get(), {10, 10, 30, 30}, SelectionMode::Replace);
    ASSERT_TRUE(copy_selection());
    ASSERT_TRUE(float_selection_to_layer(document.get(), holder, {.rectangular = true}));
    ASSERT_EQ(Current()->prev, &holder->members);
    ASSERT_TRUE(paste_at(50, 50));
    EXPECT_EQ(list_count(&holder->members), 1);
    EXPECT_EQ(static_cast<cruiser*>(holder->members.next), Current());
    EXPECT_EQ(PixelOf(*holder, 20, 20), 0x000000FFu); // the other one is back in its layer
}

TEST_F(Clipboard, FillsLayersOfLargerDocuments)
{
    const Owned<canvas> larger(new_document(2000, 3000, "", white, false));
    make_rectangle_selection(document.get(), {10, 10, 50, 50}, SelectionMode::Replace);
    ASSERT_TRUE(copy_selection());
    set_current_document(larger.get());
    {
        const ShownPixels shown(*larger);
        ASSERT_TRUE(paste_at(2900, 1900));
        const auto& pasted = *dynamic_cast<layer*>(larger->current_layer);
        EXPECT_EQ(PixelOf(pasted, 2920, 1920), white);
        EXPECT_LE(pasted.origin_h, 0);
        EXPECT_GE(pasted.origin_h + pasted.width, 3000); // there is room to paint
    }
    set_current_document(document.get());
}

TEST_F(Clipboard, ForgetsADocumentThatIsClosed)
{
    make_rectangle_selection(document.get(), {10, 10, 50, 50}, SelectionMode::Replace);
    ASSERT_TRUE(copy_selection());
    EXPECT_EQ(get_clipboard_contents().source_document, document.get());
    forget_copied_document(document.get());
    EXPECT_EQ(get_clipboard_contents().source_document, nullptr);
    EXPECT_TRUE(paste_in_place()); // in the middle of what is seen
}

// Another document counts its pixels otherwise, and the first one may be gone.
TEST_F(Clipboard, KeepsTheSizeOfLetters)
{
    Owned<canvas> first(new_document(200, 300, "", 0x00FFFFFF, false));
    first->resolution = 300;
    document->resolution = 72;
    text_cruiser* const text = new_text_layer({50 << 16, 100 << 16}, first.get());
    text_set_string(*text->text, L"Letters");
    put_layer(*text, top_of(*first));
    const int width = rect_width(text->bounds);
    set_current_document(first.get());
    {
        const ShownPixels shown(*first);
        set_current_layer(first.get(), text);
        ASSERT_TRUE(copy_selection());
    }
    set_current_document(document.get());
    for (const bool closed : {false, true}) {
        if (closed)
            first.reset();
        ASSERT_TRUE(paste_in_place());
        ASSERT_EQ(document->current_layer->type, CruiserType::Text);
        EXPECT_NEAR(rect_width(document->current_layer->bounds), width, 1);
    }
}

TEST_F(Clipboard, ShowsOtherProgramsThePictureOnPaper)
{
    const AlertSilence nobody_looks;
    layer* const source = add_layer({0, 0, 400, 600}, 0x000000FF); // large enough for a question
    fill(*source, {0, 0, 1, 1}, 0xFF000000);
    ASSERT_TRUE(create_layer_mask_covering(source, document->bounds, 255));
    const uint8_t hidden = 0;
    source->layer_mask->database->pb_put_mask_packed(5, 5, 1, &hidden);
    MakeCurrent(source);
    ASSERT_TRUE(copy_selection());
    answer_other_programs();
    EXPECT_FALSE(picture_for_others()); // it is made now that somebody has asked
    answer_other_programs();
    const auto picture = picture_for_others();
    ASSERT_TRUE(picture);
    EXPECT_EQ(picture->Width(), 600);
    EXPECT_EQ(picture->Height(), 400);
    EXPECT_EQ(picture->Row(0)[0], 0xFFFFFFFFu);
    EXPECT_EQ(picture->Row(5)[5], 0xFFFFFFFFu);
    EXPECT_EQ(picture->Row(399)[599], 0xFF0000FFu);

    sync_clipboard_from_system(); // what came from here stays a layer
    EXPECT_EQ(get_clipboard_contents().source_document, document.get());
}

// Wet paint once, and nothing of what a mask hides.
TEST_F(NewPictures, LookAsWhatWasCopied)
{
    const Rect area = {20, 20, 80, 120};
    canvas& original = *document;
    struct Case {
        bool is_masked;
        uint16_t opacity;
    };
    for (const auto& [is_masked, opacity] : {Case{false, 0xFFFF}, {true, 0xFFFF}, {false, 0x9999}}) {
        set_current_document(&original);
        layer* const source = new_layer_in_rect(&original, area, {.with_undo = false});
        fill_picture_rect(source, {0, 0, int16_t(70 - source->origin_v), source->width}, 0x00C0D0E0, true, false);
        source->composite_method = 1; // as for brushes whose paint stays wet
        source->opacity = opacity;
        wet_area(*source, {30, 30, 75, 110});
        if (is_masked) {
            ASSERT_TRUE(create_layer_mask_covering(source, original.bounds, 255));
            const std::vector<uint8_t> hidden(50);
            for (int v = 0; v < original.height; ++v)
                source->layer_mask->database->pb_put_mask_packed(v, 40, int(hidden.size()), hidden.data());
        }
        make_rectangle_selection(&original, area, SelectionMode::Replace);
        const std::vector<uint32_t> before = LookOf(original, area);
        ASSERT_TRUE(copy_selection());
        ASSERT_TRUE(paste_into_new_picture());
        canvas& made = *current_document();
        ASSERT_NE(&made, &original);
        const std::vector<uint32_t> now = LookOf(made, made.Whole());
        ASSERT_EQ(now.size(), before.size());
        for (size_t i = 0; i < now.size(); ++i)
            for (const int shift : {0, 8, 16})
                ASSERT_NEAR(int(now[i] >> shift & 0xFF), int(before[i] >> shift & 0xFF), 1)
                    << is_masked << opacity << " " << i;
        EXPECT_EQ(has_wet_paint(made), !is_masked && opacity == 0xFFFF);
        set_current_document(&original);
        remove_layer(&original, source, false);
    }
}

TEST_F(Clipboard, TakesPicturesOfOtherPrograms)
{
    NativeBitmap picture(300, 20);
    for (int y = 0; y < 20; ++y)
        std::fill_n(picture.Row(y), 300, y < 10 ? 0xFF112233u : 0);
    set_clipboard_contents({}, encode_png(picture));
    sync_clipboard_from_system();
    ASSERT_TRUE(paste_at(0, 0));
    EXPECT_EQ(Current()->bounds, (Rect{0, 0, 20, 300}));
    EXPECT_EQ(PixelOf(*Current(), 299, 9), 0x00112233u);
    EXPECT_EQ(PixelOf(*Current(), 0, 10), 0x00FFFFFFu); // clear there, white here

    put_text_on_scrap(L"words");
    sync_clipboard_from_system();
    EXPECT_FALSE(get_clipboard_contents().item);
    EXPECT_FALSE(paste_clipboard());
}

// The program has had no time to look since it was chosen again.
TEST_F(Clipboard, IsAsAnotherProgramLeftItWhenAKeyIsPressed)
{
    set_clipboard_contents({}, encode_png(NativeBitmap(300, 20)));
    EventRecord key = {};
    key.what = keyDown;
    MainDispatcher::Instance().DispatchEvent(key, nullptr);
    EXPECT_TRUE(paste_clipboard());
}

// Recordings leave what is the painter's; other scripts are played to change it.
TEST_F(Clipboard, KeepsThePaintersCopyWhileARecordingCopies)
{
    session_init();
    MakeCurrent(add_layer({0, 0, 10, 20}, 0));
    for (const bool is_recording : {true, false}) {
        const auto script = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
        script->live = true;
        if (is_recording)
            record_start_random();
        ASSERT_TRUE(copy_selection());
        ASSERT_TRUE(paste_clipboard());
        script->live = false;
        session_finish(*script);
        MakeCurrent(add_layer({0, 0, 30, 40}, 0));
        ASSERT_TRUE(copy_selection());
        MakeCurrent(static_cast<cruiser*>(document->members.next));
        play_script_now(session_reopen(*script), PlaybackMode::Script);
        EXPECT_EQ(rect_width(Current()->bounds), 20) << "pasted by the script";
        EXPECT_EQ(rect_width(get_clipboard_contents().item->bounds), is_recording ? 40 : 20);
    }
}
