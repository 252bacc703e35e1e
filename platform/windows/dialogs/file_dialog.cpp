#include "platform/drawing/bitmap_size.h"
#include "platform/drawing/context.h"
#include "platform/drawing/control_parts.h"
#include "platform/screen/answers.h"
#include "platform/settings/folders.h"
#include "platform/settings/registry.h"
#include "platform/toolbox/text.h"
#include "platform/windows/dialogs/dialog_window.h"
#include "platform/windows/dialogs/file_list.h"
#include "platform/windows/dialogs/file_names.h"
#include "platform/windows/dialogs/folder_listing.h"
#include "platform/windows/dialogs/name_dialog.h"
#include "platform/windows/fine_timer.h"
#include "platform/windows/input.h"

#include <algorithm>
#include <filesystem>

namespace
{
constexpr const wchar_t* memory_path = L"File Dialogs"; // of the settings: the last folder by purpose
constexpr uint32_t preview_pause = 120;                 // milliseconds; a quick walk through a list stays quick

enum ControlId : int {
    places_id = 100,
    up_id,
    path_id,
    new_folder_id,
    list_id,
    name_id,
    type_id,
    first_extra_id,
    first_option_id = first_extra_id + 10,
    first_check_id = 200
};

PreviewMaker preview_maker = nullptr;

std::unique_ptr<NativeBitmap> load_reduced(const std::wstring& path, int side)
{
    constexpr int64_t most_pixels = 64'000'000; // of what nobody else reduces while it is read
    const auto picture = load_bitmap(path, most_pixels);
    if (!picture || picture->Empty())
        return nullptr;
    const double scale = std::min(1.0, double(side) / std::max(picture->Width(), picture->Height()));
    return scaled_bitmap(*picture, std::max(1, int(picture->Width() * scale)),
                         std::max(1, int(picture->Height() * scale)));
}

std::vector<FileDialogPlace> places_of(const FileDialog& dialog)
{
    std::vector<FileDialogPlace> places{{L"Home", utf8_to_wide(home_folder())},
                                        {L"Documents", user_folder(FolderId::documents)},
                                        {L"Pictures", user_folder(FolderId::pictures)},
                                        {L"Computer", L"/"}};
    for (const std::wstring& disk : removable_disks())
        places.push_back({disk.substr(disk.rfind(L'/') + 1), disk});
    places.insert(places.begin(), dialog.places.begin(), dialog.places.end());
    std::erase_if(places, [](const FileDialogPlace& place) { return !folder_exists(place.path); });
    return places;
}

class FileDialogWindow : public DialogWindow
{
public:
    explicit FileDialogWindow(const FileDialog& wanted)
        : DialogWindow(wanted.owner, wanted.title),
          m_wanted(wanted),
          m_places(places_of(wanted)),
          m_checks(wanted.checks),
          m_filter(wanted.filter)
    {
        MakeControls();
        SetSize({theme::scaled(880), theme::scaled(540)}, true);
        GoTo(StartFolder());
        FocusFirst(wanted.save ? Item(name_id) : Item(list_id));
        SelectProposedName();
    }

    const std::wstring& Folder() const { return m_folder; }
    const std::wstring& Name() const { return m_name; }
    int Filter() const { return m_filter; }
    const std::vector<FileDialogCheck>& Checks() const { return m_checks; }
    int Option(size_t index) const { return int(SendMessage(Item(first_option_id + int(index)), CB_GETCURSEL, 0, 0)); }

protected:
    void Command(int id, int event, HWND) override
    {
        switch (id) {
        case IDCANCEL:
            End(id);
            break;
        case IDOK: {
            const bool clicked = IsClicked(id); // before a question takes the mouse elsewhere
            Accept();
            if (clicked)
                TypeNext();
            break;
        }
        case up_id:
            GoUp();
            TypeAfterClick(id);
            break;
        case new_folder_id:
            MakeFolder();
            TypeNext();
            break;
        case places_id:
            if (event == LBN_SELCHANGE)
                GoTo(m_places[size_t(SendMessage(Item(places_id), LB_GETCURSEL, 0, 0))].path);
            if (GetKeyState(VK_LBUTTON) & 0x8000)
                TypeNext();
            break;
        case path_id:
            if (event == CBN_SELCHANGE)
                GoTo(m_ancestors[size_t(SendMessage(Item(path_id), CB_GETCURSEL, 0, 0))]);
            TypeAfterList(id, event);
            break;
        case type_id:
            if (event == CBN_SELCHANGE)
                ChooseFilter(int(SendMessage(Item(type_id), CB_GETCURSEL, 0, 0)));
            TypeAfterList(id, event);
            break;
        case list_id:
            ListCommand(event);
            break;
        case name_id:
            if (event == EN_SETFOCUS || (event == EN_CHANGE && GetFocus() == Item(name_id)))
                m_folder_chosen = false;
            break;
        default:
            if (id >= first_extra_id && size_t(id - first_extra_id) < m_wanted.extra_buttons.size())
                End(id);
            else if (id >= first_check_id && size_t(id - first_check_id) < m_checks.size())
                TakeCheck(id);
            else if (id >= first_option_id)
                TypeAfterList(id, event);
            break;
        }
    }

