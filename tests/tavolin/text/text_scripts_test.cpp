#include "tavolin/text/text_scripts.h"

#include "tests/tavolin/document/document_fixture.h"

#include "nxcore/fonts/font.h"
#include "platform/toolbox/memory.h"
#include "tavolin/base/toolbox/code_page.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/shape_outline.h"
#include "tavolin/layers/layer_conversion.h"
#include "tavolin/layers/new_layers.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/text/text_conversion.h"
#include "tavolin/text/text_editing.h"
#include "tavolin/text/text_fonts.h"
#include "tavolin/text/text_layers.h"
#include "tavolin/text/text_marks.h"
#include "tavolin/text/text_settings.h"
#include "tavolin/text/text_typing.h"
#include "tavolin/undo/undo_commands.h"

#include <functional>
#include <sstream>

namespace
{

using Script = std::unique_ptr<ScriptSession>;

struct TextScripts : DocumentTest {
    TextScripts()
    {
        session_init();
        document->resolution = 72;
    }

    static Script Record(const std::function<void()>& work)
    {
        const Script script = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
        script->live = true;
        work();
        session_finish(*script);
        return session_reopen(*script);
    }

    static std::string Print(ScriptSession& script)
    {
        std::string text;
        set_script_text_sink([&](std::string_view part) { text += part; });
        ScriptRecordHeader header;
        while (session_get_header(script, header) == ScriptRead::Done)
            EXPECT_TRUE(script_opcode(header.opcode).proc({ScriptMode::PrintText, &script, header})) << header.opcode;
        set_script_text_sink(nullptr);
        return text;
    }

    static Script Parse(const std::string& text)
    {
        const Script script = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
        std::istringstream lines(text);
        const auto next = [&](std::string& line) { return bool(std::getline(lines, line)); };
        for (std::string line, word; next(line);) {
            ScriptTextCursor cursor(line + '\r', next);
            cursor.SkipBlanks();
            cursor.ScanWord(word);
            const ScriptKeyword* const keyword = find_script_keyword(word);
            EXPECT_TRUE(keyword) << word;
            if (keyword) {
                EXPECT_TRUE(keyword->proc({.mode = ScriptMode::ParseText,
                                           .session = script.get(),
                                           .text = &cursor,
                                           .first_mark = keyword->mark}))
                    << line << " error " << int(cursor.Error());
            }
        }
        session_finish(*script);
        return session_reopen(*script);
    }

