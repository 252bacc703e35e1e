#pragma once

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>

// A folder that goes with the test.
class TemporaryFolder
{
public:
    TemporaryFolder()
    {
        std::string name = std::filesystem::temp_directory_path() / "nxcore.XXXXXX";
        path = mkdtemp(name.data());
    }
    ~TemporaryFolder()
    {
        std::error_code error;
        std::filesystem::remove_all(path, error);
    }
    TemporaryFolder(const TemporaryFolder&) = delete;

    std::string operator/(const std::string& name) const { return path / name; }

    std::string Write(const std::string& name, const std::string& content = "x") const
    {
        std::filesystem::create_directories((path / name).parent_path());
        std::ofstream(path / name) << content;
        return path / name;
    }

    static std::string Read(const std::string& path)
    {
        std::ifstream file(path);
        return {std::istreambuf_iterator<char>(file), {}};
    }

    std::filesystem::path path;
};
