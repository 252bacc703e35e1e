#include "tavolin/effects/mosaic/mosaic_dialog.h"

#include "nxcore/geometry/plane_point.h"
#include "platform/toolbox/quickdraw.h"
#include "platform/toolbox/text.h"
#include "tavolin/base/dialogs/dialog_placing.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/port_colours.h"
#include "tavolin/colour/colour_variation.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/inverting_pen.h"
#include "tavolin/document/pixels/colour_blending.h"
#include "tavolin/document/selection.h"
#include "tavolin/effects/mosaic/mosaic_rendering.h"
#include "tavolin/effects/mosaic/picture_dialog.h"
#include "tavolin/effects/mosaic/tile_laying.h"
#include "tavolin/effects/mosaic/tile_selection.h"
#include "tavolin/effects/pen_way.h"
#include "tavolin/materials/clone_source.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/shapes/polygon_coverage.h"
#include "tavolin/undo/undo_commands.h"
#include "tavolin/upcalls/interface_state.h"

#include <array>

namespace
{

constexpr Fixed one = 0x10000;

enum Item : int16_t {
    kFirstSlider = 3,
    kPage = 7,
    kFirstMode = 8,
    kColourChange = 12,
    kGrout = 13,
    kTriangle = 14,
    kEdge = 15,
    kTracingPaper = 16,
    kClear = 17,
    kRender = 18,
    kMakeChannel = 19,
    kAlongSelection = 20,
    kFillSelection = 21,
    kTileCount = 22,
};

enum class Mode : int16_t { Lay = 0, Erase = 1, Colour = 2, Select = 3 };
enum class Page : int16_t { Sizes = 1, Variations = 2 };
enum class ColourChange : int16_t { Current = 1, Darken = 2, Lighten = 3, Tint = 4, Vary = 5 };

uint32_t changed_colour(uint32_t colour, ColourChange change)
{
    constexpr uint16_t tenth = 0xFFFF / 10;
    const uint32_t current = current_colors().main.rgb & 0xFFFFFF;
    switch (change) {
    case ColourChange::Current:
        return varied_color(current);
    case ColourChange::Darken:
        return blend_pixels(colour, 0, tenth);
    case ColourChange::Lighten:
        return blend_pixels(colour, 0xFFFFFF, tenth);
    case ColourChange::Tint:
        return blend_pixels(colour, current, tenth);
    case ColourChange::Vary:
        return varied_color(colour);
    }
    return colour;
}

// With the current pen.
void mosaic_draw_tile_outline(const canvas& document, const TilePolygon& polygon)
{
    if (polygon.Points().empty())
        return;
    const Point start = document.PictureFixedToWindowPoint(polygon.Points().back());
    MoveTo(start.h, start.v);
    for (const TNxPoint corner : polygon.Points()) {
        const Point place = document.PictureFixedToWindowPoint(corner);
        MacLineTo(place.h, place.v);
    }
}

// What stays from one mosaic to the next.
struct Choices {
    int16_t mode = int16_t(Mode::Lay);
    int16_t page = int16_t(Page::Sizes);
    int16_t respects_edge = 0;
    std::optional<Point> place; // of the dialog, on the screen
};

class MosaicDialog : public PictureDialog
{
public:
    explicit MosaicDialog(canvas& document) : PictureDialog(dialog_id, document)
    {
        if (!IsReady())
            return;
        if (chosen.place)
            move_window_on_screen(Dialog(), chosen.place->h, chosen.place->v);
        else
            move_dialog_aside(Dialog(), m_document);
        StartMosaic();
        AddControls();
        ShowTileCount();
    }

    ~MosaicDialog() override
    {
        if (!IsReady())
            return;
        chosen.place = window_global_origin(Dialog());
        mosaic_tool().begins_with_triangle = m_triangle != 0;
        mosaic_of(m_document).RemoveEdge();
        for (const OwnedTile& tile : mosaic_of(m_document).Tiles())
            tile->selected = false;
        m_document.UpdateView();
        update_last_effect_items();
    }

private:
    static constexpr int16_t dialog_id = 301;
    static inline Choices chosen;

