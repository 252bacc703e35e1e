#pragma once

#include "platform/screen/memory_screen.h"
#include "platform/windows/window.h"
#include "tavolin/base/windows/program_windows.h"
#include "tavolin/framework/core/item_factory.h"
#include "tavolin/framework/core/layout_loader.h"

#include <filesystem>
#include <fstream>
#include <memory>
#include <string>
#include <unistd.h>

// A main window on a screen in memory, and layouts in it.
struct LayoutWindows : testing::Test {
    LayoutWindows()
    {
        program_windows().main =
            CreateWindowExW(0, L"Static", L"", WS_POPUP | WS_VISIBLE, 0, 0, 800, 600, nullptr, 0, nullptr, nullptr);
    }
    ~LayoutWindows() override
    {
        Framework::ItemFactory::Release();
        DestroyWindow(program_windows().main);
        program_windows().main = nullptr;
        std::filesystem::remove(file);
    }

    template <class T>
    std::unique_ptr<T> Load(const std::string& elements) const
    {
        std::ofstream(file) << "<daubery-ui>" << elements << "</daubery-ui>";
        return std::unique_ptr<T>(dynamic_cast<T*>(load_layout_file(file.wstring(), nullptr)));
    }

    MemoryScreen screen{800, 600};
    const std::filesystem::path file =
        std::filesystem::temp_directory_path() / ("layout-" + std::to_string(getpid()) + ".xml");
};
