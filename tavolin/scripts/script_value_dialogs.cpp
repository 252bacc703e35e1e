#include "tavolin/scripts/script_value_dialogs.h"

#include "platform/toolbox/events.h"
#include "tavolin/base/dialogs/dialog_handler.h"
#include "tavolin/base/dialogs/number_items.h"
#include "tavolin/base/toolbox/item_numbers.h"
#include "tavolin/base/toolbox/pascal_strings.h"
#include "tavolin/scripts/script_text.h"

#include "nxcore/strings/wide_string.h"

#include <cmath>
#include <cstdio>

namespace
{

enum ValueDialogs : int16_t { kFlag = 310, kNumber = 311, kNumberInRange = 312, kColour = 313, kText = 314 };
constexpr int16_t value_item = 3, name_item = 4;
constexpr int decimals = 5;

class ValueDialog : public CDialogHandler
{
public:
    ValueDialog(int16_t dialog, const ScriptValueDescriptor& value) : CDialogHandler({.dialog = dialog})
    {
        if (IsOpen())
            SetItemText(name_item, PascalName(w_to_utf8(value.name)).text);
    }
};

class FlagDialog : public CDialogHandler
{
public:
    FlagDialog(const ScriptValueDescriptor& value, bool flag) : CDialogHandler({.dialog = kFlag})
    {
        if (!IsOpen())
            return;
        SetControlTitle(reinterpret_cast<ControlRef>(ItemHandle(value_item)), PascalName(w_to_utf8(value.name)).text);
        SetControlValue(value_item, flag);
    }
    bool Flag() const { return GetControlValue(value_item) != 0; }

private:
    Request ItemHit(int16_t item, const EventRecord&) override
    {
        if (item == value_item)
            SetControlValue(item, !GetControlValue(item));
        return Request::GoOn;
    }
};

std::string short_text(double number)
{
    char text[48];
    std::snprintf(text, sizeof text, "%g", number);
    return text;
}

// The dialog's text has places for both ends of the range.
int16_t number_dialog(const ScriptValueDescriptor& value)
{
    if (value.least >= value.most)
        return kNumber;
    constexpr uint8_t nothing[1] = {0};
    ParamText(PascalName(short_text(value.least)).text, PascalName(short_text(value.most)).text, nothing, nothing);
    return kNumberInRange;
}

class NumberDialog : public ValueDialog
{
public:
    NumberDialog(const ScriptValueDescriptor& value, double start)
        : ValueDialog(number_dialog(value), value),
          number(start),
          m_least(value.least),
          m_most(value.most),
          m_is_whole(value.kind == ScriptValueKind::Short || value.kind == ScriptValueKind::Long)
    {
        if (IsOpen())
            set_item_text_fixed(ItemHandle(value_item), start, m_is_whole ? 0 : decimals);
    }

    double number;

private:
    bool Accept() override
    {
        double entered = 0;
        if (!get_item_real_checked(ItemHandle(value_item), entered, m_least, m_most, true) ||
            (m_is_whole && entered != std::floor(entered)))
            return false;
        number = entered;
        return true;
    }

    const double m_least, m_most;
    const bool m_is_whole;
};

class ColourDialog : public CDialogHandler
{
public:
    explicit ColourDialog(uint32_t start) : CDialogHandler({.dialog = kColour}), colour(start)
    {
        for (int i = 0; IsOpen() && i < 3; ++i)
            SetItemNumber(int16_t(value_item + i), int32_t(start >> (16 - 8 * i) & 0xFF));
    }

    uint32_t colour;

private:
    bool Accept() override
    {
        uint32_t entered = 0;
        for (int i = 0; i < 3; ++i) {
            int16_t channel = 0;
            if (!get_item_short(ItemHandle(int16_t(value_item + i)), &channel, 0, 255))
                return false;
            entered = entered << 8 | uint32_t(channel);
        }
        colour = entered;
        return true;
    }
};

class TextDialog : public ValueDialog
{
public:
    TextDialog(const ScriptValueDescriptor& value, const std::string& start) : ValueDialog(kText, value), text(start)
    {
        if (IsOpen())
            SetItemText(value_item, PascalName(start).text);
    }

    std::string text;

private:
    bool Accept() override
    {
        uint8_t entered[256];
        GetItemText(value_item, entered);
        text = pstring_to_string(entered);
        return true;
    }
};

// Some records tell their own sizes and counts: another one, or a text of another length, would not fit them.
bool record_fits(const ScriptBytes& script, ScriptPosition value)
{
    const std::unique_ptr<ScriptSession> reader = read_script_bytes(script);
    ScriptRecordHeader header;
    ScriptPosition end = 0;
    while (session_get_header(*reader, header) == ScriptRead::Done) {
        end += header.length;
        if (end > value) {
            const ScriptTextSink before = exchange_script_text_sink(nullptr);
            const bool printed = print_script_record(*reader, header);
            exchange_script_text_sink(before);
            return printed && session_tell(*reader) == end;
        }
        session_skip_record(*reader, header);
    }
    return false;
}

bool ask_for_value(ScriptBytes& script, const ScriptValueDescriptor& value)
{
    switch (value.kind) {
    case ScriptValueKind::Command:
    case ScriptValueKind::Block:
        return false;
    case ScriptValueKind::Text: {
        TextDialog dialog(value, script_name_value(script, value));
        if (!dialog.RunModal())
            return false;
        set_script_name_value(script, value, dialog.text);
        return true;
    }
    case ScriptValueKind::Flag: {
        FlagDialog dialog(value, script_number(script, value) != 0);
        if (!dialog.RunModal())
            return false;
        set_script_number(script, value, dialog.Flag());
        return true;
    }
    case ScriptValueKind::Colour: {
        ColourDialog dialog(uint32_t(script_number(script, value)) & 0xFFFFFF);
        if (!dialog.RunModal())
            return false;
        set_script_number(script, value, dialog.colour);
        return true;
    }
    default: {
        NumberDialog dialog(value, script_number(script, value));
        if (!dialog.RunModal())
            return false;
        set_script_number(script, value, dialog.number);
        return true;
    }
    }
}

} // namespace

bool edit_script_value(ScriptBytes& script, const ScriptValueDescriptor& value)
{
    ScriptBytes changed = script;
    if (!ask_for_value(changed, value))
        return false;
    if (!record_fits(changed, value.position)) {
        SysBeep(1);
        return false;
    }
    script = std::move(changed);
    return true;
}
