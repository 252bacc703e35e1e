#include "tavolin/base/messages/messaging.h"

#include "nxcore/strings/wide_string.h"
#include "platform/settings/registry.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/content/resource_folders.h"
#include "tavolin/base/texts/language.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/upcalls/interface_state.h"

namespace
{

constexpr wchar_t product_key[] = L"SOFTWARE\\Mivex\\Tavolin\\1.0";
constexpr wchar_t texts_library[] = L"HeskDataIntl.dll";

std::unique_ptr<Mivex::Ostro::IBridge>& bridge()
{
    static std::unique_ptr<Mivex::Ostro::IBridge> only;
    return only;
}

// The folder with the service's texts in the painter's language.
std::wstring texts_folder()
{
    TNxStringUTF8 path;
    if (!find_localized_resource(texts_library, path))
        return resource_root() + L"EN/";
    const std::wstring library = path;
    return library.substr(0, library.rfind(L'/', library.size() - 2) + 1);
}

} // namespace

bool start_messaging()
{
    Mivex::Ostro::BridgeInitInfo info;
    info.application_folder = GetContentsManager().GetFolderPath(FolderKind::Program);
    info.data_library_name = texts_library;
    info.data_library_folder = texts_folder();
    info.language_code = utf8_to_w(get_ui_language());
    info.registry_key = product_key;
    info.product_name = L"Tavolin";
    info.resource_library_name = resource_root().substr(info.application_folder.size()) + L"ATHeskNLR.dll";
    info.product_id = L"AP01";
    info.second_product_id = L"AT01";
    const ModalMenuBar menus; // grey, when a message comes at once
    bridge() = OstroCreateBridge();
    if (bridge() && bridge()->Init(info) != 0)
        bridge().reset();
    return true;
}

Mivex::Ostro::IBridge* messaging_bridge()
{
    return bridge().get();
}

void end_messaging(bool quit)
{
    if (bridge() && quit)
        bridge()->Shutdown();
    bridge().reset();
}

bool has_message_server()
{
    const auto settings = SettingsKey::Open(HKEY_LOCAL_MACHINE, product_key);
    return bridge() && settings && !settings->ReadText(L"MessageServerURL").value_or(std::wstring()).empty();
}

bool painter_wants_messages()
{
    return bridge() && bridge()->IsCommunicationOptedIn();
}

void set_painter_wants_messages(bool wants)
{
    if (bridge() && !bridge()->SetCommunicationOptIn(wants))
        message_box_by_key("Messages Choice Not Kept");
}

bool painter_agrees_to_messages()
{
    constexpr int yes = 2;
    return message_box_by_key("Messages Consent", MessageBoxType::NoYes) == yes;
}

void choose_messages(bool wants)
{
    if (!wants || painter_agrees_to_messages())
        set_painter_wants_messages(wants);
}
