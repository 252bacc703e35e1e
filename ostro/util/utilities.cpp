#include "ostro/util/utilities.h"

#include "ostro/util/string_ex.h"
#include "platform/settings/folders.h"
#include "platform/toolbox/paths.h"
#include "platform/toolbox/utf16.h"
#include "platform/windows/messages.h"
#include "platform/windows/services.h"
#include "platform/windows/services/background.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <ifaddrs.h>
#include <net/if.h>
#include <netpacket/packet.h>
#include <nettle/md5.h>
#include <spawn.h>
#include <strings.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <thread>

namespace fs = std::filesystem;

extern char** environ;

namespace
{

// Whatever `write` does to a key that is there afterwards.
template <class Write>
bool change_key(HKEY root, const std::wstring& path, Write&& write)
{
    std::optional<SettingsKey> key = SettingsKey::Create(root, path);
    return key && write(*key);
}

std::wstring hex_digits(std::span<const uint8_t> bytes, const wchar_t* digits)
{
    std::wstring text;
    for (const uint8_t byte : bytes)
        text += {digits[byte >> 4], digits[byte & 15]};
    return text;
}

int wait_for(pid_t process)
{
    int status = 0;
    while (waitpid(process, &status, WNOHANG) == 0) {
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
        MSG message;
        if (PeekMessage(&message, nullptr, 0, 0, PM_REMOVE)) // the caller's windows go on answering
            DispatchMessage(&message);
    }
    return WIFEXITED(status) ? WEXITSTATUS(status) : 0;
}

} // namespace

std::optional<uint32_t> ReadDword(HKEY root, const std::wstring& path, const std::wstring& name)
{
    const std::optional<SettingsKey> key = SettingsKey::Open(root, path);
    if (!key)
        return {};
    if (const std::optional<uint32_t> number = key->ReadNumber(name))
        return number;
    const std::optional<std::vector<uint8_t>> bytes = key->ReadBytes(name);
    uint32_t number = 0;
    if (!bytes || bytes->size() != sizeof number)
        return {};
    std::memcpy(&number, bytes->data(), sizeof number);
    return number;
}

bool WriteDword(HKEY root, const std::wstring& path, const std::wstring& name, uint32_t number)
{
    return change_key(root, path, [&](SettingsKey& key) { return key.WriteNumber(name, number); });
}

std::wstring ReadString(HKEY root, const std::wstring& path, const std::wstring& name)
{
    const std::optional<SettingsKey> key = SettingsKey::Open(root, path);
    WStringEx text = key ? key->ReadText(name).value_or(std::wstring()) : std::wstring();
    text.Trim();
    return std::wstring(text);
}

bool ReadStringInto(HKEY root, const std::wstring& path, const std::wstring& name, std::span<wchar_t> buffer)
{
    const std::wstring text = ReadString(root, path, name);
    if (text.empty() || text.size() >= buffer.size())
        return false;
    buffer[text.copy(buffer.data(), text.size())] = 0;
    return true;
}

bool WriteString(HKEY root, const std::wstring& path, const std::wstring& name, const std::wstring& text)
{
    return change_key(root, path, [&](SettingsKey& key) { return key.WriteText(name, text); });
}

bool DeleteValue(HKEY root, const std::wstring& path, const std::wstring& name)
{
    return change_key(root, path, [&](SettingsKey& key) { return key.RemoveValue(name); });
}

bool DeleteValueIfKeyExists(HKEY root, const std::wstring& path, const std::wstring& name)
{
    std::optional<SettingsKey> key = SettingsKey::Open(root, path);
    return key && key->RemoveValue(name);
}

std::optional<std::vector<uint8_t>> ReadBinary(HKEY root, const std::wstring& path, const std::wstring& name)
{
    const std::optional<SettingsKey> key = SettingsKey::Open(root, path);
    return key ? key->ReadBytes(name) : std::nullopt;
}

bool WriteBinary(HKEY root, const std::wstring& path, const std::wstring& name, std::span<const uint8_t> data)
{
    return !data.empty() && change_key(root, path, [&](SettingsKey& key) { return key.WriteBytes(name, data); });
}

