#include "tavolin/materials/library_mover.h"

#include "platform/drawing/graphics.h"
#include "platform/drawing/theme.h"
#include "platform/toolbox/events.h"
#include "platform/toolbox/text.h"
#include "tavolin/base/dialogs/dialog_handler.h"
#include "tavolin/base/dialogs/name_entry.h"
#include "tavolin/base/dialogs/preset_grid.h"
#include "tavolin/base/files/file_messages.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/base/toolbox/pascal_strings.h"
#include "tavolin/materials/mover_library.h"

#include <algorithm>

namespace
{

constexpr int16_t mover_dialog = 45, name_dialog = 46;
enum MoverMessage : int16_t { kShownAlready = 148 };

std::wstring mover_text(const wchar_t* key)
{
    return StringTable::Instance().Lookup(L"Library Mover", key);
}

// As large as the cells of the list have room for.
NativeBitmap fitted(const NativeBitmap* picture)
{
    const int side = theme::scaled(PresetGrid::picture_height - 4);
    if (!picture)
        return {side, side};
    const double scale = double(side) / std::max(picture->Width(), picture->Height());
    const auto length = [scale](int pixels) { return std::max(int(pixels * scale + 0.5), 1); };
    NativeBitmap result(length(picture->Width()), length(picture->Height()));
    Graphics graphics(result);
    graphics.DrawBitmap(*picture, {0, 0, float(result.Width()), float(result.Height())},
                        {0, 0, float(picture->Width()), float(picture->Height())});
    graphics.FrameRect({0, 0, result.Width(), result.Height()}, theme::border);
    return result;
}

class MoverDialog : public CDialogHandler
{
public:
    explicit MoverDialog(LibraryKind kind) : CDialogHandler({.dialog = mover_dialog}), m_kind(kind)
    {
        if (!IsOpen())
            return;
        SetWTitle(Dialog(), PascalName(wide_to_utf8(mover_text(library_kind(kind).name))).text);
        for (Side& side : m_sides) {
            InstallUserItem(side.field);
            side.grid = std::make_unique<PresetGrid>(Dialog(), side.field);
        }
        Show(m_sides[0], current_mover_library(kind));
        Show(m_sides[1], nullptr);
        m_return_accepts = false;
    }

    bool HasChanged() const { return m_changed; }

private:
    enum Item : int16_t {
        kLeftField = 3,
        kLeftName = 4,
        kRightSwitch = 5,
        kNew = 6,
        kRightField = 7,
        kRightName = 8,
        kRename = 9,
        kLeftSwitch = 10,
        kDelete = 11,
    };

    struct Side {
        int16_t field, name, button;
        std::unique_ptr<MoverLibrary> library; // null: closed
        std::unique_ptr<PresetGrid> grid;
        std::vector<MoverItem> items = {}; // in the order of the cells
    };

    static const MoverItem& ChosenOf(const Side& side) { return side.items[side.grid->IndexOf(*side.grid->Chosen())]; }

    Side& Other(const Side& side) { return m_sides[&side == &m_sides[0] ? 1 : 0]; }

    Side* SideWithChoice()
    {
        const auto side = std::ranges::find_if(m_sides, [](const Side& each) { return each.grid->Chosen(); });
        return side == std::end(m_sides) ? nullptr : &*side;
    }

    bool IsInUse(const Side& side) const
    {
        const std::unique_ptr<MoverLibrary> current = current_mover_library(m_kind);
        return current && side.library && current->SharesFile(*side.library);
    }

    // --- What shows

    void Show(Side& side, std::unique_ptr<MoverLibrary> library)
    {
        side.library = std::move(library);
        SetItemText(side.name, PascalName(side.library ? wide_to_utf8(side.library->Name()) : std::string()).text);
        const auto button = reinterpret_cast<ControlRef>(ItemHandle(side.button));
        SetControlTitle(button, PascalName(wide_to_utf8(mover_text(side.library ? L"Close" : L"Open"))).text);
        List(side, {});
    }

    void List(Side& side, const std::string& chosen)
    {
        const BusyCursor busy;
        std::vector<PresetGrid::Preset> cells;
        side.items = side.library ? side.library->Items() : std::vector<MoverItem>();
        for (const MoverItem& item : side.items)
            cells.push_back({item.name, fitted(side.library->Picture(item).get())});
        side.grid->Fill(std::move(cells), chosen);
        side.grid->Draw();
        ShowButtons();
    }

    void ShowButtons()
    {
        const bool any = m_sides[1].grid && SideWithChoice();
        EnableControl(kRename, any);
        EnableControl(kDelete, any);
        EnableControl(kNew, !m_sides[1].library);
    }

