// Takes a picture of everything that a command opens and waits for: dialogs, questions, messages. They are to be looked
// at. Says on stderr what does not close with Escape, and where Tab moves nothing.
//
// usage: gallery WIDTH HEIGHT SCALE FOLDER [COMMAND...]      without commands: all that do something

#include "platform/drawing/theme.h"
#include "platform/screen/memory_screen.h"
#include "platform/toolbox/quickdraw.h"
#include "platform/toolbox/resources.h"
#include "platform/toolbox/windows.h"
#include "platform/windows/input.h"
#include "platform/windows/window.h"
#include "tavolin/app/startup/process_entry.h"
#include "tavolin/base/dialogs/name_entry.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/progress.h"
#include "tavolin/colour/profile_dialogs.h"
#include "tavolin/commands/command_row.h"
#include "tavolin/commands/command_table.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/modified.h"
#include "tavolin/document/rectangle_dialog.h"
#include "tavolin/document/ruler_guides.h"
#include "tavolin/io/formats/gif_options.h"
#include "tavolin/io/formats/jpeg_options.h"
#include "tavolin/io/movies/movie_dialogs.h"
#include "tavolin/selection/selection_commands.h"
#include "tavolin/selection/selection_shapes.h"
#include "tavolin/shapes/point_commands.h"
#include "tavolin/shapes/point_selection.h"
#include "tavolin/shapes/shape_creation.h"
#include "tavolin/text/font_selector.h"
#include "tavolin/text/text_layers.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/upcalls/document_windows.h"
#include "tavolin/upcalls/event_loop.h"
#include "tavolin/views/current_document.h"
#include "tavolin/views/guides.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <set>

