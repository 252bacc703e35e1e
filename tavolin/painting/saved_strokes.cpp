#include "tavolin/painting/saved_strokes.h"

#include "nxcore/strings/wide_string.h"
#include "platform/toolbox/dialogs.h"
#include "platform/toolbox/memory.h"
#include "platform/toolbox/menus.h"
#include "platform/toolbox/resources.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/dialogs/name_entry.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/texts/string_substitution.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/menu_lines.h"
#include "tavolin/base/toolbox/pascal_strings.h"
#include "tavolin/base/toolbox/record_fields.h"
#include "tavolin/base/toolbox/resource_records.h"
#include "tavolin/painting/recorded_stroke.h"
#include "tavolin/upcalls/command_menus.h"
#include "tavolin/upcalls/interface_state.h"

#include <algorithm>

namespace
{

constexpr OSType stroke_type = 'STRK';
constexpr char menu_key[] = "MenuBrushPalette|Strokes";
constexpr size_t count_size = 2, point_size = 32, older_point_size = 28; // without the pen's rotation

std::string& current_stroke()
{
    static std::string name;
    return name;
}

std::vector<std::string>& strokes_in_menu()
{
    static std::vector<std::string> names;
    return names;
}

// Shipped strokes have names in the painter's language.
CReverseLookup& names_behind()
{
    static CReverseLookup names;
    return names;
}

std::string built_in_name(const std::string& shown)
{
    uint8_t name[256];
    names_behind().Lookup(PascalName(shown).text, name);
    return pstring_to_string(name);
}

bool agrees_to(int16_t question, const std::string& stroke)
{
    constexpr int16_t yes = 1;
    const PascalName name(w_to_utf8(shown_stroke_name(stroke))), none("");
    ParamText(name.text, none.text, none.text, none.text);
    return caution_alert(question) == yes;
}

int16_t stroke_file()
{
    return GetContentsManager().Record(ContentName::SupportResourceFile).GetRefNum();
}

struct InStrokeFile : ResFileScope {
    InStrokeFile() : ResFileScope(stroke_file()) {}
};

std::vector<uint8_t> stroke_record(const std::vector<BrushSavePnt>& points)
{
    std::vector<uint8_t> record(count_size + points.size() * point_size);
    put_native(record, 0, int16_t(points.size()));
    for (size_t i = 0; i < points.size(); ++i)
        put_native(record, count_size + i * point_size, points[i]);
    return record;
}

// Points beyond the record, or more than a stroke can have, are left out.
std::vector<BrushSavePnt> read_stroke_points(std::span<const uint8_t> record)
{
    static_assert(sizeof(BrushSavePnt) == point_size);
    if (record.size() < count_size)
        return {};
    const size_t room = record.size() - count_size;
    const auto count = size_t(std::max<int16_t>(get_native<int16_t>(record, 0), 0));
    const size_t size = room == count * point_size ? point_size : older_point_size;
    std::vector<BrushSavePnt> points(std::min({count, room / size, StrokePointList::most_points}));
    for (size_t i = 0; i < points.size(); ++i)
        std::memcpy(&points[i], &record[count_size + i * size], size);
    return points;
}

void check_current_stroke()
{
    const MenuHandle menu = find_menu_item(menu_key).menu;
    const std::vector<std::string>& names = strokes_in_menu();
    for (size_t i = 0; menu && i < names.size(); ++i)
        CheckItem(menu, int16_t(i + 1), names[i] == current_stroke());
}

} // namespace

std::wstring shown_stroke_name(const std::string& name)
{
    std::wstring shown;
    CStringSubstitution::Instance().SubstituteAndRememberWide(PascalName(name).text, shown, names_behind());
    return shown;
}

