#include "tavolin/brushes/variant_menu.h"

#include "nxcore/strings/wide_string.h"
#include "platform/toolbox/menus.h"
#include "platform/toolbox/text.h"
#include "tavolin/base/dialogs/dialog_handler.h"
#include "tavolin/base/dialogs/dialog_list.h"
#include "tavolin/base/dialogs/popup_control.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/menu_lines.h"
#include "tavolin/base/toolbox/pascal_strings.h"
#include "tavolin/brushes/brush_folders.h"
#include "tavolin/brushes/brush_selection.h"
#include "tavolin/brushes/library_changes.h"
#include "tavolin/brushes/old_libraries.h"
#include "tavolin/engine/engine_state.h"

namespace
{

constexpr int16_t end_of_text = 32767;

// Asks for a name that can be that of a folder or file.
class BrushNameDialog : public CDialogHandler
{
public:
    enum Kind : int16_t { kCategory = 7, kVariant = 27 };

    BrushNameDialog(Kind kind, const std::string& start) : CDialogHandler({.dialog = kind})
    {
        if (!IsOpen())
            return;
        uint8_t text[256];
        string_to_pstring(start, text);
        SetItemText(name_item, text);
        SelectDialogItemText(Dialog(), name_item, 0, end_of_text);
    }

    void OfferColours(bool with) { SetControlValue(colours_item, with); }

    std::string name;
    bool with_colours = false;

protected:
    Request ItemHit(int16_t item, const EventRecord&) override
    {
        if (item == colours_item) {
            with_colours = !GetControlValue(colours_item);
            SetControlValue(colours_item, with_colours);
        }
        return Request::GoOn;
    }

    void Idle(const EventRecord&) override
    {
        const bool usable = IsUsable(Entered());
        if (usable != m_accept_enabled)
            EnableControl(accept_button, usable);
        m_accept_enabled = usable;
    }

    bool Accept() override
    {
        name = Entered();
        return IsUsable(name);
    }

private:
    static constexpr int16_t accept_button = 1, name_item = 3, colours_item = 6;
    static constexpr size_t most_characters = 31;

    std::string Entered() const
    {
        uint8_t text[256];
        GetItemText(name_item, text);
        return brush_file_name(pstring_to_string(text));
    }

    static bool IsUsable(const std::string& name)
    {
        const TNxStringUTF8 wide(name);
        return !name.empty() && utf8_to_wide(name).size() <= most_characters && wide.IsFolderNameCompliant();
    }
};

class CopyDialog : public CDialogHandler
{
public:
    CopyDialog() : CDialogHandler({.dialog = 151}), m_menu(NewMenu(menu_id, no_title))
    {
        for (const BrushListItem& item : current_brush_categories()) {
            if (item.name == current_brush().category)
                continue;
            m_names.push_back(item.name);
            append_menu_text(m_menu, utf8_to_wide(item.label));
        }
        if (IsOpen())
            m_category = std::make_unique<PopupControl>(Dialog(), category_item, m_menu, m_choice);
    }
    ~CopyDialog() override
    {
        m_category.reset();
        DisposeMenu(m_menu);
    }

    const std::string& Category() const { return m_names[size_t(m_choice - 1)]; }

protected:
    Request ItemHit(int16_t item, const EventRecord&) override
    {
        if (item == category_item)
            m_category->TrackClick();
        return Request::GoOn;
    }

private:
    static constexpr int16_t category_item = 4, menu_id = 186;
    static constexpr uint8_t no_title[1] = {0};

    const MenuHandle m_menu;
    std::vector<std::string> m_names;
    std::unique_ptr<PopupControl> m_category;
    int16_t m_choice = 1;
};

class LibraryDialog : public CDialogHandler
{
public:
    LibraryDialog() : CDialogHandler({.dialog = 541})
    {
        if (!IsOpen())
            return;
        m_list = new_dialog_list(Dialog(), list_item);
        ListLibraries(current_brush().library);
        InstallUserItem(list_item);
    }
    ~LibraryDialog() override
    {
        if (m_list)
            LDispose(m_list);
    }

    std::string Library() const
    {
        Point cell = {0, 0};
        return LGetSelect(true, &cell, m_list) ? m_names[size_t(cell.v)] : std::string();
    }

protected:
    void DrawItem(int16_t) override { draw_dialog_list(Dialog(), m_list); }

    Request ItemHit(int16_t item, const EventRecord& event) override
    {
        if (item == import_button) {
            if (const std::optional<std::string> library = ask_for_old_brush_library())
                ListLibraries(*library);
            return Request::GoOn;
        }
        if (item != list_item)
            return Request::GoOn;
        Point place = event.where;
        GlobalToLocal(&place);
        return LClick(place, int16_t(event.modifiers), m_list) ? Request::Accept : Request::GoOn;
    }

    bool FilterKey(uint8_t character, const EventRecord&) override { return LKey(character, m_list); }
    bool Accept() override { return !Library().empty(); }

private:
    static constexpr int16_t list_item = 3, import_button = 4;

    void ListLibraries(const std::string& chosen)
    {
        m_names = list_brush_libraries();
        std::sort(m_names.begin(), m_names.end());
        LDelRow(0, 0, m_list);
        LAddRow(int16_t(m_names.size()), 0, m_list);
        for (size_t row = 0; row < m_names.size(); ++row)
            LSetCell(m_names[row].data(), int16_t(m_names[row].size()), {int16_t(row), 0}, m_list);
        const auto current = std::find(m_names.begin(), m_names.end(), chosen);
        if (current != m_names.end())
            LSetSelect(true, {int16_t(current - m_names.begin()), 0}, m_list);
        LAutoScroll(m_list);
    }

    std::vector<std::string> m_names;
    ListHandle m_list = nullptr;
};

} // namespace

void save_variant_command()
{
    if (!category_has_room())
        return;
    BrushNameDialog dialog(BrushNameDialog::kVariant, current_brush_label());
    if (!dialog.IsOpen())
        return;
    dialog.with_colours = current_variant().pen_control_flags & PenControlFlags::SaveColors;
    dialog.OfferColours(dialog.with_colours);
    if (!dialog.RunModal())
        return;
    const bool keeps_name = dialog.name == brush_file_name(current_brush_label()); // which may be a translation
    save_variant_as(keeps_name ? current_brush().variant : dialog.name, dialog.with_colours);
}

void copy_variant_command()
{
    if (current_brush_categories().size() < 2)
        return;
    CopyDialog dialog;
    if (dialog.IsOpen() && dialog.RunModal())
        copy_variant_to(dialog.Category());
}

void capture_category_command()
{
    if (!selection_makes_category_picture())
        return;
    BrushNameDialog dialog(BrushNameDialog::kCategory, current_brush().category);
    if (dialog.IsOpen() && dialog.RunModal())
        capture_brush_category(dialog.name);
}

void load_library_command()
{
    LibraryDialog dialog;
    if (!dialog.IsOpen() || !dialog.RunModal())
        return;
    if (dialog.Library() == current_brush().library) {
        choose_current_brush_library();
        return;
    }
    const std::vector<std::string> categories = list_brush_categories(dialog.Library());
    select_library_category_variant({dialog.Library(), categories.empty() ? "" : categories.front(), {}}, true);
}
