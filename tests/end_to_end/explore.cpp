// Lets a restless painter loose on the program: commands, tools, brushes and keys at random, on a screen in memory.
// Says on stderr what he does, and where undo does not bring a picture back.
//
// usage: explore SEED STEPS [FILE...]

#include "platform/renderer/impasto.h"
#include "platform/screen/memory_screen.h"
#include "platform/toolbox/quickdraw.h"
#include "platform/toolbox/windows.h"
#include "platform/windows/input.h"
#include "platform/windows/window.h"
#include "tavolin/app/startup/process_entry.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/brushes/applied_brush.h"
#include "tavolin/brushes/brush_selection.h"
#include "tavolin/commands/command_row.h"
#include "tavolin/commands/command_table.h"
#include "tavolin/commands/state_texts.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/compositing/thumbnails.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/wet_paint.h"
#include "tavolin/io/document_opening.h"
#include "tavolin/layers/wet/water_color_layer.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/text/text_block.h"
#include "tavolin/undo/undo_commands.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/upcalls/document_windows.h"
#include "tavolin/upcalls/event_loop.h"
#include "tavolin/upcalls/quitting.h"
#include "tavolin/views/current_document.h"
#include "tavolin/views/tools/tool_holder.h"
#include "tests/end_to_end/between_events.h"

#include "bristlon/host/picture_database.h"
#include "riplib/picture_database.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <map>
#include <random>
#include <ranges>
#include <set>
#include <sstream>

namespace
{

uint64_t mixed(uint64_t sum, uint64_t value)
{
    return (sum ^ value) * 0x100000001B3;
}

// What a painter would miss if undo did not bring it back.
struct Look {
    std::vector<uint64_t> rows, columns; // sums of the pixels
    std::string layers;
    std::string hidden;  // which layers are, which masks have an effect, and
    bool relief = false; // whether that is shown: no step holds either
    bool flows = false;  // the picture changes between steps: wet paint does, and relief that mirrors what is cloned
    Fixed fringe = 0;    // of washes that are wet: that of the last brush for washes
};

void tell_members(cruiser_group& group, std::ostringstream& told, Look& look)
{
    for (cruiser& object : list_members<cruiser>(group.members)) {
        const auto* const text = dynamic_cast<const text_cruiser*>(&object);
        if (text && text_is_empty(*text->text)) // goes with its step when it is left
            continue;
        told << " " << object.name.GetUTF8() << "/" << int(object.type) << (object.IsHidden() ? "h" : "")
             << (object.layer_mask ? "m" : "");
        look.hidden += object.IsHidden() ? 'h' : ' ';
        look.hidden += object.layer_mask && object.layer_mask->mask_enabled ? 'm' : ' ';
        if (const water_color_layer* const wet = as_water_color(&object))
            look.flows |= !wet->wet.is_dry;
        if (const auto* const image = dynamic_cast<const layer*>(&object)) {
            told << ":" << image->opacity << ":" << image->composite_method;
            if (has_wet_paint(*image))
                look.fringe = wet_fringe();
        }
        if (auto* const inner = dynamic_cast<cruiser_group*>(&object)) {
            told << "(";
            tell_members(*inner, told, look);
            told << ")";
        }
    }
}

Look look_of(canvas& document)
{
    Look look;
    std::vector<uint32_t> row(size_t(document.width));
    look.rows.resize(size_t(document.height));
    look.columns.resize(row.size());
    reset_impasto_row_cache();
    for (int v = 0; v < document.height; ++v) {
        composite_row(&document, v, 0, document.width, row.data());
        for (size_t h = 0; h < row.size(); ++h) {
            look.rows[size_t(v)] = mixed(look.rows[size_t(v)], row[h] & 0xFFFFFF);
            look.columns[h] = mixed(look.columns[h], row[h] & 0xFFFFFF);
        }
    }
    std::ostringstream told;
    told << document.width << "x" << document.height;
    look.relief = document.impasto_display;
    look.hidden = document.IsHidden() ? 'h' : ' ';
    look.fringe = has_wet_paint(document) ? wet_fringe() : 0;
    look.flows = document.impasto_map && document.impasto_map->reflection > 0;
    tell_members(document, told, look);
    for (const mask_channel& channel : list_members<mask_channel>(document.mask_channels))
        told << " [" << channel.name.GetUTF8() << "]";
    look.layers = told.str();
    return look;
}

std::string difference(const std::vector<uint64_t>& a, const std::vector<uint64_t>& b)
{
    const auto first = std::ranges::mismatch(a, b).in1 - a.begin();
    const auto last = a.rend() - std::ranges::mismatch(a | std::views::reverse, b | std::views::reverse).in1;
    return std::to_string(first) + " to " + std::to_string(last);
}

bool look_alike(const NativeBitmap* a, const NativeBitmap* b)
{
    if (!a || !b || a->Width() != b->Width() || a->Height() != b->Height())
        return a == b;
    for (int v = 0; v < a->Height(); ++v)
        for (int h = 0; h < a->Width(); ++h)
            for (const int shift : {0, 8, 16})
                if (std::abs(int(a->Row(v)[h] >> shift & 0xFF) - int(b->Row(v)[h] >> shift & 0xFF)) > 2)
                    return false;
    return true;
}

// The small pictures that the palettes keep of it.
bool are_up_to_date(canvas& document, const cruiser& object)
{
    const auto kept = document.thumbnails->objects.find(&object);
    const std::unique_ptr<CThumbnail> now = object.is_canvas ? new_canvas_thumbnail() : new_layer_thumbnail(object);
    return !now || kept == document.thumbnails->objects.end() ||
           std::ranges::all_of(kept->second, [&](const auto& made) {
               return look_alike(made.second->GetPicture(made.first, document), now->GetPicture(made.first, document));
           });
}

class Explorer
{
public:
    Explorer(uint32_t seed, int steps, std::vector<std::wstring> files)
        : m_random(seed), m_steps(steps), m_files(std::move(files)), m_screen(1280, 800)
    {
        m_screen.SetPace(10);
        m_screen.WhenWaiting([this] { return Act(); });
        for (const CommandRows& rows : command_rows())
            for (const CommandTableRow& row : rows)
                m_commands.push_back(&row);
    }

private:
    int Below(int limit) { return int(m_random() % uint32_t(limit)); }
    bool Chance(int percent) { return Below(100) < percent; }

