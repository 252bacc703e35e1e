// Libraries of pictures: patterns, nozzles for the image hose, and one that starts empty, for the painter to fill.

#include "content/materials/nozzle_pictures.h"
#include "content/materials/pattern_pictures.h"
#include "platform/toolbox/paths.h"
#include "riplib/rip.h"
#include "tavolin/document/owned_cruiser.h"
#include "tavolin/materials/attribute_library.h"
#include "tavolin/materials/library_items.h"

#include <algorithm>
#include <filesystem>

namespace
{

bool write_patterns(const std::wstring& path)
{
    const std::shared_ptr<AttrLibrary> library =
        AttrLibrary::Create(path, AttrLibrary::pattern_type) ? AttrLibrary::Open(path) : nullptr;
    return library && std::ranges::all_of(shipped_patterns, [&](const PatternPicture& pattern) {
               TilePainter tile(pattern.width, pattern.height);
               pattern.paint(tile);
               const OwnedCruiser<layer> saved(layer_of(tile.Picture()));
               return saved && save_library_item(*library, *saved, pattern.name);
           });
}

bool write_nozzles(const std::wstring& path)
{
    const std::shared_ptr<AttrLibrary> library =
        AttrLibrary::Create(path, AttrLibrary::nozzle_type) ? AttrLibrary::Open(path) : nullptr;
    return library && std::ranges::all_of(shipped_nozzles, [&](const NozzlePictures& pictures) {
               layer* const sheet = pictures.Paint();
               const StructuredCloneParams cells = pictures.Cells();
               const bool saved = sheet && save_library_item(*library, *sheet, pictures.name, &cells);
               if (sheet)
                   release_cruiser(sheet);
               return saved;
           });
}

} // namespace

int main(int, char** arguments)
{
    const std::filesystem::path files = std::filesystem::path(arguments[1]) / "files";
    std::filesystem::create_directories(files / "Patterns");
    std::filesystem::create_directories(files / "Nozzles");
    std::filesystem::remove(files / "Nozzles" / "Nozzles.nozzles");
    std::filesystem::remove(files / "Patterns" / "Patterns.patterns");
    RIP_instance().init();
    return AttrLibrary::Create(to_wide(files / "Images.portfolio"), AttrLibrary::portfolio_type) &&
                   write_patterns(to_wide(files / "Patterns" / "Patterns.patterns")) &&
                   write_nozzles(to_wide(files / "Nozzles" / "Nozzles.nozzles"))
               ? 0
               : 1;
}
