#include "tavolin/text/text_layers.h"

#include "tests/tavolin/dialogs/dialog_fixture.h"
#include "tests/tavolin/document/document_fixture.h"

#include "nxcore/fonts/font.h"
#include "platform/toolbox/memory.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/interface/palette_object.h"
#include "tavolin/interface/value_commands.h"
#include "tavolin/io/document_readers.h"
#include "tavolin/io/document_writers.h"
#include "tavolin/layers/layer_changes.h"
#include "tavolin/layers/layer_copies.h"
#include "tavolin/text/font_selector.h"
#include "tavolin/text/text_editing.h"
#include "tavolin/text/text_fonts.h"
#include "tavolin/text/text_object.h"
#include "tavolin/text/text_settings.h"
#include "tavolin/text/text_typing.h"
#include "tavolin/undo/chosen_layers.h"
#include "tavolin/undo/undo_commands.h"
#include "tavolin/undo/undo_steps.h"

#include <sstream>

namespace
{

struct TextLayers : DocumentTest {
    TextLayers()
    {
        document->resolution = 72;
        layer = add_text_layer(*document, {50 << 16, 100 << 16});
    }

    text_block& Text() { return *layer->text; }
    void Type(const wchar_t* letters)
    {
        for (; *letters; ++letters)
            text_layer_insert(document.get(), *letters);
    }
    void Change(const TextStyleEdit& edit) { change_text_style(edit); }

    std::vector<uint32_t> Pixels(canvas& of) const
    {
        std::vector<uint32_t> pixels(size_t(600) * 400);
        for (int v = 0; v < 400; ++v)
            composite_row(&of, v, 0, 600, &pixels[size_t(v) * 600], {});
        for (uint32_t& pixel : pixels)
            pixel &= 0xFFFFFF;
        return pixels;
    }
    std::vector<uint32_t> Pixels() { return Pixels(*document); }
    static size_t Painted(const std::vector<uint32_t>& pixels)
    {
        return size_t(std::ranges::count_if(pixels, [](uint32_t pixel) { return pixel != 0xFFFFFF; }));
    }