    // --- The dialog

    void StartMosaic()
    {
        Mosaic& mosaic = mosaic_of(m_document);
        mosaic.RemoveEdge(); // which a script may have left
        if (mosaic.Tiles().empty())
            mosaic_start_canvas(m_document, grout_colour_of(m_document));
        else
            record_script_opcode(uint16_t(MosaicCommand::AllocFd));
        m_grout = grout_colour_of(m_document);
        if (chosen.respects_edge && !respect_edge(m_document, true))
            chosen.respects_edge = 0;
        m_edge = chosen.respects_edge;
    }

    void AddControls()
    {
        constexpr int16_t page_menu = 3010, colour_menu = 3011, grout_prompt = 534;
        AddRadios(kFirstMode, 4, chosen.mode);
        AddPopup(kPage, page_menu, chosen.page);
        AddPopup(kColourChange, colour_menu, m_colour_change);
        AddColour(kGrout, m_grout, grout_prompt);
        AddCheckBox(kTriangle, m_triangle);
        AddCheckBox(kEdge, m_edge);
        AddCheckBox(kTracingPaper, m_tracing_paper);
        EnableControl(kTracingPaper, tracing_paper_available());
        AddButton(kClear, [this] { Clear(); });
        AddButton(kRender, [this] { rerender_mosaic(m_document); });
        AddButton(kMakeChannel, [this] { mosaic_render_tiles_into_mask(m_document); });
        AddButton(kAlongSelection, [this] { mosaic_tiles_along_selection(m_document); });
        AddButton(kFillSelection, [this] { mosaic_fill_selection_rows(m_document); });
        for (const int16_t button : {int16_t(kAlongSelection), int16_t(kFillSelection)})
            EnableControl(button, picture_has_selection(&m_document));
        changed = [this] { TakeSettings(); };
        ShowPage();
        ShowItem(kColourChange, Mode(chosen.mode) == Mode::Colour);
    }

    void ShowPage()
    {
        constexpr int16_t first_title = 122;
        constexpr DialogSlider::Range lengths = {0, 32 * one, one / 10}, parts = {0, one, one / 100};
        TileSettings& settings = mosaic_tool().settings;
        const struct {
            Fixed& value;
            DialogSlider::Range range;
            DialogSlider::ValueText text;
        } sliders[] = {{settings.width, lengths, slider_text_1dp},
                       {settings.length, lengths, slider_text_1dp},
                       {settings.pressure, parts, slider_text_percent},
                       {settings.grout, lengths, slider_text_1dp},
                       {settings.width_variation, parts, slider_text_percent},
                       {settings.length_variation, parts, slider_text_percent},
                       {settings.cut_variation, {0, 102944, 1144}, slider_text_radians},
                       {settings.grout_variation, parts, slider_text_percent}};
        const size_t first = Page(chosen.page) == Page::Variations ? 4 : 0;
        for (size_t i = 0; i < 4; ++i) {
            const auto& slider = sliders[first + i];
            const auto item = int16_t(kFirstSlider + i);
            RemoveControl(item);
            AddSlider(item, slider.range, slider.value, slider.text, int16_t(first_title + first + i));
        }
        m_shown_page = chosen.page;
    }

    void ShowTileCount() { SetItemNumber(kTileCount, mosaic_of(m_document).TileCount()); }

    void TakeSettings()
    {
        if (m_shown_page != chosen.page)
            ShowPage();
        ShowItem(kColourChange, Mode(chosen.mode) == Mode::Colour);
        if (m_grout != grout_colour_of(m_document))
            change_grout_colour(m_document, m_grout);
        if (m_edge != chosen.respects_edge)
            RespectEdge();
        show_tracing_paper(m_tracing_paper != 0);
        mosaic_tool().begins_with_triangle = m_triangle != 0;
        ShowTileCount();
    }

