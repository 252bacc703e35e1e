#include "tavolin/scripts/missing_parts.h"

#include "nxcore/strings/wide_string.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/texts/string_table.h"

#include <algorithm>
#include <array>
#include <utility>
#include <vector>

namespace
{

struct MissingParts {
    const wchar_t* message;
    std::vector<std::string> names = {};

    void Add(const std::string& name)
    {
        if (std::ranges::find(names, name) == names.end())
            names.push_back(name);
    }
};

enum class Part : size_t { FailedCommand, Script, Picture, Layer, Font };

// In the order in which the painter reads of them, which is that of `Part`.
std::array<MissingParts, 5>& all_missing_parts()
{
    static std::array<MissingParts, 5> all = {{{L"Script Stopped"},
                                               {L"Missing Scripts"},
                                               {L"Missing Pictures"},
                                               {L"Missing Placed Things"},
                                               {L"Missing Fonts"}}};
    return all;
}

void note(Part part, const std::string& name)
{
    all_missing_parts()[size_t(part)].Add(name);
}

std::wstring box_text(const wchar_t* key)
{
    return StringTable::Instance().Lookup(L"Message Boxes", key);
}

std::wstring take_text(MissingParts& missing)
{
    constexpr size_t most = 12; // a box has to fit on the screen
    const std::vector<std::string> names = std::exchange(missing.names, {});
    if (names.empty())
        return {};
    std::wstring text = box_text(missing.message);
    for (size_t i = 0; i < std::min(names.size(), most); ++i)
        text += L"\n" + (names[i].empty() ? box_text(L"New Picture") : utf8_to_w(names[i]));
    return names.size() > most ? text + L"\n..." : text;
}

} // namespace

void note_missing_picture(const std::string& name)
{
    note(Part::Picture, name);
}

void note_missing_layer(const std::string& what)
{
    note(Part::Layer, what);
}

void note_missing_font(const std::string& name)
{
    note(Part::Font, name);
}

void note_missing_script(const std::string& name)
{
    note(Part::Script, name);
}

void note_failed_command(const std::wstring& name)
{
    note(Part::FailedCommand, w_to_utf8(name.empty() ? box_text(L"Unknown Command") : name));
}

void forget_missing_parts()
{
    for (MissingParts& missing : all_missing_parts())
        missing.names.clear();
}

void tell_missing_parts()
{
    std::wstring all;
    for (MissingParts& missing : all_missing_parts())
        if (const std::wstring text = take_text(missing); !text.empty())
            all += (all.empty() ? L"" : L"\n\n") + text;
    if (!all.empty())
        show_message_box(all);
}
