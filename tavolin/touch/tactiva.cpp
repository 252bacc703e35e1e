#include "tavolin/touch/tactiva.h"

#include "platform/screen/screen.h"
#include "platform/settings/folders.h"
#include "platform/toolbox/paths.h"
#include "platform/windows/messages.h"
#include "tavolin/base/binding/source_registry.h"
#include "tavolin/base/content/features.h"
#include "tavolin/base/content/program_version.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/base/windows/program_windows.h"
#include "tavolin/cloning/auto_painting.h"
#include "tavolin/cloning/auto_painting_palette.h"
#include "tavolin/commands/document_commands.h"
#include "tavolin/document/automatic_names.h"
#include "tavolin/document/canvas.h"
#include "tavolin/framework/core/item_factory.h"
#include "tavolin/framework/core/layout_loader.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/io/document_saving.h"
#include "tavolin/painting/painting_run.h"
#include "tavolin/sketchbook/sketchbook.h"
#include "tavolin/touch/tactiva_dialogs.h"
#include "tavolin/undo/memory_shortage.h"
#include "tavolin/undo/undo_commands.h"
#include "tavolin/upcalls/brush_feedback.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/upcalls/document_windows.h"
#include "tavolin/upcalls/interface_state.h"
#include "tavolin/upcalls/palettes.h"
#include "tavolin/upcalls/quitting.h"
#include "tavolin/views/closing_question.h"

#include <fstream>
#include <iterator>
#include <utility>

namespace
{

// The shell knows its orders by these names.
enum ShellMessage { kActivate, kShellHidden, kResume, kSaveRequest, kShellShown };
constexpr const wchar_t* shell_messages[] = {
    L"6d1f4d0e-1c52-4f1b-9a9f-0e7a4d3b6c21", L"b0c3a7de-52e4-4b7e-8f65-2f1d90c4e7a2",
    L"3e8b65f1-94c7-4a0d-b3d2-71c5ee08d9f3", L"f47a92c8-0b6d-4e35-a1f8-c92d3e5b7064",
    L"89d20e5b-e7f3-4c96-8d1a-5ab4f60c7e15"};

constexpr double large_ratio = 0.9, home_ratio = 0.67; // of the screen's width

DataBinding::TypedDataSource<bool>* panels_source()
{
    return DataBinding::find_source<bool>("show-hide-panels");
}

// Painting after a photograph has its own layouts.
bool paints_from_photograph()
{
    const canvas* const document = current_document();
    return PaintingRun::Current() || current_tool_kind() == ToolKind::Cloner ||
           (document && document->source_file_name.Length() > 0);
}

std::wstring shell_text(const wchar_t* key)
{
    return StringTable::Instance().Lookup(L"Tactiva", key);
}

void write_view_mode_request(int32_t mode)
{
    std::wstring path = user_folder(FolderId::local_data);
    if (path.empty())
        return;
    path += shell_text(L"ViewMode_Request_Path");
    for (wchar_t& letter : path)
        letter = letter == L'\\' ? L'/' : letter;
    const std::wstring action = shell_text(mode == CTactiva::kHome ? L"ViewMode_Home_GUID" : L"ViewMode_Large_GUID");
    const std::wstring text =
        L"\uFEFF<?xml version=\"1.0\" encoding=\"utf-16\"?>\n<Request>\n\t<Action>" + action + L"</Action>\n</Request>";
    std::ofstream file(to_path(path), std::ios::binary);
    for (const wchar_t letter : text)
        file.put(char(letter & 0xFF)).put(char(letter >> 8 & 0xFF));
}

} // namespace

CTactiva& get_tactiva()
{
    static auto& tactiva = *new CTactiva; // until the exit; its sources take their leave before
    return tactiva;
}

bool touch_mode_is_on()
{
    return feature_enabled("Chromeless-Mode");
}

bool has_place_in_file(const canvas* document)
{
    return Drafton::is_sketchbook_page(document) || (document && document->frame_of);
}

