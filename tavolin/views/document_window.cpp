#include "tavolin/views/document_window.h"
#include "tavolin/io/movies/movie.h"

#include "platform/drawing/theme.h"
#include "platform/toolbox/port.h"
#include "platform/toolbox/windows.h"
#include "platform/windows/messages.h"
#include "platform/windows/window.h"
#include "tavolin/base/binding/source_registry.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/windows/text_tip.h"
#include "tavolin/base/windows/transient_popup.h"
#include "tavolin/base/windows/window_kinds.h"
#include "tavolin/document/rects.h"
#include "tavolin/framework/core/item_factory.h"
#include "tavolin/upcalls/document_windows.h"
#include "tavolin/upcalls/interface_state.h"
#include "tavolin/views/brush_creator_pad.h"
#include "tavolin/views/document_buttons.h"
#include "tavolin/views/document_controls.h"
#include "tavolin/views/tools/tool_holder.h"
#include "tavolin/views/zoom_box.h"

#include <algorithm>

namespace
{

constexpr int16_t title_texts = 369, movie_title_texts = 368;
constexpr size_t longest_name = 25;
constexpr size_t kept_ends = 11;
constexpr int zoom_box_width = 188; // pixels at scale 1

TNxRect client_rect(const WindowRecord& window)
{
    RECT client;
    GetClientRect(window.native, &client);
    return {0, 0, client.right, client.bottom};
}

DataBinding::TypedDataSource<bool>* scroll_bar_preference()
{
    return DataBinding::find_source<bool>("Dialog-Prefs-ShowScrolls");
}

std::wstring shortened_in_the_middle(const std::wstring& text)
{
    if (text.size() <= longest_name)
        return text;
    return text.substr(0, kept_ends) + L"..." + text.substr(text.size() - kept_ends);
}

void replace_text(std::wstring& text, const std::wstring& placeholder, const std::wstring& value)
{
    if (const size_t at = text.find(placeholder); at != std::wstring::npos)
        text.replace(at, placeholder.size(), value);
}

} // namespace

DbryDocWindow::DbryDocWindow(WindowRecord* window, canvas& document)
    : DbryView(client_rect(*window)),
      m_window(window),
      m_document(document),
      m_record(std::make_unique<WindowKindRec>())
{
    install_window_kind_procs(*m_record, kDocumentWindowKind);
    attach_window(*m_record, window);
    document.window = window;
    document.window_kind = m_record.get();
}

// Where this fails, the destructor gives everything back.
DbryDocWindow::DbryDocWindow(WindowRecord* window, canvas& document, bool is_pad) : DbryDocWindow(window, document)
{
    BuildControls(is_pad);
    m_shell_procedure = TakeMessages();
    if (auto* const scroll_bars = scroll_bar_preference())
        scroll_bars->AddListener(this, false);
}

DbryDocWindow::~DbryDocWindow()
{
    if (m_shell_procedure)
        SetWindowLong(m_window->native, GWL_WNDPROC, intptr_t(m_shell_procedure));
    close_transient_popup();
    m_children.clear(); // their native windows stand inside this one
    m_document.window = nullptr;
    m_document.window_kind = nullptr;
    detach_window(*m_record);
    DisposeWindow(m_window);
}

void DbryDocWindow::BuildControls(bool is_pad)
{
    constexpr ViewAnchors stretched = {FollowedEdges::Both, FollowedEdges::Both};
    const int bar = scroll_bar_width(), corner = bar - 1; // bars lie one pixel over the edge of the window
    const int right = m_rect.right, bottom = m_rect.bottom;
    const TNxRect picture = {0, 0, right - bar, bottom - bar};
    m_edit_area = AddChild(std::make_unique<DbryEditArea>(picture, m_document, m_window, is_pad), stretched);

    const int top = is_pad ? 0 : BuildButtonsBesidePicture();
    m_vertical_scroll_bar =
        AddChild(std::make_unique<DbryDocScrollBar>(TNxRect(right - bar, top, right + 1, bottom - corner)),
                 {FollowedEdges::Last, FollowedEdges::Both});
    const int left = is_pad ? 0 : BuildControlsBelowPicture();
    m_horizontal_scroll_bar =
        AddChild(std::make_unique<DbryDocScrollBar>(TNxRect(left, bottom - bar, right - corner, bottom + 1)),
                 {FollowedEdges::Both, FollowedEdges::Last});
    AddChild(std::make_unique<DbryDocSizeBox>(
                 TNxRect(m_rect.right - corner, m_rect.bottom - bar, m_rect.right + 1, m_rect.bottom + 1)),
             {FollowedEdges::Last, FollowedEdges::Last});
}

void DbryDocWindow::AddSeparator(const TNxRect& rect, ViewAnchors anchors)
{
    AddChild(std::make_unique<DbryDocSeparator>(rect), anchors);
}

// Above the scroll bar.
int DbryDocWindow::BuildButtonsBesidePicture()
{
    constexpr ViewAnchors at_right = {FollowedEdges::Last, FollowedEdges::First};
    const int right = m_rect.right, left = right - scroll_bar_width() + 1;
    int top = 0;
    for (const DocumentButton& button : buttons_beside_picture()) {
        if (top > 0) {
            AddSeparator({left, top, right, top + 1}, at_right);
            ++top;
        }
        const int bottom = top + right - left;
        m_buttons.push_back(
            AddChild(std::make_unique<DbryDocButton>(TNxRect(left, top, right, bottom), button), at_right));
        top = bottom;
    }
    AddSeparator({left - 1, 0, left, top}, at_right);
    return top;
}

