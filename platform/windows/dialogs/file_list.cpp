#include "platform/windows/dialogs/file_list.h"

#include <algorithm>

namespace
{
constexpr const wchar_t* list_class = L"PlatformFileList";

void draw_folder_icon(Graphics& graphics, float x, float y, float size)
{
    const Path shape = Path()
                           .MoveTo(x, y + size * 0.2f)
                           .LineTo(x + size * 0.4f, y + size * 0.2f)
                           .LineTo(x + size * 0.5f, y + size * 0.32f)
                           .LineTo(x + size, y + size * 0.32f)
                           .LineTo(x + size, y + size * 0.85f)
                           .LineTo(x, y + size * 0.85f)
                           .Close();
    graphics.FillPath(shape, 0xFF8FA6C0);
    graphics.StrokePath(shape, {0xFF5F7894, 1, true, {}});
}

void draw_file_icon(Graphics& graphics, float x, float y, float size)
{
    const float left = x + size * 0.17f, right = x + size * 0.83f, fold = size * 0.24f;
    const Path shape = Path()
                           .MoveTo(left, y + size * 0.08f)
                           .LineTo(right - fold, y + size * 0.08f)
                           .LineTo(right, y + size * 0.08f + fold)
                           .LineTo(right, y + size * 0.92f)
                           .LineTo(left, y + size * 0.92f)
                           .Close();
    graphics.FillPath(shape, 0xFFFFFFFF);
    graphics.StrokePath(shape, {theme::border, 1, true, {}});
}
} // namespace

HWND FileList::Create(HWND parent, int id)
{
    static const bool registered = (register_control<FileList>(list_class), true);
    (void)registered;
    return CreateWindowExW(0, list_class, L"", WS_CHILD | WS_VISIBLE | WS_TABSTOP, 0, 0, 10, 10, parent, id, nullptr,
                           nullptr);
}

void FileList::Show(std::vector<FolderEntry> new_entries)
{
    m_entries = std::move(new_entries);
    m_items.clear();
    for (const FolderEntry& entry : m_entries)
        m_items.push_back(entry.name);
    Select(-1);
    Reveal(0);
}

void FileList::SelectName(const std::wstring& name)
{
    const auto found = std::find(m_items.begin(), m_items.end(), name);
    Select(found == m_items.end() ? -1 : int(found - m_items.begin()));
}

// A first letter alone may be a slip, a slash begins a path.
void FileList::FitsNoLine(const std::wstring& typed)
{
    if (typed.size() < 2 && typed != L"/")
        return;
    Begin(typed);
}

void FileList::Begin(const std::wstring& name)
{
    m_begun = name;
    Report(name_begun);
}

LRESULT FileList::Handle(UINT message, WPARAM w, LPARAM l)
{
    switch (message) {
    case WM_LBUTTONDOWN:
        SetFocus(m_window);
        m_clicked = true;
        break;
    case WM_KILLFOCUS:
        m_clicked = false;
        break;
    case WM_CHAR:
        if (!m_names_after_clicks || !m_clicked || w <= ' ')
            break;
        Begin({wchar_t(w)});
        return 0;
    case WM_LBUTTONDBLCLK: {
        const int before = m_selected; // fingers reach the next line with the second tap
        ListView::Handle(message, w, l);
        if (!OverBar(message_point(l)) && before >= 0 && IndexAt(message_point(l)) == before)
            Report(LBN_DBLCLK);
        return 0;
    }
    default:
        break;
    }
    return ListView::Handle(message, w, l);
}

int FileList::ItemHeight()
{
    return LineHeight() + theme::scaled(7);
}

void FileList::Paint(HDC context, const RECT& client)
{
    ListView::Paint(context, client);
    if (m_entries.empty())
        context->DrawString(L"Nothing to show here", {0, 0, float(client.right), float(client.bottom)},
                            theme::disabled_text, {Align::Centre, Align::Centre, false, false, false});
}

// The columns give way to the name when there is little room.
void FileList::PaintItem(HDC context, const RECT& place, int index)
{
    const FolderEntry& entry = m_entries[size_t(index)];
    const bool chosen = index == m_selected;
    if (chosen)
        context->FillRect(place, Focused() ? theme::accent : theme::border);
    const float height = float(place.bottom - place.top), icon = float(theme::scaled(16)),
                gap = float(theme::scaled(6));
    const float x = float(place.left) + gap, y = float(place.top);
    if (entry.folder)
        draw_folder_icon(*context, x, y + (height - icon) / 2, icon);
    else
        draw_file_icon(*context, x, y + (height - icon) / 2, icon);

    const uint32_t name_colour = chosen ? theme::accent_text : theme::text;
    const uint32_t other_colour = chosen ? theme::accent_text : theme::disabled_text;
    const float time_width = float(theme::scaled(124)), size_width = float(theme::scaled(76));
    const bool columns = place.right - place.left > theme::scaled(340);
    const float name_left = x + icon + gap;
    const float name_end = float(place.right) - gap - (columns ? time_width + size_width + gap : 0);
    context->DrawString(entry.name, {name_left, y, name_end - name_left, height}, name_colour,
                        {Align::Near, Align::Centre, false, true, false});
    if (!columns)
        return;
    context->DrawString(time_text(entry.changed), {name_end + gap, y, time_width, height}, other_colour,
                        {Align::Near, Align::Centre, false, true, false});
    if (!entry.folder)
        context->DrawString(size_text(entry.size), {name_end + time_width, y, size_width + gap, height}, other_colour,
                            {Align::Far, Align::Centre, false, false, false});
}
