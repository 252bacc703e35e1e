#include "tavolin/brushes/brush_file_messages.h"

#include "platform/toolbox/dialogs.h"
#include "platform/toolbox/text.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/alerts.h"

namespace
{

constexpr int16_t xml_messages = 504;
constexpr int16_t kBrushFileError = 540;

// Fills the places of a message: "%s" the file, "%d" the line and then the column.
std::wstring place_text(std::wstring text, const BrushFilePlace& place)
{
    const std::pair<const wchar_t*, std::wstring> parts[] = {
        {L"%s", place.file}, {L"%d", std::to_wstring(place.line)}, {L"%d", std::to_wstring(place.column)}};
    size_t from = 0;
    for (const auto& [mark, part] : parts) {
        const size_t at = text.find(mark, from);
        if (at == std::wstring::npos)
            continue;
        text.replace(at, 2, part);
        from = at + part.size();
    }
    return text;
}

} // namespace

void show_brush_file_error(const BrushFilePlace& place, int16_t list, int16_t what, int xml_error)
{
    std::wstring where;
    std::wstring reason;
    get_ind_string_w(where, list, 1);
    if (what == 0)
        get_ind_string_w(reason, xml_messages, int16_t(xml_error));
    else
        get_ind_string_w(reason, list, what);
    uint8_t where_text[256];
    uint8_t reason_text[256];
    wide_to_pascal(place_text(where, place), where_text);
    wide_to_pascal(reason, reason_text);
    const uint8_t none[1] = {0};
    ParamText(where_text, reason_text, none, none);
    stop_alert(kBrushFileError);
}
