#include "ostro/store/message_filter.h"

#include "ostro/store/xml_files.h"
#include "platform/settings/registry.h"
#include "platform/toolbox/text.h"

#include <algorithm>
#include <cstdlib>
#include <ctime>
#include <string_view>

namespace MVXHESK
{

namespace
{

constexpr size_t kTimeDigits = 10;

std::string lower_case(std::string text)
{
    std::ranges::transform(text, text.begin(), [](char c) { return c >= 'A' && c <= 'Z' ? char(c + 32) : c; });
    return text;
}

// A time with fewer digits limits nothing.
std::optional<int64_t> read_time(pugi::xml_node message, const char* name)
{
    const std::string text = message.attribute(name).value();
    if (text.size() < kTimeDigits)
        return {};
    return std::strtoll(text.substr(0, kTimeDigits).c_str(), nullptr, 10);
}

// One "regkey[@name='...']" or "regkey[@notexist='...']".
struct KeyTest {
    bool wants_key;
    std::string written; // with the hive
};

std::optional<KeyTest> read_key_test(const std::string& path) // starts with "regkey"
{
    size_t place = path.find('[');
    place = place == std::string::npos ? place : path.find('@', place);
    if (place == std::string::npos)
        return {};
    const size_t name = path.find("name", place);
    place = path.find('=', name != std::string::npos ? name : path.find("notexist", place));
    if (place == std::string::npos)
        return {};
    std::string test = path.substr(0, place + 1);
    std::erase(test, ' ');
    const bool wants_key = test.find("regkey[@name=") != std::string::npos;
    const size_t end = path.find(']', place);
    if ((!wants_key && test.find("regkey[@notexist=") == std::string::npos) || end == std::string::npos ||
        end < place + 3)
        return {};
    return KeyTest{wants_key, path.substr(place + 2, end - place - 3)}; // without its quotes
}

void add_values(pugi::xml_node element, const SettingsKey& key)
{
    for (const std::wstring& name : key.ValueNames()) {
        std::string value;
        if (const std::optional<std::wstring> text = key.ReadText(name))
            value = wide_to_utf8(*text);
        else if (const std::optional<uint32_t> number = key.ReadNumber(name))
            value = std::to_string(int32_t(*number));
        else
            continue;
        pugi::xml_node child = element.append_child("regval");
        child.append_attribute("name") = lower_case(wide_to_utf8(name)).c_str();
        child.append_attribute("value") = lower_case(value).c_str();
    }
}

// False when the test names no hive.
bool add_key(pugi::xml_node root, const KeyTest& test, bool with_values)
{
    const size_t machine = test.written.find("hklm");
    const size_t hive = machine != std::string::npos ? machine : test.written.find("hkcu");
    if (hive == std::string::npos)
        return false;
    std::string path = test.written.substr(std::min(hive + 5, test.written.size()));
    std::ranges::replace(path, '/', '\\');
    const std::optional<SettingsKey> key =
        SettingsKey::Open(machine != std::string::npos ? HKEY_LOCAL_MACHINE : HKEY_CURRENT_USER, utf8_to_wide(path));
    if (key.has_value() != test.wants_key)
        return true;
    pugi::xml_node element = root.append_child("regkey");
    element.append_attribute(test.wants_key ? "name" : "notexist") = test.written.c_str();
    if (key && with_values)
        add_values(element, *key);
    return true;
}

// The settings that a path asks about, as a document. All of it is in lower case, as the path is.
bool selects_setting(const std::string& path)
{
    pugi::xml_document document;
    pugi::xml_node root = document.append_child("registry");
    for (size_t place = 0; (place = path.find("regkey", place)) != std::string::npos; ++place) {
        const std::string rest = path.substr(place);
        const std::optional<KeyTest> test = read_key_test(rest);
        if (!test)
            break;
        if (!add_key(root, *test, rest.find("regval") != std::string::npos))
            return false;
    }
    return bool(select_first(document, path));
}

// Whether `holds` is true for any, or for every, part between the words.
template <class Holds>
bool any_part(std::string_view text, std::string_view word, Holds&& holds)
{
    for (size_t end; (end = text.find(word)) != std::string_view::npos; text.remove_prefix(end + word.size()))
        if (holds(text.substr(0, end)))
            return true;
    return holds(text);
}

template <class Holds>
bool every_part(std::string_view text, std::string_view word, Holds&& holds)
{
    return !any_part(text, word, [&](std::string_view part) { return !holds(part); });
}

} // namespace

bool CMsgFilter::IsValid(pugi::xml_node message, std::optional<int64_t> time) const
{
    if (!EvaluateCondition(message.attribute("validity").value()))
        return false;
    const std::optional<int64_t> end = read_time(message, "valid-to");
    return !end || time.value_or(std::time(nullptr)) <= *end;
}

bool CMsgFilter::IsVisible(pugi::xml_node message) const
{
    if (!EvaluateCondition(message.attribute("visibility").value()))
        return false;
    const std::optional<int64_t> start = read_time(message, "valid-from"), end = read_time(message, "valid-to");
    const int64_t now = std::time(nullptr);
    return !start || !end || (*start < now && now <= *end);
}

bool CMsgFilter::SetProductManifest(const std::string& xml)
{
    return bool(LoadXmlText(m_manifest, xml));
}

bool CMsgFilter::SetSystemInfo(const std::string& xml)
{
    return bool(LoadXmlText(m_system, xml));
}

bool CMsgFilter::IsOnline() const
{
    return GetNodeText(m_system, "/systeminfo/@online") == "true";
}

bool CMsgFilter::EvaluateCondition(const std::string& condition) const
{
    return any_part(condition, " OR ", [&](std::string_view choice) {
        return any_part(choice, " | ", [&](std::string_view alternative) {
            return every_part(alternative, " AND ", [&](std::string_view path) { return Selects(std::string(path)); });
        });
    });
}

bool CMsgFilter::Selects(const std::string& path) const
{
    if (path.empty() || path.size() > kLongestPath)
        return path.empty();
    const std::string lower = lower_case(path);
    if (lower.starts_with("/registry"))
        return selects_setting(lower);
    return bool(select_first(lower.starts_with("/systeminfo") ? m_system : m_manifest, path));
}

} // namespace MVXHESK
