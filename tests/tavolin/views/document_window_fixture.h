#pragma once

#include "platform/screen/memory_screen.h"
#include "platform/toolbox/events.h"
#include "platform/toolbox/quickdraw.h"
#include "platform/toolbox/windows.h"
#include "platform/windows/input.h"
#include "tavolin/document/canvas.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/upcalls/document_windows.h"
#include "tavolin/upcalls/pen_tracker.h"
#include "tavolin/views/document_window.h"
#include "tests/tavolin/painting/painter.h"

// A white document of 600 by 300 pixels in a window that fills a screen of its own.
struct DocumentOnScreen : Painter {
    DocumentOnScreen()
    {
        InitGraf(nullptr);
        brush_ghost_enabled() = false;                     // it comes and goes by itself
        PenTracker::Instance().Begin({-30000, -30000}, 0); // forgets what a test before has left unread
        FlushEvents(everyEvent, 0);
        set_current_document(nullptr); // as before any window is open
        EXPECT_TRUE(open_document_window(document));
        new_tool(ToolKind::Brush);
        screen.RunUntilIdle();
    }
    ~DocumentOnScreen() override
    {
        close_all_documents(false);
        document = nullptr;
    }

    DbryEditArea& Area() { return *get_current_edit_area(); }
    DocumentViewState& View() { return document->view_state; }

    POINT OnScreen(int16_t h, int16_t v)
    {
        const Point place = document->PictureToWindowPoint({v, h});
        POINT point = {place.h, place.v};
        ClientToScreen(document->window->native, &point);
        return point;
    }

    // From one point of the picture to another.
    void Drag(Point from, Point to, int steps = 8)
    {
        screen.Drag(OnScreen(from.h, from.v), OnScreen(to.h, to.v), steps);
        screen.RunUntilIdle();
    }

    uint32_t Shown(int16_t h, int16_t v)
    {
        const POINT point = OnScreen(h, v);
        return screen.Pixel(point.x, point.y);
    }

    MemoryScreen screen{1024, 768};
};
