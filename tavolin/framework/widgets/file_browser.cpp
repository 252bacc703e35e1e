#include "tavolin/framework/widgets/file_browser.h"

#include "nxcore/strings/wide_string.h"
#include "platform/drawing/context.h"
#include "platform/drawing/theme.h"
#include "platform/settings/folders.h"
#include "platform/toolbox/paths.h"
#include "platform/windows/dialogs.h"
#include "platform/windows/input.h"
#include "platform/windows/messages.h"
#include "platform/windows/window.h"
#include "tavolin/base/binding/source_registry.h"
#include "tavolin/base/texts/filled_text.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/document/save_format.h"
#include "tavolin/framework/core/item_factory.h"
#include "tavolin/framework/drawing/captions.h"
#include "tavolin/framework/drawing/shapes.h"
#include "tavolin/framework/widgets/button.h"
#include "tavolin/framework/widgets/label.h"
#include "tavolin/framework/widgets/masked_edit.h"
#include "tavolin/io/file_previews.h"

#include <algorithm>
#include <filesystem>

namespace Framework
{

namespace
{

constexpr const wchar_t* window_class = L"Daubery_FileBrowser";
constexpr uintptr_t thumbnail_timer = 1;
constexpr int cell_width = 168, picture_height = 112, name_height = 26, gap = 10, drag_distance = 8;

void register_window_class()
{
    static const bool registered = RegisterClass({.name = window_class, .procedure = DefWindowProcW});
    (void)registered;
}

std::wstring table_text(const std::string& text)
{
    const std::wstring path = mb_to_w(text);
    return path.find(L'|') == path.npos ? path : StringTable::Instance().LookupPath(path);
}

template <class T>
void set_named(const std::string& name, const T& value)
{
    if (auto* const source = name.empty() ? nullptr : DataBinding::find_source<T>(name))
        source->SetValue(value);
}

std::wstring folder_name(const std::wstring& folder)
{
    const std::wstring name = to_wide(to_path(folder.substr(0, folder.size() - 1)).filename());
    return name.empty() ? folder : name;
}

} // namespace

// Tells whether a name was typed.
class FileBrowser::NameSelected : public DataBinding::EventResponder
{
public:
    explicit NameSelected(const std::string& source) : EventResponder("")
    {
        if (!source.empty())
            m_source = std::make_unique<DataBinding::DataSource<bool>>(source, true);
    }
    void OnPlainEvent(const DataBinding::Event&, intptr_t, intptr_t arguments) override
    {
        if (m_source && arguments)
            m_source->SetValue(!reinterpret_cast<const MaskedEdit::ChangedArguments*>(arguments)->text.empty());
    }

private:
    std::unique_ptr<DataBinding::DataSource<bool>> m_source;
};

FileBrowser::FileBrowser(Object* parent) : WindowElement(parent), m_traits(parent) {}

FileBrowser::~FileBrowser()
{
    DestroyOwnWindow();
}

void FileBrowser::LoadAttributes(AttributeMap& attributes)
{
    WindowElement::LoadAttributes(attributes);
    m_traits.SetFromText(mb_to_w(attributes["color"]));
    m_edits = attributes["edit"] == "true";
    m_keeps_type = attributes["force-default-file-type"] == "true";
    m_empty_text = table_text(attributes["empty-text"]);
    m_location_caption = table_text(attributes["location-caption"]);
    m_back_caption = table_text(attributes["back-caption"]);
    m_edit_caption = table_text(attributes["edit-caption"]);
    m_filter = mb_to_w(attributes["filter"]);
    m_path_source_name = attributes["path-data-source"];
    m_name_source_name = attributes["name-data-source"];
    if (const std::string& name = attributes["selection-notification"]; !name.empty())
        m_selected = std::make_unique<DataBinding::DataSource<bool>>(name, false);
    if (m_edits)
        m_name_selected = std::make_unique<NameSelected>(attributes["file-name-notification"]);
    if (const std::string& responder = attributes["onDoubleClick"]; !responder.empty())
        DataBinding::bind_event_to_responder(responder, m_double_click);
}

// --- Its parts

void FileBrowser::BindDataSource()
{
    register_window_class();
    show_documents_in_file_dialogs();
    MakeChildWindow(window_class, WS_VISIBLE | WS_CLIPCHILDREN | WS_CLIPSIBLINGS);
    Object::BindDataSource();
    MakeParts();
    PlaceParts();
    ShowFirstFolder();
}

// That of the path source when it lies below the pictures, which are one step back then.
void FileBrowser::ShowFirstFolder()
{
    const std::wstring pictures = user_folder(FolderId::pictures);
    if (pictures.empty())
        return;
    const auto* const source =
        m_path_source_name.empty() ? nullptr : DataBinding::find_source<std::wstring>(m_path_source_name);
    const std::wstring root = with_slash(pictures), wanted = source ? with_slash(source->GetValue()) : L"";
    ShowFolder(root);
    std::error_code error;
    if (wanted != root && wanted.starts_with(root) && std::filesystem::is_directory(to_path(wanted), error))
        ShowFolder(wanted);
}

void FileBrowser::MakeParts()
{
    ItemFactory& factory = ItemFactory::Instance();
    const auto label = [&](const char* style, const std::wstring& caption) {
        return dynamic_cast<Label*>(factory.CreateChild("label", this,
                                                        {{"text-style", style},
                                                         {"flowable", "false"},
                                                         {"static", "true"},
                                                         {"font-size", "2 %ah"},
                                                         {"caption", w_to_mb(caption)}}));
    };
    if (HasCaption())
        m_location = label("left; v-center;", L"");
    if (m_edits)
        m_name_label = label("right; v-center;", m_edit_caption);
    if (!m_back_caption.empty())
        m_back = dynamic_cast<Button*>(factory.CreateChild("button", this,
                                                           {{"caption", w_to_mb(m_back_caption)},
                                                            {"enabled", "false"},
                                                            {"flowable", "false"},
                                                            {"image-button-type", "tactiva"},
                                                            {"text-style", "v-center; h-center; fit"},
                                                            {"onClick", "event-responder:onBackClick"}}));
    if (!m_edits)
        return;
    m_name = dynamic_cast<MaskedEdit*>(factory.CreateChild("masked-edit", this,
                                                           {{"flowable", "false"},
                                                            {"enabled", "true"},
                                                            {"format", "path"},
                                                            {"text-style", "left"},
                                                            {"live", "true"},
                                                            {"keyboard-focus", "true"},
                                                            {"data-source", m_name_source_name},
                                                            {"theme", "true"},
                                                            {"font-size", "1.5 %ah;"}}));
    if (!m_name)
        return;
    m_name->ChangedEvent().AddResponder(m_name_selected.get());
    m_name->LeftEvent().AddResponder(&m_name_handler);
}

Utility::Bounds FileBrowser::GetClientRect()
{
    const Utility::Bounds place = GetBounds();
    return {0, 0, std::max(place.width, 0), std::max(place.height, 0)};
}

void FileBrowser::SetBounds(int32_t x, int32_t y, int32_t width, int32_t height)
{
    WindowElement::SetBounds(x, y, width, height);
    if (GetWindow())
        PlaceParts();
}

void FileBrowser::PlaceParts()
{
    const Utility::Bounds area = GetClientRect();
    const float column = float(area.width) / 100, row = float(area.height) / 100;
    const int margin = int(2 * column), width = int(float(area.width) - 4 * column), side = int(17 * column);
    int top = int(3 * row), height = int(float(area.height) - 6 * row);
    if (m_back) {
        const int line = int(8 * row);
        m_back->SetRect({margin, top, side, line});
        if (m_location)
            m_location->SetRect({margin + side + int(column), top, width - side, line});
        top += line + int(row);
        height -= line + int(row);
    }
    if (m_edits) {
        height -= int(8 * row);
        const int line = int(7 * row), at = top + height + int(row);
        if (m_name_label)
            m_name_label->SetRect({margin, at, side, line});
        if (m_name) {
            const int field = std::min(line, std::max(m_name->GetNormalHeight(), line * 2 / 3));
            m_name->SetRect({margin + side + int(column), at, (width - side) * 2 / 3, field});
            m_name->SetPosition(m_name->GetBounds().x, at + (line - m_name->GetBounds().height) / 2);
        }
    }
    m_list = {margin, top, margin + width, top + std::max(height, 0)};
    ScrollTo(m_scroll);
}

// --- Folders

void FileBrowser::ShowFolder(const std::wstring& folder)
{
    m_history.push_back(folder);
    m_entries = list_folder(folder, m_filter.empty() ? L"*" : m_filter);
    m_selection = m_tapped = -1;
    m_scroll = 0;
    m_wanted.clear();
    if (m_back) {
        if (m_history.size() > 1)
            m_back->Enable();
        else
            m_back->Disable();
    }
    if (m_location)
        m_location->SetCaption(
            filled_text(m_location_caption.empty() ? L"{0}" : m_location_caption, {folder_name(folder)}));
    set_named(m_path_source_name, folder);
    if (m_selected)
        m_selected->SetValue(false);
    Invalidate();
}

void FileBrowser::GoBack(intptr_t /*sender*/)
{
    NavigateBack();
}

void FileBrowser::NavigateBack()
{
    if (m_history.size() < 2)
        return;
    m_history.pop_back();
    const std::wstring folder = m_history.back();
    m_history.pop_back();
    ShowFolder(folder);
}

void FileBrowser::Select(int index)
{
    m_selection = index;
    const FolderEntry* const entry = index < 0 ? nullptr : &m_entries[size_t(index)];
    const bool file = entry && !entry->folder;
    if (file)
        TakeName(entry->name);
    if (m_selected)
        m_selected->SetValue(file);
    Invalidate();
}

// It gets the usual type; an empty one stays empty.
void FileBrowser::TakeName(const std::wstring& name)
{
    const std::wstring extension = DocumentSaveFormat().GetExtension();
    const bool complete = !m_keeps_type || name.empty() || name.ends_with(extension);
    set_named(m_name_source_name, complete ? name : name + extension);
}

void FileBrowser::TakeTypedName(intptr_t /*sender*/)
{
    TakeName(m_name->GetText());
}

void FileBrowser::Activate(int index)
{
    if (index < 0)
        return;
    if (m_entries[size_t(index)].folder)
        ShowFolder(m_history.back() + m_entries[size_t(index)].name + L'/');
    else
        m_double_click.Fire(this);
}

// --- The grid

struct FileBrowser::Grid {
    explicit Grid(const RECT& list, size_t entries)
        : list(list),
          columns(std::max(1, int(list.right - list.left) / theme::scaled(cell_width))),
          width(int(list.right - list.left) / columns),
          height(theme::scaled(picture_height + name_height + gap)),
          rows((int(entries) + columns - 1) / columns)
    {
    }
    RECT Cell(int index, int scroll) const
    {
        const int left = int(list.left) + index % columns * width,
                  top = int(list.top) + index / columns * height - scroll;
        return {left, top, left + width, top + height};
    }
    int FarthestScroll() const { return std::max(0, rows * height - int(list.bottom - list.top)); }

