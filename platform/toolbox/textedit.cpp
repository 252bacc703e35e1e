#include "platform/toolbox/textedit.h"
#include "platform/toolbox/control_tracking.h"
#include "platform/toolbox/events.h"
#include "platform/toolbox/memory.h"
#include "platform/toolbox/port_painter.h"
#include "platform/toolbox/port_scopes.h"
#include "platform/toolbox/scrap.h"
#include "platform/toolbox/text.h"
#include "platform/toolbox/text_field.h"
#include "platform/toolbox/utf16.h"

#include <algorithm>
#include <cstring>
#include <string>

namespace
{
constexpr OSType wide_text_type = 0x75747874; // 'utxt'
constexpr OSType text_type = 0x54455854;      // 'TEXT'
constexpr uint32_t caret_rhythm = 32;         // ticks

void show_caret(TERec& record)
{
    record.caretVisible = true;
    record.caretTime = TickCount();
}

// Shows the text after a change of selection or contents.
void show(TEHandle record)
{
    show_caret(**record);
    TextField field(record);
    if ((*record)->autoView)
        field.KeepCaretInView();
    field.Draw();
}

// Moves the free end of the selection; without `extend` both ends go there.
void select_to(TERec& record, int32_t position, bool extend)
{
    if (!extend)
        record.selAnchor = position;
    record.history->Pause();
    record.selStart = std::min(position, record.selAnchor);
    record.selEnd = std::max(position, record.selAnchor);
}

int32_t free_end(const TERec& record)
{
    return record.selAnchor == record.selStart ? record.selEnd : record.selStart;
}

TypingHistory<std::string>::State state_of(const TERec& record)
{
    return {{reinterpret_cast<const char*>(*record.hText), size_t(record.teLength)},
            size_t(free_end(record)),
            size_t(record.selAnchor)};
}

void replace_selection(TEHandle handle, std::string_view text)
{
    TERec& record = **handle;
    const std::string rest(reinterpret_cast<const char*>(*record.hText) + record.selEnd,
                           size_t(record.teLength - record.selEnd));
    SetHandleSize(record.hText, record.selStart + int64_t(text.size() + rest.size()));
    if (MemError() != 0)
        return;
    auto* const place = reinterpret_cast<char*>(*record.hText) + record.selStart;
    text.copy(place, text.size());
    rest.copy(place + text.size(), rest.size());
    record.selStart += int32_t(text.size());
    record.selEnd = record.selAnchor = record.selStart;
    TextField(handle).LayOut();
}

// Where a key takes the free end of the selection; -1 for a key that doesn't move it.
int32_t moved_by(TEHandle handle, int16_t key, bool by_word)
{
    TERec& record = **handle;
    const TextField field(handle);
    const int32_t from = free_end(record);
    const auto line_away = [&](int lines) {
        Point place = field.PlaceOf(from);
        const int line = field.LineOf(from) + lines;
        if (line < 0 || line >= record.nLines)
            return lines < 0 ? 0 : record.teLength;
        place.v = int16_t(place.v + lines * record.lineHeight);
        return field.PositionAt(place);
    };
    switch (key) {
    case kLeftArrowCharacter:
        return by_word ? field.WordBefore(from) : field.Before(from);
    case kRightArrowCharacter:
        return by_word ? field.WordAfter(from) : field.After(from);
    case kUpArrowCharacter:
        return line_away(-1);
    case kDownArrowCharacter:
        return line_away(1);
    case kHomeCharacter:
        return by_word ? 0 : field.LineStart(field.LineOf(from));
    case kEndCharacter:
        return by_word ? record.teLength : field.LineEnd(field.LineOf(from));
    default:
        return -1;
    }
}

void erase_backwards(TEHandle handle, bool forwards, bool by_word)
{
    TERec& record = **handle;
    const auto before = state_of(record);
    if (record.selStart == record.selEnd) {
        const TextField field(handle);
        const int32_t at = record.selStart;
        if (forwards)
            record.selEnd = by_word ? field.WordAfter(at) : field.After(at);
        else
            record.selStart = by_word ? field.WordBefore(at) : field.Before(at);
    }
    if (record.selStart == record.selEnd)
        return;
    record.history->Remember(before, true);
    replace_selection(handle, {});
}
} // namespace

