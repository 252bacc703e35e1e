#include "ostro/ui/page_commands.h"

#include "ostro/exchange/auto_update.h"
#include "ostro/ui/browser.h"
#include "ostro/ui/message_dialogs.h"
#include "ostro/util/utilities.h"
#include "platform/toolbox/text.h"
#include "platform/windows/dialogs.h"
#include "platform/windows/messages.h"

#include <algorithm>
#include <curl/curl.h>
#include <cwchar>
#include <future>
#include <strings.h>

namespace
{

constexpr std::wstring_view kScheme = L"heskcmd://";

// In the order of their kinds. One that begins like a longer one is told apart by what follows it.
constexpr const wchar_t* kNames[] = {
    L"Browse",  L"Cancel",          L"Continue",         L"StoreParam", L"SetCookie",
    L"Connect", L"FullBrowse",      L"ShowMsgDetail",    L"DIM",        L"LaunchMsgPrivacyDialog",
    L"opendoc", L"CheckForUpdates", L"StartRCMoveWindow"};

enum Text : uint32_t { kNotReached = 12, kReallyClose = 58 };

bool starts_with_word(std::wstring_view text, std::wstring_view word)
{
    return text.size() >= word.size() &&
           std::ranges::equal(text.substr(0, word.size()), word, {}, lower_case, lower_case);
}

std::wstring unescaped(const std::wstring& text)
{
    const std::string utf8 = wide_to_utf8(text);
    int length = 0;
    const std::unique_ptr<char, decltype(&curl_free)> plain(
        curl_easy_unescape(nullptr, utf8.c_str(), int(utf8.size()), &length), curl_free);
    return plain ? utf8_to_wide(std::string_view(plain.get(), size_t(length))) : std::wstring();
}

// "a=1&b='2&3'". A part without "=" ends them.
std::map<std::wstring, std::wstring> parse_parameters(std::wstring_view rest)
{
    std::map<std::wstring, std::wstring> parameters;
    const auto skip = [&](size_t count) { rest.remove_prefix(std::min(count, rest.size())); };
    while (!rest.empty()) {
        const size_t equals = rest.find(L'=');
        if (equals == rest.npos || rest.substr(0, equals).find(L'&') != rest.npos)
            break;
        const std::wstring name(rest.substr(0, equals));
        skip(equals + 1);
        const bool quoted = rest.starts_with(L'"') || rest.starts_with(L'\'');
        const wchar_t end = quoted ? rest[0] : L'&';
        skip(quoted);
        const size_t length = std::min(rest.find(end), rest.size());
        parameters[unescaped(name)] = unescaped(std::wstring(rest.substr(0, length)));
        skip(length + 1 + quoted); // and what parts it from the next one
    }
    return parameters;
}

// Waits for the answer, while windows go on drawing themselves.
bool is_reachable(CMessagingSystem& system, const std::string& address)
{
    using namespace std::chrono_literals;
    const std::optional<Permit> permit = may_contact(Purpose::clicked_page, {}, address);
    if (!permit)
        return false;
    const WHeskWaitCursor wait;
    std::future<bool> answer = std::async(std::launch::async, [&] {
        return system.Core()->GetUIService()->IsInternetConnected(system.Client(), *permit, permit->Address());
    });
    while (answer.wait_for(20ms) != std::future_status::ready) {
        MSG message;
        while (PeekMessage(&message, nullptr, WM_PAINT, WM_PAINT, PM_REMOVE))
            DispatchMessage(&message);
    }
    return answer.get();
}

} // namespace

CHeskCommand CHeskCommand::Parse(const std::wstring& address, const std::wstring& location)
{
    CHeskCommand command;
    command.location = location;
    const std::wstring whole = starts_with_word(address, L"heskcmd") ? unescaped(address) : std::wstring();
    if (!starts_with_word(whole, kScheme))
        return command;
    command.kind = kUnknown;
    std::wstring_view rest = std::wstring_view(whole).substr(kScheme.size());
    for (size_t kind = 0; kind < std::size(kNames); ++kind) {
        const size_t length = std::wcslen(kNames[kind]);
        if (!starts_with_word(rest, kNames[kind]) ||
            (rest.size() > length && rest[length] != L'/' && rest[length] != L'?'))
            continue;
        command.kind = Kind(kind);
        rest.remove_prefix(length);
        if (rest.starts_with(L'/'))
            rest.remove_prefix(1);
        if (rest.starts_with(L'?')) {
            command.query = rest.substr(1);
            command.parameters = parse_parameters(command.query);
        }
        break;
    }
    return command;
}