namespace
{

// What commands are for.
struct Scene {
    const char* name;
    void (*prepare)(canvas& document);
};

void add_layer(canvas&)
{
    ExecuteCommandByKey("MenuLayers|New_Layer");
}

constexpr Scene scenes[] = {
    {"selection",
     [](canvas& document) {
         make_rectangle_selection(&document, {100, 100, 300, 400}, SelectionMode::Replace);
     }},
    {"picture", [](canvas&) {}},
    {"layer", add_layer},
    {"mask",
     [](canvas& document) {
         add_layer(document);
         ExecuteCommandByKey("MenuLayers|Create_Layer_Mask");
     }},
    {"shape",
     [](canvas& document) {
         for (const int16_t left : {100, 300})
             new_shape_from_rect(document, {100, left, 200, int16_t(left + 120)}, ShapeKind::Oval);
         ExecuteCommandByKey("MenuOther|Select_All_Layers");
     }},
    {"text",
     [](canvas& document) {
         add_text_layer(document, {100 * 65536, 200 * 65536});
     }},
    {"channel", [](canvas&) { ExecuteCommandByKey("MenuMasksPal|New"); }},
    {"ink", [](canvas&) { ExecuteCommandByKey("MenuLayers|New_Liquid_Ink_Layer"); }},
    {"reference",
     [](canvas& document) {
         add_layer(document);
         ExecuteCommandByKey("MenuOther|CreateReference");
     }},
};

// What opens by a double click, or when a picture is opened.
struct Opening {
    const char* name;
    void (*open)(canvas& document);
};
constexpr Opening openings[] = {
    {"LiquidInk",
     [](canvas&) {
         ExecuteCommandByKey("MenuLayers|New_Liquid_Ink_Layer");
         ExecuteCommandByKey("MenuLayers|Options");
     }},
    {"AveragePoints",
     [](canvas& document) {
         new_shape_from_rect(document, {100, 100, 200, 300}, ShapeKind::Oval);
         layer_select_all_points(document, *document.current_layer);
         average_points_command();
     }},
    {"Progress",
     [](canvas&) {
         progress_open("Resizing the picture", false);
         progress_update(0.4f, false);
         ExecuteCommandByKey("MenuWindow|Save_Layout");
         progress_end();
     }},
    {"MovieOptions",
     [](canvas&) {
         movie_options options;
         run_movie_options_dialog(true, options);
     }},
    {"SaveMovie",
     [](canvas&) {
         movie_save_choice choice;
         run_save_movie_dialog(choice);
     }},
    {"AddFrames",
     [](canvas&) {
         int count = 1;
         frame_position position;
         run_add_frames_dialog(12, count, position);
     }},
    {"InsertMovie",
     [](canvas&) {
         frame_position position;
         run_insert_movie_dialog(12, position);
     }},
    {"DeleteFrames",
     [](canvas&) {
         frame_range range;
         run_frame_range_dialog(FrameRangeUse::Delete, 12, range);
     }},
    {"GrainPosition",
     [](canvas&) {
         movie_grain grain;
         run_grain_position_dialog(grain);
     }},
    {"Guide", [](canvas& document) { add_guide(&document, 100 * 65536, true), guide_dialog(document, 0, true); }},
    {"Rectangle",
     [](canvas&) {
         bool by_size = false;
         rectangle_dialog({10, 20, 300, 400}, by_size);
     }},
    {"Fonts", [](canvas&) { choose_font_in_dialog(); }},
    {"MissingProfile",
     [](canvas&) {
         std::wstring selected;
         missing_profile_dialog(L"Harbour at night.jpg", selected);
     }},
    {"OtherProfile",
     [](canvas&) {
         std::wstring selected;
         profile_mismatch_dialog(L"Harbour at night.jpg", L"Wide Colours", L"sRGB built-in", selected);
     }},
    {"GifOptions", [](canvas& document) { gif_options_dialog(document, gif_options()); }},
    {"GifAnimationOptions", [](canvas& document) { gif_animation_options_dialog(document, gif_options()); }},
    {"JpegOptions", [](canvas& document) { jpeg_options_dialog(document, jpeg_options()); }},
    {"PlacedProfile", [](canvas&) { place_profile_mismatch_dialog(L"Wide Colours", L"sRGB built-in"); }},
};

class Photographer
{
public:
    Photographer(int width, int height, std::string folder, std::set<std::string> wanted)
        : folder(std::move(folder)), wanted(std::move(wanted)), screen(width, height)
    {
        screen.SetPace(10);
        screen.WhenWaiting([this] { return Act(); });
        for (const CommandRows& rows : command_rows())
            for (const CommandTableRow& row : rows)
                if (IsWanted(row))
                    commands.push_back(&row);
    }

private:
    bool IsWanted(const CommandTableRow& row) const
    {
        static const std::set<std::string> avoided = {"MenuFile|Exit", "MenuFile|Email", "MenuHelp|Support",
                                                      "MenuHelp|Topics"};
        return wanted.empty() ? !avoided.contains(row.key) : wanted.contains(row.key);
    }

    // Dialogs wait further up the stack than the event loop does.
    bool Act()
    {
        const auto place = reinterpret_cast<uintptr_t>(__builtin_frame_address(0));
        if (!outermost && loop_is_waiting())
            outermost = place - 400;
        if (!outermost || place < outermost) {
            Answer();
            return true;
        }
        if (!loop_is_waiting()) {
            if (++turns > 20)
                Answer();
            else
                screen.MoveMouse(3 + turns % 2, 400);
            return true;
        }
        turns = 0;
        return Next();
    }

    bool Next()
    {
        if (next == commands.size()) {
            next = 0;
            ++scene;
        }
        if (scene >= std::size(scenes))
            return OpenNext(scene++ - std::size(scenes));
        const CommandTableRow& row = *commands[next++];
        if (seen.contains(row.key))
            return true;
        Leave();
        NewDocument paper;
        paper.width = 640;
        paper.height = 480;
        Do([&] {
            open_new_document(paper);
            scenes[scene].prepare(*current_document());
        });
        if (!row.State().enabled)
            return true;
        running = row.key;
        step = 0;
        Do([&] { ExecuteCommandByKey(row.key); });
        Rest();
        return true;
    }