    bool PressKey(int key) override
    {
        const bool has_open_list = SendMessage(GetFocus(), WM_GETDLGCODE, 0, 0) & DLGC_WANTALLKEYS;
        const bool up = key == VK_UP && GetKeyState(VK_MENU) & 0x8000 && !has_open_list;
        if (!up && !(key == VK_BACKSPACE && GetFocus() == Item(list_id)))
            return false;
        GoUp();
        return true;
    }

    void Resized(SIZE size) override
    {
        const int margin = theme::scaled(12), gap = theme::scaled(6), line = theme::scaled(22);
        const int button = theme::scaled(88), left = margin + theme::scaled(130) + gap, right = size.cx - margin;
        const int option_rows = VisibleOptions() > 0, rows = 2 + option_rows + int(m_checks.size());
        const int top = margin + line + gap, bottom = size.cy - margin - rows * (line + gap);
        const int preview = m_wanted.save ? 0 : theme::scaled(180);
        const auto place = [this](int id, const RECT& rect) {
            MoveWindow(Item(id), rect.left, rect.top, rect.right - rect.left, rect.bottom - rect.top, true);
        };
        place(places_id, {margin, top, left - gap, bottom});
        place(up_id, {left, margin, left + line + gap, margin + line});
        place(path_id, {left + line + 2 * gap, margin, right - button - gap, margin + line});
        place(new_folder_id, {right - button, margin, right, margin + line});
        place(list_id, {left, top, right - preview, bottom});
        m_preview_place = {right - preview + gap, top, right, bottom};

        const int fields_end = right - button - 2 * gap, label = left - gap - theme::scaled(44);
        const int first = bottom + gap, second = first + line + gap;
        place(name_label_id, {label, first + theme::scaled(3), left - gap, first + line});
        place(name_id, {left, first, fields_end, first + line});
        place(type_label_id, {label, second + theme::scaled(3), left - gap, second + line});
        place(type_id, {left, second, fields_end, second + line});
        place(IDOK, {right - button, first, right, first + line});
        place(IDCANCEL, {right - button, second, right, second + line});
        for (int i = 0, above = second; i < int(m_wanted.extra_buttons.size()); ++i, above = first)
            place(first_extra_id + i, {margin, above, margin + button, above + line});
        PlaceOptions({left, second + line + gap, fields_end, second + 2 * line + gap});
        int check_top = second + (1 + option_rows) * (line + gap);
        for (size_t i = 0; i < m_checks.size(); ++i, check_top += line + gap)
            place(first_check_id + int(i), {left, check_top, fields_end, check_top + line});
        InvalidateRect(m_window, nullptr, true);
    }

    void Paint(HDC context, const RECT&) override
    {
        if (m_wanted.save)
            return;
        context->FillRect(m_preview_place, theme::trough);
        const RECT area = PicturePlace();
        const int width = area.right - area.left, height = area.bottom - area.top;
        if (m_preview.picture)
            DrawPreview(*context, area);
        else
            context->DrawString(L"No preview", {float(area.left), float(area.top), float(width), float(height)},
                                theme::disabled_text, {Align::Centre, Align::Centre, false, false, false});
        context->DrawString(
            m_preview.text,
            {float(area.left), float(area.bottom), float(width), float(m_preview_place.bottom - area.bottom)},
            theme::text, {Align::Centre, Align::Near, false, false, false});
    }

private:
    static constexpr int name_label_id = 50, type_label_id = 51;

    HWND Item(int id) const { return GetDlgItem(m_window, id); }

