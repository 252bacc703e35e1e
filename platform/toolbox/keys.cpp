#include "platform/screen/back_end.h"
#include "platform/toolbox/event_queue.h"
#include "platform/toolbox/text.h"
#include "platform/windows/input.h"

#include <array>

// Keys by number: as the native windows name them, as the toolbox does, and where GetKeys has them.

namespace
{

struct KeyRow {
    int key;           // VK_
    uint8_t code;      // in events
    uint8_t character; // 0: what was typed
    uint8_t position;  // in GetKeys
};

constexpr KeyRow plain(int key, uint8_t code)
{
    return {key, code, 0, code};
}

constexpr KeyRow special(int key, uint8_t code, uint8_t character)
{
    return {key, code, character, code};
}

constexpr KeyRow kKeys[] = {
    special(VK_F1, 0x7A, 0x10),
    special(VK_F2, 0x78, 0x10),
    special(VK_F3, 0x63, 0x10),
    special(VK_F4, 0x76, 0x10),
    special(VK_F5, 0x60, 0x10),
    special(VK_F6, 0x61, 0x10),
    special(VK_F7, 0x62, 0x10),
    special(VK_F8, 0x64, 0x10),
    special(VK_F9, 0x65, 0x10),
    special(VK_F10, 0x6D, 0x10),
    special(VK_F11, 0x67, 0x10),
    special(VK_F12, 0x6F, 0x10),
    special(VK_F13, 0x69, 0x10),
    special(VK_TAB, 0x30, kTabCharacter),
    special(VK_BACKSPACE, 0x33, kBackspaceCharacter),
    special(VK_INSERT, 0x72, kHelpCharacter),
    special(VK_DELETE, 0x75, kDeleteCharacter),
    special(VK_HOME, 0x73, kHomeCharacter),
    special(VK_END, 0x77, kEndCharacter),
    special(VK_PAGEUP, 0x74, kPageUpCharacter),
    special(VK_PAGEDOWN, 0x79, kPageDownCharacter),
    special(VK_UP, 0x7E, kUpArrowCharacter),
    special(VK_DOWN, 0x7D, kDownArrowCharacter),
    special(VK_LEFT, 0x7B, kLeftArrowCharacter),
    special(VK_RIGHT, 0x7C, kRightArrowCharacter),
    special(VK_NUMLOCK, 0x47, 0x10),
    special(VK_SPACE, 0x31, ' '),
    {VK_RETURN, 0, kReturnCharacter, 0x24},
    {VK_ENTER, 0, kEnterCharacter, 0x4C},
    {VK_ESCAPE, 0, kEscapeCharacter, 0x35},
    {VK_SHIFT, 0x38, 0, 0x38},
    {VK_CONTROL, 0x37, 0, 0x37},
    {VK_MENU, 0x3A, 0, 0x3A},
    {VK_CAPITAL, 0x39, 0, 0x39},
    plain('A', 0x00),
    plain('S', 0x01),
    plain('D', 0x02),
    plain('F', 0x03),
    plain('H', 0x04),
    plain('G', 0x05),
    plain('Z', 0x06),
    plain('X', 0x07),
    plain('C', 0x08),
    plain('V', 0x09),
    plain('B', 0x0B),
    plain('Q', 0x0C),
    plain('W', 0x0D),
    plain('E', 0x0E),
    plain('R', 0x0F),
    plain('Y', 0x10),
    plain('T', 0x11),
    plain('1', 0x12),
    plain('2', 0x13),
    plain('3', 0x14),
    plain('4', 0x15),
    plain('6', 0x16),
    plain('5', 0x17),
    plain('9', 0x19),
    plain('7', 0x1A),
    plain('8', 0x1C),
    plain('0', 0x1D),
    plain('O', 0x1F),
    plain('U', 0x20),
    plain('I', 0x22),
    plain('P', 0x23),
    plain('L', 0x25),
    plain('J', 0x26),
    plain('K', 0x28),
    plain('N', 0x2D),
    plain('M', 0x2E),
    plain(VK_OEM_PLUS, 0x18),
    plain(VK_OEM_MINUS, 0x1B),
    plain(VK_OEM_BRACKET_RIGHT, 0x1E),
    plain(VK_OEM_BRACKET_LEFT, 0x21),
    plain(VK_OEM_QUOTE, 0x27),
    plain(VK_OEM_SEMICOLON, 0x29),
    plain(VK_OEM_BACKSLASH, 0x2A),
    plain(VK_OEM_COMMA, 0x2B),
    plain(VK_OEM_SLASH, 0x2C),
    plain(VK_OEM_PERIOD, 0x2F),
    plain(VK_OEM_GRAVE, 0x32),
    plain(VK_OEM_LESS, 0x0A),
    plain(VK_DECIMAL, 0x41),
    plain(VK_MULTIPLY, 0x43),
    plain(VK_ADD, 0x45),
    plain(VK_DIVIDE, 0x4B),
    plain(VK_SUBTRACT, 0x4E),
    plain(VK_NUMPAD0, 0x52),
    plain(VK_NUMPAD0 + 1, 0x53),
    plain(VK_NUMPAD0 + 2, 0x54),
    plain(VK_NUMPAD0 + 3, 0x55),
    plain(VK_NUMPAD0 + 4, 0x56),
    plain(VK_NUMPAD0 + 5, 0x57),
    plain(VK_NUMPAD0 + 6, 0x58),
    plain(VK_NUMPAD0 + 7, 0x59),
    plain(VK_NUMPAD0 + 8, 0x5B),
    plain(VK_NUMPAD0 + 9, 0x5C),
};

const KeyRow* row_of(int key)
{
    static const std::array<const KeyRow*, 256> s_rows = [] {
        std::array<const KeyRow*, 256> rows = {};
        for (const KeyRow& row : kKeys)
            rows[size_t(row.key)] = &row;
        return rows;
    }();
    return s_rows[size_t(key & 0xFF)];
}

// A letter stays the letter when Ctrl keeps the key from typing one.
wchar_t letter_of(int key)
{
    const bool letter = key >= 'A' && key <= 'Z';
    const bool digit = key >= '0' && key <= '9';
    if (letter && !(GetKeyState(VK_SHIFT) & 0x8000))
        return wchar_t(key - 'A' + 'a');
    if (letter || digit)
        return wchar_t(key);
    switch (key) {
    case VK_OEM_PERIOD:
        return L'.';
    case VK_OEM_COMMA:
        return L',';
    case VK_OEM_MINUS:
    case VK_SUBTRACT:
        return L'-';
    case VK_OEM_PLUS:
        return L'=';
    case VK_ADD:
        return L'+';
    case VK_OEM_SEMICOLON:
        return L';';
    case VK_OEM_SLASH:
    case VK_DIVIDE:
        return L'/';
    case VK_OEM_GRAVE:
        return L'`';
    case VK_OEM_BRACKET_LEFT:
        return L'[';
    case VK_OEM_BRACKET_RIGHT:
        return L']';
    case VK_OEM_BACKSLASH:
        return L'\\';
    case VK_OEM_QUOTE:
        return L'\'';
    default:
        return 0;
    }
}

} // namespace

