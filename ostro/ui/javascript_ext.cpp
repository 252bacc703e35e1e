#include "ostro/ui/javascript_ext.h"

#include "ostro/bridge/messaging_system.h"
#include "ostro/exchange/page_content.h"
#include "ostro/store/xml_files.h"
#include "ostro/ui/html_dialog.h"
#include "ostro/ui/message_dialogs.h"
#include "ostro/ui/page_commands.h"
#include "ostro/util/utilities.h"
#include "platform/toolbox/paths.h"

#include <algorithm>
#include <fstream>
#include <sstream>

namespace
{

constexpr std::wstring_view kMessageScheme = L"message:";
constexpr uint32_t kRotation = 10'000;     // milliseconds
constexpr size_t kLongestPage = 128 << 10; // bytes; it is cleaned while the painter waits, and has its pictures beside

std::wstring escaped(const std::string& text)
{
    std::wstring html;
    for (const wchar_t character : utf8_to_wide(text))
        html += character == L'<'   ? L"&lt;"
                : character == L'&' ? L"&amp;"
                : character == L'"' ? L"&quot;"
                                    : std::wstring(1, character);
    return html;
}

// Of an address such as "?msgid=42&width=300". Values stand in it as they are.
std::string query_value(const std::wstring& query, const std::string& name)
{
    std::vector<std::string> parts;
    SplitList(wide_to_utf8(query), "?&", parts);
    const auto found =
        std::ranges::find_if(parts, [&](const std::string& part) { return part.starts_with(name + "="); });
    return found == parts.end() ? std::string() : found->substr(name.size() + 1);
}

std::wstring yes_or_no(bool yes)
{
    return yes ? L"true" : L"false";
}

std::wstring xml_of(pugi::xml_node node)
{
    std::ostringstream text;
    node.print(text, "", pugi::format_raw);
    return utf8_to_wide(text.str());
}

// Of a message, its place, and what happened there.
struct Event {
    explicit Event(const std::wstring& text)
    {
        SplitList(wide_to_utf8(text), ",", parts);
        parts.resize(3);
    }
    std::vector<std::string> parts;
};

} // namespace

CJavascriptExt::CJavascriptExt(CMessagingSystem& system, CHeskHTMLDialog& dialog) : m_system(system), m_dialog(dialog)
{
    DefineFunctions();
    DefineMessageFunctions();
}

// What concerns the service as a whole.
void CJavascriptExt::DefineFunctions()
{
    m_dialog.DefineFunction(L"ShowMessagePreferenceUI", [this](const std::wstring&) {
        show_opt_in_dialog(m_system, m_dialog.GetHwnd());
        return std::wstring();
    });
    m_dialog.DefineFunction(L"ShowMessageArchive", [this](const std::wstring&) {
        if (m_system.Callback())
            m_system.Callback()->ShowArchive();
        return std::wstring();
    });
    m_dialog.DefineFunction(L"CloseWindow", [this](const std::wstring&) {
        m_dialog.CloseWindow(CHeskHTMLDialog::kProceeded);
        return std::wstring();
    });
    m_dialog.DefineFunction(L"CheckForUpdates",
                            [this](const std::wstring&) { return yes_or_no(m_system.CheckForUpdates()); });
    m_dialog.DefineFunction(L"GetOptInOutStatus", [this](const std::wstring&) {
        return utf8_to_wide(m_system.GetPolicyValue("communication_option").value_or(""));
    });
    m_dialog.DefineFunction(L"GetHighPriorityIconPath",
                            [this](const std::wstring&) { return m_system.GetHighPriorityIcon(); });
    m_dialog.DefineFunction(L"GetDownloadJobStatus",
                            [this](const std::wstring& job) { return std::to_wstring(m_system.GetJobState(job)); });
    m_dialog.DefineFunction(L"QualifyRelativePath", [this](const std::wstring& path) {
        return m_system.ResolveContentPath(wide_to_utf8(path));
    });
    m_dialog.DefineFunction(L"NotifyMessageTracking", [this](const std::wstring& text) {
        const Event event(text);
        m_system.TrackEvent(event.parts[0], utf8_to_wide(event.parts[1]), utf8_to_wide(event.parts[2]));
        return std::wstring();
    });
    m_dialog.DefineFunction(L"HasMessageBeenTracked", [this](const std::wstring& text) {
        const Event event(text);
        return yes_or_no(
            m_system.HasTrackedActivity(event.parts[0], utf8_to_wide(event.parts[1]), utf8_to_wide(event.parts[2])));
    });
}