    // The small pictures that files keep grow with the interface, as far as there is room.
    void DrawPreview(Graphics& graphics, const RECT& area) const
    {
        const NativeBitmap& picture = *m_preview.picture;
        const FRect all = {0, 0, float(picture.Width()), float(picture.Height())};
        const float width = float(area.right - area.left), height = float(area.bottom - area.top);
        const float enlarged = float(theme::scaled(picture.Width())) / all.width;
        const float factor = std::max(1.0f, std::min({enlarged, width / all.width, height / all.height}));
        const FRect place = {std::round(float(area.left) + (width - all.width * factor) / 2),
                             std::round(float(area.top) + (height - all.height * factor) / 2), all.width * factor,
                             all.height * factor};
        graphics.DrawBitmap(picture, place, all);
    }

    // Of the preview; the text stands below.
    RECT PicturePlace() const
    {
        constexpr int lines = 4;
        RECT place = m_preview_place;
        place.bottom -= lines * theme::scaled(18);
        return place;
    }
    FileList& List() const { return FileList::Of(Item(list_id)); }

    void ListCommand(int event)
    {
        if (event == FileList::name_begun)
            return GoOnTyping(List().Begun());
        if (event != LBN_DBLCLK)
            return TakeSelection();
        Accept();
        if (m_wanted.save)
            TypeNext();
    }

    void TakeCheck(int id)
    {
        m_checks[size_t(id - first_check_id)].checked = SendMessage(Item(id), BM_GETCHECK, 0, 0) != 0;
        TypeAfterClick(id);
    }

    // Whoever has clicked somewhere types the name next. A folder that was chosen in the list still counts.
    void TypeNext()
    {
        const bool chosen = m_folder_chosen;
        SetFocus(m_wanted.save ? Item(name_id) : Item(list_id));
        SelectProposedName();
        m_folder_chosen = chosen;
    }

    bool IsClicked(int id) const
    {
        POINT mouse{};
        RECT button{};
        GetCursorPos(&mouse);
        GetWindowRect(Item(id), &button);
        return GetFocus() == Item(id) && contains(button, mouse);
    }

    // Whoever presses a button by keys goes on from there.
    void TypeAfterClick(int id)
    {
        if (IsClicked(id))
            TypeNext();
    }

    // A list that closes tells that first, and then the choice.
    void TypeAfterList(int id, int event)
    {
        const bool has_keys = GetFocus() == Item(id);
        if ((event == CBN_CLOSEUP && has_keys) || (event == CBN_SELCHANGE && !has_keys))
            TypeNext();
    }

    void MakeControls()
    {
        const RECT later{0, 0, 10, 10}; // `Resized` places everything
        FileList::Create(m_window, list_id);
        Add(L"Static", L"&Name:", SS_RIGHT, later, name_label_id);
        Add(L"Edit", m_wanted.name, WS_TABSTOP | ES_AUTOHSCROLL, later, name_id, WS_EX_CLIENTEDGE);
        Add(L"Static", L"&Type:", SS_RIGHT, later, type_label_id);
        Add(L"ComboBox", L"", WS_TABSTOP | CBS_DROPDOWNLIST | CBS_HASSTRINGS, later, type_id);
        for (size_t i = 0; i < m_wanted.options.size(); ++i) {
            const HWND box =
                Add(L"ComboBox", L"", WS_TABSTOP | CBS_DROPDOWNLIST | CBS_HASSTRINGS, later, first_option_id + int(i));
            for (const std::wstring& item : m_wanted.options[i].items)
                SendMessage(box, CB_ADDSTRING, 0, LPARAM(item.c_str()));
            SendMessage(box, CB_SETCURSEL, WPARAM(m_wanted.options[i].selected), 0);
        }
        for (size_t i = 0; i < m_checks.size(); ++i)
            Add(L"Button", m_checks[i].title, WS_TABSTOP | BS_AUTOCHECKBOX, later, first_check_id + int(i));
        Add(L"Button", m_wanted.save ? L"Save" : L"Open", WS_TABSTOP | BS_DEFPUSHBUTTON, later, IDOK);
        Add(L"Button", L"Cancel", WS_TABSTOP, later, IDCANCEL);
        for (size_t i = 0; i < m_wanted.extra_buttons.size(); ++i)
            Add(L"Button", m_wanted.extra_buttons[i], WS_TABSTOP, later, first_extra_id + int(i));
        // A click beside the places leaves the keys where they are.
        Add(L"ListBox", L"", WS_TABSTOP | LBS_NOTIFY | LBS_HASSTRINGS, later, places_id, WS_EX_NOACTIVATE);
        Add(L"Button", L"\u2191", WS_TABSTOP, later, up_id);
        Add(L"ComboBox", L"", WS_TABSTOP | CBS_DROPDOWNLIST | CBS_HASSTRINGS, later, path_id);
        Add(L"Button", L"New &Folder", WS_TABSTOP, later, new_folder_id);
        for (const FileDialogPlace& place : m_places)
            SendMessage(Item(places_id), LB_ADDSTRING, 0, LPARAM(place.name.c_str()));
        for (const FileDialogFilter& type : m_wanted.filters)
            SendMessage(Item(type_id), CB_ADDSTRING, 0, LPARAM(type.name.c_str()));
        if (m_filter < 0 || size_t(m_filter) >= m_wanted.filters.size())
            m_filter = 0;
        SendMessage(Item(type_id), CB_SETCURSEL, WPARAM(m_filter), 0);
        EnableWindow(Item(type_id), m_wanted.filters.size() > 1);
        ShowChecks();
        if (m_wanted.save) {
            List().NameAfterClicks();
            SetWindowTextW(Item(name_id), ProposedName());
        }
    }