std::wstring CHeskCommand::Parameter(const std::wstring& name) const
{
    const auto found = parameters.find(name);
    return found == parameters.end() ? std::wstring() : found->second;
}

bool CHeskCommand::IsRefused(const std::wstring& parameter) const
{
    const std::string value = wide_to_utf8(Parameter(parameter));
    return strcasecmp(value.c_str(), "no") == 0 || strcasecmp(value.c_str(), "false") == 0;
}

const wchar_t* CHeskCommand::Name() const
{
    return kind >= 0 ? kNames[kind] : L"";
}

bool CHeskPage::OnBeforeNavigate2(const std::wstring& address, const std::wstring& location)
{
    const CHeskCommand command = CHeskCommand::Parse(address, location);
    if (command.kind >= 0)
        ProcessCommand(command);
    return command.kind != CHeskCommand::kNoCommand;
}

bool CHeskPage::NotifyCallback(const CHeskCommand& command, const std::wstring& query, const std::wstring& message)
{
    IMessageCallback* const callback = m_system.Callback();
    return callback && callback->OnPageCommand(command.Name(), query, message, m_dialog.GetHwnd());
}

bool CHeskPage::ProcessCommand(const CHeskCommand& command)
{
    if (NotifyCallback(command, command.query, {})) {
        m_result = kDone;
        return true;
    }
    m_result = kNothing;
    switch (command.kind) {
    case CHeskCommand::kBrowse:
        Browse(command);
        return true;
    case CHeskCommand::kCancel:
        Cancel(command);
        return true;
    case CHeskCommand::kContinue:
        m_result = kDone;
        m_dialog.CloseWindow(CHeskHTMLDialog::kProceeded);
        return true;
    case CHeskCommand::kStoreParam:
        for (const auto& [name, value] : command.parameters)
            m_stored[name] = value;
        return true;
    case CHeskCommand::kSetCookie:
        for (const auto& [name, value] : command.parameters)
            m_system.Core()->SetServerData(name, value);
        return true;
    case CHeskCommand::kConnect:
        Connect(command);
        return true;
    case CHeskCommand::kFullBrowse:
        FullBrowse(command);
        return true;
    case CHeskCommand::kDownload:
        StartDownload(command);
        return true;
    default:
        return false;
    }
}

void CHeskPage::TellNotConnected()
{
    MessageBoxW(m_dialog.GetHwnd(), m_system.Core()->GetUIService()->GetText(kNotReached),
                m_system.Core()->GetTokenValue(L"ProductTitle").value_or(L""), MB_OK | MB_ICONWARNING);
}

void CHeskPage::Browse(const CHeskCommand& command)
{
    const std::wstring address = m_system.ExpandTokens(command.Parameter(L"url"));
    if (address.empty())
        return;
    const auto pixels = [&](const wchar_t* name) {
        return int32_t(std::wcstol(command.Parameter(name).c_str(), nullptr, 10));
    };
    CHeskHTMLBrowser browser(m_system, m_dialog.GetHwnd(), address, {pixels(L"width"), pixels(L"height")});
    browser.DoModal();
    if (!browser.HasShownPage())
        TellNotConnected();
    const int result = browser.HasShownPage() ? browser.Page().GetResult() : int(kNothing);
    if (const std::wstring function = command.Parameter(L"setresult"); !function.empty())
        m_dialog.CallScriptFunction(function, std::to_wstring(result));
    if (result == kDone)
        m_result = kDone;
}

void CHeskPage::Cancel(const CHeskCommand& command)
{
    const bool ask = !command.IsRefused(L"confirm");
    if (ask && MessageBoxW(m_dialog.GetHwnd(), m_system.Core()->GetUIService()->GetText(kReallyClose),
                           m_system.Core()->GetTokenValue(L"ProductTitle").value_or(L""),
                           MB_YESNO | MB_ICONQUESTION | MB_DEFBUTTON2) != IDYES)
        return;
    m_result = kCancelledByUser;
    m_dialog.CloseWindow(CHeskHTMLDialog::kCancelled);
}

