#pragma once

#include "platform/screen/memory_screen.h"
#include "platform/toolbox/dialogs.h"
#include "platform/toolbox/resources.h"
#include "platform/windows/input.h"

#include <filesystem>

// The shipped dialogs on a screen of their own.
struct ShippedDialogs {
    ShippedDialogs()
    {
        InitGraf(nullptr);
        const auto program = std::filesystem::read_symlink("/proc/self/exe").parent_path();
        file = OpenResFileW((program / "Resources/11.2/EN/Tavolin.rsr").wstring(), kReadResources);
        EXPECT_NE(file, -1);
    }
    ~ShippedDialogs() { CloseResFile(file); }

    MemoryScreen screen{1024, 768};
    int16_t file;
};

struct DialogsOnScreen : testing::Test, ShippedDialogs {
};
