#pragma once

#include "platform/drawing/graphics.h"
#include "platform/windows/dialogs/folder_listing.h"
#include "tavolin/base/binding/event_handler.h"
#include "tavolin/framework/core/window_element.h"
#include "tavolin/framework/drawing/drawing_traits.h"

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

namespace Framework
{

class Button;
class Label;
class MaskedEdit;

// A folder's pictures as thumbnails, for large fingers: a second tap enters a folder or tells "onDoubleClick" of a
// file, a drag scrolls. It begins in the folder of pictures, or in one
// below that its path source names. The sources that it is given follow the folder and the
// file that is selected; in "edit" mode there is a field for the file's name, too.
class FileBrowser : public WindowElement, public DataBinding::IEventSender
{
public:
    explicit FileBrowser(Object* parent);
    ~FileBrowser() override;

    void LoadAttributes(AttributeMap& attributes) override;
    void BindDataSource() override;
    void SetBounds(int32_t x, int32_t y, int32_t width, int32_t height) override;
    Utility::Bounds GetClientRect() override;
    Utility::IDrawingTraits* GetDrawingTraits() override { return &m_traits; }

    virtual void NavigateBack(); // to the folder before this one

protected:
    bool HandleMessage(HWND window, UINT message, WPARAM w, LPARAM l, LRESULT& result) override;

private:
    class NameSelected;
    struct Grid;

    void GoBack(intptr_t sender);
    void MakeParts();
    void PlaceParts();
    void ShowFirstFolder();
    void ShowFolder(const std::wstring& folder);
    void Select(int index);
    void Activate(int index);
    void TakeName(const std::wstring& name);
    void TakeTypedName(intptr_t sender);
    int IndexAt(POINT point);
    void ScrollTo(int offset);

    void Press(POINT point);
    void Drag(POINT point);
    void Release(POINT point);
    void Tap(int index);

    void Paint(Graphics& graphics);
    void PaintEntry(Graphics& graphics, const FolderEntry& entry, const RECT& cell, bool selected);
    const NativeBitmap* ThumbnailOf(const std::wstring& path); // null: there is none, or not yet
    void LoadNextThumbnail();

    Utility::DrawingTraits m_traits;
    DataBinding::EventDoubleClick m_double_click;
    DataBinding::EventHandler<FileBrowser> m_back_handler{"onBackClick", *this, &FileBrowser::GoBack};
    DataBinding::EventHandler<FileBrowser> m_name_handler{"", *this, &FileBrowser::TakeTypedName};
    std::unique_ptr<NameSelected> m_name_selected;
    bool m_edits = false, m_keeps_type = false;
    std::wstring m_empty_text, m_filter, m_back_caption, m_location_caption, m_edit_caption;
    std::string m_name_source_name, m_path_source_name;
    std::unique_ptr<DataBinding::DataSource<bool>> m_selected;

    Button* m_back = nullptr; // children
    Label* m_location = nullptr;
    Label* m_name_label = nullptr;
    MaskedEdit* m_name = nullptr;

    std::vector<std::wstring> m_history; // the folder that is shown comes last
    std::vector<FolderEntry> m_entries;
    int m_selection = -1;
    int m_scroll = 0;
    RECT m_list = {};
    std::map<std::wstring, std::unique_ptr<NativeBitmap>> m_thumbnails; // null: it has none
    std::vector<std::wstring> m_wanted;                                 // thumbnails, by path
    std::optional<POINT> m_pressed;
    int m_scroll_at_press = 0;
    bool m_scrolls = false;
    int m_tapped = -1; // the entry that a second tap opens
    uint32_t m_tap_time = 0;
};

namespace Win
{
using FileBrowser = Framework::FileBrowser;
}

} // namespace Framework
