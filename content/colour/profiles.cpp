#include <filesystem>
#include <fstream>

#include "platform/colour/profiles.h"

namespace
{

bool save(const std::filesystem::path& path, const std::vector<uint8_t>& profile)
{
    std::ofstream file(path, std::ios::binary);
    file.write(reinterpret_cast<const char*>(profile.data()), std::streamsize(profile.size()));
    return bool(file.flush());
}

} // namespace

// Writes the colour profiles that the program brings along.
int main(int, char** arguments)
{
    const std::filesystem::path folder = std::filesystem::path(arguments[1]) / "files" / "Profiles";
    std::filesystem::create_directories(folder);
    return save(folder / "sRGB.icc", make_srgb_profile()) &&
                   save(folder / "CoatedOffset.icc", make_press_profile("Offset on coated paper"))
               ? 0
               : 1;
}