    bool Act()
    {
        if (quit_was_agreed()) { // something is told at the very end
            AnswerDialog();
            return true;
        }
        // Dialogs, and whatever follows the mouse, wait further up the stack than the event loop does.
        const auto place = reinterpret_cast<uintptr_t>(__builtin_frame_address(0));
        if (!m_outermost && loop_is_waiting())
            m_outermost = place - 400;
        if (place < m_outermost || !m_outermost) {
            AnswerDialog();
            return true;
        }
        if (!loop_is_waiting() && ++m_idle_turns > 20) { // a menu is open
            AnswerDialog();
            return true;
        }
        if (!loop_is_waiting()) { // a command is over, or it lets time pass
            m_screen.Advance(16);
            m_screen.MoveMouse(3 + Below(5), 300 + Below(200));
            return true;
        }
        m_dialog_turns = m_idle_turns = 0;
        if (is_script_playing())
            return false;
        CheckLooks();
        if (m_steps <= 0 && GoesThroughHistory())
            return true;
        if (m_steps-- <= 0) {
            if (!m_said_end)
                std::fprintf(stderr, "== end\n");
            m_said_end = true;
            if (m_steps < -3000)
                GiveUp("cannot end");
            m_screen.CloseButton();
            return true;
        }
        Step();
        return true;
    }

    // At the end all is undone, and done again.
    bool GoesThroughHistory()
    {
        for (; m_way != std::end(whole_way); ++m_way) {
            const CommandTableRow& command = *find_command(*m_way);
            if (!command.State().enabled)
                continue;
            if (--m_steps < -1000)
                GiveUp("the history has no end");
            Command(command);
            return true;
        }
        return false;
    }

    template <class... Words>
    void Say(const char* form, Words... words)
    {
        char text[400];
        std::snprintf(text, sizeof text, form, words...);
        m_last = text;
        std::fprintf(stderr, "%d %s\n", m_steps, text);
    }

    void Command(const CommandTableRow& row)
    {
        Say("command %s", row.key);
        between_events([&] { ExecuteCommandByKey(row.key); });
        if (row.key == std::string_view("MenuEdit|Fade")) // changes what its step leads to
            Forget();
    }

