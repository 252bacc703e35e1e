#include "tavolin/brushes/brush_command.h"
#include "tavolin/commands/menu_command_button.h"
#include "tavolin/interface/picture_handle.h"
#include "tavolin/materials/material_commands.h"
#include "tavolin/palettes/custom_palettes.h"

#include "platform/drawing/bitmap.h"
#include "platform/toolbox/memory.h"

#include <algorithm>
#include <cstdlib>
#include <istream>
#include <ostream>

namespace
{

using namespace Mivex::Daubery::Commands;

constexpr char line_end = '\r', palette_line[] = "Custom Palette", button_line[] = "Button";
constexpr size_t most_words = 8;

void write_line(std::ostream& out, std::string text)
{
    std::ranges::replace(text, line_end, ' ');
    out << text << line_end;
}

std::string read_line(std::istream& in)
{
    std::string line;
    std::getline(in, line, line_end);
    return line;
}

template <class Command>
PaletteCommand make_from_words(const std::vector<std::string>& words)
{
    if constexpr (std::is_constructible_v<Command, std::string>)
        return words.size() == 1 ? std::make_unique<Command>(words[0]) : nullptr;
    else if constexpr (std::is_constructible_v<Command, std::string, std::string, std::string>)
        return words.size() == 3 ? std::make_unique<Command>(words[0], words[1], words[2]) : nullptr;
    else
        return words.size() == 4 && !words[3].empty()
                   ? std::make_unique<Command>(words[0], words[1], words[2], words[3])
                   : nullptr;
}

struct CommandKind {
    const char* kind;
    PaletteCommand (*make)(const std::vector<std::string>& words);
};
constexpr CommandKind command_kinds[] = {
    {CCmdSetBrush::kind, make_from_words<CCmdSetBrush>},
    {CCmdSetPaper::kind, make_from_words<CCmdSetPaper>},
    {CCmdSetPattern::kind, make_from_words<CCmdSetPattern>},
    {CCmdSetNozzle::kind, make_from_words<CCmdSetNozzle>},
    {CCmdSetGrad::kind, make_from_words<CCmdSetGrad>},
    {CCmdSetBrushLook::kind, make_from_words<CCmdSetBrushLook>},
    {CCmdMenuCmd::kind, make_from_words<CCmdMenuCmd>},
};

PaletteCommand read_command(std::istream& in)
{
    const std::string kind = read_line(in);
    const auto count = size_t(std::max(0, std::atoi(read_line(in).c_str())));
    std::vector<std::string> words;
    while (words.size() < std::min(count, most_words))
        words.push_back(read_line(in));
    const auto* const found = std::ranges::find_if(command_kinds, [&](const auto& row) { return kind == row.kind; });
    return found == std::end(command_kinds) ? nullptr : found->make(words);
}

void write_button(std::ostream& out, const CustomButton& button)
{
    const std::vector<std::string> words = button.command->Words();
    write_line(out, button_line);
    write_line(out, button.command->Kind());
    write_line(out, std::to_string(words.size()));
    for (const std::string& word : words)
        write_line(out, word);
    const Handle picture = button.picture ? picture_handle_of(*button.picture) : nullptr;
    write_picture_handle_text(picture, out);
    DisposeHandle(picture);
}

} // namespace

void write_custom_palettes(std::span<const std::unique_ptr<CustomPaletteData>> palettes, std::ostream& out)
{
    for (const auto& palette : palettes) {
        write_line(out, palette_line);
        write_line(out, std::to_string(palette->number));
        write_line(out, palette->name);
        for (const CustomButton& button : palette->buttons)
            write_button(out, button);
    }
}

std::vector<CustomPaletteData> read_custom_palettes(std::istream& in)
{
    std::vector<CustomPaletteData> palettes;
    while (in) {
        const std::string line = read_line(in);
        if (line == palette_line) {
            CustomPaletteData palette;
            palette.number = int16_t(std::atoi(read_line(in).c_str()));
            palette.name = read_line(in);
            palettes.push_back(std::move(palette));
        } else if (line == button_line) {
            CustomButton button = {read_command(in), nullptr};
            const Handle picture = read_picture_handle_text(in);
            button.picture = bitmap_of_picture(picture);
            DisposeHandle(picture);
            if (button.command && !palettes.empty())
                palettes.back().buttons.push_back(std::move(button));
        }
    }
    std::erase_if(palettes, [](const CustomPaletteData& palette) { return palette.buttons.empty(); });
    return palettes;
}