CTactiva::CTactiva()
{
    FollowPanels();
}

// A shell creates it before there are panels.
void CTactiva::FollowPanels()
{
    DataBinding::IDataSource* const panels = panels_source();
    if (GetSource() || !panels)
        return;
    SetSource(panels);
    panels->AddListener(this, false);
}

CTactiva::~CTactiva() = default;

void CTactiva::OnDataChanged(DataBinding::IDataSource*)
{
    if (!m_dialog)
        ShowMixerLikePanels();
}

void CTactiva::ShowMixerLikePanels()
{
    if (const auto* const panels = panels_source())
        m_show_mixer.SetValue(panels->GetValue());
}

void CTactiva::UpdateLargeValid()
{
    m_large_valid.SetValue(m_view_mode == kLarge || current_document());
}

// --- The shell

bool CTactiva::HandleShellMessage(HWND, UINT message, WPARAM, LPARAM)
{
    if (message == WM_CREATE)
        StartShellProtocol();
    else if (message == WM_MOVE || message == WM_SIZE)
        UpdateViewModeFromSize();
    else if (message == m_shell_messages[kActivate])
        Activate();
    else if (message == m_shell_messages[kResume])
        Resume();
    else if (message == m_shell_messages[kSaveRequest])
        SaveRequested();
    return false;
}

void CTactiva::StartShellProtocol()
{
    m_has_shell = StringTable::Instance().LoadResourceFile(L"Tactiva.xml", false);
    m_version.SetValue(program_version);
    for (size_t i = 0; i < std::size(shell_messages); ++i)
        m_shell_messages[i] = RegisterWindowMessageW(shell_messages[i]);
}

void CTactiva::ActivateWithoutShell()
{
    if (!m_has_shell)
        Activate();
}

void CTactiva::Activate()
{
    m_active = true;
    hide_palettes(true); // they are too small for fingers
    FollowPanels();
    SetViewMode(m_view_mode);
    if (!current_document())
        OpenGettingStartedIfIdle();
}

// Another one may open with the same event.
void CTactiva::DocumentClosed()
{
    run_after_event([this] {
        if (m_active && !current_document() && !is_quitting())
            OpenGettingStartedIfIdle();
    });
}

void CTactiva::Resume()
{
    if (m_dialog && !m_dialog->KeepsLayout()) {
        m_dialog->UnloadLayout(); // it comes back in the size that the window has now
        if (!m_dialog->Show())
            CloseDialog();
    }
    if (!current_document())
        OpenGettingStartedIfIdle();
}

// Painting that goes on by itself ends when there is an order.
void CTactiva::SaveRequested()
{
    canvas* const document = current_document();
    if (!document || has_place_in_file(document))
        return save_command();
    EnsureDocumentLocation(*document);
    Save(*document);
}

void CTactiva::UpdateViewModeFromSize()
{
    if (!m_active)
        return;
    const float ratio =
        float(screen_size().cx) / float(display_size().cx); // the main window fills the program's screen
    const bool is_large = IsZoomed(program_windows().main) || ratio > float(large_ratio); // on one of the monitors
    const int32_t mode = is_large ? kLarge : ratio > float(home_ratio) ? kHome : kSmall;
    if (mode != m_view_mode)
        SetViewMode(mode);
    if (current_document())
        refresh_all_document_windows();
    else
        InvalidateRect(program_windows().client, nullptr, true);
    Framework::ItemFactory::Instance().BroadcastNotification("application-refresh");
}

void CTactiva::RequestViewMode(int32_t mode)
{
    if (mode == kEndProgram) {
        PostMessage(program_windows().main, WM_CLOSE, 0, 0);
    } else if (mode == m_view_mode) {
        return;
    } else if (m_has_shell) {
        write_view_mode_request(mode);
    } else if (mode == kLarge) {
        ShowWindow(program_windows().main, SW_SHOWMAXIMIZED);
    } else {
        const SIZE all = display_size();
        ask_for_screen_size({int32_t(all.cx * (large_ratio + home_ratio) / 2), all.cy});
    }
}