void CJavascriptExt::DefineMessageFunctions()
{
    m_dialog.DefineFunction(L"GetCurrentMsgID", [this](const std::wstring&) { return utf8_to_wide(CurrentId()); });
    m_dialog.DefineFunction(L"GetCurrentMsgDetailURL", [this](const std::wstring&) { return ContentPath("detail"); });
    m_dialog.DefineFunction(L"GetCurrentMsgSource", [this](const std::wstring&) {
        const std::wstring detail = ContentPath("detail");
        return detail.empty() ? ContentPath("body") : detail;
    });
    m_dialog.DefineFunction(L"GetMessageIDList", [this](const std::wstring&) {
        std::string ids;
        for (const pugi::xml_node message : m_messages)
            ids += (ids.empty() ? "" : ";") + GetMessageId(message);
        return utf8_to_wide(ids);
    });
    m_dialog.DefineFunction(L"GetNextMessageID", [this](const std::wstring&) {
        Step(1);
        return utf8_to_wide(CurrentId());
    });
    m_dialog.DefineFunction(L"GetNextMessage", [this](const std::wstring&) {
        Step(1);
        return m_messages.empty() ? std::wstring() : xml_of(m_messages[m_current]);
    });
    m_dialog.DefineFunction(L"GetPreviousMessage", [this](const std::wstring&) {
        Step(-1);
        return m_messages.empty() ? std::wstring() : xml_of(m_messages[m_current]);
    });
    m_dialog.DefineFunction(L"GetMessage",
                            [this](const std::wstring& id) { return xml_of(m_system.FindMessage(wide_to_utf8(id))); });
    m_dialog.DefineFunction(L"GetMessageLocalPath", [this](const std::wstring& id) {
        return utf8_to_wide(m_system.GetMainContentAttributeById(wide_to_utf8(id), "localpath").value_or(""));
    });
    m_dialog.DefineFunction(L"OnMsgDisplayed", [this](const std::wstring& id) {
        m_system.OnMessageViewed(m_system.FindMessage(wide_to_utf8(id)));
        return std::wstring();
    });
    m_dialog.DefineFunction(L"MessageDoNotDisplay", [this](const std::wstring&) {
        m_system.SetDoNotDisplay(CurrentId());
        return std::wstring();
    });
    m_dialog.DefineFunction(L"setMsgRotation", [this](const std::wstring& rotates) {
        Rotate(rotates == L"true");
        return std::wstring();
    });
}

void CJavascriptExt::SelectMessages()
{
    const std::string id = query_value(m_dialog.Query(), "msgid");
    std::vector<std::string> ids;
    SplitList(id.empty() ? query_value(m_dialog.Query(), "MsgIDList") : id, ",", ids);
    m_current = 0;
    if (ids.empty()) {
        m_messages = m_system.GetMessages(query_value(m_dialog.Query(), "Category"), true);
        return;
    }
    m_messages = {};
    for (const std::string& wanted : ids)
        if (const pugi::xml_node message = m_system.FindMessage(wanted))
            m_messages.Add(message);
}

void CJavascriptExt::Fill()
{
    SelectMessages();
    if (m_messages.empty())
        return;
    m_dialog.View().SetInnerHTML(L"msg_none", {});
    Show(0);
    Rotate(m_dialog.View().HasElement(L"msg_rotation"));
}

void CJavascriptExt::Show(size_t index)
{
    m_current = index;
    WebView& view = m_dialog.View();
    view.SetInnerHTML(L"msg_title", escaped(GetAttributeText(m_messages[index], "title")));
    view.SetInnerHTML(m_dialog.GetIFrameElement() ? L"Content" : L"msg_body", Body());
    view.SetInnerHTML(L"msg_list", ListOfLinks());
    m_system.OnMessageViewed(m_messages[index]);
}

void CJavascriptExt::Step(int way)
{
    if (const size_t count = m_messages.size())
        Show((m_current + count + size_t(way)) % count);
}

void CJavascriptExt::Rotate(bool rotates)
{
    if (rotates && m_messages.size() > 1 && m_dialog.View().HasElement(L"msg_rotation"))
        m_rotation.Start(kRotation, [this] { Step(1); });
    else
        m_rotation.Stop();
}

bool CJavascriptExt::TakeAddress(const std::wstring& address)
{
    if (!address.starts_with(kMessageScheme))
        return false;
    const std::string id = wide_to_utf8(address.substr(kMessageScheme.size()));
    for (size_t i = 0; i < m_messages.size(); ++i)
        if (GetMessageId(m_messages[i]) == id) {
            Show(i); // the link goes with its list
            break;
        }
    return true;
}

std::string CJavascriptExt::CurrentId() const
{
    return m_messages.empty() ? std::string() : GetMessageId(m_messages[m_current]);
}

std::wstring CJavascriptExt::ContentPath(const char* type) const
{
    const std::string path =
        m_messages.empty()
            ? std::string()
            : MVXHESK::CMsgXMLHandler::GetContentAttribute(m_messages[m_current], type, "localpath").value_or("");
    return path.empty() ? std::wstring() : m_system.ResolveContentPath(path);
}

// With the pictures that lie beside it, and without anything else that it might load.
std::wstring CJavascriptExt::Body() const
{
    const std::wstring own = ContentPath("body"), path = own.empty() ? ContentPath("detail") : own;
    std::string page = GetNodeText(m_messages[m_current], "contents/content[@type='body']");
    if (!path.empty()) {
        page.resize(kLongestPage + 1);
        std::ifstream file(to_path(path), std::ios::binary);
        file.read(page.data(), std::streamsize(page.size()));
        page.resize(size_t(file.gcount()));
    }
    if (page.size() > kLongestPage)
        return {};
    const std::string base = "message://here/";
    const std::wstring folder = path.substr(0, path.rfind(L'/') + 1);
    const auto find_picture = [&](const std::string& picture) {
        const std::wstring name = picture.starts_with(base) ? utf8_to_wide(picture.substr(base.size())) : L"";
        const std::wstring found = path_below(folder, name);
        return FileExists(found) ? wide_to_utf8(found) : std::string();
    };
    return utf8_to_wide(make_page_stand_alone(page, base + "page.htm", find_picture, "UTF-8"));
}

std::wstring CJavascriptExt::ListOfLinks() const
{
    std::wstring html;
    for (size_t i = 0; i < m_messages.size(); ++i) {
        const std::wstring title = escaped(GetAttributeText(m_messages[i], "title"));
        const std::wstring id = escaped(GetMessageId(m_messages[i]));
        html += i == m_current ? L"<p><b>" + title + L"</b></p>"
                               : L"<p><a href=\"" + std::wstring(kMessageScheme) + id + L"\">" + title + L"</a></p>";
    }
    return html;
}
