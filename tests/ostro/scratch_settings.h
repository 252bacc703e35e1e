#pragma once

#include "tests/platform/temporary_folder.h"

#include <cstdlib>
#include <fstream>

// Settings of the user and of the machine that live as long as the test.
class ScratchSettings : public testing::Test
{
protected:
    void SetUp() override
    {
        setenv("XDG_CONFIG_HOME", (folder / "user").c_str(), 1);
        setenv("XDG_CONFIG_DIRS", (folder / "machine").c_str(), 1);
        setenv("XDG_DATA_HOME", (folder / "data").c_str(), 1);
    }
    void TearDown() override
    {
        for (const char* name : {"XDG_CONFIG_HOME", "XDG_CONFIG_DIRS", "XDG_DATA_HOME"})
            unsetenv(name);
    }

    void WriteMachineSettings(const std::string& text)
    {
        std::filesystem::create_directories(folder / "machine/tavolin");
        std::ofstream(folder / "machine/tavolin/settings") << text;
    }

    TemporaryFolder folder;
};
