#pragma once

#include "platform/settings/registry.h"
#include "platform/windows/handles.h"

#include <array>
#include <cstdint>
#include <optional>
#include <pugixml.hpp>
#include <span>
#include <string>
#include <vector>

// Small services for the whole library. None raises an error: what fails answers false, 0, nothing or an empty text.

// Settings. A missing key is made by whatever writes.
std::optional<uint32_t> ReadDword(HKEY root, const std::wstring& key, const std::wstring& name); // or four bytes
bool WriteDword(HKEY root, const std::wstring& key, const std::wstring& name, uint32_t number);
std::wstring ReadString(HKEY root, const std::wstring& key, const std::wstring& name); // without blanks at its ends
bool ReadStringInto(HKEY root, const std::wstring& key, const std::wstring& name, std::span<wchar_t> buffer);
bool WriteString(HKEY root, const std::wstring& key, const std::wstring& name, const std::wstring& text);
bool DeleteValue(HKEY root, const std::wstring& key, const std::wstring& name);
bool DeleteValueIfKeyExists(HKEY root, const std::wstring& key, const std::wstring& name);
std::optional<std::vector<uint8_t>> ReadBinary(HKEY root, const std::wstring& key, const std::wstring& name);
bool WriteBinary(HKEY root, const std::wstring& key, const std::wstring& name, std::span<const uint8_t> data);

// What a server's page asks to keep; an empty value removes the name.
void SetServerDataValue(const std::wstring& key, const std::wstring& name, const std::wstring& value);

// Files and folders.
bool FileExists(const std::wstring& path);
bool FolderExists(const std::wstring& path);
bool CreateFolderPath(const std::wstring& path); // for the user alone; true when it exists afterwards
std::wstring JoinText(const std::wstring& a, const std::wstring& b); // nothing comes between
std::wstring GetCommonAppDataFolder();
std::wstring GetUserAppDataFolder();
std::wstring GetPrivateFolder(); // logs and locks, out of other users' sight; empty when it cannot be made

// The path of something below `folder`, written with either separator; empty when it would lie elsewhere or the
// folder is empty.
std::wstring path_below(const std::wstring& folder, const std::wstring& relative);

// Other programs and the computer.
void OpenWithShell(HWND owner, const std::wstring& document, const std::wstring& working_folder);
bool HasAdminRights();
// Starts "DIM.exe" of the folder, if someone installed it; answers its exit code when asked to wait, else 0.
int StartDownloadManager(const std::wstring& folder, const std::vector<std::wstring>& arguments, bool wait);
std::optional<std::wstring> GetHardwareText(); // 16 hexadecimal digits
std::wstring GetHardwareIdentifier();          // a digest of it

// Texts and blocks.
std::string in_lower_case(std::string text);         // letters of ASCII alone
bool same_word(const std::string& a, const char* b); // so are these told apart
std::wstring HexText(std::span<const uint8_t> bytes);
std::wstring QuoteTitleValue(std::wstring text); // title=Word becomes title="Word"
std::array<uint8_t, 12> PackFourCharCodes(const std::string& a, const std::string& b, const std::string& c);
std::array<int32_t, 4> MakeDataDescriptor(int32_t a, int32_t b, int32_t c, int32_t d, int32_t e);

// The XML of stored messages, in UTF-8.
std::string GetLatestTimestampText(const pugi::xml_document& document);
std::string MakeAttributeFilter(const std::string& name, const std::string& value);
pugi::xml_node FindMessageById(const pugi::xml_document& document, const std::string& id);
std::string GetAttributeText(pugi::xml_node node, const char* name);
int64_t GetModifiedTimestamp(pugi::xml_node message);
int32_t GetPriority(pugi::xml_node message);
std::string GetMessageId(pugi::xml_node message);
std::string GetMessageType(pugi::xml_node message);
bool ListContexts(pugi::xml_node message, std::vector<std::string>& contexts); // false without an id
bool MatchesContext(pugi::xml_node message, const std::string& context);
bool MessageMatchesContext(pugi::xml_node message, const std::string& context); // without contexts: in every one