void CHeskPage::Connect(const CHeskCommand& command)
{
    m_system.Core()->WriteLog(L"In OnHeskCommand (HESK_COMMAND_CONNECT) - Trying to connect");
    m_result = is_reachable(m_system, m_system.GetMessageData().Util().ServerAddress()) ? kDone : kNotConnected;
    if (m_result == kNotConnected && !command.IsRefused(L"showerror"))
        TellNotConnected();
}

void CHeskPage::FullBrowse(const CHeskCommand& command)
{
    // Nothing but pages of the web: a server's page may not start programs.
    const std::wstring address = m_system.ExpandTokens(command.Parameter(L"url"));
    if (starts_with_word(address, L"https://") || starts_with_word(address, L"http://"))
        OpenWithShell(m_dialog.GetHwnd(), address, {});
}

void CHeskPage::StartDownload(const CHeskCommand& command)
{
    m_system.Core()->WriteLog(L"Calling Process DIM Command -URL: " + command.location + L" - Params: " +
                              command.query);
    // What a message shows stands inside another page.
    std::wstring path = m_dialog.CallScriptFunction(L"GetCurrentMsgSource", {}).value_or(L"");
    if (path.empty())
        path = command.location.empty() ? m_dialog.Location() : command.location;
    if (starts_with_word(path, L"file://"))
        path = unescaped(path.substr(7));
    const size_t name = path.rfind(L'/') + 1;
    if (!FileExists(path))
        m_system.Core()->WriteLog(L"ProcessDIMCommand - Could not open details file at: " + path);
    MVXHESK::CMsgAutoUpdate update;
    update.SetCore(m_system.Core());
    update.SetBaseKey(m_system.Core()->GetProductKey());
    update.SetFolder(path.substr(0, name));
    update.RunUpdate(wide_to_utf8(path.substr(name)), false);
}

bool CHeskOptInOutPage::ProcessCommand(const CHeskCommand& command)
{
    if (command.kind != CHeskCommand::kContinue)
        return CHeskPage::ProcessCommand(command);
    Choices choices = m_system.GetOptIn();
    const auto take = [this](const wchar_t* name, bool& choice) {
        const auto stored = m_stored.find(name);
        if (stored == m_stored.end())
            return;
        const std::string value = wide_to_utf8(stored->second);
        if (strcasecmp(value.c_str(), "true") == 0)
            choice = true;
        else if (strcasecmp(value.c_str(), "false") == 0)
            choice = false;
    };
    take(L"allmsgschbx", choices.messages);
    take(L"autoupdateschbx", choices.updates);
    if (!m_stored.empty())
        m_system.SetOptIn(choices);
    m_result = kDone;
    m_dialog.CloseWindow(CHeskHTMLDialog::kProceeded);
    return true;
}

bool CHeskMessagePage::ProcessCommand(const CHeskCommand& command)
{
    m_dialog.CallScriptFunction(L"setMsgRotation", L"false");
    const std::wstring id = m_dialog.CallScriptFunction(L"GetCurrentMsgID", {}).value_or(L"");
    if (!id.empty() && !command.IsRefused(L"addtrack"))
        m_system.TrackEvent(wide_to_utf8(id), m_kind, L"Click");
    if (NotifyCallback(command, m_system.ExpandTokens(command.query), id))
        return true;
    const bool done = Carry(command);
    if (done)
        m_dialog.CallScriptFunction(L"ActionCompleted", {});
    m_dialog.CallScriptFunction(L"setMsgRotation", L"true");
    return done;
}

bool CHeskMessagePage::Carry(const CHeskCommand& command)
{
    if (command.kind == CHeskCommand::kPrivacy) {
        show_opt_in_dialog(m_system, m_dialog.GetHwnd());
        return true;
    }
    if (command.kind != CHeskCommand::kShowMsgDetail)
        return CHeskPage::ProcessCommand(command);
    const std::wstring address = m_dialog.CallScriptFunction(L"GetCurrentMsgDetailURL", {}).value_or(L"");
    if (address.empty())
        return false;
    CHeskCommand browse = command;
    browse.kind = CHeskCommand::kBrowse;
    browse.parameters[L"url"] = address;
    browse.query = L"url=" + address;
    return CHeskPage::ProcessCommand(browse);
}