    std::wstring ProposedName() const { return name_for_filter(m_wanted.name, m_wanted.filters, m_filter); }

    // All of it where the type brings its extension, so that one that is typed is not followed by another.
    void SelectProposedName()
    {
        const std::wstring proposed = GetWindowText(Item(name_id)), bare = L"x";
        const bool completes = name_for_filter(bare, m_wanted.filters, m_filter) != bare;
        const size_t end = completes ? proposed.size() : std::min(proposed.rfind(L'.'), proposed.size());
        SendMessage(Item(name_id), EM_SETSEL, 0, LPARAM(end));
    }

    void ShowChecks()
    {
        using Choice = FileDialogCheck::Choice;
        for (size_t i = 0; i < m_checks.size(); ++i) {
            const FileDialogCheck& check = m_checks[i];
            const Choice choice = check.At(check.choices, m_filter);
            const HWND box = Item(first_check_id + int(i));
            SendMessage(box, BM_SETCHECK, choice == Choice::Free ? check.checked : choice == Choice::On, 0);
            EnableWindow(box, choice == Choice::Free);
        }
    }

    bool OptionCounts(size_t index) const
    {
        return m_wanted.options[index].filter < 0 || m_wanted.options[index].filter == m_filter;
    }

    int VisibleOptions() const
    {
        int count = 0;
        for (size_t i = 0; i < m_wanted.options.size(); ++i)
            count += OptionCounts(i);
        return count;
    }

    void PlaceOptions(const RECT& row)
    {
        const int count = std::max(1, VisibleOptions()), gap = theme::scaled(6);
        const int width = (row.right - row.left + gap) / count - gap;
        int left = row.left;
        for (size_t i = 0; i < m_wanted.options.size(); ++i) {
            const HWND box = Item(first_option_id + int(i));
            ShowWindow(box, OptionCounts(i) ? SW_SHOW : SW_HIDE);
            if (!OptionCounts(i))
                continue;
            MoveWindow(box, left, row.top, width, row.bottom - row.top, true);
            left += width + gap;
        }
    }

    std::wstring StartFolder() const
    {
        if (!m_wanted.memory_key.empty())
            if (const auto memory = SettingsKey::Open(HKEY_CURRENT_USER, memory_path))
                if (const auto last = memory->ReadText(utf8_to_wide(m_wanted.memory_key)); last && folder_exists(*last))
                    return *last;
        return folder_exists(m_wanted.folder) ? m_wanted.folder : user_folder(FolderId::documents);
    }

    std::wstring Patterns() const
    {
        return size_t(m_filter) < m_wanted.filters.size() ? m_wanted.filters[size_t(m_filter)].pattern : L"*.*";
    }

    void GoTo(const std::wstring& path)
    {
        m_folder = with_slash(path);
        m_folder_chosen = false;
        List().Show(list_folder(m_folder, Patterns()));
        ShowPreview();
        m_ancestors.clear();
        const HWND box = Item(path_id);
        while (SendMessage(box, CB_GETCOUNT, 0, 0) > 0)
            SendMessage(box, CB_DELETESTRING, 0, 0);
        for (std::wstring at = m_folder;; at = parent_folder(at)) {
            m_ancestors.push_back(at);
            SendMessage(box, CB_ADDSTRING, 0, LPARAM(at.c_str()));
            if (at.size() <= 1)
                break;
        }
        SendMessage(box, CB_SETCURSEL, 0, 0);
    }

