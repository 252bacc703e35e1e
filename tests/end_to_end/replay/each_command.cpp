// Gives each command, tool and palette value once, in pictures of several kinds, and plays what was recorded of it.
// Something else is chosen before that. Says on stdout which steps of Undo it makes, and whether they have the same
// names and do the same when they are played.
//
// What was recorded and played otherwise is written beside FILE.
//
// With EACH_CHANGES_VALUES=1 dialogs get other values before they are accepted. With EACH_FIRST=NAME that one comes
// before each of them, and may leave something chosen that is seen only then.
//
// usage: each_command FILE [@SCENE...] [PART...]      FILE gets pictures of the scenes; only these scenes, and what has
//                                                     one of the parts in its name

#include "platform/screen/memory_screen.h"
#include "platform/toolbox/windows.h"
#include "platform/windows/input.h"
#include "platform/windows/window.h"
#include "tavolin/app/recovery/recovery.h"
#include "tavolin/app/startup/process_entry.h"
#include "tavolin/brushes/brush_selection.h"
#include "tavolin/commands/command_row.h"
#include "tavolin/commands/command_table.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/object_registry.h"
#include "tavolin/io/movies/movie.h"
#include "tavolin/io/movies/new_movies.h"
#include "tavolin/layers/layer_attributes.h"
#include "tavolin/layers/layer_changes.h"
#include "tavolin/layers/layer_moves.h"
#include "tavolin/layers/layer_options.h"
#include "tavolin/scripts/held_records.h"
#include "tavolin/scripts/recording_headers.h"
#include "tavolin/scripts/script_files.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_storage.h"
#include "tavolin/selection/selection_shapes.h"
#include "tavolin/shapes/shape_creation.h"
#include "tavolin/text/text_layers.h"
#include "tavolin/undo/undo_commands.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/upcalls/document_windows.h"
#include "tavolin/upcalls/event_loop.h"
#include "tavolin/upcalls/scripted_work.h"
#include "tavolin/views/current_document.h"
#include "tavolin/views/edit_area.h"
#include "tavolin/views/view_rotation.h"
#include "tavolin/views/view_zoom.h"
#include "tests/end_to_end/between_events.h"
#include "tests/end_to_end/replay/comparison.h"
#include "tests/end_to_end/replay/random_steps.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <functional>
#include <malloc.h>
#include <map>
#include <sys/wait.h>
#include <tuple>
#include <unistd.h>