void SetServerDataValue(const std::wstring& key, const std::wstring& name, const std::wstring& value)
{
    if (key.empty() || name.empty())
        return;
    const std::wstring path = key + L"\\ZRB\\ServerData";
    if (value.empty())
        DeleteValueIfKeyExists(HKEY_CURRENT_USER, path, name);
    else
        WriteString(HKEY_CURRENT_USER, path, name, value);
}

bool FileExists(const std::wstring& path)
{
    std::error_code error;
    return fs::is_regular_file(to_path(path), error) && std::ifstream(to_path(path)).is_open();
}

bool FolderExists(const std::wstring& path)
{
    std::error_code error;
    return !path.empty() && fs::is_directory(to_path(path), error);
}

bool CreateFolderPath(const std::wstring& path)
{
    const std::string whole = to_path(path).native();
    for (size_t end = 1; end < whole.size(); ++end)
        if (whole[end] == '/')
            mkdir(whole.substr(0, end).c_str(), 0700);
    mkdir(whole.c_str(), 0700);
    return FolderExists(path);
}

std::wstring JoinText(const std::wstring& a, const std::wstring& b)
{
    return a + b;
}

std::wstring GetCommonAppDataFolder()
{
    return user_folder(FolderId::common_data);
}

std::wstring GetUserAppDataFolder()
{
    return user_folder(FolderId::local_data);
}

std::wstring GetPrivateFolder()
{
    const std::wstring folder = GetUserAppDataFolder() + L"/Mivex/Messages";
    return CreateFolderPath(folder) ? folder : std::wstring();
}

std::wstring path_below(const std::wstring& folder, const std::wstring& relative)
{
    std::wstring path = relative;
    std::ranges::replace(path, L'\\', L'/');
    if (folder.empty() || path.empty() || path.starts_with(L'/') || path.find(L'\0') != std::wstring::npos)
        return {};
    for (const fs::path& part : to_path(path))
        if (part == "..")
            return {};
    return folder + (folder.ends_with(L'/') ? L"" : L"/") + path;
}

void OpenWithShell(HWND owner, const std::wstring& document, const std::wstring& working_folder)
{
    ShellExecuteW(owner, L"open", document, nullptr, working_folder.empty() ? nullptr : working_folder.c_str(), 1);
}

bool HasAdminRights()
{
    return true; // nothing here needs them
}

int StartDownloadManager(const std::wstring& folder, const std::vector<std::wstring>& arguments, bool wait)
{
    const std::string program = wide_to_utf8(JoinText(folder, L"DIM.exe"));
    std::vector<std::string> words{"MivexDownloadMgr"};
    std::ranges::transform(arguments, std::back_inserter(words), wide_to_utf8);
    std::vector<char*> pointers;
    for (std::string& word : words)
        pointers.push_back(word.data());
    pointers.push_back(nullptr);
    pid_t process = 0;
    if (!program.starts_with('/') || posix_spawn(&process, program.c_str(), nullptr, nullptr, pointers.data(), environ))
        return 0;
    if (wait)
        return wait_for(process);
    run_in_background([process] { waitpid(process, nullptr, 0); });
    return 0;
}

std::optional<std::wstring> GetHardwareText()
{
    ifaddrs* cards = nullptr;
    if (getifaddrs(&cards) != 0)
        return {};
    std::optional<std::wstring> text;
    for (const ifaddrs* card = cards; card && !text; card = card->ifa_next) {
        if (!card->ifa_addr || card->ifa_addr->sa_family != AF_PACKET || (card->ifa_flags & IFF_LOOPBACK))
            continue;
        sockaddr_ll address;
        std::memcpy(&address, card->ifa_addr, sizeof address);
        text = hex_digits(address.sll_addr, L"0123456789abcdef");
    }
    freeifaddrs(cards);
    return text;
}