std::vector<std::string> saved_stroke_names()
{
    std::vector<std::string> names;
    if (stroke_file() == -1)
        return names;
    RenewResFile(stroke_file());
    const InStrokeFile file;
    for (int16_t i = 1; i <= CountResources(stroke_type); ++i) {
        uint8_t name[256] = {};
        GetResInfo(Get1IndResource(stroke_type, i), nullptr, nullptr, name);
        names.push_back(pstring_to_string(name));
    }
    return names;
}

std::optional<StrokePointList> read_saved_stroke(const std::string& name)
{
    if (stroke_file() == -1 || name.empty())
        return {};
    const InStrokeFile file;
    const Handle record = Get1NamedResource(stroke_type, PascalName(name).text);
    if (!record || !*record)
        return {};
    StrokePointList stroke;
    for (const BrushSavePnt& point : read_stroke_points({*record, size_t(GetHandleSize(record))}))
        stroke.Append(point);
    if (stroke.IsEmpty())
        return {};
    stroke.Center();
    return stroke;
}

bool load_stroke_by_name(const std::string& name)
{
    const std::optional<StrokePointList> saved = read_saved_stroke(name);
    if (!saved)
        return false;
    RecordedStroke& stroke = recorded_stroke();
    stroke.list = *saved;
    stroke.record_next_stroke = false;
    current_stroke() = name;
    update_last_effect_items();
    return true;
}

void build_strokes_menu()
{
    const MenuHandle menu = find_menu_item(menu_key).menu;
    if (!menu)
        return;
    clear_menu(menu);
    strokes_in_menu() = saved_stroke_names();
    for (const std::string& name : strokes_in_menu())
        append_menu_text(menu, shown_stroke_name(name));
    check_current_stroke();
}

bool choose_stroke_item(int16_t menu_id, int16_t item)
{
    const std::vector<std::string>& names = strokes_in_menu();
    if (menu_id != find_menu_item(menu_key).id || item < 1 || size_t(item) > names.size())
        return false;
    load_stroke_by_name(names[size_t(item - 1)]);
    check_current_stroke();
    return true;
}

void save_stroke()
{
    constexpr int16_t name_dialog = 318, replace_question = 319, general_texts = 1, untitled = 6;
    const StrokePointList& list = recorded_stroke().list;
    if (list.IsEmpty())
        return;
    const std::string proposed = current_stroke().empty() ? indexed_text(general_texts, untitled)
                                                          : w_to_utf8(shown_stroke_name(current_stroke()));
    const std::optional<std::string> shown = name_entry_dialog(proposed, name_dialog);
    if (!shown)
        return;
    const std::string name = built_in_name(*shown);
    if (std::ranges::count(saved_stroke_names(), name) > 0 && !agrees_to(replace_question, name))
        return;
    RenewResFile(stroke_file()); // other programs may have saved meanwhile
    const InStrokeFile file;
    const Handle before = Get1NamedResource(stroke_type, PascalName(name).text);
    int16_t id = -1;
    const bool is_put = put_resource_bytes(stroke_file(), stroke_record(list.Points()), stroke_type, id, name, false);
    if (is_put)
        delete_resource(before);
    if (!is_put || !save_resource_file(stroke_file())) {
        show_alert_message(message_library_is_full);
        return;
    }
    current_stroke() = name;
    build_strokes_menu();
}

bool stroke_item_is_checked()
{
    return std::ranges::count(strokes_in_menu(), current_stroke()) > 0;
}

void delete_stroke_item()
{
    constexpr int16_t delete_question = 320;
    if (std::ranges::count(saved_stroke_names(), current_stroke()) == 0 ||
        !agrees_to(delete_question, current_stroke()))
        return;
    RenewResFile(stroke_file()); // other programs may have saved meanwhile
    const InStrokeFile file;
    delete_resource(Get1NamedResource(stroke_type, PascalName(current_stroke()).text));
    if (!save_resource_file(stroke_file())) {
        show_alert_message(message_not_saved);
        return;
    }
    current_stroke().clear();
    build_strokes_menu();
}