namespace
{

constexpr POINT left = {300, 300}, right = {600, 500};

void paint(MemoryScreen& screen, const char* category = "Pencils")
{
    select_brush_variant(category);
    take_up_brush();
    new_tool(ToolKind::Brush);
    screen.Drag(left, right, 8);
}

void run(const char* key)
{
    if (!ExecuteCommandByKey(key))
        std::printf("!! %s cannot be run in its scene\n", key);
}

void select_part(canvas& document)
{
    make_rectangle_selection(&document, {100, 100, 300, 400}, SelectionMode::Replace);
}

void paint_new_layer(MemoryScreen& screen)
{
    run("MenuLayers|New_Layer");
    paint(screen);
}

const NewDocument size_of_pictures = [] {
    NewDocument wanted;
    wanted.width = 500;
    wanted.height = 400;
    return wanted;
}();

struct Scene {
    const char* name;
    void (*prepare)(canvas& document, MemoryScreen& screen);
    void (*then)(canvas& document, MemoryScreen& screen) = [](canvas&, MemoryScreen&) {}; // what was painted is there
};

constexpr Scene scenes[] = {
    {"picture", [](canvas&, MemoryScreen& screen) { paint(screen); }},
    {"selection",
     [](canvas& document, MemoryScreen& screen) {
         select_part(document);
         paint(screen);
     }},
    {"layers",
     [](canvas&, MemoryScreen& screen) {
         run("MenuLayers|New_Layer");
         paint_new_layer(screen);
     }},
    {"layer with selection",
     [](canvas& document, MemoryScreen& screen) {
         run("MenuLayers|New_Layer");
         select_part(document);
         paint(screen);
     }},
    {"group", [](canvas&, MemoryScreen& screen) { paint_new_layer(screen); },
     [](canvas&, MemoryScreen&) {
         run("MenuLayers|New_Layer");
         run("MenuOther|Select_All_Layers");
         run("MenuLayers|Group");
         new_tool(ToolKind::LayerAdjuster);
     }},
    {"mask",
     [](canvas&, MemoryScreen& screen) {
         run("MenuLayers|New_Layer");
         run("MenuLayers|Create_Layer_Mask");
         paint(screen);
     }},
    {"masked layer", [](canvas&, MemoryScreen& screen) { paint_new_layer(screen); },
     [](canvas&, MemoryScreen&) { run("MenuLayers|Create_LM_From_Transp"); }},
    {"shapes",
     [](canvas& document, MemoryScreen&) {
         for (const int16_t from : {100, 300})
             new_shape_from_rect(document, {100, from, 200, int16_t(from + 120)}, ShapeKind::Oval);
         run("MenuOther|Select_All_Layers");
         new_tool(ToolKind::ShapeSelection);
     }},
    {"text",
     [](canvas& document, MemoryScreen& screen) {
         new_tool(ToolKind::Text);
         add_text_layer(document, {100 * 65536, 200 * 65536});
         screen.TypeText(L"Abc");
     }},
    {"path in hand", [](canvas&, MemoryScreen&) {},
     [](canvas&, MemoryScreen& screen) {
         new_tool(ToolKind::ShapePen);
         for (const POINT place : {left, POINT{450, 350}, right})
             screen.Click(place.x, place.y);
     }},
    {"letters chosen",
     [](canvas& document, MemoryScreen& screen) {
         new_tool(ToolKind::Text);
         add_text_layer(document, {100 * 65536, 200 * 65536});
         screen.TypeText(L"Abcde");
     },
     [](canvas&, MemoryScreen& screen) {
         screen.TypeKey(VK_LEFT);
         screen.PressKey(VK_SHIFT);
         screen.TypeKey(VK_LEFT);
         screen.TypeKey(VK_LEFT);
         screen.ReleaseKey(VK_SHIFT);
     }},
    {"channel",
     [](canvas&, MemoryScreen& screen) {
         run("MenuMasksPal|New");
         paint(screen);
     }},
    {"ink",
     [](canvas&, MemoryScreen& screen) {
         run("MenuLayers|New_Liquid_Ink_Layer");
         paint(screen, "Liquid Ink");
     }},
    {"water color",
     [](canvas&, MemoryScreen& screen) {
         run("MenuLayers|New_Watercolor_Layer");
         paint(screen, "Watercolors");
     },
     [](canvas&, MemoryScreen&) { run("MenuLayers|Dry_Watercolor_Layer"); }}, // or it flows on
    {"wet", [](canvas&, MemoryScreen& screen) { paint(screen, "Digital Watercolors"); }},
    {"thick", [](canvas&, MemoryScreen& screen) { paint(screen, "Acrylics"); }},
    {"reference", [](canvas&, MemoryScreen& screen) { paint_new_layer(screen); },
     [](canvas&, MemoryScreen&) { run("MenuOther|CreateReference"); }},
    {"copied",
     [](canvas& document, MemoryScreen& screen) {
         select_part(document);
         paint(screen);
     },
     [](canvas&, MemoryScreen&) { run("MenuEdit|Copy"); }},
    {"floating", [](canvas&, MemoryScreen& screen) { paint_new_layer(screen); },
     [](canvas& document, MemoryScreen&) {
         select_part(document);
         run("MenuSelect|Float");
     }},
    {"locked", [](canvas&, MemoryScreen& screen) { paint_new_layer(screen); },
     [](canvas&, MemoryScreen&) { run("MenuLayers|Lock"); }},
    {"several chosen", [](canvas&, MemoryScreen& screen) { paint_new_layer(screen); },
     [](canvas& document, MemoryScreen&) {
         new_shape_from_rect(document, {100, 100, 200, 220}, ShapeKind::Oval);
         run("MenuOther|Select_All_Layers");
         new_tool(ToolKind::LayerAdjuster);
     }},
    {"in a group", [](canvas&, MemoryScreen& screen) { paint_new_layer(screen); },
     [](canvas& document, MemoryScreen&) {
         run("MenuLayers|New_Layer");
         run("MenuOther|Select_All_Layers");
         run("MenuLayers|Group");
         cruiser* member = nullptr;
         for_each_layer_in(document, [&member](cruiser& one) { member = &one; });
         select_layer(&document, member);
     }},
    {"compound",
     [](canvas& document, MemoryScreen&) {
         for (const int16_t inset : {0, 40})
             new_shape_from_rect(document, {int16_t(100 + inset), int16_t(100 + inset), int16_t(300 - inset), 300},
                                 ShapeKind::Oval);
         run("MenuOther|Select_All_Layers");
         run("MenuShapes|Make_Compound");
         new_tool(ToolKind::ShapeSelection);
     }},
    {"mask with selection",
     [](canvas& document, MemoryScreen& screen) {
         run("MenuLayers|New_Layer");
         run("MenuLayers|Create_Layer_Mask");
         select_part(document);
         paint(screen);
     }},
    {"channel with selection",
     [](canvas& document, MemoryScreen& screen) {
         run("MenuMasksPal|New");
         select_part(document);
         paint(screen);
     }},
    {"hidden", [](canvas&, MemoryScreen& screen) { paint_new_layer(screen); },
     [](canvas& document, MemoryScreen&) { show_layer(document, *document.current_layer, false); }},
    {"beyond the edge", [](canvas&, MemoryScreen& screen) { paint_new_layer(screen); },
     [](canvas& document, MemoryScreen&) { move_selected_layers(document, -150, 170); }},
    {"clear stays clear", [](canvas&, MemoryScreen& screen) { paint_new_layer(screen); },
     [](canvas&, MemoryScreen&) { set_preserve_transparency(true); }},
    {"turned view", [](canvas&, MemoryScreen& screen) { paint_new_layer(screen); },
     [](canvas&, MemoryScreen&) {
         set_view_scale(0xC000, *get_current_edit_area());
         set_view_rotation(*get_current_edit_area(), 0.4);
     }},
    {"clone", [](canvas&, MemoryScreen& screen) { paint(screen); },
     [](canvas&, MemoryScreen& screen) {
         run("MenuFile|Quick_Clone");
         paint(screen, "Cloners");
     }},
    {"transform", [](canvas&, MemoryScreen& screen) { paint_new_layer(screen); },
     [](canvas&, MemoryScreen& screen) {
         new_tool(ToolKind::Transform);
         screen.Drag({350, 450}, {380, 480}, 8);
     }},
    {"movie", [](canvas&, MemoryScreen& screen) { paint(screen); },
     [](canvas&, MemoryScreen& screen) {
         const std::string file = std::filesystem::absolute("each_command.frames").string();
         new_movie(3, size_of_pictures, file);
         run("MenuOther|Next_FrameNode");
         paint(screen);
     }},
};

class GivenValue : public palette_obj
{
public:
    explicit GivenValue(bool is_on) : m_is_on(is_on) {}
    bool HasFixedValue() const override { return true; }
    bool HasShortValue() const override { return true; }
    bool HasStateValue() const override { return true; }
    Fixed GetFixedValue() const override { return m_is_on ? 0x7000 : 0; }
    int16_t GetShortValue() const override { return m_is_on ? 3 : 0; }
    bool GetState() const override { return m_is_on; }

private:
    const bool m_is_on;
};

// Undo leaves alone which layers are chosen.
std::string without_choice(std::string stack)
{
    for (const std::string_view mark : {"*", " current"})
        for (size_t place = 0; (place = stack.find(mark, place)) != stack.npos;)
            stack.erase(place, mark.size());
    return stack;
}

// One thing that a painter may do.
struct Deed {
    std::string name;
    std::function<void(MemoryScreen&)> perform;
    std::function<bool()> is_possible = [] { return true; };
    int item = 0; // of the menu that it opens
};

void press_right_button(MemoryScreen& screen, POINT place)
{
    screen.MoveMouse(place.x, place.y);
    screen.PressButton(VK_RBUTTON);
    screen.ReleaseButton(VK_RBUTTON);
}

bool is_over_palette(POINT place)
{
    return WindowFromPoint(place) != WindowFromPoint(left);
}

std::string place_name(POINT place)
{
    return std::to_string(place.x) + " " + std::to_string(place.y);
}

// Menus that a tool has in the picture; what stands in palettes, and the menus there.
void add_menus_and_palettes(std::vector<Deed>& deeds)
{
    constexpr int most_items = 12, most_rows_items = 20;
    for (int kind = 1; kind <= last_tool_kind; ++kind)
        for (int item = 1; item <= most_items; ++item)
            deeds.push_back({"menu of tool " + std::to_string(kind) + ", item " + std::to_string(item),
                             [kind](MemoryScreen& screen) {
                                 new_tool(ToolKind(kind));
                                 press_right_button(screen, {420, 380});
                             },
                             [kind] { return has_tool(ToolKind(kind)); }, item});
    for (const int y : {518, 558, 598})
        for (int item = 1; item <= most_rows_items; ++item)
            deeds.push_back({"menu in palette " + place_name({1150, y}) + ", item " + std::to_string(item),
                             [y](MemoryScreen& screen) {
                                 press_right_button(screen, {1150, y});
                             },
                             [y] {
                                 return is_over_palette({1150, y});
                             },
                             item});
    const auto add_press = [&deeds](POINT place) {
        deeds.push_back({"press in palette " + place_name(place),
                         [place](MemoryScreen& screen) { screen.Click(place.x, place.y); },
                         [place] { return is_over_palette(place); }});
    };
    for (int x = 575; x < 1280; x += 25)
        for (const int y : {40, 56})
            add_press({x, y});
    for (int y = 75; y < 125; y += 15)
        add_press({1033, y});
    for (const int y : {440, 480, 518, 558, 598, 780})
        for (int x = 1055; x < 1280; x += 24)
            add_press({x, y});
}

std::vector<Deed> all_deeds()
{
    static constexpr const char* elsewhere[] = {"MenuFile|", "MenuHelp|", "MenuWindow|", "Undo",
                                                "Redo",      "Quit",      "Exit",        "Play_Movie"};
    std::vector<Deed> deeds;
    for (const CommandRows& rows : command_rows())
        for (const CommandTableRow& row : rows)
            if (std::ranges::none_of(elsewhere, [&](auto part) { return std::strstr(row.key, part); }))
                deeds.push_back({row.key, [&row](MemoryScreen&) { ExecuteCommandByKey(row.key); },
                                 [&row] { return row.State().enabled; }});
    for (int kind = 1; kind <= last_tool_kind; ++kind)
        for (const int key : {0, VK_SHIFT, VK_CONTROL, VK_MENU})
            for (const bool drags : {true, false})
                deeds.push_back({"tool " + std::to_string(kind) + (drags ? " drags" : " clicks") + " with key " +
                                     std::to_string(key),
                                 [=](MemoryScreen& screen) {
                                     new_tool(ToolKind(kind));
                                     if (key)
                                         screen.PressKey(key);
                                     drags ? screen.Drag({350, 330}, {520, 470}, 9) : screen.Click(420, 380);
                                     if (key)
                                         screen.ReleaseKey(key);
                                 },
                                 [kind] { return has_tool(ToolKind(kind)); }});
    constexpr int last_object = 500;
    for (int id = 1; id <= last_object; ++id)
        if (id != objects::brushes_palette_menu)
            for (const bool on : {true, false})
                deeds.push_back({"palette value " + std::to_string(id) + (on ? "" : " off"),
                                 [=](MemoryScreen&) { take_value_in_palette(int16_t(id), GivenValue(on)); },
                                 [id] { return find_object_by_id(int16_t(id)) != nullptr; }});
    for (const int key : {VK_DELETE, VK_BACK, VK_LEFT, VK_DOWN, VK_RETURN})
        deeds.push_back({"key " + std::to_string(key), [key](MemoryScreen& screen) { screen.TypeKey(key); }});
    for (const int digit : {1, 2, 3})
        deeds.push_back({"key Shift " + std::to_string(digit), [digit](MemoryScreen& screen) {
                             screen.PressKey(VK_SHIFT);
                             screen.TypeKey('0' + digit, std::wstring(1, L"!@#"[digit - 1]));
                             screen.ReleaseKey(VK_SHIFT);
                         }});
    add_menus_and_palettes(deeds);
    return deeds;
}

class EachCommand
{
public:
    EachCommand(std::string file, std::vector<std::string> parts) : m_file(std::move(file)), m_parts(std::move(parts))
    {
        m_screen.SetPace(10);
        m_screen.WhenWaiting([this] { return Act(); });
    }

private:
    enum Phase { Welcomes, Prepares, Arranges, Prepared, Begins, Does, Done, Played };

