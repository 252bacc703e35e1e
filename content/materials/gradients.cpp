// The shipped gradients.

#include "content/materials/library_sources.h"
#include "tavolin/materials/gradation.h"

#include <cstdlib>
#include <numbers>
#include <sstream>
#include <string>

namespace
{

using enum GradationType;

enum Change { Even, Soft, RoundTheWheel };

// Colours from the start to the end. Places in percent are told where they matter; the others lie evenly between. At 90
// degrees a gradient rises: skies begin at the horizon.
struct Row {
    const char* name;
    const char* colours;
    int angle = 0;
    GradationType type = Linear;
    Change change = Even;
};

constexpr Row shipped_gradients[] = {
    // Plain
    {"Black to White", "000000 FFFFFF"},
    {"Graphite", "1E1F22 4A4C50@30 8E9094@62 DCDCDA"},
    {"Ink Wash", "14161C 2C3440@18 66727E@42 B4BCC0@70 F4F3EE"},
    {"Sepia", "24160E 5A3A22@28 A0734A@56 DDBE92@80 FAEFDB"},
    {"Cyanotype", "071B38 0F3F73@30 3B7DB0@58 A6C9DE@82 F3F6F2"},

    // Skies
    {"Clear Morning", "FBE9CF F3D9C4@14 C5DCE6@38 7FB4DA@68 3F7FBF", 90},
    {"Summer Noon", "DDEFF4 A5D3EC@28 5AA6DE@62 1F62B4", 90},
    {"Sunset over the Sea", "FFE3A1 FFB562@16 F27B4B@34 BC4C5C@52 6A3A6E@72 252554", 90},
    {"Afterglow", "F9C7A0 E99A94@24 B277A0@46 6C649E@68 2E3E78", 90},
    {"Blue Hour", "E7B58E A98A9C@16 5F6FA0@36 2C4683@62 0D1C45", 90},
    {"Thunderstorm", "C9BD9A 939A90@20 5D6B74@44 38444F@70 1D242D", 90},
    {"Northern Lights", "0B1F2E 0F5148@20 2FA57A@38 8FE3A4@50 3E8F9A@64 4B3F86@82 110F33", 90},
    {"Mist", "F2F1EC DDE3E2@35 B9C8CC@70 93A9B3", 90},

    // Land and water
    {"Lagoon", "F4E7C3 BFE3CB@18 5CC6BE@42 1E8FA6@68 0D4A70", 270},
    {"Deep Sea", "6FC3C9 2488A0@28 125577@55 0A2C4C@80 040F20", 270},
    {"Glacier", "FFFFFF D8EEF3@28 93CBDD@58 4A8FB4@82 275F8A"},
    {"Moss", "1C2A14 3C5423@28 6F8535@55 A9B35A@80 DCD99A"},
    {"Spring Meadow", "2F6B3A 69A544@34 B4CF5E@66 F5EC9B"},
    {"Autumn Wood", "3B1A15 7C2D1C@24 BC5424@48 E0902F@70 F4CE68"},
    {"Dunes", "5A3623 9C6539@28 CF9A5C@54 EBC88F@78 FBEBCB"},
    {"Red Rock", "34121A 7A2A24@28 B8502F@52 DF8A55@76 F5C99A"},
    {"Slate", "1F262C 3D4A52@32 6C7C82@62 AEB8B6"},

    // Light and fire
    {"Candle", "FFFBE0 FFE28A@14 FBB040@32 D3622A@54 6C241C@78 1B0B10", 0, Radial, Soft},
    {"Embers", "120809 4A0F12@26 A12314@48 E65A16@68 FDB03A@86 FFF2B4"},
    {"Moonlight", "FCFBEF DDE2E0@12 8FA3B5@30 41567A@56 131D3B", 0, Radial, Soft},
    {"Lamp on a Wall", "FFF3CF F6D593@26 CF9A5A@54 7C5136@80 3B2620", 0, Radial, Soft},
    {"Sunbeams",
     "FFF0B8 FFD56B@8 FFF0B8@16 FFD56B@24 FFF0B8@33 FFD56B@41 FFF0B8@50 FFD56B@58 FFF0B8@66 FFD56B@75 "
     "FFF0B8@83 FFD56B@91 FFF0B8",
     0, Circular, Soft},

    // Metals
    {"Gold", "5E3C0C A9741B@16 F0CB5B@34 FFF6C8@44 D9A437@58 8F5E14@76 E3B54C@90 F9E08C", 90, Linear, Soft},
    {"Copper", "3E170C 8D3F20@18 DF8A5C@38 FFDBC0@47 C0673A@62 6E2B16@80 D27E52", 90, Linear, Soft},
    {"Silver", "55595F 9EA4AA@18 F3F5F6@38 FFFFFF@46 A9AFB5@60 666B72@78 CDD2D6", 90, Linear, Soft},
    {"Bronze", "2C1D0D 6E4B22@20 B88A45@40 EFD39A@49 8E6530@64 46301A@82 A57A3E", 90, Linear, Soft},
    {"Patina", "2E2117 6B4A2C@20 7C7A55@40 5E9C86@62 9FCFB8@82 DDEBD8"},
    {"Brushed Disc", "70757B F4F6F7@12 7A7F85@25 DDE0E3@38 70757B@50 F4F6F7@62 7A7F85@75 DDE0E3@88 70757B", 0, Circular,
     Soft},

    // Flowers, fruit, cloth
    {"Rose", "5B1029 A82A4C@28 E06C82@54 F6B3B5@78 FDE9E4"},
    {"Peach", "D9603F F0926A@30 F9BE95@60 FDE7CF"},
    {"Lemon", "B98A10 E8C02A@32 F8E266@62 FEF8C8"},
    {"Mint", "12564F 3C9480@32 8FCDB2@62 E6F5E4"},
    {"Lavender", "33285E 6A579B@30 A596CC@60 E9E1F2"},
    {"Blackberry", "140B1E 3D1C42@28 7B2F62@54 BF5F83@78 EEB4B8"},
    {"Red Wine", "1D060D 4F0D1E@32 8E1F33@64 C95A58"},
    {"Indigo", "0B1030 1F2F6B@32 4B68AC@60 A7BCDD@84 EFF2F3"},
    {"Velvet", "23062B 5E1458@24 A5317E@42 E07AA8@50 A5317E@58 5E1458@76 23062B", 90, Linear, Soft},

    // Skin
    {"Fair Skin", "8E4E3E C98468@26 E9B294@52 F6D3BC@76 FDEEE2"},
    {"Tanned Skin", "4E2819 8A4F32@28 BD7F56@56 E0AE84@80 F3D6B6"},
    {"Dark Skin", "1C0E0A 40211A@28 6E3E2B@56 9E6546@80 CE9A74"},

    // Many colours
    {"Full Spectrum", "FF0000 00FF00@33 0000FF@67 FF0000", 0, Linear, RoundTheWheel},
    {"Soft Spectrum", "E8837C F0B378@17 F0DE8C@33 9ED09A@50 86BCD8@67 A99BD2@83 DE9DBE"},
    {"Color Wheel", "E23B34 F08A2C@13 F6D12F@25 67B346@42 2A9DA8@55 2F62B5@68 7A449E@82 C9366F@92 E23B34", 0, Circular},
    {"Mother of Pearl", "F6EFE8 E3D7EA@16 C9DDEB@32 D8EFDF@48 F6EBCF@64 F3D2D3@82 EEEAF3", 30, Linear, Soft},
    {"Oil on Water", "1A1526 5B2E7E@14 2B62B0@28 2DA79B@42 B9C64A@56 EE9A4B@70 D2477A@84 3B2461", 35, Linear, Soft},
    {"Parrot", "0E3B43 128C7E@22 6CC04A@44 F4D43A@62 F2762E@80 C42034"},
    {"Carnival", "2B2A6B C2347F@33 F56E47@62 FFD45C"},

    // Figures
    {"Awning", "F7F1E3 F7F1E3@12.5 B93A32@12.5 B93A32@25 F7F1E3@25 F7F1E3@37.5 B93A32@37.5 B93A32@50 F7F1E3@50 "
               "F7F1E3@62.5 B93A32@62.5 B93A32@75 F7F1E3@75 F7F1E3@87.5 B93A32@87.5 B93A32"},
    {"Ripples", "1C6E8C 9AD7DC@10 2B82A0@20 A6DEE0@32 3E96B0@44 B4E4E4@56 56AABF@68 C4ECEA@80 74BDCC", 0, Radial, Soft},
    {"Lollipop", "FFFFFF FFFFFF@42 E2405C@50 E2405C@92 FFFFFF", 0, Spiral, Soft},
    {"Snail Shell", "4B2E1E A06B3F@30 EBCB98@58 F9EBCF@70 B98150@88 4B2E1E", 0, Spiral, Soft},
};

std::vector<GradationPoint> points_of(const char* colours)
{
    std::vector<GradationPoint> points;
    std::istringstream words(colours);
    constexpr Fixed open = -1;
    for (std::string word; words >> word;) {
        const size_t place = word.find('@');
        const Fixed position = place == word.npos ? open : Fixed(std::atof(&word[place + 1]) * 655.36 + 0.5);
        points.push_back({position, uint32_t(std::strtoul(word.c_str(), nullptr, 16)), 0});
    }
    points.front().position = 0;
    points.back().position = 0x10000;
    for (size_t i = 1; i < points.size(); ++i) {
        size_t next = i;
        while (points[next].position == open)
            ++next;
        if (next > i)
            points[i].position =
                points[i - 1].position + (points[next].position - points[i - 1].position) / Fixed(next - i + 1);
    }
    return points;
}

Gradation gradation_of(const Row& row)
{
    Gradation gradation;
    gradation.type = row.type;
    gradation.angle = Fixed(row.angle * std::numbers::pi / 180 * 65536 + 0.5);
    gradation.points = points_of(row.colours);
    const GradationBlend blend = row.change == RoundTheWheel ? GradationBlend::HueIncreasing : GradationBlend::Rgb;
    gradation.segments.assign(gradation.points.size() - 1, {blend, row.change != Soft, 0x8000});
    return gradation;
}

Gradation between_current_colours()
{
    Gradation gradation;
    gradation.of_current_colours = true;
    gradation.colours = {0xFFFFFF, 0x000000};
    return gradation;
}

} // namespace

int main(int, char** arguments)
{
    LibrarySources library(arguments[1], "Gradients.GRD", "QWRA");
    library.Add("Current Colors", write_gradation(between_current_colours()));
    for (const Row& row : shipped_gradients) {
        const std::vector<uint8_t> record = write_gradation(gradation_of(row));
        if (!read_gradation(record))
            return 1;
        library.Add(row.name, record);
    }
    return library.Finish() ? 0 : 1;
}