    const CommandTableRow* AnyCommand()
    {
        static const std::set<std::string_view> avoided = {"MenuEsoterica|Auto_Clone",
                                                           "MenuBrushPalette|Auto_Playback",
                                                           "MenuOther|Play_Movie", // till somebody clicks
                                                           "MenuFile|Exit",
                                                           "MenuFile|Email",
                                                           "MenuHelp|Support",
                                                           "MenuHelp|Topics"};
        for (int attempt = 0; attempt < 60; ++attempt) {
            const CommandTableRow* const row = m_commands[size_t(Below(int(m_commands.size())))];
            const std::string_view key = row->key;
            if (avoided.contains(key) || (key.starts_with("MenuWindow") && !Chance(15)) ||
                (key.starts_with("MenuFile|Close") && !Chance(20)) || (key.starts_with("Brushes") && !Chance(20)))
                continue;
            if (row->State().enabled)
                return row;
        }
        return nullptr;
    }

    void Step()
    {
        canvas* const document = current_document();
        if (!document) {
            if (!m_files.empty() && Chance(70)) {
                const std::wstring file = m_files[size_t(Below(int(m_files.size())))];
                Say("open");
                between_events([&] { open_document_by_path(file); });
            } else {
                Say("new");
                NewDocument wanted;
                wanted.width = 100 + Below(500);
                wanted.height = 100 + Below(400);
                between_events([&] { open_new_document(wanted); });
            }
            return;
        }
        const int choice = Below(100);
        if (choice < 38) {
            if (const CommandTableRow* const row = AnyCommand())
                Command(*row);
        } else if (choice < 50) {
            const auto kind = ToolKind(1 + Below(last_tool_kind));
            if (!has_tool(kind))
                return;
            Say("tool %d", int(kind));
            between_events([&] { new_tool(kind); });
        } else if (choice < 70) {
            WithModifier([&] {
                const POINT from = InPicture(*document), to = InPicture(*document);
                Say("drag %d %d to %d %d, tool %d", from.x, from.y, to.x, to.y, int(current_tool_kind()));
                m_screen.Drag(from, to, 3 + Below(10));
            });
        } else if (choice < 76) {
            WithModifier([&] {
                const POINT place = InPicture(*document);
                Say("click %d %d, tool %d", place.x, place.y, int(current_tool_kind()));
                for (int clicks = Chance(20) ? 2 : 1; clicks > 0; --clicks)
                    m_screen.Click(place.x, place.y);
            });
        } else if (choice < 82) {
            ChooseBrush();
        } else if (choice < 85) {
            WithModifier([&] { AnyKey(); });
        } else if (choice < 88) {
            const POINT from = InPicture(*document), to = InPicture(*document);
            m_screen.MoveMouse(from.x, from.y);
            m_screen.PressButton(VK_LBUTTON);
            m_screen.MoveMouse(to.x, to.y);
            Say("drag %d %d to %d %d, tool %d, and meanwhile", from.x, from.y, to.x, to.y, int(current_tool_kind()));
            WithModifier([&] { AnyKey(); });
            m_screen.MoveMouse(from.x, to.y);
            m_screen.ReleaseButton(VK_LBUTTON);
        } else if (choice < 89) {
            const POINT place = {Below(1280), 25 + Below(770)};
            Say("click anywhere %d %d", place.x, place.y);
            m_screen.Click(place.x, place.y);
        } else if (choice < 95) {
            Command(*find_command("MenuEdit|Undo"));
        } else if (choice < 98) {
            Command(*find_command("MenuEdit|Redo"));
        } else {
            Say("rest");
            m_screen.Advance(uint32_t(Below(3000)));
            m_screen.MoveMouse(4, 300);
        }
    }

    void ChooseBrush()
    {
        const auto categories = current_brush_categories();
        if (categories.empty())
            return;
        const std::string category = categories[size_t(Below(int(categories.size())))].name;
        between_events([&] {
            select_brush_variant(category);
            const auto variants = current_brush_variants();
            if (!variants.empty())
                select_brush_variant(category, variants[size_t(Below(int(variants.size())))].name);
            apply_chosen_variant(false);
            take_up_brush();
        });
        Say("brush %s / %s", category.c_str(), current_brush_label().c_str());
    }

    template <class Input>
    void WithModifier(Input&& input)
    {
        static constexpr std::array keys = {VK_SHIFT, VK_CONTROL, VK_MENU};
        const int key = Chance(25) ? keys[size_t(Below(3))] : 0;
        if (key)
            m_screen.PressKey(key);
        input();
        if (key) {
            std::fprintf(stderr, "   with modifier %d\n", key);
            m_screen.ReleaseKey(key);
        }
    }