    // By the parts that begin with a mark, or by the others; without any, everything is.
    bool IsWanted(const std::string& name, bool is_scene) const
    {
        const auto applies = [=](const std::string& part) { return part.starts_with('@') == is_scene; };
        return std::ranges::none_of(m_parts, applies) || std::ranges::any_of(m_parts, [&](const std::string& part) {
                   return applies(part) && (is_scene ? name == part.substr(1) : name.find(part) != name.npos);
               });
    }

    // In a dialog: the first two fields get another number, and whatever follows the mouse on the way another value.
    void ChangeValues()
    {
        RECT place = {};
        if (!GetWindowRect(GetForegroundWindow(), &place) || place.right - place.left > 1000)
            return;
        m_screen.TypeText(L"7");
        m_screen.TypeKey(VK_TAB, L"\t");
        m_screen.TypeText(L"7");
        constexpr int buttons = 60, row = 22;
        const int width = place.right - place.left;
        for (int y = place.top + 3 * row; y < place.bottom - buttons; y += 2 * row)
            m_screen.Drag({place.left + width * 7 / 10, y}, {place.left + width * (5 + y % 4) / 8, y}, 1);
    }

    // Dialogs are accepted, as they come or with other values.
    void GoOn()
    {
        m_screen.Advance(16);
        if (++m_turns <= 20)
            return m_screen.MoveMouse(3 + m_turns % 5, 300);
        if (m_deed && m_phase != Played && m_deed->item && !std::exchange(m_has_chosen, true)) {
            for (int i = 0; i < m_deed->item; ++i)
                m_screen.TypeKey(VK_DOWN);
            m_turns = 0;
            return m_screen.TypeKey(VK_RETURN, L"\r");
        }
        if (m_deed && m_phase != Played && m_changes_values && !std::exchange(m_has_changed, true)) {
            m_turns = 0;
            return ChangeValues();
        }
        if (std::exchange(m_asking, GetForegroundWindow()) != m_asking)
            m_tries = 0;
        const bool gives_up =
            m_phase == Welcomes || m_answers > 50 || ++m_tries % 5 > 2; // some cannot be accepted as they are
        if (m_answers > 4)            // ... others wait for a name, and say so again and again
            m_screen.TypeText(L"77"); // no button has it
        m_screen.TypeKey(gives_up ? VK_ESCAPE : VK_RETURN, gives_up ? L"\x1B" : L"\r");
        if (++m_answers > 100) {
            std::printf("%s | %s | !! goes on and on\n", scenes[m_scene].name, m_deed ? m_deed->name.c_str() : "");
            std::fflush(stdout);
            std::_Exit(0);
        }
        m_turns = 0;
    }