    // What was left is selected, so that the way back is one key.
    void GoUp()
    {
        std::wstring left = m_folder.substr(0, m_folder.size() - 1);
        left = left.substr(left.rfind(L'/') + 1);
        GoTo(parent_folder(m_folder));
        List().SelectName(left);
        TakeHighlighted();
    }

    void MakeFolder()
    {
        const auto wanted_name = ask_for_name(m_window, L"New Folder", L"Name of the new folder:", L"Untitled folder");
        if (!wanted_name)
            return;
        const std::wstring path = typed_path(*wanted_name, m_folder);
        std::error_code error;
        if (file_exists(path) || !std::filesystem::create_directory(wide_to_utf8(path), error)) {
            Complain(file_exists(path) ? L"There is something named “" + *wanted_name + L"” already."
                                       : L"The folder “" + *wanted_name + L"” could not be made.");
            return;
        }
        GoTo(path);
    }

    void Complain(const std::wstring& text) { MessageBoxW(m_window, text, m_wanted.title, MB_OK | MB_ICONWARNING); }

    void ChooseFilter(int index)
    {
        using Choice = FileDialogCheck::Choice;
        if (index != m_filter)
            for (FileDialogCheck& check : m_checks)
                if (const Choice renewed = check.At(check.renewed, index); renewed != Choice::Free)
                    check.checked = renewed == Choice::On;
        m_filter = index;
        ShowChecks();
        if (m_wanted.save)
            SetWindowTextW(Item(name_id), name_for_filter(GetWindowText(Item(name_id)), m_wanted.filters, m_filter));
        List().Show(list_folder(m_folder, Patterns()));
        RECT client{};
        GetClientRect(m_window, &client);
        Resized({client.right, client.bottom});
    }

    // A path or a name that is typed without a look at where the keys go.
    void GoOnTyping(const std::wstring& begun)
    {
        SetWindowTextW(Item(name_id), begun);
        SetFocus(Item(name_id));
        SendMessage(Item(name_id), EM_SETSEL, begun.size(), LPARAM(begun.size()));
    }

    void TakeSelection()
    {
        const FolderEntry* entry = List().Selected();
        m_folder_chosen = entry && entry->folder;
        if (entry && !entry->folder)
            SetWindowTextW(Item(name_id), entry->name);
        else if (entry && !m_wanted.save)
            SetWindowTextW(Item(name_id), L"");
        ShowPreview();
    }

    // After a line was highlighted for the user. What is saved goes into the folder that is shown.
    void TakeHighlighted()
    {
        if (!m_wanted.save)
            TakeSelection();
    }

    void ShowPreview()
    {
        m_preview = {};
        InvalidateRect(m_window, &m_preview_place, true);
        const FolderEntry* entry = List().Selected();
        if (m_wanted.save || !entry || entry->folder) {
            m_preview_timer.Stop();
            return;
        }
        m_preview_timer.Start(preview_pause, [this, path = m_folder + entry->name] {
            m_preview_timer.Stop();
            const RECT place = PicturePlace();
            const int side = std::min(place.right - place.left, place.bottom - place.top);
            m_preview = preview_of_file(path, side);
            InvalidateRect(m_window, &m_preview_place, true);
        });
    }

    void Accept()
    {
        const FolderEntry* entry = List().Selected();
        if (entry && entry->folder && (m_folder_chosen || GetFocus() == Item(list_id))) {
            GoTo(m_folder + entry->name);
            if (!m_wanted.save) {
                List().SelectFirst();
                TakeSelection();
            }
            return;
        }
        std::wstring text = GetWindowText(Item(name_id));
        if (m_wanted.save || !file_exists(typed_path(text, m_folder)))
            text.erase(text.find_last_not_of(L' ') + 1); // it came with a name that was pasted
        if (text.empty())
            return;
        std::wstring path = typed_path(text, m_folder);
        if (folder_exists(path)) {
            GoTo(path);
            SetWindowTextW(Item(name_id), m_wanted.save ? ProposedName() : L"");
            SelectProposedName();
            return;
        }
        const size_t slash = path.rfind(L'/');
        const std::wstring in_folder = path.substr(0, slash + 1);
        std::wstring file = path.substr(slash + 1);
        if (!folder_exists(in_folder)) {
            Complain(L"There is no folder “" + in_folder + L"”.");
            return;
        }
        if (m_wanted.save ? MaySave(in_folder, file) : Exists(in_folder, file)) {
            m_folder = in_folder;
            m_name = file;
            End(IDOK);
        }
    }

