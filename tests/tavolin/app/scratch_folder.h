#pragma once

#include "platform/toolbox/paths.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>

// A folder that goes with the test, and where the program finds its files and keeps the user's meanwhile.
class ScratchFolder
{
public:
    ScratchFolder()
    {
        std::string name = std::filesystem::temp_directory_path() / "tavolin.XXXXXX";
        path = mkdtemp(name.data());
        setenv("TAVOLIN_PROGRAM_FOLDER", path.c_str(), 1);
        setenv("XDG_DATA_HOME", (path / "data").c_str(), 1);
        setenv("XDG_CONFIG_HOME", (path / "config").c_str(), 1);
    }
    ~ScratchFolder()
    {
        for (const char* name : {"TAVOLIN_PROGRAM_FOLDER", "XDG_DATA_HOME", "XDG_CONFIG_HOME"})
            unsetenv(name);
        std::error_code error;
        std::filesystem::remove_all(path, error);
    }
    ScratchFolder(const ScratchFolder&) = delete;

    std::wstring Write(const std::string& name, const std::string& content) const
    {
        std::filesystem::create_directories((path / name).parent_path());
        std::ofstream(path / name, std::ios::binary) << content;
        return to_wide(path / name);
    }
    std::wstring Shipped(const std::string& name, const std::string& content) const
    {
        return Write("Resources/11.2/" + name, content);
    }
    std::string Read(const std::string& name) const
    {
        std::ifstream file(path / name, std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }

    std::filesystem::path path;
};