    void DrawItem(int16_t item) override { m_sides[item == kLeftField ? 0 : 1].grid->Draw(); }

    // --- What the painter does

    Request ItemHit(int16_t item, const EventRecord& event) override
    {
        switch (item) {
        case kLeftField:
        case kRightField:
            ClickList(m_sides[item == kLeftField ? 0 : 1], event);
            break;
        case kLeftSwitch:
        case kRightSwitch:
            OpenOrClose(m_sides[item == kLeftSwitch ? 0 : 1]);
            break;
        case kNew:
            if (const std::optional<std::wstring> path = create_library_file(m_kind))
                Open(m_sides[1], *path);
            break;
        case kRename:
            RenameChosen();
            break;
        case kDelete:
            DeleteChosen();
            break;
        default:
            break;
        }
        return Request::GoOn;
    }

    bool FilterKey(uint8_t character, const EventRecord&) override
    {
        if (character == kBackspaceCharacter || character == kDeleteCharacter) {
            DeleteChosen();
            return true;
        }
        Side* const side = SideWithChoice();
        return side && side->grid->Key(character);
    }

    void OpenOrClose(Side& side)
    {
        if (side.library)
            return Show(side, nullptr);
        if (const std::optional<std::wstring> path = open_library_dialog(m_kind))
            Open(side, *path);
    }

    void Open(Side& side, const std::wstring& path)
    {
        std::unique_ptr<MoverLibrary> library = open_mover_library(m_kind, path);
        if (!library) {
            tell_file_problem(L"Library could not be opened", path);
            return;
        }
        // The files in use come together, like at first.
        if (std::unique_ptr<MoverLibrary> current = current_mover_library(m_kind);
            current && current->SharesFile(*library))
            library = std::move(current);
        if (const Side& other = Other(side); other.library && other.library->SharesFile(*library)) {
            show_alert_message(kShownAlready);
            return;
        }
        Show(side, std::move(library));
    }

    void ClickList(Side& side, const EventRecord& event)
    {
        Point press = event.where;
        GlobalToLocal(&press);
        Side& other = Other(side);
        other.grid->ChooseNone();
        const bool twice = side.grid->Click(press, event.modifiers);
        ShowButtons();
        Point end = press;
        if (!twice && side.grid->Chosen() && side.grid->Drag(press, end) && other.grid->Contains(end) && other.library)
            CopyChosen(side, other);
    }

    static bool TellUnless(bool allowed)
    {
        if (!allowed)
            show_alert_message(message_library_is_read_only);
        return allowed;
    }

    static bool MayReplace(const MoverLibrary& library, const std::string& name)
    {
        return !library.TakesInItsPlace(name) || message_box_by_key("Replace Item", MessageBoxType::NoYes) == 2;
    }

    void CopyChosen(Side& from, Side& to)
    {
        const MoverItem item = ChosenOf(from);
        if (!TellUnless(to.library->MayAdd()) || !MayReplace(*to.library, item.name) ||
            !to.library->Copy(*from.library, item))
            return;
        Changed(to, {});
        if (IsInUse(to))
            current_item_replaced(m_kind, item.name);
    }

    void DeleteChosen()
    {
        Side* const side = SideWithChoice();
        if (!side)
            return;
        const MoverItem item = ChosenOf(*side);
        if (TellUnless(side->library->MayChange(item)) && side->library->Delete(item))
            Changed(*side, {}, item.name);
    }

    void RenameChosen()
    {
        Side* const side = SideWithChoice();
        if (!side)
            return;
        const MoverItem before = ChosenOf(*side);
        if (!TellUnless(side->library->MayChange(before)))
            return;
        std::optional<std::string> name = name_entry_dialog(before.name, name_dialog);
        while (name && std::ranges::count(side->library->ItemNames(), *name) > 0) {
            show_alert_message(message_name_is_taken);
            name = name_entry_dialog(*name, name_dialog);
        }
        if (!name || !side->library->Rename(before, *name))
            return;
        const bool changed = m_changed; // a new name does not count
        Changed(*side, *name, before.name);
        m_changed = changed;
    }

    void Changed(Side& side, const std::string& chosen, const std::string& before = {})
    {
        m_changed = true;
        List(side, chosen);
        if (IsInUse(side))
            current_library_changed(m_kind, before, chosen);
    }

    const LibraryKind m_kind;
    bool m_changed = false;
    Side m_sides[2] = {{kLeftField, kLeftName, kLeftSwitch, nullptr, nullptr},
                       {kRightField, kRightName, kRightSwitch, nullptr, nullptr}};
};

} // namespace

bool run_library_mover(LibraryKind kind)
{
    MoverDialog dialog(kind);
    if (dialog.IsOpen())
        dialog.RunModal();
    return dialog.HasChanged();
}