// --- The layouts

std::wstring CTactiva::GetLayoutFolder() const
{
    return m_view_mode == kLarge ? L"Large/" : paints_from_photograph() ? L"Wide/PP/" : L"Wide/DP/";
}

void CTactiva::SetViewMode(int32_t mode)
{
    m_view_mode = mode;
    destroy_top_level_elements();
    reload_layouts();
    arrange_palette_windows();
    UpdateLargeValid();
    if (mode != kLarge && !paints_from_photograph() && current_tool_kind() != ToolKind::Brush)
        new_tool(ToolKind::Brush);
}

void CTactiva::OnLayoutsReloaded()
{
    SetObjectsShortValue(objects::freehand, !is_brush_line_mode(), false);
    SetObjectsShortValue(objects::current_tool, int16_t(int(current_tool_kind()) - 1), false);
    refresh_auto_painting_controls();
    if (!m_dialog)
        return;
    Framework::ItemFactory::Instance().BroadcastNotification("show-modal");
    m_dialog->SendCloseModal();
}

// --- Painting by itself

bool CTactiva::StartAutoPaintingLater()
{
    if (PaintingRun::Current() || m_starts_painting)
        return false;
    const canvas* const photograph = current_document();
    if (!photograph || (!photograph->modified && !photograph->from_file)) {
        touch_open_command(); // there is nothing to paint from
        return true;
    }
    m_starts_painting = true;
    run_after_event([this] {
        if (canvas* const document = current_document(); document && confirm_close_document(*document))
            paint_automatically();
        m_starts_painting = false;
    });
    return true;
}

// The run has ended with the press on the close button. What it left half done goes, too.
bool CTactiva::StopAutoPaintingForQuit()
{
    if (PaintingRun::TakeEndByClosing())
        undo_last(true);
    return true;
}

// --- The dialogs

CTactiva::CTactivaDialog* CTactiva::ShowDialog(std::unique_ptr<CTactivaDialog> dialog)
{
    CloseDialog();
    set_menu_bar_modal(true);
    m_show_mixer.SetValue(false);
    m_dialog = std::move(dialog);
    try {
        if (!m_dialog->Show())
            CloseDialog();
    } catch (const std::exception&) { // else the menus would stay shut
        CloseDialog();
        throw;
    }
    return m_dialog.get();
}

void CTactiva::CloseDialog()
{
    if (!m_dialog)
        return;
    const std::unique_ptr<CTactivaDialog> closed = std::move(m_dialog);
    closed->UnloadLayout();
    set_menu_bar_modal(false);
    ShowMixerLikePanels();
    UpdateLargeValid();
}

void CTactiva::MakeWayForFile()
{
    if (!current_document() || dynamic_cast<CGettingStartedDialog*>(m_dialog.get())) // also over a picture
        CloseDialog();
}

CTactiva::CTactivaDialog* CTactiva::OpenGettingStartedIfIdle()
{
    UpdateLargeValid();
    return m_dialog ? m_dialog.get() : Open<CGettingStartedDialog>();
}

// --- Saving

void CTactiva::Save(canvas& document)
{
    if (SaveOrAskForPlace([&document] { return save_document(&document); }))
        document_was_saved(document);
}

bool CTactiva::SaveOrAskForPlace(const std::function<bool()>& save)
{
    bool saved = false;
    run_event_within_memory([&] { saved = save(); });
    if (!saved)
        AskForPlace();
    return saved;
}

void CTactiva::AskForPlace()
{
    run_after_event([this] { // what closes a document may be a page itself
        const canvas* const document = current_document();
        if (document && !has_place_in_file(document)) // there is no way up from the document's folder
            Open<CSaveDialog>(user_folder(FolderId::pictures) + L'/');
    });
}