// In front of the scroll bar.
int DbryDocWindow::BuildControlsBelowPicture()
{
    constexpr ViewAnchors at_bottom = {FollowedEdges::First, FollowedEdges::Last};
    const int bottom = m_rect.bottom, top = bottom - scroll_bar_width() + 1;
    int left = 1;
    for (const DocumentButton& button : buttons_below_picture()) {
        const int right = left + scroll_bar_width();
        m_buttons.push_back(
            AddChild(std::make_unique<DbryDocButton>(TNxRect(left, top, right, bottom), button), at_bottom));
        AddSeparator({right, top, right + 1, bottom}, at_bottom);
        left = right + 1;
    }
    const int right = left + theme::scaled(zoom_box_width);
    m_zoom_box = AddChild(std::make_unique<DbryDocScaleSlider>(TNxRect(left, top, right, bottom)), at_bottom);
    AddSeparator({0, top - 1, right, top}, at_bottom);
    return right;
}

bool DbryDocWindow::TrackHelpPoint(Point point)
{
    if (point.h == m_help_point.h && point.v == m_help_point.v)
        return true;
    close_transient_popup();
    m_help_point = point;
    return false;
}

void DbryDocWindow::ShowHelpTip(Point point)
{
    if (!popup_option_on() || transient_popup())
        return;
    if (BLEventHandler* const pad = m_edit_area->GetPadHandler()) {
        pad->ShowTip(point);
        return;
    }
    const DbryView* const view = ChildAt(point);
    const std::wstring text = view ? view->GetHelpText() : std::wstring();
    if (text.empty())
        return;
    Tools::current_tool().HideFeedback(*m_edit_area, false);
    set_transient_popup(show_text_tip_window(text, point, m_window));
}

void DbryDocWindow::UpdateButtons()
{
    for (DbryDocButton* const button : m_buttons)
        button->UpdateState();
}

void DbryDocWindow::LayoutEditArea()
{
    const TNxRect& place = m_edit_area->GetRect();
    m_edit_area->SetContentRect(
        {to_short(place.top), to_short(place.left), to_short(place.bottom), to_short(place.right)});
}

void DbryDocWindow::ShowControls(bool show)
{
    for (const auto& child : m_children)
        if (child.get() != m_edit_area)
            child->Show(show);
    const int bar = show ? scroll_bar_width() : 0;
    const TNxRect& now = m_edit_area->GetRect();
    if (m_edit_area->Resize(m_rect.right - bar - now.right, m_rect.bottom - bar - now.bottom, true, true)) {
        LayoutEditArea();
        redraw_edit_area(*m_edit_area);
    }
    Invalidate();
}

void DbryDocWindow::FollowScreenMode()
{
    const auto* const scroll_bars = scroll_bar_preference();
    ShowControls(!full_screen_is_active() && (!scroll_bars || scroll_bars->GetValue()));
    UpdateScrollBars();
    Framework::ItemFactory::Instance().BroadcastNotification("show-hide-scrollbars");
}

void DbryDocWindow::UpdateScrollBars()
{
    m_vertical_scroll_bar->SetRange();
    m_horizontal_scroll_bar->SetRange();
}

void DbryDocWindow::FitToWindow()
{
    const TNxRect now = client_rect(*m_window);
    const int dx = now.right - m_rect.right, dy = now.bottom - m_rect.bottom;
    if (!Resize(dx, dy, true, true))
        return;
    LayoutEditArea();
    redraw_edit_area(*m_edit_area);
    UpdateScrollBars();
    if (BLEventHandler* const handler = m_edit_area->GetPadHandler())
        handler->WindowResized(dx, dy);
}

std::wstring DbryDocWindow::TitleText() const
{
    std::wstring title;
    if (const movie* const shown = m_document.frame_of) {
        const int number = shown->current_frame + 1;
        get_ind_string_w(title, movie_title_texts, 1);
        replace_text(title, L"%d", std::to_wstring(number));
        replace_text(title, L"%ld", std::to_wstring(std::max(number, shown->FrameCount())));
        replace_text(title, L"%s", m_document.file_name);
        return title;
    }
    get_ind_string_w(title, title_texts, 1);
    const auto percent = int((int64_t(m_document.view_state.zoom) + 8) * 100 >> 16);
    replace_text(title, L"{percent}", std::to_wstring(percent) + L"%");
    replace_text(title, L"{name}", shortened_in_the_middle(m_document.file_name.GetWide()));
    return title;
}

void DbryDocWindow::UpdateTitle()
{
    SetWindowTextW(m_window->native, TitleText());
    if (m_zoom_box)
        m_zoom_box->Invalidate();
}

void DbryDocWindow::EndZoomTyping()
{
    if (m_zoom_box)
        m_zoom_box->EndTyping(true);
}

void DbryDocWindow::Activate(bool on)
{
    if (on) {
        m_edit_area->StartIdleTimer();
        if (m_edit_area != get_current_edit_area())
            set_current_picture(&m_document);
    } else
        Tools::current_tool().HideFeedback(*m_edit_area, true);
    if (BLEventHandler* const handler = m_edit_area->GetPadHandler())
        handler->Activate(on);
    update_last_effect_items();
}

void DbryDocWindow::BringToFront()
{
    BringWindowToTop(m_window->native);
    move_record_to_front(*m_record);
    Qmw_UpdateWindows(1);
}

DbryDocWindow* current_document_window()
{
    DbryEditArea* const area = get_current_edit_area();
    return area ? area->GetDocWindow() : nullptr;
}
