#include "tavolin/palettes/palettes.h"

#include "platform/screen/region.h"
#include "platform/screen/screen.h"
#include "platform/toolbox/events.h"
#include "platform/toolbox/quickdraw.h"
#include "platform/toolbox/resources.h"
#include "platform/windows/window.h"
#include "tavolin/base/binding/source_registry.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/content/features.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/base/toolbox/resource_records.h"
#include "tavolin/base/windows/program_windows.h"
#include "tavolin/brushes/control_sections.h"
#include "tavolin/brushes/controls_palette.h"
#include "tavolin/cloning/underpainting_palette.h"
#include "tavolin/colour/colours_form.h"
#include "tavolin/document/modified.h"
#include "tavolin/framework/palettes/custom_window.h"
#include "tavolin/framework/widgets/palette_place.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/interface/thumb_list_settings.h"
#include "tavolin/io/movies/movie_window.h"
#include "tavolin/palettes/custom_palettes.h"
#include "tavolin/palettes/info_palette.h"
#include "tavolin/palettes/palette_moves.h"
#include "tavolin/palettes/palette_places.h"
#include "tavolin/palettes/palette_title.h"
#include "tavolin/palettes/shipped_palettes.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/upcalls/interface_state.h"
#include "tavolin/views/document_input.h"

#include <algorithm>
#include <cstring>
#include <map>

namespace
{

// A palette with its windows.
struct Palette {
    explicit Palette(const PaletteDescription& description);

    bool IsChosen() const { return stored ? stored->GetValue() : chosen; }
    void Choose(bool show);