    POINT InPicture(canvas& document)
    {
        const Point place = document.PictureToWindowPoint(
            {int16_t(Below(document.height + 20) - 10), int16_t(Below(document.width + 20) - 10)});
        POINT point = {place.h, place.v};
        if (document.window)
            ClientToScreen(document.window->native, &point);
        point.y = std::max(point.y, 30); // below the menus, which would wait for a choice
        return point;
    }

    void AnyKey()
    {
        static constexpr std::array keys = {VK_DELETE, VK_ESCAPE, VK_RETURN, VK_LEFT, VK_RIGHT, VK_UP, VK_DOWN, VK_TAB};
        if (Chance(50)) {
            const int key = keys[size_t(Below(int(keys.size())))];
            Say("key %d", key);
            m_screen.TypeKey(key, key == VK_RETURN ? L"\r" : key == VK_ESCAPE ? L"\x1B" : key == VK_TAB ? L"\t" : L"");
        } else {
            const auto letter = wchar_t('a' + Below(26));
            Say("key %c", char(letter));
            m_screen.TypeKey(std::toupper(int(letter)), {letter});
        }
    }

    [[noreturn]] void GiveUp(const char* why)
    {
        std::fprintf(stderr, "!! %s after %s\n", why, m_last.c_str());
        m_screen.SavePng("stuck.png");
        std::abort();
    }

    // Something asks or follows the mouse.
    void AnswerDialog()
    {
        ++m_dialog_turns;
        HWND front = GetForegroundWindow();
        RECT place = {};
        if (front)
            GetWindowRect(front, &place);
        if (m_dialog_turns > 300) {
            std::fprintf(stderr, "   in %ls\n", front ? GetWindowText(front).c_str() : L"");
            GiveUp("stuck");
        }
        const int choice = Below(10);
        std::fprintf(stderr, "   answer %d\n", choice);
        if (m_said_end && Chance(50)) { // whether to go without saving
            Chance(50) ? m_screen.TypeKey('Y', L"y") : m_screen.TypeKey('N', L"n");
        } else if (choice < 4) {
            m_screen.TypeKey(VK_RETURN, L"\r");
        } else if (choice < 6) {
            m_screen.TypeKey(VK_ESCAPE, L"\x1B");
        } else if (choice < 7) {
            m_screen.TypeKey(VK_TAB, L"\t");
        } else if (choice < 8) {
            m_screen.TypeText(std::to_wstring(Below(Chance(10) ? 100000 : 200)));
        } else if (place.right > place.left && place.bottom > place.top) {
            m_screen.Click(place.left + Below(place.right - place.left), place.top + Below(place.bottom - place.top));
        }
        if (m_dialog_turns % 10 == 9) { // a place with buttons, or beside
            m_screen.TypeKey(VK_ESCAPE, L"\x1B");
            m_screen.TypeKey(VK_RETURN, L"\r");
        }
    }

    // Each step of a history stands between two looks, whichever way it is passed.
    struct Sides {
        std::optional<Look> before, after;
        std::string cause;
    };

    void Expect(std::optional<Look>& known, const Look& now, const char* side, const base_undo_stack_entry& entry)
    {
        const bool may_differ = known && (known->flows || now.flows || known->fringe != now.fringe);
        const bool same_picture = !known || known->rows == now.rows || may_differ;
        if (known && (known->layers != now.layers || !same_picture)) {
            std::fprintf(stderr, "!! %s differs %s step %d '%ls' of \"%s\", after %s\n",
                         known->layers == now.layers ? "the picture" : "the stack", side, int(entry.name_id),
                         entry.display_name.c_str(), m_sides[entry.serial].cause.c_str(), m_last.c_str());
            if (known->layers != now.layers)
                std::fprintf(stderr, "   was %s\n   is  %s\n", known->layers.c_str(), now.layers.c_str());
            else
                std::fprintf(stderr, "   rows %s, columns %s\n", difference(known->rows, now.rows).c_str(),
                             difference(known->columns, now.columns).c_str());
        }
        known = now;
    }

    void Forget()
    {
        m_sides.clear();
        m_previous_document = nullptr;
    }

    static bool Holds(const cruiser_group& group, const cruiser* wanted)
    {
        return std::ranges::any_of(list_members<cruiser>(group.members), [&](const cruiser& object) {
            const auto* const inner = dynamic_cast<const cruiser_group*>(&object);
            return &object == wanted || (inner && Holds(*inner, wanted));
        });
    }

