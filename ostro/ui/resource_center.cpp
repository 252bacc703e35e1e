#include "ostro/ui/resource_center.h"

#include "ostro/store/xml_files.h"
#include "ostro/util/utilities.h"
#include "platform/toolbox/text.h"
#include "platform/windows/messages.h"
#include "platform/windows/window.h"

#include <algorithm>
#include <array>
#include <sstream>

namespace
{

std::string trimmed(const std::string& text)
{
    const size_t start = text.find_first_not_of(" \t\r\n");
    return start == text.npos ? std::string() : text.substr(start, text.find_last_not_of(" \t\r\n") - start + 1);
}

std::vector<std::string> items_between_bars(const std::string& text)
{
    std::vector<std::string> items(1);
    for (const char character : text)
        if (character == '|')
            items.emplace_back();
        else
            items.back() += character;
    return items;
}

// An XML document with copies of all messages.
std::wstring xml_of(const MVXHESK::MessageList& messages)
{
    pugi::xml_document document;
    pugi::xml_node root = document.append_child("messages");
    for (const pugi::xml_node message : messages)
        root.append_copy(message);
    std::ostringstream text;
    document.print(text, "", pugi::format_raw);
    return utf8_to_wide(text.str());
}

} // namespace

bool CResourceCenterData::LoadConfiguration(const std::wstring& path)
{
    pugi::xml_document document;
    if (!FileExists(path) || !LoadXmlFile(document, path))
        return false;
    for (const pugi::xml_node datum : document.child("rc_datas").children("rc_data"))
        if (const std::string name = GetAttributeText(datum, "name"); !name.empty())
            m_properties[name] = GetAttributeText(datum, "value");
    return true;
}

void CResourceCenterData::ParseProperties(const std::string& text)
{
    static constexpr std::array names{"subtypelevel1", "subtypelevel2", "msgid"};
    const std::vector<std::string> items = items_between_bars(text);
    const bool named = text.find('=') != text.npos;
    for (size_t i = 0; i < items.size(); ++i) {
        const size_t equals = items[i].find('=');
        std::string name = named ? items[i].substr(0, equals) : i < names.size() ? names[i] : "";
        std::string value = !named ? trimmed(items[i]) : equals == items[i].npos ? "" : items[i].substr(equals + 1);
        if (named && value.size() > 1 && value.front() == '"' && value.back() == '"')
            value = value.substr(1, value.size() - 2);
        if (!name.empty() && (named || !value.empty()))
            m_properties[name] = value;
    }
}

std::string CResourceCenterData::GetProperty(const std::string& name) const
{
    const auto found = m_properties.find(name);
    return found == m_properties.end() ? std::string() : found->second;
}

std::string CResourceCenterData::ToXML() const
{
    std::string xml = "<rc_datas>";
    for (const auto& [name, value] : m_properties)
        xml += "<rc_data name=\"" + name + "\" value=\"" + value + "\" />";
    return xml + "</rc_datas>";
}

CResourceCenterWnd::CResourceCenterWnd(CMessagingSystem& system, HWND owner, SIZE page, const CResourceCenterData& data)
    : WDIMsgUXDlg(system, owner, SIZE{page.cx > 0 ? page.cx : 770, page.cy > 0 ? page.cy : 650}),
      m_script(system, *this)
{
    SetPage(std::make_unique<CResourceCenterPage>(system, *this));
    DefineFunction(L"GetRCProperties", [&data](const std::wstring&) {
        pugi::xml_document properties;
        const std::string xml = data.ToXML();
        return LoadXmlText(properties, xml) ? utf8_to_wide(xml) : std::wstring();
    });
    DefineFunction(L"GetRCMessages", [this, &data](const std::wstring& all) {
        return xml_of(m_system.SelectMessages(all == L"true" ? "" : data.GetProperty("subtypelevel1")));
    });
    DefineFunction(L"StartRCMoveWindow", [this](const std::wstring&) {
        StartMoveWindow();
        return std::wstring();
    });
}

bool CResourceCenterWnd::OnInitDialog()
{
    if (!NavigateTo(m_address))
        return false;
    const HWND window = GetHwnd();
    SetWindowLong(window, GWL_STYLE, GetWindowLong(window, GWL_STYLE) & ~intptr_t(WS_CAPTION));
    SetWindowPos(window, nullptr, 0, 0, 0, 0, SWP_NOSIZE | SWP_NOMOVE | SWP_NOZORDER | SWP_FRAMECHANGED);
    return true;
}

void CResourceCenterWnd::OnDocumentComplete(const std::wstring& address)
{
    CHeskHTMLDialog::OnDocumentComplete(address);
    m_script.Fill();
}

bool CResourceCenterWnd::OnBeforeNavigate2(const std::wstring& address)
{
    return m_script.TakeAddress(address) || CHeskHTMLDialog::OnBeforeNavigate2(address);
}

void CResourceCenterWnd::StartMoveWindow()
{
    SendMessage(GetHwnd(), WM_SYSCOMMAND, SC_MOVE, 0);
}

bool CResourceCenterPage::ProcessCommand(const CHeskCommand& command)
{
    if (command.kind == CHeskCommand::kCheckForUpdates)
        m_system.CheckForUpdates();
    else if (command.kind == CHeskCommand::kMoveWindow)
        m_window.StartMoveWindow();
    else
        return CHeskMessagePage::ProcessCommand(command);
    return true;
}
