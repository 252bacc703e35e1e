#include "tavolin/touch/tactiva_dialogs.h"

#include "nxcore/strings/wide_string.h"
#include "platform/drawing/graphics.h"
#include "platform/settings/folders.h"
#include "platform/toolbox/paths.h"
#include "platform/windows/messages.h"
#include "tavolin/base/content/application_defaults.h"
#include "tavolin/base/content/resource_folders.h"
#include "tavolin/base/files/eps_options.h"
#include "tavolin/base/files/file_type_table.h"
#include "tavolin/base/files/gif_options.h"
#include "tavolin/base/texts/filled_text.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/commands/document_commands.h"
#include "tavolin/document/automatic_names.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/save_format.h"
#include "tavolin/framework/core/item_factory.h"
#include "tavolin/framework/core/layout_loader.h"
#include "tavolin/framework/core/window_areas.h"
#include "tavolin/io/document_identity.h"
#include "tavolin/io/document_opening.h"
#include "tavolin/io/document_saving.h"
#include "tavolin/io/formats/jpeg_options.h"
#include "tavolin/io/recent_documents.h"
#include "tavolin/upcalls/document_windows.h"

#include <charconv>
#include <filesystem>
#include <utility>

namespace
{

constexpr UINT delete_message = WM_USER + 600; // a palette that gets it deletes itself
constexpr int recent_entries = 3;

// A type that the painter names himself is for others, whose programs cannot open the usual one.
std::wstring name_with_type(std::wstring name)
{
    name.erase(0, name.find_first_not_of(L'.')); // no list shows hidden files
    if (name.empty())
        name = default_document_name(NextFreeDefaultNumber(1));
    const bool names_type = file_type_enabled(file_format_from_ostype(type_of_file_name(name)));
    return names_type ? name : EnsureExtension(name, true);
}

// Says where the document goes, which then has its file: Save asks for nothing.
void save_to(canvas& document, const std::wstring& path)
{
    bool saved = false;
    {
        FormerIdentity former(document);
        document.SetFilePath(path);
        SetFormatFromName(document);
        DocumentSaveFormat& format = save_format_of(document);
        format.jpeg = jpeg_options();
        format.gif = gif_options();
        format.eps = eps_options();
        format.file = {}; // whoever replaces it has agreed
        document.from_file = true;
        saved = get_tactiva().SaveOrAskForPlace([&document] { return save_document(&document); });
        former.returns = !saved;
    }
    if (saved)
        document_was_saved(document);
}

} // namespace

// --- What they have in common

CTactiva::CTactivaDialog::CTactivaDialog(CTactiva& tactiva)
    : m_tactiva(tactiva),
      m_action("onActionClick", *this, &CTactivaDialog::HandleAction),
      m_closed("onClosed", *this, &CTactivaDialog::TakeClosed)
{
}

CTactiva::CTactivaDialog::~CTactivaDialog() = default;

Framework::Object* CTactiva::CTactivaDialog::LoadLayout(const std::wstring& name)
{
    TNxStringUTF8 path;
    const std::wstring file = name.ends_with(L".xml") ? name : name + L".xml";
    if (!m_layout && find_resource_folder(L"Framework/Dialogs/" + file, path))
        m_layout = load_layout_file(path, nullptr);
    if (m_layout)
        m_layout->Show();
    return m_layout;
}

void CTactiva::CTactivaDialog::UnloadLayout()
{
    if (Framework::Object* const layout = std::exchange(m_layout, nullptr))
        Framework::delete_element_later(layout);
}

// Its palette ends by itself, and tells.
void CTactiva::CTactivaDialog::HandleAction(intptr_t sender)
{
    if (const auto* const element = DataBinding::event_sender<Framework::Object>(sender))
        m_action_id = element->GetId();
    if (m_layout)
        PostMessage(m_layout->GetWindow(), delete_message, 0, 0);
}

// One that was unloaded goes later, when another may be there.
void CTactiva::CTactivaDialog::TakeClosed(intptr_t sender)
{
    if (DataBinding::event_sender<Framework::Object>(sender) == m_layout)
        HandleClosed();
}

// The palette is in its destructor: what follows waits until it is gone.
void CTactiva::CTactivaDialog::HandleClosed()
{
    if (!std::exchange(m_layout, nullptr))
        return;
    run_after_event([this, &tactiva = m_tactiva] {
        if (tactiva.IsOpen(this))
            HandleResult(std::string(GetActionId()));
    });
}

bool CTactiva::CTactivaDialog::ReturnsToGettingStarted() const
{
    return m_returns || !current_document();
}

void CTactiva::CTactivaDialog::SendCloseModal()
{
    if (m_layout)
        m_layout->Notify("close-modal");
}

// --- Getting started

std::wstring fitted_title(const std::wstring& title, int width, int pixel_limit, int limit)
{
    const int letters = int(title.size());
    const int fitting =
        width <= pixel_limit ? limit : std::min(limit, int(float(pixel_limit) / float(width) * float(letters)));
    if (letters <= fitting)
        return title;
    if (fitting <= 3)
        return title.substr(0, size_t(std::max(fitting, 0)));
    const auto end = size_t(fitting - 3) / 2;
    return title.substr(0, size_t(fitting - 3) - end) + L"..." + title.substr(title.size() - end);
}

