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
#include "tavolin/base/files/gif_options.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/progress.h"
#include "tavolin/colour/profile_dialogs.h"
#include "tavolin/commands/command_row.h"
#include "tavolin/commands/command_table.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/modified.h"
#include "tavolin/document/rectangle_dialog.h"
#include "tavolin/document/ruler_guides.h"
#include "tavolin/io/formats/gif_dialogs.h"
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
         MovieOptions options;
         run_movie_options_dialog(true, options);
     }},
    {"SaveMovie",
     [](canvas&) {
         MovieSaveChoice choice;
         run_save_movie_dialog(choice);
     }},
    {"AddFrames",
     [](canvas&) {
         int count = 1;
         FramePosition position;
         run_add_frames_dialog(12, count, position);
     }},
    {"InsertMovie",
     [](canvas&) {
         FramePosition position;
         run_insert_movie_dialog(12, position);
     }},
    {"DeleteFrames",
     [](canvas&) {
         FrameRange range;
         run_frame_range_dialog(FrameRangeUse::Delete, 12, range);
     }},
    {"GrainPosition",
     [](canvas&) {
         MovieGrain grain;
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
        : m_folder(std::move(folder)), m_wanted(std::move(wanted)), m_screen(width, height)
    {
        m_screen.SetPace(10);
        m_screen.WhenWaiting([this] { return Act(); });
        for (const CommandRows& rows : command_rows())
            for (const CommandTableRow& row : rows)
                if (IsWanted(row))
                    m_commands.push_back(&row);
    }

private:
    bool IsWanted(const CommandTableRow& row) const
    {
        static const std::set<std::string> avoided = {"MenuFile|Exit", "MenuFile|Email", "MenuHelp|Support",
                                                      "MenuHelp|Topics"};
        return m_wanted.empty() ? !avoided.contains(row.key) : m_wanted.contains(row.key);
    }

    // Dialogs wait further up the stack than the event loop does.
    bool Act()
    {
        const auto place = reinterpret_cast<uintptr_t>(__builtin_frame_address(0));
        if (!m_outermost && loop_is_waiting())
            m_outermost = place - 400;
        if (!m_outermost || place < m_outermost) {
            Answer();
            return true;
        }
        if (!loop_is_waiting()) {
            if (++m_turns > 20)
                Answer();
            else
                m_screen.MoveMouse(3 + m_turns % 2, 400);
            return true;
        }
        m_turns = 0;
        return Next();
    }

    bool Next()
    {
        if (m_next == m_commands.size()) {
            m_next = 0;
            ++m_scene;
        }
        if (m_scene >= std::size(scenes))
            return OpenNext(m_scene++ - std::size(scenes));
        const CommandTableRow& row = *m_commands[m_next++];
        if (m_seen.contains(row.key))
            return true;
        Leave();
        NewDocument paper;
        paper.width = 640;
        paper.height = 480;
        Do([&] {
            open_new_document(paper);
            scenes[m_scene].prepare(*current_document());
        });
        if (!row.State().enabled)
            return true;
        m_running = row.key;
        m_step = 0;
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
        m_running = openings[index].name;
        m_step = 0;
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
            m_screen.CloseButton();
            return true;
        }
        if (!GetResource('ALRT', id))
            return true;
        m_running = "Alert." + std::to_string(id);
        m_step = 0;
        Do([&] { caution_alert(id); });
        Rest();
        return true;
    }

    // A question that comes now has another cause.
    void Rest()
    {
        m_running = "After." + m_running;
        m_step = 0;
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
        m_screen.MoveMouse(5, 400);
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
                look = look * 31 + m_screen.Pixel(x, y);
        return look;
    }

    void TakePicture(const RECT& place)
    {
        std::string name = m_running;
        std::ranges::replace(name, '|', '.');
        std::ranges::replace(name, '/', '-');
        std::fprintf(stderr, "%s\t%d %d %d %d\t%ls\n", name.c_str(), place.left, place.top, place.right - place.left,
                     place.bottom - place.top, GetWindowText(GetForegroundWindow()).c_str());
        m_screen.SavePng(m_folder + "/" + name + ".png");
        m_seen.insert(m_running);
    }

    // A picture, then a look at where Tab leads, then Escape; what that does not close gets Return.
    void Answer()
    {
        constexpr int patience = 60;
        const RECT place = FrontWindow();
        const bool in_program = place.right - place.left == GetSystemMetrics(SM_CXSCREEN); // which is only busy
        if (++m_step > patience) {
            m_screen.SavePng(m_folder + "/stuck.png");
            std::abort();
        }
        if (in_program && m_step < patience / 2) {
            m_screen.MoveMouse(4 + m_step % 2, 400);
        } else if (!m_seen.contains(m_running)) {
            TakePicture(place);
            m_before_tab = LookOf(place);
            m_screen.TypeKey(VK_TAB, L"\t");
            m_step = 0;
        } else if (m_step == 1) {
            if (LookOf(place) == m_before_tab)
                std::fprintf(stderr, "-- %s: Tab moves nothing\n", m_running.c_str());
            m_screen.TypeKey(VK_ESCAPE, L"\x1B");
        } else {
            std::fprintf(stderr, "!! %s stays after Escape\n", m_running.c_str());
            m_step % 2 ? m_screen.TypeKey(VK_ESCAPE, L"\x1B") : m_screen.TypeKey(VK_RETURN, L"\r");
        }
    }

    const std::string m_folder;
    const std::set<std::string> m_wanted;
    MemoryScreen m_screen;
    std::vector<const CommandTableRow*> m_commands;
    std::set<std::string> m_seen;
    std::string m_running;
    size_t m_scene = 0, m_next = 0;
    int m_step = 0, m_turns = 0;
    uint64_t m_before_tab = 0;
    uintptr_t m_outermost = 0;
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