    void RespectEdge()
    {
        constexpr int16_t beep = 10;
        if (!respect_edge(m_document, m_edge != 0)) {
            SysBeep(beep);
            m_edge = 0;
            RefreshItem(kEdge);
        }
        chosen.respects_edge = m_edge;
    }

    void Clear()
    {
        constexpr int16_t question = 302, yes = 2;
        if (caution_alert(question) != yes)
            return;
        reset_mosaic(m_document);
        m_edge = chosen.respects_edge = 0;
        RefreshItem(kEdge);
    }

    // After Undo and the like
    void ShowMosaic()
    {
        m_grout = grout_colour_of(m_document);
        RefreshItem(kGrout);
        ShowTileCount();
    }

    // --- Keys

    bool FilterKey(uint8_t character, const EventRecord& event) override
    {
        constexpr uint8_t backspace = 8, escape = 27, forward_delete = 127;
        if (character == backspace || character == escape || character == forward_delete)
            return true;
        return event.modifiers & cmdKey ? CommandKey(character) : PlainKey(character);
    }

    bool CommandKey(uint8_t character)
    {
        if (character != 'z' && character != 'y')
            return false;
        if (character == 'z')
            undo_last(false);
        else
            redo_last();
        ShowMosaic();
        return true;
    }

    bool PlainKey(uint8_t character)
    {
        switch (character) {
        case 'a':
        case 'd':
            for (const OwnedTile& tile : mosaic_of(m_document).Tiles())
                tile->selected = character == 'a' && !tile->is_edge;
            m_has_selected = true;
            m_document.UpdateView();
            return true;
        case 'c':
            ColourSelected(ColourChange::Current);
            return true;
        case 't':
            ColourSelected(ColourChange::Tint);
            return true;
        case 'v':
            ColourSelected(ColourChange::Vary);
            return true;
        case '#':
            InvertOutlines(&MosaicTile::shape);
            return true;
        case '$':
            InvertOutlines(&MosaicTile::outline);
            return true;
        case '%':
            mosaic_repair_outlines(m_document);
            return true;
        default:
            return false;
        }
    }

    void ColourSelected(ColourChange change)
    {
        MosaicStep step(m_document);
        for (const OwnedTile& tile : mosaic_of(m_document).Tiles())
            if (tile->selected)
                step.Colour(tile, changed_colour(tile->colour, change));
    }

    void InvertOutlines(TilePolygon MosaicTile::*polygon)
    {
        const InvertingPen pen(m_document, m_document.view_state.visible_rect);
        for (const OwnedTile& tile : mosaic_of(m_document).Tiles())
            mosaic_draw_tile_outline(m_document, (*tile).*polygon);
    }

    // Also after each tile that is laid.
    void DrawOverPicture() const override
    {
        if (!m_has_selected)
            return;
        constexpr uint32_t red = 0xFF0000;
        PenNormal();
        rgb_fore_color(red);
        for (const OwnedTile& tile : mosaic_of(m_document).Tiles())
            if (tile->selected)
                mosaic_draw_tile_outline(m_document, tile->shape);
        rgb_fore_color(0);
    }

    // --- In the document

    OwnedTile TileUnder(TNxPoint place) const { return mosaic_of(m_document).TileAt(place); }

    // Each tile that the pen comes to, from the press on.
    void FollowTiles(Point press, const std::function<void(const OwnedTile& tile)>& use)
    {
        constexpr double step = 2 * one;
        OwnedTile last;
        std::optional<PlanePoint> before;
        follow_pen_way(m_document, press, [&](const BrushSavePnt& sample) {
            const PlanePoint place = plane_point({sample.x, sample.y});
            const PlanePoint way = place - before.value_or(place);
            const int steps = int(way.Length() / step) + 1;
            for (int i = 1; i <= steps; ++i) {
                const PlanePoint at = place - way * (double(steps - i) / steps);
                const OwnedTile tile = TileUnder({int32_t(at.x), int32_t(at.y)});
                if (tile && tile != last)
                    use(tile);
                last = tile;
            }
            before = place;
        });
    }

