// The shipped weaves.

#include "content/materials/library_sources.h"
#include "tavolin/materials/weave.h"

#include <string>

namespace
{

using Draft = WeavingDraft;

// Every treadle lifts the shafts of `pattern` that follow its own number: "1100" is a twill two up, two down.
decltype(Draft::lifted) stepping(const std::string& pattern)
{
    decltype(Draft::lifted) lifted = {};
    for (size_t treadle = 0; treadle < pattern.size(); ++treadle)
        for (size_t shaft = 0; shaft < pattern.size(); ++shaft)
            lifted[treadle][shaft] = pattern[(shaft + pattern.size() - treadle) % pattern.size()] == '1';
    return lifted;
}

struct Weave {
    const char* name;
    int thread; // width in pixels
    const char* lifted;
    const char *threading, *treadling;
    const char *warp, *weft; // colours
};

// N natural, W white, K black, G grey, B blue, R red, Y yellow, E green, T tan, U brown
constexpr Weave shipped_weaves[] = {
    {"Plain Linen", 3, "10", "12", "12", "N", "T"},
    {"Basket", 3, "10", "1122", "1122", "T", "N"},
    {"Denim", 2, "1110", "1-4", "1-4", "B", "W"},
    {"Tweed Twill", 3, "1100", "1-4", "1-4", "[U 1 T 1 G 1]", "[T 2 U 1]"},
    {"Herringbone", 3, "1100", "1-4,1-4,2143,2143", "1-4", "G", "W"},
    {"Chevron", 3, "1100", "1-4|", "1-4", "U", "N"},
    {"Bird's Eye", 3, "11100100", "1-8|", "1-8|", "E", "N"},
    {"Houndstooth", 3, "1100", "1-4", "1-4", "[K 4 W 4]", "[K 4 W 4]"},
    {"Gingham", 2, "10", "12", "12", "[R 12 W 12]", "[R 12 W 12]"},
    {"Tartan", 2, "1100", "1-4", "1-4", "[R 24 K 2 R 2 K 8 E 16 Y 2 E 16 K 8 R 2 K 2]",
     "[R 24 K 2 R 2 K 8 E 16 Y 2 E 16 K 8 R 2 K 2]"},
    {"Pinstripe", 2, "1100", "1-4", "1-4", "[G 15 W 1]", "K"},
};

Draft draft_of(const Weave& weave)
{
    Draft draft;
    draft.warp = {weave.thread, 0, weave.threading, weave.warp};
    draft.weft = {weave.thread, 0, weave.treadling, weave.weft};
    draft.shafts = draft.treadles = int(std::string(weave.lifted).size());
    draft.lifted = stepping(weave.lifted);
    draft.color_symbols = "NWKGBRYETU";
    draft.colors = {0xE6DCC4, 0xF4F2EC, 0x26262A, 0x7E8288, 0x2E4A7C, 0xA8282C, 0xE0B43C, 0x2C5C42, 0xB89468, 0x6A4A34};
    return draft;
}

} // namespace

int main(int, char** arguments)
{
    LibrarySources library(arguments[1], "Weaves.WEV", "WEAV");
    for (const Weave& weave : shipped_weaves) {
        if (!Cloth::Weave(draft_of(weave)))
            return 1;
        library.Add(weave.name, write_weaving_draft(draft_of(weave)));
    }
    return library.Finish() ? 0 : 1;
}