    bool Act()
    {
        if (!loop_is_waiting()) {
            GoOn();
            return true;
        }
        m_turns = 0;
        if (is_script_playing())
            return false;
        if (m_phase == Welcomes && leaves_welcome(m_screen, m_starting))
            return true;
        if (m_phase == Welcomes) {
            m_phase = Prepares;
            m_deeds = all_deeds();
            const char* const name = std::getenv("EACH_FIRST");
            m_first = name ? std::ranges::find(m_deeds, name, &Deed::name) : m_deeds.end();
        } else if (m_phase == Prepares) {
            between_events([this] { Prepare(); });
            m_phase = Arranges;
        } else if (m_phase == Arranges) {
            between_events([this] { scenes[m_scene].then(*current_document(), m_screen); });
            m_phase = Prepared;
        } else if (m_phase == Prepared) {
            m_screen.SavePng(m_file + "." + scenes[m_scene].name + ".png");
            TryAll();
        } else {
            Follow();
        }
        return true;
    }

    void Prepare()
    {
        while (m_scene < std::size(scenes) && !IsWanted(scenes[m_scene].name, true))
            ++m_scene;
        if (m_scene == std::size(scenes))
            std::_Exit(0);
        open_new_document(size_of_pictures);
        scenes[m_scene].prepare(*current_document(), m_screen);
    }

