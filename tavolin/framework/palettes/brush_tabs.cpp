#include "tavolin/framework/palettes/brush_tabs.h"

#include "platform/drawing/bitmap.h"
#include "platform/drawing/theme.h"
#include "platform/windows/controls.h"
#include "platform/windows/messages.h"
#include "tavolin/brushes/brush_images.h"
#include "tavolin/brushes/brush_selection.h"
#include "tavolin/framework/palettes/browsed_category.h"

#include <algorithm>

namespace Framework
{

namespace
{

constexpr int picture_size = 30, padding_x = 2, padding_y = 4;

std::unique_ptr<NativeBitmap> category_picture(const std::string& category)
{
    constexpr int size = picture_size;
    const std::string& library = current_brush().library;
    auto picture = brush_picture(category_icon_file(library, category, BrushRoot::User));
    if (!picture)
        picture = brush_picture(category_icon_file(library, category, BrushRoot::Program));
    return picture ? scaled_bitmap(*picture, theme::scaled(size), theme::scaled(size))
                   : std::make_unique<NativeBitmap>(theme::scaled(size), theme::scaled(size));
}

} // namespace

Tabs::Tabs(Object* parent)
    : HostedControl(parent), m_listener(listen_to_brush_selection([this] {
          if (m_library != current_brush().library)
              Fill();
      }))
{
}

Tabs::~Tabs()
{
    stop_listening_to_brush_selection(m_listener);
}

int32_t Tabs::GetNormalWidth()
{
    return theme::scaled(200);
}

void Tabs::BindDataSource()
{
    constexpr int tip_delay = 300; // milliseconds
    MakeControl({.class_name = L"SysTabControl32", .style = TCS_TOOLTIPS});
    const HWND control = GetInnerWindow();
    SendMessage(control, TCM_SETMINTABWIDTH, 0, theme::scaled(10));
    SendMessage(control, TCM_SETPADDING, 0, LPARAM(pack_words(theme::scaled(padding_x), theme::scaled(padding_y))));
    Fill();
    SendMessage(control, TTM_SETDELAYTIME, TTDT_INITIAL, tip_delay);
    follow_brush_category();
    ReapplyBounds();
    HostedControl::BindDataSource();
}

void Tabs::Fill()
{
    m_library = current_brush().library;
    const HWND control = GetInnerWindow();
    const std::vector<BrushListItem> categories = current_brush_categories();
    if (!control || std::ranges::equal(m_categories, categories, {}, {}, &BrushListItem::name))
        return;
    SendMessage(control, TCM_DELETEALLITEMS, 0, 0);
    m_categories.clear();
    m_names.clear();
    m_pictures.clear();
    for (const BrushListItem& category : categories) {
        m_categories.push_back(category.name);
        m_names.push_back(utf8_to_w(category.label.empty() ? category.name : category.label));
        m_pictures.push_back(category_picture(category.name));
        const TCITEM tab = {.text = nullptr, .picture = m_pictures.back().get()};
        SendMessage(control, TCM_INSERTITEM, m_names.size() - 1, LPARAM(&tab));
    }
    if (GetSource())
        OnDataChanged(GetSource());
    ReapplyBounds();
}

void Tabs::HandleNotification(const std::string& name, NotificationMap& arguments)
{
    if (name == "drawer-toggle" && arguments[name] == "open")
        Fill();
    HostedControl::HandleNotification(name, arguments);
}

void Tabs::OnDataChanged(DataBinding::IDataSource* source)
{
    if (const auto* const category = dynamic_cast<DataBinding::TypedDataSource<int16_t>*>(source))
        SelectTab(category->GetValue());
}

void Tabs::SelectTab(int index)
{
    SendMessage(GetInnerWindow(), TCM_SETCURSEL, WPARAM(index), 0);
}

int32_t Tabs::HeightFor(int32_t width) const
{
    const int cell = theme::scaled(picture_size) + 2 * theme::scaled(padding_x);
    const int columns = std::max(width / cell, 1);
    const int rows = (int(m_names.size()) + columns - 1) / columns;
    return rows * (theme::scaled(picture_size) + 2 * theme::scaled(padding_y));
}

void Tabs::SetBounds(int32_t x, int32_t y, int32_t width, int32_t /*height*/)
{
    const int32_t room = width == Utility::kUnset ? GetBounds().width : width;
    HostedControl::SetBounds(x, y, width, HeightFor(room));
    m_height_source.SetValue(GetBounds().y + GetBounds().height);
}

bool Tabs::HandleHostMessage(UINT message, WPARAM, LPARAM l, LRESULT&)
{
    if (message != WM_NOTIFY)
        return false;
    NMHDR& notice = *reinterpret_cast<NMHDR*>(l);
    if (notice.code == TTN_GETDISPINFOA && notice.id < m_names.size())
        reinterpret_cast<NMTTDISPINFO*>(l)->text = m_names[notice.id];
    else if (notice.code == TCN_SELCHANGE)
        browse_brush_category(int16_t(SendMessage(GetInnerWindow(), TCM_GETCURSEL, 0, 0)));
    return false;
}

} // namespace Framework