    text_block& Text() const { return *current_text_layer(document.get())->text; }
};

TEST_F(TextScripts, DoAgainWhatWasTypedAndSet)
{
    const Script script = Record([&] {
        add_text_layer(*document, {50 << 16, 100 << 16});
        for (const wchar_t letter : std::wstring(L"Script"))
            text_layer_insert(document.get(), letter);
        text_layer_delete(document.get());
        paste_text_string(*current_text_layer(document.get()), L" says \"paint\"\rtwice");
        select_in_text(*current_text_layer(document.get()), 0, 2);
        cut_text(*current_text_layer(document.get()));
        change_text_style([](LetterStyle& style) {
            style.point_size = 42;
            style.curve_mode = CurveMode::Turning;
            style.shadow.colour = 0x102030;
            style.shadow_method = TextShadow::Inside;
        });
        Text().curve.RotateCurve(0.5);
        lay_text_out(Text());
        record_text_curve_change(*current_text_layer(document.get()));
    });
    const text_block& original = Text();
    EXPECT_EQ(original.placement.Text(), L"rip says \"paint\"\rtwice");
    const std::string text = Print(*script);

    ASSERT_TRUE(play_script_now(Parse(text), PlaybackMode::Script));
    ASSERT_NE(&Text(), &original);
    EXPECT_EQ(Text().placement.Text(), original.placement.Text());
    EXPECT_EQ(Text().style, original.style);
    EXPECT_NEAR(Text().curve.Nodes()[0].end.x, original.curve.Nodes()[0].end.x, 0.6); // printed with two decimals
}

// Many emoji end with one.
TEST_F(TextScripts, CountTypedSignsThatNobodySees)
{
    const Script script = Record([&] {
        add_text_layer(*document, {50 << 16, 100 << 16});
        for (const wchar_t letter : std::wstring(L"\x2764\xFE0Fxyz"))
            text_layer_insert(document.get(), letter);
        select_in_text(*current_text_layer(document.get()), 2, 3);
        text_layer_delete(document.get());
    });
    ASSERT_EQ(Text().placement.Text(), L"\x2764\xFE0Fyz");
    ASSERT_TRUE(play_script_now(Parse(Print(*script)), PlaybackMode::Script));
    EXPECT_EQ(Text().placement.Text(), L"\x2764\xFE0Fyz");
}

TEST_F(TextScripts, ShowOlderTextsWithTheirHyphens)
{
    add_text_layer(*document, {50 << 16, 100 << 16});
    ASSERT_TRUE(play_script_now(Parse("text_paste start 0 end 0 text \"Schiff\xC2\xAD"
                                      "fahrt\""),
                                PlaybackMode::Script));
    EXPECT_EQ(Text().placement.Text(), L"Schiff-fahrt");
    text_set_string(Text(), L"Schiff\x00AD\x2028\rfahrt");
    EXPECT_EQ(Text().placement.Text(), L"Schiff-\rfahrt");
}

TEST_F(TextScripts, KeepAlignmentAndPastedLetters)
{
    const auto align = [](int32_t how) { change_text_style([=](LetterStyle& style) { style.Justify(how); }); };
    align(2);
    const Script script = Record([&] {
        add_text_layer(*document, {50 << 16, 100 << 16});
        paste_text_string(*current_text_layer(document.get()), L"Привет");
    });
    ASSERT_EQ(Text().style.justification, 2);
    const std::string text = Print(*script);
    align(0);
    ASSERT_TRUE(play_script_now(Parse(text), PlaybackMode::Script));
    EXPECT_EQ(Text().placement.Text(), L"Привет");
    EXPECT_EQ(Text().style.justification, 2);
    const size_t created = text.find("text_create");
    const std::string older = text.substr(created, text.find('\n', created) + 1 - created);
    ASSERT_TRUE(play_script_now(Parse(older), PlaybackMode::Script));
    EXPECT_EQ(Text().style.justification, 0);
    align(0);
}

// Played from the recording itself, and from what it exports.
TEST_F(TextScripts, PasteInOneStep)
{
    const std::wstring pasted[] = {L"Привет", L"with \"quotes\"\rand é", std::wstring(3000, L'm')};
    for (const std::wstring& letters : pasted) {
        const auto work = [&](bool undone) {
            add_text_layer(*document, {50 << 16, 100 << 16});
            paste_text_string(*current_text_layer(document.get()), L"ab");
            select_in_text(*current_text_layer(document.get()), 1, 1);
            paste_text_string(*current_text_layer(document.get()), letters);
            if (undone)
                undo_last(false);
            else
                text_layer_insert(document.get(), L'!');
        };
        const Script kept = Record([&] { work(false); }), undone = Record([&] { work(true); });
        const std::string text = Print(*kept), undone_text = Print(*undone);
        EXPECT_TRUE(is_utf8(text));
        for (const bool exported : {false, true}) {
            SCOPED_TRACE(exported ? text.substr(0, 300) : "recorded");
            play_script_now(exported ? Parse(text) : Record([&] { work(false); }), PlaybackMode::Script);
            EXPECT_EQ(Text().placement.Text(), L"a" + letters + L"!b");
            play_script_now(exported ? Parse(undone_text) : Record([&] { work(true); }), PlaybackMode::Script);
            EXPECT_EQ(Text().placement.Text(), L"ab");
        }
    }
    const std::string older = "text_create x 50 y 100\ntext_paste start 0 end 0 text \"caf\xE9\"\n";
    ASSERT_TRUE(play_script_now(Parse(older), PlaybackMode::Script));
    EXPECT_EQ(Text().placement.Text(), L"café");
}

// Documents, too.
TEST_F(TextScripts, FindFontsByAllNamesThatTheyMayHave)
{
    add_text_layer(*document, {50 << 16, 100 << 16});
    const auto use_font = [](TNxFont* font) { change_text_style([font](LetterStyle& style) { style.font = font; }); };
    TNxFont *const of_new_texts = const_cast<TNxFont*>(Text().style.font), *const other = text_fonts().front();
    TNxFont* const font = text_fonts().back();
    const TNxStringUTF8 own_name = font->fullName;
    for (const std::wstring& name : {std::wstring(L"Bodoni Égyptienne"), std::wstring(L"游ゴシック"),
                                     std::wstring(100, L'W'), std::wstring(30, L'ゴ')}) {
        font->fullName = name;
        use_font(other);
        const std::string text = Print(*Record([&] { use_font(font); }));
        const Handle stored = write_text_record(Text());
        use_font(other);
        ASSERT_TRUE(play_script_now(Parse(text), PlaybackMode::Script));
        EXPECT_EQ(Text().style.font, font) << text;
        use_font(other);
        ASSERT_TRUE(read_text_record(Text(), stored));
        EXPECT_EQ(Text().style.font, font) << text;
        DisposeHandle(stored);
    }
    font->fullName = own_name;
    use_font(of_new_texts);
}

TEST_F(TextScripts, LeaveLockedTextsAsTheyAre)
{
    add_text_layer(*document, {50 << 16, 100 << 16});
    text_layer_insert(document.get(), L'a');
    text_cruiser& layer = *current_text_layer(document.get());
    const size_t steps = document->history.undo.size();
    const Script changes = Record([&] {
        change_text_style([](LetterStyle& style) { style.point_size = 42; });
        Text().curve.RotateCurve(0.5);
        lay_text_out(Text());
        record_text_curve_change(layer);
        text_layer_insert(document.get(), L'b');
        convert_text_to_shapes();
    });
    while (document->history.undo.size() > steps)
        undo_last(false);
    const LetterStyle style = Text().style;
    layer.flags |= cruiser_flag::locked;
    play_script_now(Parse(Print(*changes)), PlaybackMode::Script);
    for (const char* const conversion : {"text_to_layers\n", "commit_dynamic_layer\n", "convert_to_floater\n"})
        play_script_now(Parse(conversion), PlaybackMode::Script);
    ASSERT_EQ(document->current_layer, &layer);
    EXPECT_EQ(Text().placement.Text(), L"a");
    EXPECT_EQ(Text().style, style);
    EXPECT_EQ(document->history.undo.size(), steps);
}

TEST_F(TextScripts, TellPlacesInLongTexts)
{
    for (const std::string line : {"text_char start 2000 end 2003 ch 65", "text_char start 0 end 0 ch 128512"})
        EXPECT_EQ(Print(*Parse(line + "\n")).substr(0, line.size()), line);
}

// Nobody typed anything, and the step before belongs to the painter.
TEST_F(TextScripts, TakeEmptyTextsAwayWithinGroupsOfSteps)
{
    const layer* const made = new_layer_in_rect(document.get(), {0, 0, 20, 20}, {});
    const size_t steps = document->history.undo.size();
    play_script_now(Parse("begin_undo_group 5\ntext_create x 100.0 y 100.0\ndeselect\nend_undo_group\n"),
                    PlaybackMode::Script);
    EXPECT_EQ(document->history.undo.size(), steps);
    EXPECT_EQ(document->members.next, document->members.prev);
    EXPECT_EQ(document->members.next, made);
}

TEST_F(TextScripts, RefuseCurvesThatAreNotWhole)
{
    add_text_layer(*document, {50 << 16, 100 << 16});
    const auto is_played = [](int32_t block_size, int32_t nodes) {
        const Script script = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
        session_put_header(*script, {uint16_t(TextOpcode::Curve), 0, 32});
        for (const int32_t value : {0, 0, block_size, nodes, 0, 0})
            session_put_long(*script, value);
        session_finish(*script);
        const Script reader = session_reopen(*script);
        ScriptRecordHeader header;
        session_get_header(*reader, header);
        return script_opcode(header.opcode).proc({ScriptMode::PlayBack, reader.get(), header});
    };
    EXPECT_TRUE(is_played(12, 0));
    EXPECT_FALSE(is_played(12, 1));
    EXPECT_FALSE(is_played(40, 1));
    EXPECT_FALSE(is_played(12, -1));
}

TEST_F(TextScripts, WhatTheyPlayCanBeUndone)
{
    add_text_layer(*document, {50 << 16, 100 << 16});
    const float size = Text().style.point_size, other_size = size + 20; // new texts take that of the last one
    Script script = Record([=] { change_text_style([=](LetterStyle& style) { style.point_size = other_size; }); });
    undo_last(false);
    ASSERT_EQ(Text().style.point_size, size);
    ASSERT_TRUE(play_script_now(std::move(script), PlaybackMode::Script));
    EXPECT_EQ(Text().style.point_size, other_size);
    undo_last(false);
    EXPECT_EQ(Text().style.point_size, size);
}

struct TextConversion : TextScripts {
    TextConversion()
    {
        text = add_text_layer(*document, {50 << 16, 150 << 16});
        for (const wchar_t letter : std::wstring(L"B8\ro"))
            text_layer_insert(document.get(), letter);
        change_text_style([](LetterStyle& style) {
            style.point_size = 90;
            style.fill.colour = 0x2040C0;
        });
    }