    // Each in a process of its own, which begins with the scene as it is.
    void TryAll()
    {
        std::fflush(nullptr);
        forget_recovery_copies(); // they would all write the same ones
        for (const Deed& wanted : m_deeds) {
            if (!IsWanted(wanted.name, false) || !wanted.is_possible())
                continue;
            if (m_running == most_processes)
                AwaitOne();
            ++m_running;
            const pid_t child = fork();
            if (child)
                m_tried[child] = &wanted;
            if (child == 0) {
                alarm(longest_seconds);
                m_deed = &wanted;
                between_events([this] { Do(); });
                return;
            }
        }
        while (m_running)
            AwaitOne();
        ++m_scene;
        m_phase = Prepares;
    }

    // What ended without a word of its own is told here.
    void AwaitOne()
    {
        int status = 0;
        const pid_t ended = wait(&status);
        --m_running;
        if (WIFSIGNALED(status))
            std::printf("%s | %s | !! ended by signal %d\n", scenes[m_scene].name, m_tried[ended]->name.c_str(),
                        WTERMSIG(status));
        std::fflush(nullptr);
    }

    void Do()
    {
        m_document = current_document();
        m_picture_before = picture_of(*m_document);
        m_stack_before = stack_of(*m_document);
        m_counters_before = {m_document->shape_counter, m_document->blend_counter, m_document->channel_name_counter};
        m_steps_before = m_document->history.undo.size();
        m_recorded = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
        m_recorded->live = true;
        record_script_version();
        record_start_time(); // playing a recording gives back what is the painter's
        record_start_random();
        record_opening_state();
        record_current_colors();
        record_stroke_options();
        record_selection_edges();
        record_mixer_paint();
        tell_color_set_again();
        record_clone_points();
        record_start_random();
        write_held_records();
        m_begin = m_recorded->storage->Tell();
        if (m_document->frame_of) { // each has its own frames
            const std::string own = m_file + ".frames" + std::to_string(getpid());
            std::filesystem::copy_file("each_command.frames", own);
            m_document->frame_of->frames = FrameStack::Open(own);
            std::filesystem::remove(own);
        }
        if (m_deed->name.ends_with("|Fade")) { // changes the newest step
            m_phase = Begins;
            new_tool(ToolKind::Brush);
            m_screen.Drag(left, right, 8);
        } else if (m_first != m_deeds.end()) {
            m_phase = Begins;
            m_first->perform(m_screen);
        } else {
            m_phase = Does;
            m_deed->perform(m_screen);
        }
    }

