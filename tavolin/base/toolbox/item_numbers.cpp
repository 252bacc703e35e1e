#include "tavolin/base/toolbox/item_numbers.h"

#include "platform/toolbox/dialogs.h"
#include "platform/toolbox/text.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/pascal_strings.h"

#include <algorithm>

namespace
{

constexpr int16_t kNoNumber = 12; // messages
constexpr int16_t kOutOfRange = 13;

// Digits with blanks anywhere and signs only before them.
bool is_number(const std::string& text)
{
    bool digits = false;
    for (const char character : text) {
        if (character >= '0' && character <= '9')
            digits = true;
        else if (character != ' ' && (character != '-' || digits))
            return false;
    }
    return digits;
}

} // namespace

bool get_item_long(Handle item, int32_t* value, int32_t minimum, int32_t maximum)
{
    const bool checked = minimum <= maximum;
    uint8_t text[256];
    GetDialogItemText(item, text);
    if (!is_number(pstring_to_string(text))) {
        if (checked)
            show_alert_message(kNoNumber);
        return false;
    }
    int32_t number = 0;
    StringToNum(text, &number);
    if (checked && (number < minimum || number > maximum)) {
        show_alert_message(kOutOfRange);
        return false;
    }
    *value = number;
    return true;
}

bool get_item_short(Handle item, int16_t* value, int16_t minimum, int16_t maximum)
{
    int32_t number = 0;
    if (!get_item_long(item, &number, minimum, maximum))
        return false;
    *value = int16_t(std::clamp(number, INT16_MIN, INT16_MAX));
    return true;
}