    std::vector<uint32_t> Pixels() const
    {
        std::vector<uint32_t> pixels(size_t(600) * 400);
        for (int v = 0; v < 400; ++v)
            composite_row(document.get(), v, 0, 600, &pixels[size_t(v) * 600], {});
        return pixels;
    }
    static void ExpectAlike(const std::vector<uint32_t>& a, const std::vector<uint32_t>& b, int tolerance)
    {
        for (size_t i = 0; i < a.size(); ++i)
            for (int shift = 0; shift < 24; shift += 8)
                ASSERT_NEAR(int(a[i] >> shift & 0xFF), int(b[i] >> shift & 0xFF), tolerance)
                    << i % 600 << ' ' << i / 600;
    }

    text_cruiser* text;
};

TEST_F(TextConversion, KeepsTheLookInPixels)
{
    for (const TextShadow shadow : {TextShadow::None, TextShadow::Below}) {
        change_text_style([=](LetterStyle& style) {
            style.shadow_method = shadow;
            style.shadow.blur = 5;
            style.fill.opacity = 0.7f;
        });
        const auto before = Pixels();
        convert_text_to_layers();
        const cruiser* const made = document->current_layer;
        EXPECT_EQ(made->type, shadow == TextShadow::None ? CruiserType::Image : CruiserType::Group);
        EXPECT_EQ(made->name, TNxStringUTF8(L"B8 o"));
        ExpectAlike(Pixels(), before, 2);
        undo_last(false);
        ASSERT_EQ(document->current_layer, text);
        ExpectAlike(Pixels(), before, 0);
    }
}

TEST_F(TextConversion, KeepsTheLookInShapesWithTheirHoles)
{
    const auto before = Pixels();
    convert_text_to_shapes();
    ASSERT_EQ(document->current_layer->type, CruiserType::Group);
    const auto& group = static_cast<const cruiser_group&>(*document->current_layer);
    EXPECT_EQ(list_count(&group.members), 3);
    ExpectAlike(Pixels(), before, 2);
    undo_last(false);
    ExpectAlike(Pixels(), before, 0);
}

TEST_F(TextConversion, GivesShapesStraightSegments)
{
    text_layer_insert(document.get(), L'L');
    convert_text_to_shapes();
    const auto& group = static_cast<const cruiser_group&>(*document->current_layer);
    const auto& last = static_cast<const shape&>(*group.members.next);
    for (int i = 0; i < segment_count(last); ++i)
        EXPECT_TRUE(outline_segment(last, i).IsStraight()) << "dragging would bend the letter";
}

// What they pick afterwards are shapes by their number.
TEST_F(TextConversion, RecordingsFindAsManyShapes)
{
    change_text_style([](LetterStyle& style) {
        style.fill.opacity = 0.5f;
        style.tracking = -0.4f;
    });
    const auto shapes = [&] { return list_count(&static_cast<cruiser_group&>(*document->current_layer).members); };
    const Script script = Record(convert_text_to_shapes);
    EXPECT_EQ(shapes(), 2); // B and 8 overlap
    undo_last(false);
    const std::string told = Print(*script);
    for (const auto& [line, count] : {std::pair(told, 2), std::pair(std::string("text_to_shapes\n"), 3)}) {
        ASSERT_EQ(document->current_layer, text);
        EXPECT_TRUE(play_script_now(Parse(line), PlaybackMode::Script));
        EXPECT_EQ(shapes(), count) << line;
        undo_last(false);
    }
}

TEST_F(TextConversion, PaintedTextsKeepTheirMethod)
{
    change_text_style([](LetterStyle& style) {
        style.fill.composite_method = 6;
        style.fill.opacity = 0.5f;
    });
    const auto before = Pixels();
    ASSERT_TRUE(commit_dynamic_layer(text));
    const auto* const made = static_cast<const layer*>(document->current_layer);
    ASSERT_EQ(made->type, CruiserType::Image);
    EXPECT_EQ(made->composite_method, 6);
    ExpectAlike(Pixels(), before, 2);
}

} // namespace