    bool OpenNext(size_t index)
    {
        Leave();
        if (index >= std::size(openings))
            return OpenAlert(int16_t(index - std::size(openings) + 1));
        NewDocument paper;
        paper.width = 640;
        paper.height = 480;
        running = openings[index].name;
        step = 0;
        Do([&] {
            open_new_document(paper);
            openings[index].open(*current_document());
        });
        Rest();
        return true;
    }

    bool OpenAlert(int16_t id)
    {
        constexpr int16_t last_alert = 999;
        if (id > last_alert) {
            screen.CloseButton();
            return true;
        }
        if (!GetResource('ALRT', id))
            return true;
        running = "Alert." + std::to_string(id);
        step = 0;
        Do([&] { caution_alert(id); });
        Rest();
        return true;
    }

    // A question that comes now has another cause.
    void Rest()
    {
        running = "After." + running;
        step = 0;
    }

    void Leave()
    {
        new_tool(ToolKind::Brush);
        while (canvas* const document = current_document()) {
            mark_document_modified(document, false);
            if (!close_document(document, false))
                break;
        }
    }

    template <class Work>
    void Do(Work&& work)
    {
        EventRecord nothing = {};
        MainDispatcher::Instance().DispatchEvent(nothing, nullptr);
        work();
        screen.MoveMouse(5, 400);
    }

    static RECT FrontWindow()
    {
        RECT place = {};
        if (HWND front = GetForegroundWindow())
            GetWindowRect(front, &place);
        return place;
    }

    uint64_t LookOf(const RECT& place)
    {
        uint64_t look = 0;
        for (int y = place.top; y < place.bottom; ++y)
            for (int x = place.left; x < place.right; ++x)
                look = look * 31 + screen.Pixel(x, y);
        return look;
    }

    void TakePicture(const RECT& place)
    {
        std::string name = running;
        std::ranges::replace(name, '|', '.');
        std::ranges::replace(name, '/', '-');
        std::fprintf(stderr, "%s\t%d %d %d %d\t%ls\n", name.c_str(), place.left, place.top, place.right - place.left,
                     place.bottom - place.top, GetWindowText(GetForegroundWindow()).c_str());
        screen.SavePng(folder + "/" + name + ".png");
        seen.insert(running);
    }

    // A picture, then a look at where Tab leads, then Escape; what that does not close gets Return.
    void Answer()
    {
        constexpr int patience = 60;
        const RECT place = FrontWindow();
        const bool in_program = place.right - place.left == GetSystemMetrics(SM_CXSCREEN); // which is only busy
        if (++step > patience) {
            screen.SavePng(folder + "/stuck.png");
            std::abort();
        }
        if (in_program && step < patience / 2) {
            screen.MoveMouse(4 + step % 2, 400);
        } else if (!seen.contains(running)) {
            TakePicture(place);
            before_tab = LookOf(place);
            screen.TypeKey(VK_TAB, L"\t");
            step = 0;
        } else if (step == 1) {
            if (LookOf(place) == before_tab)
                std::fprintf(stderr, "-- %s: Tab moves nothing\n", running.c_str());
            screen.TypeKey(VK_ESCAPE, L"\x1B");
        } else {
            std::fprintf(stderr, "!! %s stays after Escape\n", running.c_str());
            step % 2 ? screen.TypeKey(VK_ESCAPE, L"\x1B") : screen.TypeKey(VK_RETURN, L"\r");
        }
    }

    const std::string folder;
    const std::set<std::string> wanted;
    MemoryScreen screen;
    std::vector<const CommandTableRow*> commands;
    std::set<std::string> seen;
    std::string running;
    size_t scene = 0, next = 0;
    int step = 0, turns = 0;
    uint64_t before_tab = 0;
    uintptr_t outermost = 0;
};

} // namespace

int main(int count, char** arguments)
{
    if (count < 5)
        return 2;
    theme::set_scale(std::atof(arguments[3]));
    Photographer photographer(std::atoi(arguments[1]), std::atoi(arguments[2]), arguments[4],
                              {arguments + 5, arguments + count});
    char name[] = "tavolin";
    char* program[] = {name, nullptr};
    return run_program(1, program);
}
