#include "platform/toolbox/port_scopes.h"
#include "platform/toolbox/quickdraw.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/base/toolbox/port_colours.h"
#include "tavolin/base/toolbox/progress.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/pixels/colour_blending.h"
#include "tavolin/effects/mosaic/picture_dialog.h"
#include "tavolin/effects/mosaic/tesselation.h"
#include "tavolin/effects/mosaic/tile_laying.h"
#include "tavolin/effects/pen_way.h"
#include "tavolin/engine/clone_points.h"
#include "tavolin/undo/recorded_group.h"
#include "tavolin/upcalls/interface_state.h"

#include <cmath>
#include <memory>

namespace
{

constexpr double one = 65536;

// --- Tiles

// Null: too little is left of it without the grout, or it has no colour.
OwnedTile tile_of(const Tesselation::Part& part, Mosaic& mosaic)
{
    TilePoints corners;
    for (const PlanePoint corner : part.corners)
        corners.push_back(fixed_point(corner));
    TileSettings settings;
    settings.grout = mosaic_tool().settings.grout;
    const auto colour = tile_colour_at(fixed_point(part.middle));
    const auto shape = tile_polygon_inset(TilePolygon(std::move(corners)), settings.grout / 2);
    const auto outline = shape && colour ? tile_polygon_outline(*shape, settings.grout) : std::nullopt;
    if (!outline)
        return nullptr;
    auto tile = std::make_shared<MosaicTile>();
    tile->shape = *shape;
    tile->outline = *outline;
    tile->colour = *colour;
    tile->settings = mosaic.IdOf(settings);
    return tile;
}

// Instead of the mosaic that there was, as one step of Undo.
void make_mosaic_of(const std::vector<Tesselation::Part>& parts, canvas& document)
{
    constexpr int16_t messages = 1, progress_title = 480;
    const BusyCursor busy;
    progress_begin(indexed_text(messages, progress_title).c_str());
    {
        const RecordedUndoGroup one_step(document, int16_t(MosaicCommand::LayTiles));
        reset_mosaic(document);
        MosaicStep step(document);
        for (size_t i = 0; i < parts.size(); ++i) {
            OwnedTile tile = tile_of(parts[i], mosaic_of(document));
            if (tile)
                step.Lay(std::move(tile));
            progress_update(float(i) / float(parts.size()), false);
        }
    }
    progress_end();
    update_last_effect_items();
}

// --- The dialog

class TesselationDialog : public PictureDialog
{
public:
    explicit TesselationDialog(canvas& document) : PictureDialog(dialog_id, document)
    {
        if (!IsReady())
            return;
        constexpr int16_t kind_menu = 15;
        move_dialog_aside(Dialog(), m_document);
        StartAgain();
        AddPopup(kKind, kind_menu, m_kind);
        AddButton(kStartAgain, [this] { StartAgain(); });
        AddButton(kScatter, [this] { m_points->Scatter(); });
        AddButton(kSpread, [this] { m_points->Spread(); });
        AddButton(kByDarkness, [this] { SpreadByClone(false); });
        AddButton(kByLightness, [this] { SpreadByClone(true); });
        EnableControl(kByDarkness, clone_points().clone_source);
        EnableControl(kByLightness, clone_points().clone_source);
        changed = [this] { Show(); };
        Show();
    }
    ~TesselationDialog() override { m_document.UpdateView(); }

    std::vector<Tesselation::Part> Parts() const { return m_points->Parts(TesselationKind(m_kind)); }

private:
    static constexpr int16_t dialog_id = 306;
    enum Item : int16_t {
        kKind = 3,
        kCount = 4,
        kStartAgain = 5,
        kScatter = 6,
        kSpread = 7,
        kByDarkness = 8,
        kByLightness = 9,
    };

    void StartAgain() { m_points = std::make_unique<Tesselation>(m_document.height, m_document.width); }

    void SpreadByClone(bool where_light)
    {
        picture* const source = clone_points().clone_source;
        if (!source)
            return;
        m_points->Spread([source, where_light](PlanePoint place) {
            const double light = luminance_of(clone_source_colour_at(*source, fixed_point(place))) / 255.0;
            return where_light ? light : 1 - light;
        });
    }

    void Show()
    {
        SetItemNumber(kCount, m_points->PointCount());
        m_document.UpdateView();
    }

    void DrawOverPicture() const override
    {
        constexpr uint32_t colour_of_triangles = 0x800000, colour_of_cells = 0x000080;
        PenNormal();
        rgb_fore_color(TesselationKind(m_kind) == TesselationKind::Triangles ? colour_of_triangles : colour_of_cells);
        for (const Tesselation::Part& part : Parts()) {
            const Point start = InWindow(part.corners.back());
            MoveTo(start.h, start.v);
            for (const PlanePoint corner : part.corners) {
                const Point place = InWindow(corner);
                MacLineTo(place.h, place.v);
            }
        }
        rgb_fore_color(0);
    }

    Point InWindow(PlanePoint place) const { return m_document.PictureFixedToWindowPoint(fixed_point(place)); }

    // One after the other along the way of the pen, or with the command key in pairs on its sides.
    void Press(Point press) override
    {
        constexpr double spacing = 5, beside = 2; // pixels
        const bool in_pairs = Modifiers() & cmdKey;
        const CurrentPort port(m_document.window);
        std::optional<PlanePoint> before;
        double to_next = spacing;
        follow_pen_way(m_document, press, [&](const BrushSavePnt& sample) {
            const PlanePoint target = in_pixels({sample.x, sample.y});
            if (!before) {
                before = target;
                if (!in_pairs)
                    PlacePoint(target);
                return;
            }
            const PlanePoint way = target - *before;
            for (; to_next <= way.Length(); to_next += spacing) {
                const PlanePoint place = *before + way.Unit() * to_next;
                const PlanePoint aside = PlanePoint{-way.Unit().y, way.Unit().x} * beside;
                if (in_pairs) {
                    PlacePoint(place + aside);
                    PlacePoint(place - aside);
                } else {
                    PlacePoint(place);
                }
            }
            to_next -= way.Length();
            before = target;
        });
        Show();
    }

    void PlacePoint(PlanePoint place)
    {
        if (!m_points->AddPoint(place))
            return;
        const Point dot = InWindow(place);
        MoveTo(dot.h, dot.v);
        MacLineTo(dot.h, dot.v);
    }

    int16_t m_kind = int16_t(TesselationKind::TrianglesMiddles);
    std::unique_ptr<Tesselation> m_points;
};

} // namespace

void make_tesselation()
{
    canvas* const document = current_document();
    if (!document)
        return;
    std::vector<Tesselation::Part> parts;
    {
        TesselationDialog dialog(*document);
        if (!dialog.Run())
            return;
        parts = dialog.Parts();
    }
    make_mosaic_of(parts, *document);
}