    std::string NewSteps() const
    {
        std::string names;
        size_t count = m_document->history.undo.size();
        for (const auto& step : m_document->history.undo)
            if (count-- > m_steps_before)
                names = '[' + step_name(*step) + ']' + names;
        return names;
    }

    void Follow()
    {
        if (m_phase == Begins) {
            m_phase = Does;
            between_events([this] { m_deed->perform(m_screen); });
        } else if (m_phase == Does) {
            if (m_changes_values && !m_has_changed)
                std::_Exit(0); // as without other values
            m_phase = Done;
            between_events([] { new_tool(ToolKind::Brush); }); // with it ends what has just begun
        } else if (m_phase == Done) {
            m_phase = Played;
            between_events([this] { PlayAgain(); });
        } else {
            Compare();
            std::_Exit(0);
        }
    }

    void PlayAgain()
    {
        write_held_records();
        const bool has_records = m_recorded->storage->Tell() != m_begin;
        m_recorded->live = false;
        session_finish(*m_recorded);
        if (current_document() != m_document) {
            std::printf("%s | %s | opens another picture\n", scenes[m_scene].name, m_deed->name.c_str());
            std::fflush(nullptr);
            std::_Exit(0);
        }
        m_made = NewSteps();
        m_picture = picture_of(*m_document);
        m_stack = stack_of(*m_document);
        if (!has_records && m_made.empty() && m_picture == m_picture_before && m_stack == m_stack_before) {
            std::printf("%s | %s |\n", scenes[m_scene].name, m_deed->name.c_str());
            std::fflush(nullptr);
            std::_Exit(0);
        }
        TakeBack();
        m_told = Differences(m_picture_before, m_made.empty() ? stack_of(*m_document) : m_stack_before, "after Undo");
        if (!m_made.empty()) {
            while (!m_document->history.redo.empty())
                redo_last();
            m_told += Differences(m_picture, m_stack, "after Redo");
            TakeBack();
        }
        std::tie(m_document->shape_counter, m_document->blend_counter, m_document->channel_name_counter) =
            m_counters_before;
        m_others.Begin();
        for (int i = 0; i < 5; ++i)
            m_others.Choose();
        set_preserve_transparency(false);
        set_view_rotation(*get_current_edit_area(), 0);
        set_view_scale(0x10000, *get_current_edit_area());
        m_state = painters_state(m_others.Library());
        playback_start(session_reopen(*m_recorded), PlaybackMode::Script);
    }

