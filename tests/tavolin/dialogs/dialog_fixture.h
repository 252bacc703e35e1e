#pragma once

#include "platform/screen/memory_screen.h"
#include "platform/toolbox/dialogs.h"
#include "platform/toolbox/events.h"
#include "platform/toolbox/resources.h"
#include "platform/windows/input.h"
#include "tavolin/base/dialogs/dialog_placing.h"

#include <filesystem>
#include <utility>
#include <vector>

// The shipped dialogs on a screen of their own.
struct ShippedDialogs {
    ShippedDialogs()
    {
        InitGraf(nullptr);
        FlushEvents(everyEvent, 0); // a test before may have left some unread
        const auto program = std::filesystem::read_symlink("/proc/self/exe").parent_path();
        file = OpenResFileW((program / "Resources/11.2/EN/Tavolin.rsr").wstring(), kReadResources);
        EXPECT_NE(file, -1);
    }
    ~ShippedDialogs() { CloseResFile(file); }

    // Once the dialog waits: clicks on items, and a key that ends it.
    void Answer(std::vector<int16_t> items, int key, int from_left = 8)
    {
        screen.WhenWaiting([this, items, key, from_left, answered = false]() mutable {
            if (std::exchange(answered, true))
                return false;
            const Point origin = window_global_origin(FrontWindow());
            for (const int16_t item : items) {
                Rect place = {};
                GetDialogItem(FrontWindow(), item, nullptr, nullptr, &place);
                screen.Click(origin.h + place.left + from_left, origin.v + (place.top + place.bottom) / 2);
            }
            screen.TypeKey(key);
            return true;
        });
    }

    MemoryScreen screen{1024, 768};
    int16_t file;
};

struct DialogsOnScreen : testing::Test, ShippedDialogs {
};