    void Press(Point press) override
    {
        UseTool(press);
        ShowTileCount();
    }

    void UseTool(Point press)
    {
        const uint16_t keys = Modifiers();
        const bool shift = keys & shiftKey, command = keys & cmdKey;
        switch (Mode(chosen.mode)) {
        case Mode::Lay:
            if (shift)
                EraseTiles(press);
            else if (keys & (optionKey | cmdKey))
                TakeFromTile(press, command);
            else
                LayTiles(press);
            break;
        case Mode::Erase:
            EraseTiles(press);
            break;
        case Mode::Colour:
            command ? TakeFromTile(press, false) : ColourTiles(press, shift);
            break;
        case Mode::Select:
            command ? SelectFamily(press) : SelectTiles(press);
            break;
        }
    }

    void TakeFromTile(Point press, bool settings)
    {
        const OwnedTile tile = TileUnder(m_document.WindowToPictureFixed(press));
        if (!tile)
            return;
        if (!settings) {
            set_selected_color_rgb(tile->colour);
        } else if (const TileSettings* const known = mosaic_of(m_document).SettingsOf(*tile)) {
            mosaic_tool().settings = *known;
            RefreshItems();
        }
    }

    void LayTiles(Point press)
    {
        MosaicStep step(m_document);
        std::optional<TileStroke> stroke;
        follow_pen_way(m_document, press, [&](const BrushSavePnt& place) {
            if (stroke)
                stroke->To({place.x, place.y}, place.pressure);
            else
                stroke.emplace(step, TNxPoint{place.x, place.y});
        });
    }

    void EraseTiles(Point press)
    {
        MosaicStep step(m_document);
        FollowTiles(press, [&step](const OwnedTile& tile) { step.Erase(tile); });
    }

    void ColourTiles(Point press, bool opposite)
    {
        auto change = ColourChange(m_colour_change);
        if (opposite && change == ColourChange::Darken)
            change = ColourChange::Lighten;
        else if (opposite && change == ColourChange::Lighten)
            change = ColourChange::Darken;
        MosaicStep step(m_document);
        FollowTiles(press, [&](const OwnedTile& tile) { step.Colour(tile, changed_colour(tile->colour, change)); });
    }

    // The first tile decides whether the others are selected or not.
    void SelectTiles(Point press)
    {
        m_has_selected = true;
        std::optional<bool> selects;
        FollowTiles(press, [&](const OwnedTile& tile) {
            selects = selects.value_or(!tile->selected);
            tile->selected = *selects;
            m_document.RefreshViewRect(pixels_around(tile->shape.Bounds()));
        });
    }

    void SelectFamily(Point press)
    {
        ColourFamily family;
        OwnedTile start;
        FollowTiles(press, [&](const OwnedTile& tile) {
            family.Add(tile->colour);
            if (!start)
                start = tile;
        });
        if (!start)
            return;
        m_has_selected = true;
        select_family(mosaic_of(m_document), start, family);
        m_document.UpdateView();
    }

    uint32_t m_grout = 0;
    int16_t m_colour_change = int16_t(ColourChange::Current);
    int16_t m_triangle = mosaic_tool().begins_with_triangle;
    int16_t m_edge = 0;
    int16_t m_tracing_paper = tracing_paper_shown();
    int16_t m_shown_page = 0;
    bool m_has_selected = false; // a tile, at any time
};

} // namespace

void make_mosaic_dialog()
{
    if (canvas* const document = current_document()) {
        MosaicDialog dialog(*document);
        dialog.Run();
    }
}