    void TakeBack()
    {
        while (m_document->history.undo.size() > m_steps_before)
            undo_last(false);
    }

    std::string Differences(const std::string& wanted_picture, const std::string& wanted_stack, const char* when) const
    {
        std::string differences;
        if (picture_of(*m_document) != wanted_picture)
            differences += std::string(" !! another picture ") + when;
        if (const std::string now = stack_of(*m_document); without_choice(now) != without_choice(wanted_stack)) {
            differences += std::string(" !! another stack ") + when;
            std::ofstream(FileOfDeed(), std::ios::app) << m_deed->name << '\n'
                                                       << wanted_stack << '\n'
                                                       << when << '\n'
                                                       << now << '\n';
        }
        return differences;
    }

    std::string FileOfDeed() const
    {
        return m_file + "." + scenes[m_scene].name + "." + std::to_string(m_deed - m_deeds.data());
    }

    void Compare()
    {
        const std::string played = NewSteps(), played_stack = stack_of(*m_document);
        if (played_stack != m_stack || picture_of(*m_document) != m_picture || !m_told.empty()) {
            const std::string text = FileOfDeed() + ".txt";
            script_export_text(*session_reopen(*m_recorded), 0, {text.begin(), text.end()});
            std::ofstream(text, std::ios::app) << m_deed->name << '\n'
                                               << m_stack << "\nplayed as\n"
                                               << played_stack << '\n';
        }
        if (const std::string now = painters_state(m_others.Library()); now != m_state) {
            m_told += " !! changes what is in hand";
            std::ofstream(FileOfDeed() + ".hand") << m_deed->name << '\n' << m_state << "\nbecame\n" << now << '\n';
        }
        std::printf("%s | %s | %s%s%s%s%s%s\n", scenes[m_scene].name, m_deed->name.c_str(), m_made.c_str(),
                    played == m_made ? "" : " !! played as ", played == m_made ? "" : played.c_str(),
                    picture_of(*m_document) == m_picture ? "" : " !! another picture",
                    played_stack == m_stack ? "" : " !! another stack", m_told.c_str());
        std::fflush(nullptr);
    }

    static constexpr int most_processes = 1, longest_seconds = 120;
    const std::string m_file;
    const std::vector<std::string> m_parts;
    MemoryScreen m_screen = MemoryScreen(1280, 800);
    Chance m_chance = Chance(1);
    RandomSteps m_others =
        RandomSteps(m_chance, m_screen, {.has_own = false}); // what is chosen before a recording plays
    std::vector<Deed> m_deeds;
    std::vector<Deed>::const_iterator m_first = m_deeds.end();
    const Deed* m_deed = nullptr;
    canvas* m_document = nullptr;
    std::unique_ptr<ScriptSession> m_recorded;
    std::map<pid_t, const Deed*> m_tried;
    std::string m_made, m_picture, m_stack, m_state, m_picture_before, m_stack_before, m_told;
    std::tuple<int16_t, int16_t, int16_t> m_counters_before;
    size_t m_scene = 0, m_steps_before = 0;
    ScriptPosition m_begin = {};
    Phase m_phase = Welcomes;
    HWND m_asking = nullptr;
    int m_turns = 0, m_answers = 0, m_tries = 0, m_starting = 0, m_running = 0;
    const bool m_changes_values = std::getenv("EACH_CHANGES_VALUES");
    bool m_has_changed = false, m_has_chosen = false;
};

} // namespace

int main(int count, char** arguments)
{
    if (count < 2)
        return 2;
    constexpr int larger_than_pictures = 1 << 26;
    mallopt(M_MMAP_THRESHOLD, larger_than_pictures); // new pages are dear in thousands of processes
    mallopt(M_TRIM_THRESHOLD, larger_than_pictures);
    EachCommand each(arguments[1], {arguments + 2, arguments + count});
    char name[] = "tavolin";
    char* program[] = {name, nullptr};
    return run_program(1, program);
}
