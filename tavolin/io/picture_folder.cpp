#include "tavolin/io/picture_folder.h"

#include "platform/drawing/graphics.h"
#include "platform/drawing/theme.h"
#include "platform/toolbox/paths.h"
#include "platform/toolbox/text.h"
#include "platform/windows/dialogs.h"
#include "platform/windows/input.h"
#include "platform/windows/window.h"
#include "tavolin/base/dialogs/dialog_handler.h"
#include "tavolin/base/dialogs/preset_grid.h"
#include "tavolin/base/files/file_type_table.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/base/windows/monitor_manager.h"
#include "tavolin/document/rects.h"
#include "tavolin/io/file_previews.h"

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <optional>
#include <vector>

namespace
{

constexpr int16_t folder_dialog = 61;
constexpr int preview_side = 120;

// Letters beyond the alphabet come first, and capitals before the others.
bool comes_before(const std::string& one, const std::string& other)
{
    return std::ranges::lexicographical_compare(
        one, other, {}, [](char letter) { return static_cast<int8_t>(letter); },
        [](char letter) { return static_cast<int8_t>(letter); });
}

std::vector<std::string> pictures_in(const std::wstring& folder, std::span<const OSType> types)
{
    std::vector<std::string> names;
    std::error_code error;
    for (std::filesystem::directory_iterator entry(to_path(folder), error), end; !error && entry != end;
         entry.increment(error)) {
        const std::string name = entry->path().filename().string();
        const OSType type = type_of_file_name(file_name_to_wide(name));
        std::error_code missing; // a link may lead nowhere
        if (type != 0 && std::ranges::count(types, type) > 0 && entry->is_regular_file(missing) && name[0] != '.')
            names.push_back(name);
    }
    std::ranges::sort(names, comes_before);
    return names;
}

// What there is before its picture has been read, and instead of one.
NativeBitmap empty_picture(const std::wstring& words)
{
    const int side = theme::scaled(preview_side);
    NativeBitmap picture(side, side);
    Graphics graphics(picture);
    graphics.FillRect({0, 0, side, side}, theme::trough);
    graphics.SetFont({{}, float(theme::scaled(theme::small_text_size))});
    graphics.DrawString(words, {0, 0, float(side), float(side)}, theme::disabled_text,
                        {Align::Centre, Align::Centre, false, false, false});
    return picture;
}

// Of several lines, "PNG Pictures", "400 × 300 pixels" and so on: "PNG, 400 × 300 pixels", whose end may be cut off.
std::wstring short_details(const std::wstring& text)
{
    const size_t first = text.find(L'\n');
    if (first == std::wstring::npos)
        return text;
    const size_t second = text.find(L'\n', first + 1);
    return text.substr(0, std::min(text.find(L' '), first)) + L", " + text.substr(first + 1, second - first - 1);
}

class FolderDialog : public CDialogHandler
{
public:
    FolderDialog(const std::wstring& folder, const std::vector<std::string>& names)
        : CDialogHandler({.dialog = folder_dialog}), m_folder(folder), m_read(names.size(), false)
    {
        if (!IsOpen())
            return;
        FillScreen();
        InstallUserItem(kGrid);
        m_grid.emplace(Dialog(), kGrid, PresetGrid::large_cells);
        std::vector<PresetGrid::Preset> pictures;
        for (const std::string& name : names)
            pictures.push_back({name, empty_picture({})});
        m_grid->Fill(std::move(pictures), {});
        ShowChoice();
    }

    std::wstring Chosen() const { return file_name_to_wide(m_grid->Chosen()->name); }

private:
    enum Item : int16_t { kOpen = 1, kCancel = 2, kGrid = 3 };

    void Place(int16_t item, int left, int top, int right, int bottom)
    {
        int16_t kind = 0;
        Handle handle = nullptr;
        Rect place = {};
        GetDialogItem(Dialog(), item, &kind, &handle, &place);
        place = {int16_t(top), int16_t(left), int16_t(bottom), int16_t(right)};
        SetDialogItem(Dialog(), item, kind, handle, &place);
    }

