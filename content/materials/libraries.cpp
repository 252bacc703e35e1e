// Libraries that start empty, for the painter to fill.

#include "tavolin/materials/attribute_library.h"

#include <filesystem>

int main(int, char** arguments)
{
    const std::filesystem::path files = std::filesystem::path(arguments[1]) / "files";
    std::filesystem::create_directories(files / "Patterns");
    std::filesystem::create_directories(files / "Nozzles");
    return AttrLibrary::Create((files / "Images.portfolio").wstring(), AttrLibrary::portfolio_type) &&
                   AttrLibrary::Create((files / "Patterns" / "Patterns.patterns").wstring(),
                                       AttrLibrary::pattern_type) &&
                   AttrLibrary::Create((files / "Nozzles" / "Nozzles.nozzles").wstring(), AttrLibrary::nozzle_type)
               ? 0
               : 1;
}
