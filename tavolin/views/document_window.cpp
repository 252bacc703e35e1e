#include "tavolin/views/document_window.h"

#include "platform/toolbox/port.h"
#include "platform/toolbox/windows.h"
#include "platform/windows/messages.h"
#include "platform/windows/window.h"
#include "tavolin/app/localization/features.h"
#include "tavolin/app/localization/string_lists.h"
#include "tavolin/app/windows/window_kinds.h"
#include "tavolin/commands/interface_state.h"
#include "tavolin/document/rects.h"
#include "tavolin/painting/stroke_state.h"
#include "tavolin/views/brush_creator_pad.h"
#include "tavolin/views/document_buttons.h"
#include "tavolin/views/document_controls.h"
#include "tavolin/views/document_windows.h"
#include "tavolin/views/tools/tool_holder.h"
#include "tavolin/views/zoom_box.h"

namespace
{

constexpr int16_t title_texts = 369;
constexpr size_t longest_name = 25;
constexpr size_t kept_ends = 11;

TNxRect client_rect(const WindowRecord& window)
{
    RECT client;
    GetClientRect(window.native, &client);
    return {0, 0, client.right, client.bottom};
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

DbryDocWindow::DbryDocWindow(WindowRecord* window, canvas& document, bool is_pad)
    : DbryView(client_rect(*window)),
      m_window(window),
      m_document(document),
      m_record(std::make_unique<WindowKindRec>())
{
    install_window_kind_procs(*m_record, kDocumentWindowKind);
    attach_window(*m_record, window);
    document.window = window;
    document.window_kind = m_record.get();
    BuildControls(is_pad);
    m_shell_procedure = TakeMessages();
}

DbryDocWindow::~DbryDocWindow()
{
    SetWindowLong(m_window->native, GWL_WNDPROC, intptr_t(m_shell_procedure));
    m_children.clear(); // their native windows stand inside this one
    m_document.window = nullptr;
    m_document.window_kind = nullptr;
    detach_window(*m_record);
    DisposeWindow(m_window);
}

void DbryDocWindow::BuildControls(bool is_pad)
{
    constexpr ViewAnchors stretched = {FollowedEdges::Both, FollowedEdges::Both};
    const ViewMargins margins = view_margins(is_pad);
    const int right = m_rect.right - margins.right, bottom = m_rect.bottom - margins.bottom;
    const TNxRect picture = {margins.left, margins.top, right - scroll_bar_width, bottom - scroll_bar_width};
    m_edit_area = AddChild(std::make_unique<DbryEditArea>(picture, m_document, m_window, is_pad), stretched);
    m_vertical_scroll_bar = AddChild(
        std::make_unique<DbryDocScrollBar>(TNxRect(right - scroll_bar_width, margins.top, right + 1, bottom - 14)),
        {FollowedEdges::Last, FollowedEdges::Both});
    const int controls_end = is_pad ? margins.left : BuildDocumentControls(bottom);
    m_horizontal_scroll_bar = AddChild(
        std::make_unique<DbryDocScrollBar>(TNxRect(controls_end, bottom - scroll_bar_width, right - 14, bottom + 1)),
        {FollowedEdges::Both, FollowedEdges::Last});
    AddChild(std::make_unique<DbryDocSizeBox>(
                 TNxRect(m_rect.right - 14, m_rect.bottom - 15, m_rect.right + 1, m_rect.bottom + 1)),
             {FollowedEdges::Last, FollowedEdges::Last});
}

// Below the picture, in front of the scroll bar; answers where they end.
int DbryDocWindow::BuildDocumentControls(int bottom)
{
    constexpr int button_width = 20, zoom_box_width = 170;
    constexpr ViewAnchors at_bottom = {FollowedEdges::First, FollowedEdges::Last};
    const int top = bottom - scroll_bar_width;
    int left = 0;
    for (const DocumentCommand& command : document_commands()) {
        AddChild(std::make_unique<DbryDocButton>(TNxRect(left, top, left + button_width, bottom), command), at_bottom);
        left += button_width;
    }
    m_zoom_box =
        AddChild(std::make_unique<DbryDocScaleSlider>(TNxRect(left, top, left + zoom_box_width, bottom)), at_bottom);
    return left + zoom_box_width;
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
    m_controls_shown = show;
    const ViewMargins margins = view_margins(m_edit_area->IsBrushCreatorPad());
    const int bar = show ? scroll_bar_width : 0;
    const TNxRect& now = m_edit_area->GetRect();
    if (m_edit_area->Resize(m_rect.right - margins.right - bar - now.right,
                            m_rect.bottom - margins.bottom - bar - now.bottom, true, true)) {
        LayoutEditArea();
        redraw_edit_area(*m_edit_area);
    }
    Invalidate();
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

void DbryDocWindow::UpdateTitle()
{
    std::wstring title;
    get_ind_string_w(title, title_texts, 1);
    const auto percent = int((int64_t(m_document.view_state.zoom) + 8) * 100 >> 16);
    replace_text(title, L"{percent}", std::to_wstring(percent) + L"%");
    replace_text(title, L"{name}", shortened_in_the_middle(m_document.file_name.GetWide()));
    SetWindowTextW(m_window->native, title);
    if (m_zoom_box)
        m_zoom_box->Invalidate();
}

void DbryDocWindow::Activate(bool on)
{
    if (on) {
        m_edit_area->StartIdleTimer();
        if (m_edit_area != get_current_edit_area())
            set_current_picture(&m_document);
    } else
        Tools::current_tool().HideFeedback(*m_edit_area, false);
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