void TEInit() {}

TEHandle TENew(const Rect* text, const Rect* view)
{
    const auto handle = reinterpret_cast<TEHandle>(NewHandleClear(sizeof(TERec)));
    if (!handle)
        return nullptr;
    const GrafPort& port = current_port();
    TERec& record = **handle;
    record.destRect = *text;
    record.viewRect = *view;
    record.hText = NewHandle(0);
    record.lineStarts = NewHandle(0);
    record.txFont = port.textFont;
    record.txSize = port.textSize;
    record.txFace = port.textFace;
    record.backColor = port.backColor;
    record.inPort = qd.thePort;
    record.history = new TypingHistory<std::string>;
    TextField(handle).LayOut();
    return handle;
}

void TEDispose(TEHandle record)
{
    if (!record)
        return;
    DisposeHandle((*record)->hText);
    DisposeHandle((*record)->lineStarts);
    delete (*record)->history;
    DisposeHandle(plain_handle(record));
}

void TESetText(const void* text, int32_t size, TEHandle handle)
{
    TERec& record = **handle;
    SetHandleSize(record.hText, size);
    if (MemError() != 0)
        return;
    std::memcpy(*record.hText, text, size_t(size));
    record.selStart = record.selEnd = record.selAnchor = size;
    TECalText(handle);
}

Handle TEGetText(TEHandle record)
{
    return (*record)->hText;
}

void TESetSelect(int32_t from, int32_t to, TEHandle handle)
{
    TERec& record = **handle;
    record.selStart = record.selAnchor = std::clamp(from, 0, record.teLength);
    record.selEnd = std::clamp(to, record.selStart, record.teLength);
    record.history->Pause();
    show(handle);
}

void TEActivate(TEHandle record)
{
    if (!std::exchange((*record)->active, true))
        show(record);
}

void TEDeactivate(TEHandle record)
{
    if (std::exchange((*record)->active, false))
        TextField(record).Draw();
}

void TEIdle(TEHandle handle)
{
    TERec& record = **handle;
    if (!record.active || record.selStart != record.selEnd || TickCount() - record.caretTime < caret_rhythm)
        return;
    record.caretVisible = !record.caretVisible;
    record.caretTime = TickCount();
    TextField(handle).Draw();
}

void TEKey(int16_t character, TEHandle handle)
{
    const uint16_t modifiers = current_modifiers();
    const int32_t target = moved_by(handle, character, modifiers & cmdKey);
    if (target >= 0) {
        TERec& record = **handle;
        const bool extend = modifiers & shiftKey,
                   sideways = character == kLeftArrowCharacter || character == kRightArrowCharacter;
        const bool collapse = !extend && sideways && record.selStart != record.selEnd;
        select_to(record,
                  !collapse                          ? target
                  : character == kLeftArrowCharacter ? record.selStart
                                                     : record.selEnd,
                  extend);
    } else if (character == kBackspaceCharacter || character == kDeleteCharacter) {
        erase_backwards(handle, character == kDeleteCharacter, modifiers & cmdKey);
    } else if (character >= ' ') {
        const char32_t typed = mac_roman_character(uint8_t(character));
        (*handle)->history->Remember(state_of(**handle), true);
        replace_selection(handle, wide_to_utf8(std::wstring(1, wchar_t(typed))));
    }
    show(handle);
}

void TEInsert(const void* text, int32_t size, TEHandle record)
{
    if (size == 0 && (*record)->selStart == (*record)->selEnd)
        return;
    (*record)->history->Remember(state_of(**record), true);
    replace_selection(record, {static_cast<const char*>(text), size_t(size)});
    show(record);
}