    const RECT list;
    const int columns, width, height, rows;
};

int FileBrowser::IndexAt(POINT point)
{
    const Grid grid(m_list, m_entries.size());
    if (point.x < m_list.left || point.y < m_list.top || point.y >= m_list.bottom ||
        (point.x - m_list.left) / grid.width >= grid.columns)
        return -1;
    const int index =
        (point.y - int(m_list.top) + m_scroll) / grid.height * grid.columns + (point.x - int(m_list.left)) / grid.width;
    return index < int(m_entries.size()) ? index : -1;
}

void FileBrowser::ScrollTo(int offset)
{
    m_scroll = std::clamp(offset, 0, Grid(m_list, m_entries.size()).FarthestScroll());
    Invalidate();
}

// --- Fingers and mouse

void FileBrowser::Press(POINT point)
{
    SetCapture(GetWindow());
    m_pressed = point;
    m_scroll_at_press = m_scroll;
    m_scrolls = false;
}

void FileBrowser::Drag(POINT point)
{
    if (!m_pressed)
        return;
    const int way = point.y - m_pressed->y;
    m_scrolls = m_scrolls || std::abs(way) > theme::scaled(drag_distance);
    if (m_scrolls)
        ScrollTo(m_scroll_at_press - way);
}

void FileBrowser::Release(POINT point)
{
    if (!m_pressed)
        return;
    m_pressed.reset();
    ReleaseCapture();
    if (m_scrolls)
        m_tapped = -1;
    else if (!tip_bounced())
        Tap(IndexAt(point));
}

// Two taps of a finger lie farther apart than two clicks, in place and in time.
void FileBrowser::Tap(int index)
{
    const uint32_t now = GetMessageTime();
    if (index >= 0 && index == m_tapped && now - m_tap_time <= 2 * GetDoubleClickTime()) {
        m_tapped = -1;
        Activate(index);
        return;
    }
    m_tapped = index;
    m_tap_time = now;
    Select(index);
}

bool FileBrowser::HandleMessage(HWND window, UINT message, WPARAM w, LPARAM l, LRESULT& result)
{
    result = 0;
    switch (message) {
    case WM_PAINT: {
        PAINTSTRUCT paint;
        Paint(*BeginPaint(window, &paint));
        EndPaint(window, &paint);
        return true;
    }
    case WM_ERASEBKGND:
        result = 1;
        return true;
    case WM_LBUTTONDOWN:
        Press(message_point(l));
        return true;
    case WM_MOUSEMOVE:
        Drag(message_point(l));
        return true;
    case WM_LBUTTONUP:
        Release(message_point(l));
        return true;
    case WM_CAPTURECHANGED:
        m_pressed.reset();
        return false;
    case WM_MOUSEWHEEL:
        ScrollTo(m_scroll - int16_t(w >> 16) * theme::scaled(picture_height) / 120);
        return true;
    case WM_TIMER:
        LoadNextThumbnail();
        return true;
    default:
        return false;
    }
}

// --- Its look

const NativeBitmap* FileBrowser::ThumbnailOf(const std::wstring& path)
{
    if (const auto found = m_thumbnails.find(path); found != m_thumbnails.end())
        return found->second.get();
    if (std::ranges::find(m_wanted, path) == m_wanted.end())
        m_wanted.push_back(path);
    SetTimer(GetWindow(), thumbnail_timer, 10, nullptr);
    return nullptr;
}

// One at a time: fingers stay in control of a folder with large pictures.
void FileBrowser::LoadNextThumbnail()
{
    if (m_wanted.empty()) {
        KillTimer(GetWindow(), thumbnail_timer);
        return;
    }
    const std::wstring path = m_wanted.front();
    m_wanted.erase(m_wanted.begin());
    m_thumbnails[path] = preview_of_file(path, theme::scaled(cell_width)).picture;
    Invalidate();
}

void FileBrowser::Paint(Graphics& graphics)
{
    using Utility::Color;
    using Utility::ColorKey;
    const Utility::Bounds area = GetClientRect();
    const auto frame = m_traits.GetColor(ColorKey::Frame, Color::FromArgb(0xFF000000)).ToOpaque();
    const Stroke pen{.colour = m_traits.GetColor(ColorKey::ThickBorder, Color::FromArgb(0xFF3B3B3B)).ToArgb(),
                     .width = 3,
                     .dashes = {}};
    graphics.FillRect({0, 0, area.width, area.height}, Fill(frame));
    const Path ground = rounded_rect_path(5, 5, float(area.width - 10), float(area.height - 10), 20, 20);
    graphics.FillPath(ground, Fill(m_traits.GetColor(ColorKey::Background, Color::FromArgb(0xFF333333)).ToArgb()));
    graphics.StrokePath(ground, pen);
    if (m_name) {
        const Utility::Bounds field = m_name->GetBounds();
        const int room = field.height / 4;
        const Path around = rounded_rect_path(float(field.x - room), float(field.y - room),
                                              float(field.width + 2 * room), float(field.height + 2 * room), 15, 15);
        graphics.FillPath(around, Fill(frame));
        graphics.StrokePath(around, pen);
    }
    const uint32_t text = m_traits.GetColor(ColorKey::Foreground, Color::FromArgb(0xFFE8E8E8)).ToArgb();
    graphics.SetFont(font_for_window(GetWindow()));
    if (m_entries.empty())
        graphics.DrawString(m_empty_text,
                            {float(m_list.left), float(m_list.top), float(m_list.right - m_list.left),
                             float(m_list.bottom - m_list.top)},
                            text, {.horizontal = Align::Centre, .vertical = Align::Centre, .wrap = true});
    graphics.Save();
    graphics.Clip(m_list);
    const Grid grid(m_list, m_entries.size());
    for (int i = m_scroll / grid.height * grid.columns; i < int(m_entries.size()); ++i) {
        const RECT cell = grid.Cell(i, m_scroll);
        if (cell.top >= m_list.bottom)
            break;
        PaintEntry(graphics, m_entries[size_t(i)], cell, i == m_selection);
    }
    if (const int farthest = grid.FarthestScroll()) {
        const float room = float(m_list.bottom - m_list.top), length = room * room / (room + float(farthest));
        const float top = float(m_list.top) + (room - length) * float(m_scroll) / float(farthest);
        const float width = float(theme::scaled(4));
        graphics.FillPath(rounded_rect_path(float(m_list.right) - width, top, width, length, width, width),
                          Fill((text & 0xFFFFFF) | 0x80000000));
    }
    graphics.Restore();
}

void FileBrowser::PaintEntry(Graphics& graphics, const FolderEntry& entry, const RECT& cell, bool selected)
{
    using Utility::Color;
    using Utility::ColorKey;
    const uint32_t text = m_traits.GetColor(ColorKey::Foreground, Color::FromArgb(0xFFE8E8E8)).ToArgb();
    const auto edge = float(theme::scaled(gap / 2));
    const FRect inside = {float(cell.left) + edge, float(cell.top) + edge, float(cell.right - cell.left) - 2 * edge,
                          float(cell.bottom - cell.top) - 2 * edge};
    if (selected)
        graphics.FillPath(rounded_rect_path(inside.x, inside.y, inside.width, inside.height, 12, 12),
                          Fill(m_traits.GetColor(ColorKey::Selected, Color::FromArgb(0xFF3D6FA5)).ToArgb()));
    const auto name = float(theme::scaled(name_height));
    const FRect room = {inside.x + edge, inside.y + edge, inside.width - 2 * edge, inside.height - name - edge};
    if (entry.folder) {
        const float width = std::min(room.width, room.height * 1.2f), height = width * 0.72f;
        const float x = room.x + (room.width - width) / 2, y = room.y + (room.height - height) / 2;
        graphics.FillPath(rounded_rect_path(x, y - height * 0.12f, width * 0.4f, height * 0.4f, 8, 8),
                          Fill(0xFFB98A3C));
        graphics.FillPath(rounded_rect_path(x, y, width, height, 8, 8), Fill(0xFFDDAF5C));
    } else if (const NativeBitmap* const picture = ThumbnailOf(m_history.back() + entry.name)) {
        const float scale =
            std::min({1.0f, room.width / float(picture->Width()), room.height / float(picture->Height())});
        const float width = float(picture->Width()) * scale, height = float(picture->Height()) * scale;
        graphics.DrawBitmap(*picture,
                            {room.x + (room.width - width) / 2, room.y + (room.height - height) / 2, width, height},
                            {0, 0, float(picture->Width()), float(picture->Height())});
    } else {
        const float width = room.height * 0.75f;
        graphics.FillRect({int32_t(room.x + (room.width - width) / 2), int32_t(room.y),
                           int32_t(room.x + (room.width + width) / 2), int32_t(room.y + room.height)},
                          Fill(0x40FFFFFF));
    }
    graphics.DrawString(entry.name, {inside.x, inside.y + inside.height - name, inside.width, name}, text,
                        {.horizontal = Align::Centre, .vertical = Align::Centre, .ellipsis = true});
}

} // namespace Framework