    // The extension need not be typed where the type or the folder tells it.
    bool Exists(const std::wstring& in_folder, std::wstring& file)
    {
        const std::wstring complete = name_for_filter(file, m_wanted.filters, m_filter);
        if (!file_exists(in_folder + file))
            file = file_exists(in_folder + complete) ? complete
                                                     : only_file_named(list_folder(in_folder, Patterns()), file);
        if (file_exists(in_folder + file))
            return true;
        Complain(L"There is no file “" + file + L"”.");
        return false;
    }

    bool MaySave(const std::wstring& in_folder, std::wstring& file)
    {
        if (const int typed = filter_for_name(file, m_wanted.filters, m_filter); typed != m_filter) {
            SendMessage(Item(type_id), CB_SETCURSEL, WPARAM(typed), 0);
            ChooseFilter(typed);
        }
        file = name_for_filter(file, m_wanted.filters, m_filter);
        if (file.find(L'.') == std::wstring::npos && !m_wanted.default_extension.empty())
            file += L"." + m_wanted.default_extension;
        if (file.rfind(L'.') == 0) { // a type without a name
            Complain(L"Type a name before “" + file + L"”.");
            SendMessage(Item(name_id), EM_SETSEL, 0, 0); // there it goes
            return false;
        }
        if (folder_exists(in_folder + file)) {
            Complain(L"“" + file + L"” is a folder.");
            return false;
        }
        if (!file_exists(in_folder + file))
            return true;
        return MessageBoxW(m_window, L"“" + file + L"” exists already. Do you want to replace it?", m_wanted.title,
                           MB_YESNO | MB_ICONWARNING | MB_DEFBUTTON2) == IDYES;
    }

    const FileDialog& m_wanted;
    const std::vector<FileDialogPlace> m_places;
    std::vector<std::wstring> m_ancestors; // of the folder, itself first
    std::wstring m_folder, m_name;
    std::vector<FileDialogCheck> m_checks;
    int m_filter;
    bool m_folder_chosen = false; // by the latest choice in the list, which then counts more than the name
    RECT m_preview_place{};
    FilePreview m_preview;
    FineTimer m_preview_timer;
};

bool answer_from_queue(FileDialog& dialog)
{
    const auto answer = take_queued_answer(Question::File, dialog.title);
    if (answer && !answer->text.empty()) {
        const size_t slash = answer->text.rfind(L'/') + 1;
        dialog.folder = answer->text.substr(0, slash);
        dialog.name = answer->text.substr(slash);
        dialog.filter = answer->number;
    }
    return answer && !answer->text.empty();
}
} // namespace

FilePreview preview_of_file(const std::wstring& path, int side)
{
    FilePreview preview = preview_maker ? preview_maker(path, side) : FilePreview();
    if (!preview.picture)
        preview.picture = load_reduced(path, side);
    return preview;
}

FileDialogCheck::Choice FileDialogCheck::At(const std::vector<Choice>& by_filter, int filter)
{
    return size_t(filter) < by_filter.size() ? by_filter[size_t(filter)] : Choice::Free;
}

void set_preview_maker(PreviewMaker maker)
{
    preview_maker = maker;
}

bool FileDialog::Run()
{
    if (has_queued_answer(Question::File))
        return answer_from_queue(*this);
    FileDialogWindow dialog(*this);
    const int pressed = dialog.Run();
    extra_pressed = pressed >= first_extra_id ? pressed - first_extra_id : -1;
    if (extra_pressed >= 0)
        folder = dialog.Folder();
    if (pressed != IDOK)
        return false;
    for (size_t i = 0; i < options.size(); ++i)
        options[i].selected = dialog.Option(i);
    checks = dialog.Checks();
    folder = dialog.Folder();
    name = dialog.Name();
    filter = dialog.Filter();
    if (!memory_key.empty())
        if (auto memory = SettingsKey::Create(HKEY_CURRENT_USER, memory_path))
            memory->WriteText(utf8_to_wide(memory_key), folder);
    return true;
}