void TEDelete(TEHandle record)
{
    TEInsert(nullptr, 0, record);
    (*record)->history->Pause();
}

void TEClick(Point point, bool extend, TEHandle handle)
{
    TERec& record = **handle;
    const int32_t position = TextField(handle).PositionAt(point);
    const uint32_t now = TickCount();
    const bool again = !extend && record.clickTime != 0 && now - record.clickTime < GetDblTime() &&
                       position >= record.selStart && position <= record.selEnd;
    record.clickTime = now;
    if (again) {
        const TextField field(handle);
        record.selStart = record.selAnchor = field.WordBefore(field.After(position));
        record.selEnd = field.WordAfter(position);
        while (record.selEnd > record.selStart && field.Text()[size_t(record.selEnd) - 1] == ' ')
            --record.selEnd;
        show(handle);
        while (mouse_still_down()) {
        }
        return;
    }
    select_to(record, position, extend);
    show(handle);
    while (mouse_still_down()) {
        const CurrentPort current(record.inPort ? record.inPort : qd.thePort);
        Point mouse;
        GetMouse(&mouse);
        const int32_t reached = TextField(handle).PositionAt(mouse);
        if (reached != free_end(record)) {
            select_to(record, reached, true);
            show(handle);
        }
    }
}

void TECalText(TEHandle record)
{
    (*record)->history->Clear();
    TextField(record).LayOut();
}

void TEUpdate(const Rect*, TEHandle record)
{
    TextField(record).Draw();
}

void TEAutoView(bool on, TEHandle record)
{
    (*record)->autoView = on;
}

namespace
{
void return_to(const std::optional<TypingHistory<std::string>::State>& then, TEHandle handle)
{
    if (!then)
        return;
    TERec& record = **handle;
    record.selStart = 0;
    record.selEnd = record.teLength;
    replace_selection(handle, then->text);
    record.selAnchor = int32_t(then->anchor);
    select_to(record, int32_t(then->caret), true);
    show(handle);
}
} // namespace

void TEUndo(TEHandle record)
{
    return_to((*record)->history->Undo(state_of(**record)), record);
}

void TERedo(TEHandle record)
{
    return_to((*record)->history->Redo(state_of(**record)), record);
}

// Clipboard

namespace
{
std::wstring text_on_scrap()
{
    const Handle data = NewHandle(0);
    std::wstring text;
    if (GetScrap(data, wide_text_type, nullptr) > 0)
        text = utf16_to_wide({reinterpret_cast<const char16_t*>(*data), size_t(GetHandleSize(data)) / 2});
    else if (GetScrap(data, text_type, nullptr) > 0)
        text = bytes_to_wide({reinterpret_cast<const char*>(*data), size_t(GetHandleSize(data))});
    DisposeHandle(data);
    return text;
}
} // namespace

void TECopy(TEHandle handle)
{
    const TERec& record = **handle;
    if (record.selStart == record.selEnd)
        return;
    const auto* start = reinterpret_cast<const char*>(*record.hText) + record.selStart;
    const std::u16string text = wide_to_utf16(bytes_to_wide({start, size_t(record.selEnd - record.selStart)}));
    ZeroScrap();
    PutScrap(int32_t(text.size() * 2 + 2), wide_text_type, text.c_str());
}

void TECut(TEHandle record)
{
    TECopy(record);
    TEDelete(record);
}

void TEPaste(TEHandle handle)
{
    const TERec& record = **handle;
    std::wstring text = text_on_scrap();
    const bool one_line = record.viewRect.bottom - record.viewRect.top < 2 * record.lineHeight;
    if (one_line)
        text.resize(std::min(text.find(L'\r'), text.size()));
    const std::string bytes = wide_to_utf8(text);
    record.history->Pause();
    TEInsert(bytes.data(), int32_t(bytes.size()), handle);
    record.history->Pause();
}