std::wstring GetHardwareIdentifier()
{
    const std::optional<std::wstring> text = GetHardwareText();
    if (!text)
        return {};
    const std::u16string units = wide_to_utf16(text->substr(0, 8));
    md5_ctx context;
    md5_init(&context);
    md5_update(&context, units.size() * 2, reinterpret_cast<const uint8_t*>(units.data()));
    std::array<uint8_t, MD5_DIGEST_SIZE> digest;
    md5_digest(&context, digest.size(), digest.data());
    return HexText(digest);
}

std::string in_lower_case(std::string text)
{
    std::ranges::transform(text, text.begin(), [](char c) { return c >= 'A' && c <= 'Z' ? char(c + 32) : c; });
    return text;
}

bool same_word(const std::string& a, const char* b)
{
    return strcasecmp(a.c_str(), b) == 0;
}

std::wstring HexText(std::span<const uint8_t> bytes)
{
    return hex_digits(bytes, L"0123456789ABCDEF");
}

std::wstring QuoteTitleValue(std::wstring text)
{
    const std::wstring name = L"title=";
    const size_t value = text.find(name) + name.size();
    if (text.find(name) == std::wstring::npos || text.substr(value, 1) == L"\"")
        return text;
    text.insert(std::min(text.find(L' ', value), text.size()), L"\"");
    return text.insert(value, L"\"");
}

std::array<uint8_t, 12> PackFourCharCodes(const std::string& a, const std::string& b, const std::string& c)
{
    std::array<uint8_t, 12> packed{};
    size_t place = 0;
    for (const std::string* code : {&a, &b, &c}) {
        std::copy_n(code->begin(), std::min<size_t>(code->size(), 4), packed.begin() + place);
        place += 4;
    }
    return packed;
}

std::array<int32_t, 4> MakeDataDescriptor(int32_t a, int32_t b, int32_t c, int32_t, int32_t)
{
    return {16, a, b, c};
}

std::string GetLatestTimestampText(const pugi::xml_document& document)
{
    int64_t latest = 0;
    for (const pugi::xml_node message : document.child("messages").children("message"))
        latest = std::max(latest, GetModifiedTimestamp(message));
    return std::to_string(latest);
}

std::string MakeAttributeFilter(const std::string& name, const std::string& value)
{
    return "[@" + name + "=" + value + "]";
}

pugi::xml_node FindMessageById(const pugi::xml_document& document, const std::string& id)
{
    if (id.empty())
        return {};
    // Compared as text: an identifier pasted into a path could say anything.
    for (const pugi::xpath_node found : document.select_nodes("//messages/message"))
        if (GetMessageId(found.node()) == id)
            return found.node();
    return {};
}

std::string GetAttributeText(pugi::xml_node node, const char* name)
{
    return node.attribute(name).value();
}

int64_t GetModifiedTimestamp(pugi::xml_node message)
{
    return std::strtoll(message.attribute("modified-timestamp").value(), nullptr, 10);
}

int32_t GetPriority(pugi::xml_node message)
{
    const long long priority = std::strtoll(message.attribute("priority").value(), nullptr, 10);
    return int32_t(std::clamp<long long>(priority, INT32_MIN, INT32_MAX));
}

std::string GetMessageId(pugi::xml_node message)
{
    return GetAttributeText(message, "id");
}

std::string GetMessageType(pugi::xml_node message)
{
    return GetAttributeText(message, "type");
}

bool ListContexts(pugi::xml_node message, std::vector<std::string>& contexts)
{
    contexts.clear();
    if (!message.attribute("id"))
        return false;
    for (const pugi::xpath_node context : message.select_nodes(".//contexts/context"))
        contexts.push_back(GetAttributeText(context.node(), "id"));
    return true;
}

bool MatchesContext(pugi::xml_node message, const std::string& context)
{
    std::vector<std::string> contexts;
    return context.empty() || (ListContexts(message, contexts) && std::ranges::count(contexts, context) > 0);
}

bool MessageMatchesContext(pugi::xml_node message, const std::string& context)
{
    std::vector<std::string> contexts;
    return ListContexts(message, contexts) && (contexts.empty() || MatchesContext(message, context));
}
