// The shipped looks: a brush with its paper and colours, and a picture of what it does.

#include "content/brushes/preview_ground.h"
#include "content/brushes/shipped_brushes.h"
#include "content/materials/library_sources.h"
#include "platform/toolbox/paths.h"
#include "tavolin/painting/sample_painting.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/scripts/script_files.h"
#include "tavolin/scripts/script_storage.h"

#include <algorithm>
#include <stdexcept>
#include <string_view>

namespace fs = std::filesystem;

namespace
{

struct ShippedLook {
    const char* name;
    const char* category;
    const char* brush;
    const char* paper;
    uint32_t colour; // 0xRRGGBB
};

constexpr ShippedLook looks[] = {
    {"Pencil on Bristol", "Pencils", "Sketching Pencil", "Bristol", 0x3A3A40},
    {"Charcoal Study", "Chalk and Pastels", "Willow Charcoal", "Charcoal Laid", 0x1E1C1A},
    {"Sanguine Chalk", "Chalk and Pastels", "Soft Pastel", "Pastel Grain", 0x9C4A2C},
    {"Oil on Canvas", "Oils", "Bristle Round", "Artist Canvas", 0x2C5A8C},
    {"Ink on Washi", "Pens", "Brush Pen", "Washi", 0x14141C},
    {"Wash on Rough Paper", "Digital Watercolors", "Round Wash", "Rough Watercolor", 0x3C6E78},
};

const ShippedBrush& brush_of(const ShippedLook& look)
{
    for (const ShippedCategory& category : shipped_categories)
        for (const ShippedBrush& brush : category.brushes)
            if (std::string_view(category.name) == look.category && std::string_view(brush.name) == look.brush)
                return brush;
    throw std::runtime_error(std::string("no such brush: ") + look.brush);
}

std::vector<uint8_t> script_of(const ShippedLook& look, const fs::path& text_file)
{
    const auto channel = [&](int shift) { return std::to_string(look.colour >> shift & 0xFF); };
    std::ofstream(text_file) << "variant \"Daubery Brushes\" \"" << look.category << "\" \"" << look.brush << "\"\n"
                             << "texture \"Papers.papers\" \"" << look.paper << "\"\n"
                             << "color red " << channel(16) << " green " << channel(8) << " blue " << channel(0)
                             << "\n";
    const auto script = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
    const bool read = script_import_text(*script, to_wide(text_file));
    fs::remove(text_file);
    return read ? static_cast<const MemoryScriptStorage&>(*script->storage).Bytes() : std::vector<uint8_t>();
}

// Bounds, then colours, with their low bytes first.
std::vector<uint8_t> picture_of(const ShippedLook& look)
{
    constexpr int height = 64, width = 65, margin = 12;
    constexpr uint32_t paper = 0xFFFFFF;
    BrushVariant brush = made_from(brush_of(look));
    brush.radius = std::min(brush.radius, 7.0f);
    SamplePainting painting(brush, width, height, paper, paper, look.colour);
    painting.Stroke(sample_stroke(margin, margin, width - 2 * margin, height - 2 * margin));
    std::vector<uint8_t> record = {0, 0, 0, 0, height, 0, width, 0};
    for (const uint32_t pixel : painting.Pixels())
        for (int shift = 0; shift < 32; shift += 8)
            record.push_back(uint8_t((pixel & 0xFFFFFF) >> shift));
    return record;
}

} // namespace

int main(int, char** arguments)
{
    const fs::path folder = arguments[1];
    if (!prepare_small_pictures(folder, "looks.tmp"))
        return 1;
    session_init();
    LibrarySources scripts(folder, "Looks.BLK", "BLKS"), pictures(folder, "Looks.BLK", "PIKT");
    for (const ShippedLook& look : looks) {
        const std::vector<uint8_t> script = script_of(look, folder / "look.txt");
        if (script.empty())
            return 1;
        scripts.Add(look.name, script);
        pictures.Add(look.name, picture_of(look));
    }
    return scripts.Finish() && pictures.Finish() ? 0 : 1;
}