    static bool MembersKnow(const cruiser_group& group)
    {
        return std::ranges::all_of(list_members<cruiser>(group.members), [&](const cruiser& object) {
            const auto* const inner = dynamic_cast<const cruiser_group*>(&object);
            return object.holder == &group && (!inner || MembersKnow(*inner));
        });
    }

    // What every command relies on.
    void CheckWhole(const canvas& document)
    {
        if (!document.view || !document.window)
            GiveUp("no window");
        if (!database_ref_is_valid(document.pixels))
            GiveUp("no pixels");
        if (document.current_layer && document.current_layer != &document && !Holds(document, document.current_layer))
            GiveUp("no current layer");
        if (!MembersKnow(document))
            GiveUp("a layer does not know its group");
    }

    void CheckThumbnails(canvas& document)
    {
        const auto check = [&](cruiser& object) {
            const water_color_layer* const wet = as_water_color(&object);
            if ((!wet || wet->wet.is_dry) && !are_up_to_date(document, object))
                std::fprintf(stderr, "!! the list shows an old \"%s\", after %s\n", object.name.GetUTF8(),
                             m_last.c_str());
        };
        check(document);
        for_each_layer_and_group_in(document, check);
    }

    void CheckLooks()
    {
        canvas* const document = current_document();
        if (document)
            CheckWhole(*document);
        if (!document || query_ui_condition(kTransformPending) == 1) {
            m_previous_document = nullptr;
            return;
        }
        CheckThumbnails(*document);
        const Look now = look_of(*document);
        UndoHistory& history = document->history;
        const bool went_along = m_last.ends_with("|Undo") || m_last.ends_with("|Redo");
        if (document == m_previous_document && !went_along) {
            const bool has_new_step = !history.undo.empty() && !m_sides.contains(history.undo.front()->serial);
            if (now.relief != m_previous_look.relief || (now.hidden != m_previous_look.hidden && !has_new_step))
                Forget();
        }
        for (auto entry = history.undo.begin(); entry != history.undo.end(); ++entry) { // what came since
            const auto older = std::next(entry);
            const bool is_first = older == history.undo.end() || m_sides.contains((*older)->serial);
            if (m_sides.contains((*entry)->serial))
                continue;
            Sides& made = m_sides[(*entry)->serial];
            made.cause = m_last;
            if (entry == history.undo.begin() && !Tools::current_tool().DrawsCorners() && // which Undo takes back first
                undo_menu_text() == StringTable::Instance().Lookup(L"UndoPaste", L"Undo_"))
                std::fprintf(stderr, "!! step %d has no name, after %s\n", int((*entry)->name_id), m_last.c_str());
            if (is_first && document == m_previous_document && !went_along) // or two things have happened
                made.before = m_previous_look;
        }
        if (!history.undo.empty())
            Expect(m_sides[history.undo.front()->serial].after, now, "after", *history.undo.front());
        if (!history.redo.empty())
            Expect(m_sides[history.redo.front()->serial].before, now, "before", *history.redo.front());
        m_previous_document = document;
        m_previous_look = now;
    }

    std::mt19937 m_random;
    int m_steps;
    std::vector<std::wstring> m_files;
    MemoryScreen m_screen;
    std::vector<const CommandTableRow*> m_commands;
    std::map<uint64_t, Sides> m_sides;
    canvas* m_previous_document = nullptr;
    Look m_previous_look;
    std::string m_last;
    static constexpr const char* whole_way[] = {"MenuEdit|Undo", "MenuEdit|Redo"};
    const char* const* m_way = whole_way;
    int m_dialog_turns = 0, m_idle_turns = 0;
    uintptr_t m_outermost = 0;
    bool m_said_end = false;
};

} // namespace

int main(int count, char** arguments)
{
    if (count < 3)
        return 2;
    std::vector<std::wstring> files;
    for (int i = 3; i < count; ++i)
        files.emplace_back(arguments[i], arguments[i] + std::strlen(arguments[i]));
    Explorer explorer(uint32_t(std::atoi(arguments[1])), std::atoi(arguments[2]), files);
    char name[] = "tavolin";
    char* program[] = {name, nullptr};
    run_program(1, program);
    std::fprintf(stderr, "== %d documents left\n", int(existing_documents().size()));
    return 0;
}