uint64_t key_message_of(int key, wchar_t typed)
{
    const KeyRow* row = row_of(key);
    if (row && row->character)
        return uint32_t(row->code) << 8 | row->character | uint32_t(row->character) << 16;
    const wchar_t character = typed >= L' ' ? typed : letter_of(key);
    if (character == 0)
        return 0;
    return uint64_t(character) << 16 | uint32_t(row ? row->code : 0) << 8 |
           mac_roman_byte(char32_t(character)).value_or('?');
}

void GetKeys(uint8_t keys[16])
{
    std::fill_n(keys, 16, uint8_t(0));
    glance_at_screen_input();
    for (const KeyRow& row : kKeys)
        if (screen_keys()[row.key] & 0x80)
            keys[row.position / 8] |= uint8_t(1 << row.position % 8);
}

uint16_t current_modifiers()
{
    constexpr std::pair<int, uint16_t> kModifiers[] = {
        {VK_CONTROL, cmdKey}, {VK_SHIFT, shiftKey}, {VK_MENU, optionKey}, {VK_RBUTTON, controlKey}};
    uint16_t modifiers = GetKeyState(VK_CAPITAL) & 1 ? uint16_t(alphaLock) : 0;
    for (const auto& [key, modifier] : kModifiers)
        if (GetKeyState(key) & 0x8000)
            modifiers |= modifier;
    return modifiers;
}
