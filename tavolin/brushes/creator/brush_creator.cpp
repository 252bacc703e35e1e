#include "tavolin/brushes/creator/brush_creator.h"

#include "platform/windows/window.h"
#include "tavolin/base/content/features.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/base/windows/program_windows.h"
#include "tavolin/brushes/creator/samples_palette.h"
#include "tavolin/commands/command_items.h"
#include "tavolin/document/canvas_grid.h"
#include "tavolin/layers/layer_dropping.h"
#include "tavolin/painting/digital_wet_commands.h"
#include "tavolin/palettes/palette_table.h"
#include "tavolin/palettes/palettes.h"
#include "tavolin/palettes/toolbox.h"
#include "tavolin/scripts/recordings.h"
#include "tavolin/selection/deletion.h"
#include "tavolin/upcalls/command_menus.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/upcalls/document_windows.h"
#include "tavolin/upcalls/event_loop.h"
#include "tavolin/views/brush_creator_pad.h"
#include "tavolin/views/document_window.h"

#include <optional>

namespace
{

bool active = false;

// What the painter had, and gets back.
struct DeskBefore {
    ToolKind tool;
    bool grid;
};

void swap_menus(const char* from, const char* to, const char* keys)
{
    remove_bar_menus(from);
    insert_bar_menus(to);
    get_command_item_tables().SelectShortcutTable(keys);
    redraw_menu_bar_soon();
}

void add_samples_palette()
{
    if (palette_content(PaletteId::BrushSamples))
        return;
    PaletteDescription samples;
    samples.id = PaletteId::BrushSamples;
    samples.title = StringTable::Instance().Lookup(L"Brush Creator", L"Samples");
    samples.make = [] { return std::make_unique<BrushSamplesPalette>(); };
    add_palette(std::move(samples));
}

void show_creator_palettes(bool with_samples)
{
    std::vector<PaletteId> palettes = {PaletteId::Toolbox, PaletteId::BrushSelector, PaletteId::Colors,
                                       PaletteId::Papers,  PaletteId::Tracker,       PaletteId::BrushControls};
    if (with_samples) {
        add_samples_palette();
        palettes.push_back(PaletteId::BrushSamples);
    }
    show_only_palettes(std::move(palettes));
}

class BrushCreator : public BLEventHandler
{
public:
    BrushCreator(DbryEditArea& pad, bool with_samples) : m_pad(pad), m_with_samples(with_samples) {}
    ~BrushCreator() override { Leave(); }

    void Show(bool show, bool activate) override
    {
        if (show)
            show_document_window(*m_pad.GetDocWindow());
        else
            ShowWindow(m_pad.GetWindow()->native, SW_HIDE);
        Activate(activate);
    }

    void Activate(bool on) override { on ? Enter() : Leave(); }

    // The paper takes all that the tools of a document take.
    void WindowResized(int, int) override {}
    bool MouseDown(const DocMouseEvent&) override { return false; }
    void MouseUp(const DocMouseEvent&) override {}
    void AdjustCursor(const DocMouseEvent&) override {}
    void ShowTip(Point) override {}

    void ClearPad() override
    {
        dry_digital_wet_now();
        drop_all_layers(m_pad.GetPicture(), true);
        clear_document(*m_pad.GetPicture());
    }

private:
    void Enter()
    {
        if (m_before)
            return;
        m_before = DeskBefore{current_tool_kind(), grid_is_shown()};
        active = true;
        leave_recordings();
        show_grid(false);
        swap_menus("MainDauberyMenuBar", "BrushCreatorMenuBar", "BrushCreatorShortcutKeyTable");
        show_creator_palettes(m_with_samples);
        new_tool(ToolKind::Brush);
        follow_allowed_tools();
    }

    void Leave()
    {
        if (!m_before)
            return;
        const DeskBefore before = *std::exchange(m_before, std::nullopt);
        active = false;
        swap_menus("BrushCreatorMenuBar", "MainDauberyMenuBar", "MainShortcutKeyTable");
        show_all_chosen_palettes();
        show_grid(before.grid);
        new_tool(before.tool);
        follow_allowed_tools();
        return_to_recordings();
    }

    DbryEditArea& m_pad;
    const bool m_with_samples;
    std::optional<DeskBefore> m_before; // while the painter works here
};

} // namespace

std::unique_ptr<BLEventHandler> new_brush_creator(DbryEditArea& pad, bool with_stroke_designer)
{
    return std::make_unique<BrushCreator>(pad, with_stroke_designer);
}

bool brush_creator_is_active()
{
    return active;
}

void show_brush_creator()
{
    if (feature_enabled("NoMenuBar"))
        return; // nothing there would lead back to the picture
    if (canvas* const pad = open_brush_creator_pad()) {
        set_current_picture(pad);
        return;
    }
    show_creator_palettes(true);
    RECT room = {}; // that they leave
    GetClientRect(program_windows().client, &room);
    NewDocument pad;
    pad.width = room.right - room.left - scroll_bar_width();
    pad.height = room.bottom - room.top - scroll_bar_width();
    pad.kind = DocumentKind::BrushCreatorPad;
    open_new_document(pad);
    if (!active)
        show_all_chosen_palettes();
}
