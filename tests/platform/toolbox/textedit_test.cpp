#include "tests/platform/toolbox/offscreen_port.h"

#include "platform/toolbox/event_queue.h"
#include "platform/toolbox/events.h"
#include "platform/toolbox/memory.h"
#include "platform/toolbox/textedit.h"
#include "platform/windows/input.h"

#include "platform/screen/memory_screen.h"

#include <string>

class TextFields : public testing::Test
{
protected:
    explicit TextFields(Rect place = {5, 5, 21, 105})
    {
        field = TENew(&place, &place);
        TEActivate(field);
    }
    ~TextFields() override { TEDispose(field); }

    std::string Text() const
    {
        const Handle text = TEGetText(field);
        return {reinterpret_cast<char*>(*text), size_t(GetHandleSize(text))};
    }
    void Set(const std::string& text) { TESetText(text.data(), int32_t(text.size()), field); }

    MemoryScreen screen;
    OffscreenPort port{200, 120};
    TEHandle field;
};

class TallTextFields : public TextFields
{
protected:
    TallTextFields() : TextFields({5, 5, 100, 105}) {}
};

TEST_F(TextFields, StepOverWholeCharacters)
{
    Set("aö");
    TEKey(kLeftArrowCharacter, field);
    TEKey('x', field);
    EXPECT_EQ(Text(), "axö");
    TEKey(kDeleteCharacter, field);
    EXPECT_EQ(Text(), "ax");
    TEKey(0x8A, field); // Mac Roman
    EXPECT_EQ(Text(), "axä");
    TEKey(kBackspaceCharacter, field);
    EXPECT_EQ(Text(), "ax");
    TEKey(kHomeCharacter, field);
    TEKey(kBackspaceCharacter, field);
    EXPECT_EQ(Text(), "ax");
}

TEST_F(TextFields, TakeNoKeyThatTypesNothing)
{
    Set("12");
    for (const int key : {VK_NUMLOCK, VK_F5, VK_INSERT, VK_PAGEUP, VK_PAGEDOWN}) {
        const uint8_t character = key_message_of(key, 0) & 0xFF;
        EXPECT_NE(character, kEscapeCharacter) << key;
        TEKey(character, field);
    }
    EXPECT_EQ(Text(), "12");
}

TEST_F(TextFields, ReplaceTheSelection)
{
    Set("one two");
    TESetSelect(4, 32767, field);
    TEInsert("three", 5, field);
    EXPECT_EQ(Text(), "one three");
    TESetSelect(0, 4, field);
    TECut(field);
    EXPECT_EQ(Text(), "three");
    TEKey(kEndCharacter, field);
    TEPaste(field);
    EXPECT_EQ(Text(), "threeone ");
}

TEST_F(TextFields, OfOneLineScrollToTheCaret)
{
    TEAutoView(true, field);
    Set(std::string(60, 'm'));
    TEKey(kEndCharacter, field);
    EXPECT_EQ((*field)->nLines, 1);
    EXPECT_LT((*field)->destRect.left, -100);
    TEKey(kHomeCharacter, field);
    EXPECT_GE((*field)->destRect.left, 5);
}

TEST_F(TallTextFields, WrapAtWordsAndKeepParagraphs)
{
    Set("several words that wrap\rnext\r");
    EXPECT_GE((*field)->nLines, 4);
    const auto* starts = reinterpret_cast<int32_t*>(*(*field)->lineStarts);
    EXPECT_EQ(Text()[size_t(starts[1]) - 1], ' ');
    EXPECT_EQ(starts[(*field)->nLines - 1], 29); // the caret may stand behind the last CR
}

TEST_F(TallTextFields, MoveBetweenLinesAtTheSamePlace)
{
    Set("abc\rdef");
    TESetSelect(1, 1, field);
    TEKey(kDownArrowCharacter, field);
    EXPECT_EQ((*field)->selStart, 5);
    TEKey(kUpArrowCharacter, field);
    EXPECT_EQ((*field)->selStart, 1);
}
