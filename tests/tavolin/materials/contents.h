#pragma once

#include "tavolin/base/content/contents_manager.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>
#include <unistd.h>

namespace fs = std::filesystem;

// A program folder and a home of its own.
class Contents : public testing::Test
{
protected:
    void SetUp() override
    {
        top = fs::temp_directory_path() / ("contents-" + std::to_string(getpid()));
        program = top / "Программы 絵";
        fs::create_directories(program / "Resources" / "11.2" / "Brushes");
        setenv("TAVOLIN_PROGRAM_FOLDER", program.c_str(), 1);
        setenv("XDG_DATA_HOME", (top / "data").c_str(), 1);
        setenv("XDG_CONFIG_HOME", (top / "config").c_str(), 1);
        fs::create_directories(top / "config");
        Write(top / "config" / "user-dirs.dirs", "XDG_DOCUMENTS_DIR=\"" + (top / "Документы").string() + "\"\n");
        GetContentsManager().CloseAll(); // those of tests before
    }
    void TearDown() override
    {
        for (const char* name : {"TAVOLIN_PROGRAM_FOLDER", "XDG_DATA_HOME", "XDG_CONFIG_HOME"})
            unsetenv(name);
        GetContentsManager().CloseAll();
        fs::remove_all(top);
    }

    fs::path Shipped(const std::string& name) const { return program / "Resources" / "11.2" / name; }
    static void Write(const fs::path& path, const std::string& text) { std::ofstream(path) << text; }
    static std::string Read(const fs::path& path)
    {
        std::ifstream file(path);
        return {std::istreambuf_iterator<char>(file), {}};
    }

    fs::path top, program;
};