Framework::Object* CGettingStartedDialog::Show()
{
    const ApplicationDefaults& defaults = ApplicationDefaults::Instance();
    const auto recent = recent_documents();
    m_entries.clear();
    for (size_t i = 0; i < recent_entries; ++i) {
        const bool exists = i < recent.size();
        const std::wstring title = exists ? recent[i].title : L"";
        const std::string name = "getting-started-mru" + std::to_string(i + 1);
        const std::wstring fitted = fitted_title(title, int(measure_text(title, NativeFont()).cx),
                                                 defaults.GetInt("Maximum-MRU-Pixel-Length", 180),
                                                 defaults.GetInt("Maximum-MRU-Name-Length", 25));
        m_entries.push_back(std::make_unique<Entry>(name, fitted, exists));
    }
    return LoadLayout(L"Getting Started Dialog");
}

void CGettingStartedDialog::HandleResult(const std::string& id)
{
    CTactiva& tactiva = m_tactiva;
    Close();
    if (id == "idPhotoPainting" || id == "idOpen") {
        tactiva.RequestViewMode(CTactiva::kLarge);
        if (auto* const dialog = tactiva.Open<COpenDialog>())
            dialog->SetReturnToGettingStarted(true);
    } else if (id == "idDrawing") {
        if (!close_other_documents(nullptr))
            return;
        const ApplicationDefaults& defaults = ApplicationDefaults::Instance();
        const Utility::Bounds room = get_main_client_rect();
        NewDocument drawing;
        drawing.width = int(float(room.width) * defaults.GetFloat("New-Document-Scale-Width", 0.8f));
        drawing.height = int(float(room.height) * defaults.GetFloat("New-Document-Scale-Height", 0.8f));
        open_new_document(drawing);
    } else if (id.find("idMRU") != id.npos) {
        size_t number = 0;
        std::from_chars(id.data() + id.rfind('.') + 1, id.data() + id.size(), number);
        if (number >= 1 && number <= recent_documents().size())
            open_recent(recent_documents()[number - 1]);
    } else if (id == "idClose" && !current_document()) {
        tactiva.RequestViewMode(CTactiva::kEndProgram);
    }
    if (!current_document() && id != "idClose")
        tactiva.OpenGettingStartedIfIdle(); // what was chosen did not open
}

// --- Files

void COpenDialog::HandleResult(const std::string& id)
{
    CTactiva& tactiva = m_tactiva;
    const std::wstring path = m_folder.GetValue() + m_name.GetValue();
    if (id == "idOpen" || id == "idFileBrowser")
        open_document_by_path(path);
    const bool returns = ReturnsToGettingStarted();
    Close();
    if (returns && (id == "idCancel" || !current_document()))
        tactiva.OpenGettingStartedIfIdle();
}

Framework::Object* CSaveDialog::Show()
{
    canvas* const document = current_document();
    if (!document)
        return nullptr;
    const TNxStringUTF8 name = document->file_name;
    NormalizeDocumentName(*document);
    const std::wstring folder = m_first_folder.empty() ? document->folder.GetWide() : m_first_folder;
    m_folder.SetValue(folder.empty() ? user_folder(FolderId::pictures) + L'/' : folder);
    m_name.SetValue(m_first_folder.empty() ? document->file_name.GetWide()
                                           : free_name(m_folder.GetValue(), document->file_name));
    document->SetFileName(name); // the other one is only proposed
    return LoadLayout(L"File Save Dialog");
}

void CSaveDialog::HandleResult(const std::string& id)
{
    CTactiva& tactiva = m_tactiva;
    const std::wstring path = m_folder.GetValue() + name_with_type(m_name.GetValue());
    tactiva.pending_save_path = path;
    Close();
    canvas* const document = current_document();
    if (!document || (id != "idSave" && id != "idFileBrowser"))
        return;
    std::error_code error;
    if (std::filesystem::exists(to_path(path), error))
        tactiva.Open<CReplaceDialog>();
    else
        save_to(*document, path);
}

Framework::Object* CReplaceDialog::Show()
{
    const std::wstring name = TNxStringUTF8(m_tactiva.pending_save_path).GetFileNameFromPathName();
    m_caption.SetValue(filled_text(StringTable::Instance().Lookup(L"Replace", L"Message"), {name}));
    return LoadLayout(L"Replace");
}

void CReplaceDialog::HandleResult(const std::string& id)
{
    CTactiva& tactiva = m_tactiva;
    Close();
    canvas* const document = current_document();
    if (document && id == "idReplace")
        save_to(*document, tactiva.pending_save_path);
    else
        tactiva.Open<CSaveDialog>(TNxStringUTF8(tactiva.pending_save_path).GetPathFromPathName().GetWide());
}

void CRevertDialog::HandleResult(const std::string& id)
{
    Close();
    if (id == "idRevert")
        revert_to_saved(); // the dialog itself was the question
}

// --- Commands

void touch_open_command()
{
    if (auto* const dialog = get_tactiva().Open<COpenDialog>())
        dialog->SetReturnToGettingStarted(false);
}

void touch_save_command()
{
    canvas* const document = current_document();
    if (!document)
        return;
    if (has_place_in_file(document))
        return save_command();
    if (!document->from_file)
        return touch_save_as_command();
    NormalizeDocumentName(*document);
    SetFormatFromName(*document);
    get_tactiva().Save(*document);
}

void touch_save_as_command()
{
    if (has_place_in_file(current_document()))
        save_as_command();
    else
        get_tactiva().Open<CSaveDialog>();
}

void touch_revert_command()
{
    get_tactiva().Open<CRevertDialog>();
}

void touch_about_command()
{
    get_tactiva().Open<CAboutDialog>();
}
