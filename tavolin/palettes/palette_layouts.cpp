#include "tavolin/palettes/palette_layouts.h"

#include "nxcore/strings/wide_string.h"
#include "platform/toolbox/memory.h"
#include "platform/toolbox/resources.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/dialogs/dialog_handler.h"
#include "tavolin/base/dialogs/name_entry.h"
#include "tavolin/base/dialogs/popup_control.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/menu_lines.h"
#include "tavolin/base/toolbox/pascal_strings.h"
#include "tavolin/base/toolbox/resource_records.h"
#include "tavolin/brushes/controls_palette.h"
#include "tavolin/framework/services/menu.h"
#include "tavolin/palettes/palette_places.h"
#include "tavolin/upcalls/command_menus.h"

#include <algorithm>
#include <cstring>
#include <iterator>
#include <span>
#include <vector>

namespace
{

constexpr char menu_key[] = "MenuWindow|Arrange_Palettes";
constexpr OSType layout_type = 'PLYT';

struct Layout {
    int16_t id = -1;
    std::string name;
};

std::vector<Layout> stored_layouts()
{
    std::vector<Layout> layouts;
    if (main_resource_file() == -1)
        return layouts;
    const ResFileScope file(renewed_res_file(main_resource_file()));
    for (int16_t i = 1; const Handle record = Get1IndResource(layout_type, i); ++i) {
        Layout& layout = layouts.emplace_back();
        uint8_t name[256] = {0};
        GetResInfo(record, &layout.id, nullptr, name);
        layout.name = pstring_to_string(name);
    }
    std::ranges::sort(layouts, {}, &Layout::name);
    return layouts;
}

// Palettes that the layout does not know stay as they are.
void apply_palette_layout_record(std::span<const int16_t> record)
{
    const StoredArrangement stored = read_arrangement_record(record);
    if (const std::optional<int32_t> sections = stored_brush_sections(record))
        show_brush_sections(*sections);
    for (const StoredArrangement::Shown& palette : stored.palettes)
        if (palette.id != PaletteId::Movie)
            show_palette(palette.id, palette.shown);
    use_arrangement(stored); // last, since showing and hiding change which ones stay open
    arrange_palette_windows();
    keep_arrangement();
}

MenuHandle layouts_menu()
{
    return find_menu_item(menu_key).menu;
}

int16_t own_items = -1; // of the menu, in front of the layouts and their line

class DeletionDialog : public CDialogHandler
{
public:
    explicit DeletionDialog(const std::vector<Layout>& layouts)
        : CDialogHandler({.dialog = 520}), m_names(names_menu(layouts)), m_popup(Dialog(), list_item, m_names, choice)
    {
    }
    ~DeletionDialog() override { DisposeMenu(m_names); }

    int16_t choice = 1;

private:
    static constexpr int16_t list_item = 3;

    static MenuHandle names_menu(const std::vector<Layout>& layouts)
    {
        constexpr int16_t any_id = 5200;
        const MenuHandle menu = NewMenuUnicode(any_id, {});
        for (const Layout& layout : layouts)
            insert_menu_item_text(menu, utf8_to_w(layout.name), int16_t(CountMenuItems(menu) + 1));
        return menu;
    }

    Request ItemHit(int16_t item, const EventRecord&) override
    {
        if (item == list_item)
            m_popup.TrackClick();
        return Request::GoOn;
    }

    const MenuHandle m_names;
    PopupControl m_popup;
};

} // namespace

void save_palette_layout()
{
    const auto is_taken = [](const std::string& entered) {
        return std::ranges::count(stored_layouts(), entered, &Layout::name) > 0;
    };
    const std::optional<std::string> name = ask_item_name({}, is_taken, "Replace Palette Layout");
    if (!name || main_resource_file() == -1)
        return;
    const std::vector<Layout> layouts = stored_layouts();
    const auto same = std::ranges::find(layouts, *name, &Layout::name);
    int16_t id = same == layouts.end() ? int16_t(-1) : same->id;
    std::vector<int16_t> record = arrangement_record(palette_arrangement(), is_palette_shown);
    store_brush_sections(record, shown_brush_sections());
    const auto* const bytes = reinterpret_cast<const uint8_t*>(record.data());
    const bool saved = write_resource_bytes(main_resource_file(), {bytes, record.size() * sizeof record[0]},
                                            layout_type, id, *name, true);
    build_palette_layouts_menu();
    if (!saved)
        show_alert_message(message_not_saved);
}

void delete_palette_layout()
{
    const std::vector<Layout> layouts = stored_layouts();
    if (layouts.empty())
        return;
    DeletionDialog dialog(layouts);
    if (!dialog.IsOpen() || !dialog.RunModal())
        return;
    const ResFileScope file(renewed_res_file(main_resource_file()));
    if (const Handle record = Get1Resource(layout_type, layouts[size_t(dialog.choice - 1)].id)) {
        delete_resource(record);
        UpdateResFile(main_resource_file());
    }
    build_palette_layouts_menu();
}

bool has_palette_layouts()
{
    return !stored_layouts().empty();
}

void build_palette_layouts_menu()
{
    const MenuHandle menu = layouts_menu();
    if (!menu)
        return;
    if (own_items < 0)
        own_items = CountMenuItems(menu);
    clear_menu(menu, own_items);
    const std::vector<Layout> layouts = stored_layouts();
    if (!layouts.empty())
        append_menu_line(menu);
    for (const Layout& layout : layouts)
        insert_menu_item_text(menu, utf8_to_w(layout.name), int16_t(CountMenuItems(menu) + 1));
}

bool choose_palette_layout(int16_t menu_id, int16_t item)
{
    const int first = own_items + 2;
    if (menu_id != find_menu_item(menu_key).id || own_items < 0 || item < first)
        return false;
    const std::vector<Layout> layouts = stored_layouts();
    if (size_t(item - first) >= layouts.size())
        return false;
    const auto bytes = read_resource_bytes(main_resource_file(), layout_type, layouts[size_t(item - first)].id);
    if (!bytes)
        return false;
    std::vector<int16_t> record(bytes->size() / sizeof(int16_t));
    std::memcpy(record.data(), bytes->data(), record.size() * sizeof record[0]);
    apply_palette_layout_record(record);
    return true;
}
