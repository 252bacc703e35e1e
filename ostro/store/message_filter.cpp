#include "ostro/store/message_filter.h"

#include "ostro/store/xml_files.h"
#include "ostro/util/utilities.h"
#include "platform/settings/registry.h"
#include "platform/settings/settings_lock.h"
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
constexpr uint64_t kStepsToReadSettings = 100;

// A time with fewer digits limits nothing.
std::optional<int64_t> read_time(pugi::xml_node message, const char* name)
{
    const std::string text = message.attribute(name).value();
    if (text.size() < kTimeDigits)
        return {};
    return std::strtoll(text.substr(0, kTimeDigits).c_str(), nullptr, 10);
}

bool is_over(pugi::xml_node message, int64_t time)
{
    const std::optional<int64_t> end = read_time(message, "valid-to");
    return end && time > *end;
}

bool is_within_its_time(pugi::xml_node message)
{
    const std::optional<int64_t> start = read_time(message, "valid-from"), end = read_time(message, "valid-to");
    const int64_t now = std::time(nullptr);
    return !start || !end || (*start < now && now <= *end);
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

void add_values(pugi::xml_node element, const SettingsKey& key, ConditionSteps& steps)
{
    for (const std::wstring& name : key.ValueNames()) {
        if (!steps.Take(kStepsToReadSettings))
            return;
        std::string value;
        if (const std::optional<std::wstring> text = key.ReadText(name))
            value = wide_to_utf8(*text);
        else if (const std::optional<uint32_t> number = key.ReadNumber(name))
            value = std::to_string(int32_t(*number));
        else
            continue;
        pugi::xml_node child = element.append_child("regval");
        child.append_attribute("name") = in_lower_case(wide_to_utf8(name)).c_str();
        child.append_attribute("value") = in_lower_case(value).c_str();
    }
}

// False when the test names no hive.
bool add_key(pugi::xml_node root, const KeyTest& test, bool with_values, ConditionSteps& steps)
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
        add_values(element, *key, steps);
    return true;
}

// The settings that a path asks about; false when nothing can hold.
bool add_keys(pugi::xml_node root, const std::string& path, ConditionSteps& steps)
{
    const SettingsLock settings_are_read_once;
    for (size_t place = 0; (place = path.find("regkey", place)) != std::string::npos; ++place) {
        const std::string rest = path.substr(place);
        const std::optional<KeyTest> test = read_key_test(rest);
        if (!test)
            break;
        if (!steps.Take(kStepsToReadSettings) || !add_key(root, *test, rest.find("regval") != std::string::npos, steps))
            return false;
    }
    return true;
}

// All of the document is in lower case, as the path is.
bool selects_setting(const std::string& path, ConditionSteps& steps)
{
    pugi::xml_document document;
    return add_keys(document.append_child("registry"), path, steps) && selects_anything(document, path, steps);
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
    return EvaluateCondition(message.attribute("validity").value()) &&
           !is_over(message, time.value_or(std::time(nullptr)));
}

bool CMsgFilter::IsVisible(pugi::xml_node message) const
{
    return EvaluateCondition(message.attribute("visibility").value()) && is_within_its_time(message);
}

bool CMsgFilter::IsForNow(pugi::xml_node message, ConditionSteps& steps) const
{
    return !is_over(message, std::time(nullptr)) && is_within_its_time(message) &&
           EvaluateCondition(message.attribute("validity").value(), steps) &&
           EvaluateCondition(message.attribute("visibility").value(), steps);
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
    ConditionSteps steps;
    return EvaluateCondition(condition, steps);
}

bool CMsgFilter::EvaluateCondition(const std::string& condition, ConditionSteps& shared) const
{
    if (condition.empty() || condition.size() > kLongestCondition)
        return condition.empty();
    ConditionSteps steps(std::min(shared.Left(), ConditionSteps().Left()));
    const uint64_t all = steps.Left();
    const bool holds = any_part(condition, " OR ", [&](std::string_view choice) {
        return any_part(choice, " | ", [&](std::string_view alternative) {
            return every_part(alternative, " AND ",
                              [&](std::string_view path) { return Selects(std::string(path), steps); });
        });
    });
    shared.Take(all - steps.Left());
    return holds;
}

bool CMsgFilter::Selects(const std::string& path, ConditionSteps& steps) const
{
    if (path.empty())
        return true;
    const std::string lower = in_lower_case(path);
    if (lower.starts_with("/registry"))
        return selects_setting(lower, steps);
    return selects_anything(lower.starts_with("/systeminfo") ? m_system : m_manifest, path, steps);
}

} // namespace MVXHESK
