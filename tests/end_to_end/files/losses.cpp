#include "tests/end_to_end/files/losses.h"

#include "tests/end_to_end/replay/comparison.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

namespace
{

// Some types keep fewer colours, or none exactly.
bool looks_alike(const std::string& a, const std::string& b)
{
    constexpr int much = 48;
    constexpr size_t few = 100; // one in so many
    if (a.size() != b.size())
        return false;
    size_t others = 0;
    for (size_t i = 0; i < a.size(); ++i)
        others += std::abs(int(uint8_t(a[i])) - int(uint8_t(b[i]))) > much;
    return others < a.size() / few;
}

// What nobody misses, by parts of its name, and in whose files.
struct Trifle {
    const char* name;
    const char* types = nullptr; // null: all
};
constexpr char others[] = "tif png psd bmp pcx tga gif jpg pct frm";
constexpr Trifle trifles[] = {
    // how a picture is looked at, and how work goes on
    {"ruler"},
    {"guides shown"},
    {"crop rectangle"},
    {"units"},
    {"uncompressed"},
    {"names count from"},
    {"colors on screen"},
    {"profile is its own"},
    {"is current"},
    {"transparency shown"},
    {"look of mask"},
    {"look of", others},
    {"is open", others},
    {"nozzle", others}, // names of files tell it, too
    {"is locked", others},
    {"carried", others},
    {"paper color", others},
    {"wrap", others},
    {"auto-painting", others},
    {"divine proportion", others},
    {"layout grid", others},
    {"lights", others},
    {"relief shown", others}, // what is to be seen of it tells more
    // what can be selected again, and what others take for it
    {"selected", others},
    {"selection", others},
    {"path ", others},
    // what looks as it did
    {"pixels", others},
    {"bounds", others},
    {"masking", others},
    {"wet paint", others},
    {"layer ", "frm"},
    {"canvas is hidden", "frm"},
    {"mosaic", "frm"},
    {"relief", "frm"},
    // what a type has no room for, and never had
    {"resolution", "tga gif frm"},
    {"channel 1/name", "tif tga pct"},
    {"profile", "bmp pcx tga gif pct frm"},
};

template <class Counts>
void leave_out(Differences& found, const Counts& counts)
{
    std::erase_if(found, [&](const auto& difference) {
        return std::ranges::any_of(trifles, [&](const Trifle& trifle) {
            return counts(trifle) && difference.first.find(trifle.name) != std::string::npos;
        });
    });
}

} // namespace

Standing::Standing(canvas& document) : contents(contents_of(document)), look(picture_of(document)) {}

Differences differences(const Standing& before, const Standing& after)
{
    Differences found;
    const auto note = [&](const std::string& name) {
        const auto value = [&](const Contents& contents) {
            const auto told = contents.find(name);
            return told == contents.end() ? "none" : told->second;
        };
        const std::string first = value(before.contents), second = value(after.contents);
        const bool follows_from_selection = name.starts_with("path ") && first == "none";
        if (first != second && !follows_from_selection)
            found[name] = first + " > " + second;
    };
    for (const Standing* const standing : {&before, &after})
        for (const auto& [name, value] : standing->contents)
            note(name);
    if (!looks_alike(before.look, after.look))
        found["LOOK"] = "another";
    return found;
}

void leave_out_trifles(Differences& found)
{
    leave_out(found, [](const Trifle& trifle) { return !trifle.types; });
}

void leave_out_trifles_of(const std::string& type, Differences& found)
{
    leave_out(found, [&](const Trifle& trifle) { return trifle.types && std::strstr(trifle.types, type.c_str()); });
}

std::string joined(const std::vector<std::string>& texts)
{
    std::string all;
    for (const std::string& text : texts)
        all += (all.empty() ? "" : "; ") + text;
    return all;
}

std::string joined(const Differences& differences)
{
    std::vector<std::string> texts;
    for (const auto& [name, values] : differences)
        texts.push_back(name + " (" + values + ")");
    return joined(texts);
}
