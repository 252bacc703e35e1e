#pragma once

#include "platform/windows/controls/list_view.h"
#include "platform/windows/dialogs/folder_listing.h"

// The file dialog's list: an icon, the name, the time of the last change and the size on each line. Reports
// LBN_SELCHANGE, LBN_DBLCLK for a line that is to be opened, and `name_begun` when what is typed
// is no line's: a path, or the name of a file that isn't shown.
class FileList : public ListView
{
public:
    static constexpr int name_begun = 100;

    explicit FileList(HWND window) : ListView(window) {}
    static HWND Create(HWND parent, int id);
    static FileList& Of(HWND window) { return *reinterpret_cast<FileList*>(GetWindowLong(window, control_slot)); }

    LRESULT Handle(UINT message, WPARAM w, LPARAM l) override;

    void Show(std::vector<FolderEntry> entries);
    const FolderEntry* Selected() const { return m_selected < 0 ? nullptr : &m_entries[size_t(m_selected)]; }
    void SelectName(const std::wstring& name);
    void SelectFirst() { Select(0); }
    void NameAfterClicks() { m_names_after_clicks = true; } // what is typed then begins one, and looks for no line
    const std::wstring& Begun() const { return m_begun; }

protected:
    void Chosen(Reason) override { Report(LBN_SELCHANGE); }
    void FitsNoLine(const std::wstring& typed) override;
    void PaintItem(HDC context, const RECT& place, int index) override;
    int ItemHeight() override;
    void Paint(HDC context, const RECT& client) override;

private:
    void Begin(const std::wstring& name);

    std::vector<FolderEntry> m_entries;
    std::wstring m_begun;
    bool m_names_after_clicks = false, m_clicked = false; // the latter since it has the keys
};