    const PaletteShape shape;
    const int16_t ui_state;
    const std::unique_ptr<PaletteContent> content;
    PaletteTitle title;
    std::unique_ptr<DataBinding::DataSource<bool>> stored; // what the painter chose
    bool chosen = false;                                   // where nothing stores it
    PalettePlace place = {};                               // where it stands
};

struct Palettes {
    std::vector<PaletteDescription> table;
    std::map<PaletteId, std::unique_ptr<Palette>> made;
    std::vector<std::unique_ptr<Palette>> retired; // their own menu may have ended them
    PaletteArrangement arrangement = usual_arrangement();
    PalettePlaces places = {};
    bool are_made = false;
    bool are_hidden = false;
    std::optional<std::vector<PaletteId>> guests = {}; // these alone, in place of those that were chosen
};

Palettes& all()
{
    static auto* const palettes = new Palettes; // windows and sources end with close_classic_palettes
    return *palettes;
}

Palette* find(PaletteId id)
{
    const auto found = all().made.find(id);
    return found == all().made.end() ? nullptr : found->second.get();
}

// By its painter, or for want of room.
bool is_folded(PaletteId id)
{
    const auto place = std::ranges::find(all().places.palettes, id, &PalettePlace::id);
    return place != all().places.palettes.end() && is_empty(place->content);
}

void fold_palette(PaletteId id)
{
    PlacedPalette* const palette = all().arrangement.Find(id);
    if (!palette || !is_palette_shown(id))
        return;
    palette->folded = !is_folded(id);
    if (palette->folded)
        prefer_open_palettes(all().arrangement, all().places);
    else
        palette->rank = all().arrangement.HighestRank() + 1;
    follow_arrangement();
    keep_arrangement();
}

PaletteTitle::Actions actions_of(PaletteId id, const PaletteContent& content)
{
    return {[id](const EventRecord& press) {
                Point on_screen = press.where;
                LocalToGlobal(&on_screen);
                bring_palette_forward(id);
                drag_palette(id, on_screen);
            },
            [id] { fold_palette(id); }, [id] { show_palette(id, false); }, [&content] { return content.Menu(); }};
}

Palette::Palette(const PaletteDescription& description)
    : shape(description.shape),
      ui_state(description.ui_state),
      content(description.make()),
      title(description, actions_of(description.id, *content)),
      chosen(description.shown_at_first)
{
    if (!description.stored_name.empty())
        stored =
            std::make_unique<DataBinding::DataSource<bool>>(description.stored_name, description.shown_at_first, true);
}

void Palette::Choose(bool show)
{
    chosen = show;
    if (stored)
        stored->SetValue(show);
}

class Sizes : public PaletteSizes
{
public:
    bool IsShown(PaletteId id) const override { return is_palette_shown(id); }
    PaletteShape Shape(PaletteId id) const override { return find(id)->shape; }
    int HeightFor(PaletteId id, int width) const override { return find(id)->content->HeightFor(width); }
    int LeastHeight(PaletteId id) const override { return find(id)->content->LeastHeight(); }
    int WidthFor(PaletteId id, int height) const override { return find(id)->content->WidthFor(height); }
    int UsualWidth(PaletteId id) const override { return find(id)->content->UsualWidth(); }
    std::vector<RECT> SeenParts() const override
    {
        POINT origin = {0, 0};
        ClientToScreen(program_windows().main, &origin);
        std::vector<RECT> parts;
        for (const MonitorInfo& monitor : screen_monitors())
            parts.push_back(moved(monitor.bounds, -origin.x, -origin.y));
        return parts;
    }
};

bool same(const RECT& a, const RECT& b)
{
    return a.left == b.left && a.top == b.top && a.right == b.right && a.bottom == b.bottom;
}

void stand(PaletteContent& window, const RECT& place, RECT& before, bool anew)
{
    if (is_empty(place)) {
        window.Show(false);
    } else if (anew || !window.IsShown() || !same(place, before)) {
        POINT corner = {place.left, place.top};
        ClientToScreen(program_windows().main, &corner);
        window.SetBounds(
            {corner.x, corner.y, corner.x + place.right - place.left, corner.y + place.bottom - place.top});
        if (!window.IsShown())
            window.Show(true);
    }
    before = place;
}

void stand(const PalettePlace& place, bool anew)
{
    Palette& palette = *find(place.id);
    palette.title.ShowFolded(is_empty(place.content));
    stand(palette.title, place.title, palette.place.title, anew);
    stand(*palette.content, place.content, palette.place.content, anew);
}

// Those that came last lie in front, and what is docked lies behind all that float.
void stack_as_it_came(const PalettePlace& place, const std::vector<PalettePlace>& before)
{
    const auto last = std::ranges::find(before, place.id, &PalettePlace::id);
    if (last != before.end() && last->edge.has_value() == place.edge.has_value())
        return;
    if (!place.edge)
        return bring_palette_forward(place.id);
    const Palette& palette = *find(place.id);
    for (const HWND window : {palette.title.NativeWindow(), palette.content->NativeWindow()})
        SetWindowPos(window, HWND_BOTTOM, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
}

void arrange(bool anew)
{
    const ProgramWindows& windows = program_windows();
    if (!windows.main || !windows.client)
        return;
    Palettes& palettes = all();
    const PalettePlaces before =
        std::exchange(palettes.places, place_palettes(palettes.arrangement, room_for_palettes(), palette_sizes()));
    for (const auto& [id, palette] : palettes.made)
        if (!is_palette_shown(id))
            stand({id, {}, {}, {}, false}, false);
    for (const PalettePlace& place : palettes.places.palettes) {
        stand(place, anew);
        stack_as_it_came(place, before.palettes);
    }
    const RECT& free = palettes.places.documents;
    MoveWindow(windows.client, free.left, free.top, free.right - free.left, free.bottom - free.top, true);
    // What palettes left bare, before others take their time.
    RedrawWindow(windows.main, nullptr, nullptr, RDW_INVALIDATE | RDW_ERASE | RDW_UPDATENOW);
}

void tell_what_is_shown()
{
    for (const auto& [id, palette] : all().made)
        if (palette->ui_state != PaletteDescription::no_state)
            set_ui_state(palette->ui_state, is_palette_shown(id));
    set_ui_state(kColourInfoShown, color_info_is_shown());
    for (const ControlSection& section : brush_control_sections())
        set_ui_state(int16_t(section.section), is_brush_section_shown(int16_t(section.section)));
    set_ui_state(kPalettesShown, !palettes_are_hidden());
    build_custom_palette_menu();
}

void make_palette(const PaletteDescription& description)
{
    all().made[description.id] = std::make_unique<Palette>(description);
    add_to_arrangement(all().arrangement, description.id, description.shape,
                       palette_sizes().UsualWidth(description.id));
}

// --- The arrangement of the last start

constexpr OSType places_type = 'PLOC';
constexpr int16_t places_id = 1;

void load_arrangement()
{
    all().arrangement = usual_arrangement();
    if (main_resource_file() != -1)
        if (const auto bytes = read_resource_bytes(main_resource_file(), places_type, places_id)) {
            std::vector<int16_t> record(bytes->size() / sizeof(int16_t));
            std::memcpy(record.data(), bytes->data(), record.size() * sizeof record[0]);
            use_arrangement(read_arrangement_record(record));
        }
    for (const PaletteDescription& palette : all().table)
        add_to_arrangement(all().arrangement, palette.id, palette.shape, palette_sizes().UsualWidth(palette.id));
}

// The wheel over a palette; elsewhere it is for the documents.
Err scroll_palette(void*, EventRef event, void*)
{
    constexpr int rows_a_notch = 1, notch = 120;
    int32_t turned = 0;
    Point place = {};
    if (!GetEventParameter(event, 'mwdl', &turned) || !GetEventParameter(event, 'mloc', &place))
        return kEventNotHandled;
    const int rows = -turned * rows_a_notch / notch;
    return rows && PaletteWindow::ScrollAt(place, rows) ? Err(0) : kEventNotHandled;
}

// The switch of layouts that hides all panels at once; its text tells what it would do.
struct PanelsSwitch : DataBinding::IDataListener {
    void OnDataChanged(DataBinding::IDataSource*) override
    {
        const bool shown = DataBinding::find_source<bool>("show-hide-panels")->GetValue();
        hide_palettes(!shown || feature_enabled("Chromeless-Mode")); // they are too small for fingers
        for (const char* const text : {"show-hide-panels-text", "show-hide-panels-tooltip"})
            DataBinding::set_source_value<TNxStringUTF8>(text, shown ? L"HidePanels" : L"ShowPanels");
    }
};

void follow_panels_switch()
{
    static PanelsSwitch listener;
    if (auto* const source = DataBinding::find_source<bool>("show-hide-panels"))
        source->Connect(&listener, true);
}

} // namespace

PaletteId palette_of(HWND window)
{
    for (const auto& [id, palette] : all().made)
        if (palette->content->NativeWindow() == window || palette->title.NativeWindow() == window)
            return id;
    return no_palette;
}

// --- The table

const std::vector<PaletteDescription>& palette_table()
{
    return all().table;
}

PaletteId palette_id_of(const std::string& name)
{
    // Above the numbers of shipped palettes and of those that the painter makes.
    constexpr uint32_t first = 1000, count = 30000, prime = 16777619;
    uint32_t hash = 2166136261;
    for (const char c : name)
        hash = (hash ^ uint8_t(c)) * prime;
    return PaletteId(first + hash % count);
}

void add_palette(PaletteDescription palette)
{
    remove_palette(palette.id);
    all().table.push_back(std::move(palette));
    if (!all().are_made)
        return;
    make_palette(all().table.back());
    arrange(false);
    tell_what_is_shown();
}

void remove_palette(PaletteId id)
{
    if (!std::erase_if(all().table, [id](const PaletteDescription& palette) { return palette.id == id; }))
        return;
    if (const auto made = all().made.find(id); made != all().made.end()) {
        made->second->content->Show(false);
        made->second->title.Show(false);
        all().retired.push_back(std::move(made->second));
        all().made.erase(made);
    }
    std::erase_if(all().places.palettes, [id](const PalettePlace& place) { return place.id == id; });
    arrange(false);
}

PaletteContent* palette_content(PaletteId id)
{
    Palette* const palette = find(id);
    return palette ? palette->content.get() : nullptr;
}

// --- Places

PaletteArrangement& palette_arrangement()
{
    return all().arrangement;
}

const PalettePlaces& palette_places()
{
    return all().places;
}

const PaletteSizes& palette_sizes()
{
    static const Sizes sizes;
    return sizes;
}

RECT room_for_palettes()
{
    RECT room = {0, 0, 0, 0};
    GetClientRect(program_windows().main, &room);
    return Framework::area_beside_docked_elements(room);
}

void follow_arrangement()
{
    arrange(false);
}

void keep_arrangement()
{
    if (!all().are_made || main_resource_file() == -1)
        return;
    const std::vector<int16_t> record =
        arrangement_record(all().arrangement, [](PaletteId id) { return find(id) && find(id)->IsChosen(); });
    const auto* const bytes = reinterpret_cast<const uint8_t*>(record.data());
    int16_t id = places_id;
    write_resource_bytes(renewed_res_file(main_resource_file()), {bytes, record.size() * sizeof record[0]}, places_type,
                         id, {}, true);
}

void use_arrangement(const StoredArrangement& stored)
{
    if (!stored.arrangement)
        return;
    all().arrangement = *stored.arrangement;
    for (const PaletteDescription& palette : all().table)
        add_to_arrangement(all().arrangement, palette.id, palette.shape, palette_sizes().UsualWidth(palette.id));
}

void stand_palette(const PalettePlace& place)
{
    stand(place, false);
}

void bring_forward_among_palettes(HWND window)
{
    HWND top = GetWindow(window, GW_HWNDFIRST);
    HWND above = nullptr;
    while (top && top != window && palette_of(top) == no_palette && !Framework::is_custom_window(top))
        above = std::exchange(top, GetWindow(top, GW_HWNDNEXT));
    if (top != window)
        SetWindowPos(window, above ? above : HWND_TOP, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
}

void bring_palette_forward(PaletteId id)
{
    if (const Palette* const palette = find(id))
        for (const HWND window : {palette->content->NativeWindow(), palette->title.NativeWindow()})
            bring_forward_among_palettes(window);
}

bool press_palette(HWND window, Point on_screen)
{
    const PaletteId id = palette_of(window);
    if (id == no_palette)
        return false;
    const auto place = std::ranges::find(all().places.palettes, id, &PalettePlace::id);
    if (place != all().places.palettes.end() && !place->edge)
        bring_palette_forward(id);
    const PaletteBorder border = palette_border_at(id, on_screen);
    if (border != PaletteBorder::None)
        drag_palette_border(id, border, on_screen);
    return border != PaletteBorder::None;
}

int16_t palette_border_cursor(HWND window, Point on_screen)
{
    constexpr int16_t up_and_down = 119, left_and_right = 118;
    const PaletteId id = palette_of(window);
    const PaletteBorder border = id == no_palette ? PaletteBorder::None : palette_border_at(id, on_screen);
    return border == PaletteBorder::None     ? cursor_arrow
           : border == PaletteBorder::Bottom ? up_and_down
                                             : left_and_right;
}

void arrange_palette_windows()
{
    arrange(true);
}

// --- All of them

bool load_classic_palettes()
{
    constexpr EventType wheel = {'mous', kWheelMoved};
    InstallEventHandler(GetApplicationEventTarget(), scroll_palette, 1, &wheel, nullptr);
    load_thumbnail_settings();
    std::vector<PaletteDescription> table = shipped_palettes();
    std::ranges::move(all().table, std::back_inserter(table));
    all().table = std::move(table);
    for (const PaletteDescription& palette : all().table)
        make_palette(palette);
    all().are_made = true;
    load_custom_palettes();
    show_document_state();
    show_chosen_palettes();
    follow_panels_switch();
    return true;
}

void close_classic_palettes()
{
    all().retired.clear();
    all().made.clear();
    all().table.clear();
    all().places = {};
    all().are_made = false;
}

void show_chosen_palettes()
{
    if (!all().are_made)
        return;
    all().are_hidden = false;
    load_arrangement();
    arrange(true);
}

void show_usual_palettes()
{
    for (const PaletteDescription& palette : all().table)
        if (!palette.stored_name.empty())
            show_palette(palette.id, palette.shown_at_first);
    use_arrangement({{}, usual_arrangement()}); // last, since showing and hiding change which ones stay open
    arrange(true);
    keep_arrangement();
}

void show_only_palettes(std::vector<PaletteId> palettes)
{
    all().guests = std::move(palettes);
    all().are_hidden = false;
    arrange(true);
    tell_what_is_shown();
}

void show_all_chosen_palettes()
{
    all().guests.reset();
    arrange(true);
    tell_what_is_shown();
}

bool is_palette_shown(PaletteId id)
{
    const Palette* const palette = find(id);
    if (!palette || all().are_hidden)
        return false;
    return all().guests ? std::ranges::find(*all().guests, id) != all().guests->end() : palette->IsChosen();
}

void show_palette(PaletteId id, bool show)
{
    Palette* const palette = find(id);
    const bool chosen = all().guests ? is_palette_shown(id) : palette && palette->IsChosen();
    if (!palette || (chosen == show && is_palette_shown(id) == show))
        return;
    if (show && palette->stored)
        all().are_hidden = false;
    if (!all().guests)
        palette->Choose(show);
    else if (show)
        all().guests->push_back(id);
    else
        std::erase(*all().guests, id);
    if (!show)
        prefer_open_palettes(all().arrangement, all().places);
    else if (PlacedPalette* const placed = all().arrangement.Find(id)) {
        placed->folded = false;
        placed->rank = all().arrangement.HighestRank() + 1;
    }
    arrange(false);
    tell_what_is_shown();
}

void switch_palette(PaletteId id)
{
    if (is_palette_shown(id) && is_folded(id))
        fold_palette(id);
    else
        show_palette(id, !is_palette_shown(id));
}

bool palettes_are_hidden()
{
    const Palettes& palettes = all();
    return palettes.are_made &&
           std::ranges::none_of(palettes.made, [](const auto& one) { return is_palette_shown(one.first); });
}

void hide_palettes(bool hide)
{
    if (!all().are_made || palettes_are_hidden() == hide)
        return;
    all().are_hidden = hide;
    if (palettes_are_hidden() != hide) // the painter closed them one by one
        for (const PaletteDescription& palette : all().table)
            find(palette.id)->Choose(palette.shown_at_first);
    arrange(false);
    tell_what_is_shown();
}

bool palette_key_down(const EventRecord& event)
{
    return PaletteWindow::KeyAt(event.where, event);
}

void refresh_palettes_when_idle()
{
    all().retired.clear();
    if (is_palette_shown(PaletteId::Info))
        refresh_info_palette();
    constexpr uint32_t while_painting = 30; // ticks; drawing palettes takes longer than a sample of the pen
    static uint32_t last = 0;
    const bool is_painted_on = is_document_busy() || is_script_playing();
    if ((is_painted_on && TickCount() - last < while_painting) || !std::exchange(pending_refresh_flag(), false))
        return;
    last = TickCount();
    for (const int16_t object : {objects::layer_list, objects::mask_list, objects::info_preview,
                                 objects::current_pattern, objects::pattern_preview}) // a document may be the pattern
        RedrawObjects(object, false);
    movie_window_refresh_painting();
    if (is_palette_shown(PaletteId::Underpainting))
        refresh_underpainting_controls();
}