    text_cruiser* layer;
};

TEST_F(TextLayers, BeginAsTheControlsSay)
{
    Change([](LetterStyle& style) { style.shadow_method = TextShadow::Inside; });
    leave_current_layer(*document);
    show_text_controls();
    EXPECT_EQ(text_tool_style().shadow_method, TextShadow::None) << "that was the other text's";
    Change([](LetterStyle& style) { style.shadow_method = TextShadow::Below; });
    const auto shadow_of_new = [this] {
        return add_text_layer(*document, {50 << 16, 200 << 16})->text->style.shadow_method;
    };
    EXPECT_EQ(shadow_of_new(), TextShadow::Below);
    EXPECT_EQ(shadow_of_new(), TextShadow::Below) << "in a better place";
    Type(L"a");
    EXPECT_EQ(shadow_of_new(), TextShadow::None);
}

TEST_F(TextLayers, BeginAsTheControlsSayAlsoWhenTheFirstPlaceWasWrong)
{
    Type(L"a");
    add_text_layer(*document, {50 << 16, 200 << 16});
    Change([](LetterStyle& style) {
        style.point_size = 40;
        style.Justify(1);
    });
    const LetterStyle& style = add_text_layer(*document, {90 << 16, 200 << 16})->text->style;
    EXPECT_EQ(style.point_size, 40);
    EXPECT_EQ(style.justification, 1);
}

TEST_F(TextLayers, ShowWhatIsTypedAndUndoItLetterByLetter)
{
    const auto empty = Pixels();
    const TNxStringUTF8 first_name = layer->name;
    EXPECT_EQ(Painted(empty), 0u);
    Type(L"A");
    const auto one_letter = Pixels();
    EXPECT_GT(Painted(one_letter), 50u);
    Type(L"V");
    const auto both = Pixels();
    EXPECT_EQ(layer->name, TNxStringUTF8(L"AV"));

    undo_last(false);
    EXPECT_EQ(Pixels(), one_letter);
    EXPECT_EQ(layer->name, TNxStringUTF8(L"A"));
    undo_last(false);
    EXPECT_EQ(Pixels(), empty);
    EXPECT_EQ(layer->name, first_name);
    redo_last();
    redo_last();
    EXPECT_EQ(Pixels(), both);
    EXPECT_EQ(layer->name, TNxStringUTF8(L"AV"));
    undo_last(false);
    undo_last(false);
    undo_last(false);
    EXPECT_TRUE(list_is_empty(&document->members));
    redo_last();
    EXPECT_EQ(document->members.next, layer);
}

TEST_F(TextLayers, ReplaceWhatIsSelected)
{
    Type(L"one two three");
    select_in_text(*layer, 7, 4); // either way round
    paste_text_string(*layer, L"2\r\n\"x\"");
    EXPECT_EQ(Text().placement.Text(), L"one 2\r\"x\" three");
    undo_last(false);
    EXPECT_EQ(Text().placement.Text(), L"one two three");
    select_in_text(*layer, 0, 100);
    cut_text(*layer);
    EXPECT_TRUE(text_is_empty(Text()));
    paste_text(*layer);
    EXPECT_EQ(Text().placement.Text(), L"one two three");
}

TEST_F(TextLayers, LeaveOutWhatOfficeProgramsPutBetweenLetters)
{
    paste_text_string(*layer, L"\xFEFFSoft\x00ADhy\x200Bphen\x000Bone\x2028two\r\n\x0085three\x200D");
    EXPECT_EQ(Text().placement.Text(), L"Softhyphen\rone\rtwo\r\rthree\x200D");
    EXPECT_FALSE(Text().placement.TellMissingLetter());
}

TEST_F(TextLayers, KeepMarksThatTellWhichWayTheirLettersRun)
{
    Change([](LetterStyle& style) { style.tracking = 0.5f; });
    Type(L"ab");
    const TextRect without_mark = Text().outline_bounds;
    text_set_string(Text(), L"a\x200E" // as a file is read
                            L"b");
    EXPECT_EQ(Text().placement.Count(), 3u);
    EXPECT_EQ(Text().outline_bounds.right, without_mark.right) << "tracking beside the mark";
    const std::wstring phone = L"\x2067טלפון\x2069 \x200E+972-3-555";
    select_all_text(*layer);
    paste_text_string(*layer, phone);
    EXPECT_EQ(Text().placement.Text(), phone);
}

TEST_F(TextLayers, TakeNoMoreLettersThanScriptsCount)
{
    Type(L"ab");
    select_in_text(*layer, 1, 1);
    paste_text_string(*layer, std::wstring(40000, L' '));
    EXPECT_EQ(Text().placement.Count(), 32767u);
    undo_last(false);
    EXPECT_EQ(Text().placement.Text(), L"ab");
}

TEST_F(TextLayers, SelectWithShiftAndArrows)
{
    Type(L"abcd");
    select_in_text(*layer, 2, 2);
    const auto press = [&](CaretKey key) {
        text_layer_extend_selection(document.get(), key);
        return Text().placement.Selected();
    };
    using Selection = CTextPlacement::Selection;
    EXPECT_EQ(press(CaretKey::Left), (Selection{1, 2}));
    EXPECT_EQ(press(CaretKey::Right), (Selection{2, 2}));
    EXPECT_EQ(press(CaretKey::Right), (Selection{2, 3}));
    EXPECT_EQ(press(CaretKey::Right), (Selection{2, 4}));
    EXPECT_EQ(press(CaretKey::Right), (Selection{2, 4}));
    text_layer_move_caret(document.get(), CaretKey::Left);
    EXPECT_EQ(Text().placement.Selected(), (Selection{2, 2}));
}

TEST_F(TextLayers, TheCaretGoesWhereItsKeysSay)
{
    Type(L"one two\rab\r\rfour");
    const struct {
        size_t from;
        CaretKey key;
        size_t to;
    } cases[] = {{5, CaretKey::Home, 0},  {5, CaretKey::End, 7},  {9, CaretKey::Home, 8},  {9, CaretKey::End, 10},
                 {6, CaretKey::Down, 10}, {1, CaretKey::Up, 1},   {9, CaretKey::Up, 1},    {9, CaretKey::Down, 11},
                 {11, CaretKey::End, 11}, {14, CaretKey::Up, 11}, {14, CaretKey::Down, 14}};
    for (const auto& [from, key, to] : cases) {
        select_in_text(*layer, from, from);
        text_layer_move_caret(document.get(), key);
        EXPECT_EQ(Text().placement.Selected().start, to) << from << ' ' << int(key);
    }
}

TEST_F(TextLayers, TheCaretGoesWhereItsKeysPointInHebrewToo)
{
    Change([](LetterStyle& style) { style.font = find_text_font(L"DejaVu Sans"); });
    paste_text_string(*layer, L"two words\r\x200Fשלום עולם");
    const CTextPlacement::Selection& selected = Text().placement.Selected();
    const auto goes_left = [&](CaretKey key, CaretStep step) {
        select_in_text(*layer, 13, 13);
        const double before = Text().placement.CaretPosition().x;
        text_layer_move_caret(document.get(), key, step);
        return Text().placement.CaretPosition().x < before;
    };
    for (const CaretStep step : {CaretStep::Letter, CaretStep::Word}) {
        EXPECT_TRUE(goes_left(CaretKey::Left, step));
        EXPECT_FALSE(goes_left(CaretKey::Right, step));
    }
    select_in_text(*layer, 13, 13);
    text_layer_extend_selection(document.get(), CaretKey::Left);
    text_layer_extend_selection(document.get(), CaretKey::Left);
    EXPECT_EQ(selected, (CTextPlacement::Selection{13, 15}));
    text_layer_move_caret(document.get(), CaretKey::Right);
    EXPECT_EQ(selected, (CTextPlacement::Selection{13, 13}));
    text_layer_delete_word(document.get(), CaretKey::Left);
    EXPECT_EQ(Text().placement.Text(), L"two words\rום עולם") << "what was typed before";
}

TEST_F(TextLayers, LieWhereTheyDidWhenTheCaretMovesAmongEmptyLines)
{
    Type(L"\r\r");
    const Rect bounds = layer->bounds;
    select_in_text(*layer, 0, 0);
    lay_text_out(Text());
    EXPECT_EQ(layer->bounds, bounds);
}

TEST_F(TextLayers, LoseTheLetterOnTheSideOfTheKey)
{
    Type(L"abcd");
    select_in_text(*layer, 2, 2);
    text_layer_delete_forward(document.get());
    EXPECT_EQ(Text().placement.Text(), L"abd");
    text_layer_delete(document.get());
    EXPECT_EQ(Text().placement.Text(), L"ad");
    undo_last(false);
    undo_last(false);
    EXPECT_EQ(Text().placement.Text(), L"abcd");
    select_in_text(*layer, 4, 4);
    text_layer_delete_forward(document.get());
    EXPECT_EQ(Text().placement.Text(), L"abcd");
}

TEST_F(TextLayers, AreNamedByTheirBeginning)
{
    Type(L"0123456789012345678901234567890");
    EXPECT_EQ(layer->name.Length(), 31u);
    text_layer_line_break(document.get());
    EXPECT_EQ(layer->name, TNxStringUTF8(L"012345678901234567890123456"));
}

TEST_F(TextLayers, LookTheSameAfterSavingAndOpening)
{
    document->resolution = 150;
    Type(L"Gr\u00FC\u00DFe \u0416\rzwei");
    Change([](LetterStyle& style) {
        style.point_size = 15;
        style.ratio = 0.6f;
        style.angle = 0.3f;
        style.Justify(1);
        style.shadow_method = TextShadow::Below;
        style.shadow.blur = 3;
        style.shadow_x = 7.4f;
        style.fill.colour = 0x2040C0;
        style.fill.opacity = 0.8f;
        style.curve_mode = CurveMode::Turning;
    });
    Text().curve.RotateCurve(0.2);
    move_text_to(Text(), Text().curve.Origin() + PlanePoint{0.45, 0.6}); // as handles leave it
    layer->name = L"Greeting";
    const auto before = Pixels();
    layer->flags |= cruiser_flag::locked;
    std::stringstream stream;
    ASSERT_EQ(write_riff_document(stream, *document, {}), SaveResult::Saved);
    const Owned<canvas> opened(read_riff_document(stream, L"", {}));
    ASSERT_TRUE(opened && !list_is_empty(&opened->members));
    const auto& same = static_cast<const text_cruiser&>(*static_cast<const cruiser*>(opened->members.next));
    EXPECT_EQ(same.text->placement.Text(), Text().placement.Text());
    EXPECT_EQ(same.text->style, Text().style);
    EXPECT_EQ(same.name, layer->name);
    EXPECT_EQ(same.flags, layer->flags);
    const auto after = Pixels(*opened);
    for (size_t i = 0; i < before.size(); ++i)
        for (int shift = 0; shift < 24; shift += 8)
            ASSERT_NEAR(int(after[i] >> shift & 0xFF), int(before[i] >> shift & 0xFF), 2) << i;
}

TEST_F(TextLayers, KeepFontsThatAreNotInstalled)
{
    Type(L"Sign");
    const auto before = Pixels();
    TNxFont* const font = Text().style.font;
    const TNxStringUTF8 own_name = font->fullName;
    font->fullName = L"Garamond Égyptienne";
    const Handle from_home = write_text_record(Text());
    font->fullName = own_name;

    ASSERT_TRUE(read_text_record(Text(), from_home));
    const Handle saved_here = write_text_record(Text());
    EXPECT_TRUE(std::ranges::equal(std::span(*from_home, size_t(GetHandleSize(from_home))),
                                   std::span(*saved_here, size_t(GetHandleSize(saved_here)))));
    EXPECT_EQ(Pixels(), before);
    EXPECT_EQ(find_text_font(L"Garamond Égyptienne"), Text().style.font) << "the font menu offers it";
    DisposeHandle(from_home);
    DisposeHandle(saved_here);
}

struct OtherFonts : TextLayers, ShippedDialogs {
};

TEST_F(OtherFonts, AreFoundByNameAndChosenInOneStep)
{
    Type(L"a");
    const TNxFont* const before = Text().style.font;
    const auto choose = [&](int last_key) {
        screen.TypeText(L"dejavu serif");
        screen.TypeKey(last_key);
        choose_font_in_dialog();
        return Text().style.font;
    };
    EXPECT_EQ(choose(VK_RETURN)->fullName, TNxStringUTF8(L"DejaVu Serif")) << "upright, and not bold";
    undo_last(false);
    EXPECT_EQ(Text().style.font, before);
    EXPECT_EQ(choose(VK_ESCAPE), before);
    undo_last(false);
    EXPECT_TRUE(text_is_empty(Text())) << "Cancel leaves no step";
}

TEST_F(TextLayers, RefuseDamagedRecords)
{
    Type(L"sound");
    const Handle sound = write_text_record(Text());
    const int64_t size = GetHandleSize(sound);
    const std::vector<uint8_t> bytes(*sound, *sound + size);
    DisposeHandle(sound);
    const auto is_read = [&](std::vector<uint8_t> changed) {
        const Handle stored = NewHandle(int64_t(changed.size()));
        std::ranges::copy(changed, *stored);
        Owned<text_cruiser> made(new_text_layer({0, 0}, document.get()));
        const bool read = read_text_record(*made->text, stored);
        DisposeHandle(stored);
        return read;
    };
    EXPECT_TRUE(is_read(bytes));
    for (size_t shorter = 0; shorter < bytes.size(); ++shorter)
        EXPECT_FALSE(is_read({bytes.begin(), bytes.begin() + ptrdiff_t(shorter)})) << shorter;
    std::vector<uint8_t> many_nodes = bytes;
    const size_t curve = 76 + 5 + size_t(bytes[7]) + 5 + 5 + 2;
    many_nodes[curve] = 0x7F;
    EXPECT_FALSE(is_read(many_nodes));
    std::vector<uint8_t> long_text = bytes;
    long_text[4] = 4;
    EXPECT_FALSE(is_read(long_text));
}

TEST_F(TextLayers, KeepTheirStyleWhenAValueMakesNoSense)
{
    Type(L"x");
    const LetterStyle before = Text().style;
    for (const float bad : {0.0f, std::numeric_limits<float>::infinity(), std::numeric_limits<float>::quiet_NaN()})
        Change([=](LetterStyle& style) { style.point_size = style.ratio = bad; });
    Change([](LetterStyle& style) { style.ratio = 1; });
    EXPECT_EQ(Text().style, before);
}

TEST_F(TextLayers, UndoAllOfADragAtOnce)
{
    Type(L"drag");
    const auto before = Pixels();
    for (const float size : {25.0f, 30.0f, 40.0f})
        change_text_style([=](LetterStyle& style) { style.point_size = size; }, ChangeStage::Live);
    Change([](LetterStyle& style) { style.point_size = 40; });
    const auto after = Pixels();
    EXPECT_GT(Painted(after), Painted(before));
    undo_last(false);
    EXPECT_EQ(Pixels(), before);
    redo_last();
    EXPECT_EQ(Pixels(), after);
}

TEST_F(TextLayers, ShowInTheWindowWhatIsFlattened)
{
    Type(L"Window");
    Change([](LetterStyle& style) {
        style.fill.composite_method = 12;
        style.shadow_method = TextShadow::Below;
        style.shadow.blur = 4;
        style.shadow.opacity = 0.5f;
    });
    ShownPixels shown(*document);
    shown.Show(0x10000);
    const auto flat = Pixels();
    for (int v = 60; v < 130; ++v)
        for (int h = 0; h < 250; ++h)
            ASSERT_EQ(shown.At(h, v) & 0xFFFFFF, flat[size_t(v) * 600 + size_t(h)]) << h << ' ' << v;
}

// A blur that is as wide as the view comes from fewer pixels.
TEST_F(TextLayers, BlurAlikeAtAnyWidth)
{
    Type(L"MMMM");
    Change([](LetterStyle& style) { style.point_size = 150; });
    const auto darkest = [&](float blur) {
        Change([=](LetterStyle& style) { style.fill.blur = blur; });
        int least = 255;
        for (const uint32_t pixel : Pixels())
            least = std::min(least, int(pixel & 0xFF));
        return least;
    };
    const int narrower = darkest(63), wider = darkest(66);
    EXPECT_GT(narrower, 60);
    EXPECT_NEAR(narrower, wider, 6);
    EXPECT_GT(darkest(100000), 250);
}

TEST_F(TextLayers, AreCopiedWhole)
{
    Type(L"copy");
    const Owned<cruiser> copy(copy_layer_to_new_layer(layer));
    ASSERT_TRUE(copy);
    EXPECT_EQ(copy->bounds, layer->bounds);
    EXPECT_EQ(static_cast<text_cruiser&>(*copy).text->placement.Text(), L"copy");
}

TEST_F(TextLayers, MirroredLettersLeaveASizeToWriteWith)
{
    Change([](LetterStyle& style) {
        style.point_size = -0.2f; // 12.2 wide, the other way, and 12 high
        style.ratio = 61;
    });
    EXPECT_NEAR(style_of_new_texts().point_size, 24.2, 0.01);
    LetterStyle larger = Text().style;
    larger.SetLetterSize(48.4f);
    EXPECT_NEAR(larger.point_size, -0.4, 0.01);
}

TEST_F(TextLayers, GrowWithTheirCurveAndShadow)
{
    Type(L"Curve");
    Change([](LetterStyle& style) {
        style.curve_mode = CurveMode::Turning;
        style.shadow_method = TextShadow::Below;
        style.shadow.blur = 6;
    });
    const Rect before = layer->bounds;
    prepare_undo_layers(1, document.get());
    scale_text_layer(*layer, 2);
    finish_undo_step();
    EXPECT_NEAR(layer->bounds.right, 2 * before.right, 4);
    EXPECT_NEAR(layer->bounds.top, 2 * before.top, 4);
    EXPECT_NEAR(layer->bounds.bottom - layer->bounds.top, 2 * (before.bottom - before.top), 4);
    undo_last(false);
    EXPECT_EQ(layer->bounds, before);
}

TEST_F(TextLayers, BlurRowsAsTheyDoAreas)
{
    Type(L"Soft");
    for (const TextShadow shadow : {TextShadow::Below, TextShadow::Inside}) {
        Change([=](LetterStyle& style) {
            style.point_size = 90;
            style.shadow_method = shadow;
            style.shadow.blur = 12;
            style.shadow_x = 5.3f;
        });
        const auto by_rows = Pixels();
        std::vector<uint32_t> at_once(size_t(600) * 400, 0xFFFFFF);
        render_text_into_buffer(Text(), {at_once.data(), 400, 600}, {}, {0, 0, 400, 600}, DrawingTarget::Opaque);
        size_t different = 0;
        for (size_t i = 0; i < at_once.size(); ++i)
            different += (at_once[i] & 0xFFFFFF) != by_rows[i];
        EXPECT_EQ(different, 0u);
        EXPECT_GT(Painted(by_rows), 1000u);
    }
}

} // namespace

TEST_F(TextLayers, MenusOfLayoutsBeginWithTheLastChoice)
{
    struct Menu : palette_obj {
        bool HasShortValue() const override { return true; }
        int16_t GetShortValue() const override { return chosen; }
        int16_t chosen = 0;
    } menu;
    constexpr int align = 471, shadow = 482;
    find_value_command(align)->set(menu);
    EXPECT_EQ(Text().style.justification, 2);
    find_value_command(shadow)->set(menu);
    EXPECT_EQ(Text().style.shadow_method, TextShadow::Inside);
    menu.chosen = 2;
    find_value_command(shadow)->set(menu);
    EXPECT_EQ(Text().style.shadow_method, TextShadow::None);
}

TEST_F(TextLayers, KeepANameWithoutLetters)
{
    const TNxStringUTF8 first_name = layer->name;
    Type(L"A");
    text_layer_delete(document.get());
    EXPECT_EQ(layer->name, first_name);
}