    // As many whole cells as the monitor has room for.
    void FillScreen()
    {
        const Rect monitor = MonitorManager::Instance().MainMonitorRect();
        const int edge = theme::scaled(16), gap = theme::scaled(8), bar = theme::scaled(theme::scroll_bar_width);
        const int button_width = theme::scaled(80), button_height = theme::scaled(24), around = theme::scaled(40);
        const int cell_width = theme::scaled(PresetGrid::large_cells.width);
        const int cell_height = theme::scaled(PresetGrid::large_cells.height);
        const int title = GetSystemMetrics(SM_CYCAPTION), menu = GetSystemMetrics(SM_CYMENU);
        const int buttons = button_height + 2 * edge;
        const int columns = std::max((rect_width(monitor) - around - 2 * edge - bar) / cell_width, 1);
        const int rows = std::max((rect_height(monitor) - around - title - menu - edge - buttons) / cell_height, 1);
        const int width = 2 * edge + columns * cell_width + bar, height = edge + rows * cell_height + buttons;
        SizeWindow(Dialog(), int16_t(width), int16_t(height), false);
        MacMoveWindow(Dialog(), int16_t(monitor.left + (rect_width(monitor) - width) / 2),
                      int16_t(monitor.top + menu + title + (rect_height(monitor) - menu - title - height) / 2), true);
        Place(kGrid, edge, edge, width - edge, height - buttons);
        const int top = height - edge - button_height, right = width - edge;
        Place(kOpen, right - button_width, top, right, top + button_height);
        Place(kCancel, right - 2 * button_width - gap, top, right - button_width - gap, top + button_height);
    }

    void ShowChoice()
    {
        m_accept_enabled = m_grid->Chosen() != nullptr;
        EnableControl(kOpen, m_accept_enabled);
    }

    void DrawItem(int16_t) override { m_grid->Draw(); }

    Request ItemHit(int16_t item, const EventRecord& event) override
    {
        if (item != kGrid)
            return Request::GoOn;
        Point press = event.where;
        GlobalToLocal(&press);
        const bool twice = m_grid->Click(press, event.modifiers);
        ShowChoice();
        return twice && m_accept_enabled ? Request::Accept : Request::GoOn;
    }

    bool FilterKey(uint8_t character, const EventRecord&) override
    {
        const bool taken = m_grid->Key(character);
        ShowChoice();
        return taken;
    }

    // What is on view comes first; the rest while nothing else happens.
    void Idle(const EventRecord&) override
    {
        using namespace std::chrono;
        const auto end = steady_clock::now() + milliseconds(60);
        while (steady_clock::now() < end &&
               (ReadNext(m_grid->FirstOnView(), m_grid->EndOfView()) || ReadNext(0, m_read.size()))) {
        }
    }

    bool ReadNext(size_t from, size_t to)
    {
        const auto next = std::find(m_read.begin() + ptrdiff_t(from), m_read.begin() + ptrdiff_t(to), false);
        if (next == m_read.begin() + ptrdiff_t(to))
            return false;
        *next = true;
        const auto index = size_t(next - m_read.begin());
        const std::string name = m_grid->At(index).name;
        const FilePreview preview = preview_of_file(m_folder + file_name_to_wide(name), theme::scaled(preview_side));
        m_grid->Change(index, {name,
                               preview.picture
                                   ? *preview.picture
                                   : empty_picture(StringTable::Instance().Lookup(L"SaveOpen Dialog", L"No Preview")),
                               short_details(preview.text)});
        return true;
    }

    const std::wstring m_folder;
    std::vector<bool> m_read;
    std::optional<PresetGrid> m_grid;
};

} // namespace

std::optional<std::wstring> browse_picture_folder(const std::wstring& folder, std::span<const OSType> types)
{
    show_documents_in_file_dialogs();
    FolderDialog dialog(folder, pictures_in(folder, types));
    return dialog.IsOpen() && dialog.RunModal() ? std::optional(dialog.Chosen()) : std::nullopt;
}
