#include <filesystem>
#include <fstream>

#include "platform/colour/profiles.h"

// Writes the colour profiles that the program brings along.
int main(int, char** arguments)
{
    const std::filesystem::path folder = std::filesystem::path(arguments[1]) / "files" / "Profiles";
    std::filesystem::create_directories(folder);
    const std::vector<uint8_t> profile = make_srgb_profile();
    std::ofstream file(folder / "sRGB.icc", std::ios::binary);
    file.write(reinterpret_cast<const char*>(profile.data()), std::streamsize(profile.size()));
    return file.flush() ? 0 : 1;
}
