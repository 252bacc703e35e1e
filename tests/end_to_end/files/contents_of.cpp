#include "tests/end_to_end/files/contents_of.h"

#include "nxcore/fonts/font.h"
#include "platform/renderer/impasto.h"
#include "riplib/picture_database.h"
#include "tavolin/cloning/auto_painting_settings.h"
#include "tavolin/colour/document_colours.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/channels.h"
#include "tavolin/document/frisket.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/nozzle_cells.h"
#include "tavolin/document/plugin_layer.h"
#include "tavolin/document/selection.h"
#include "tavolin/document/shape.h"
#include "tavolin/effects/mosaic/mosaic.h"
#include "tavolin/io/movies/movie.h"
#include "tavolin/layers/wet/liquid_ink_layer.h"
#include "tavolin/text/text_block.h"
#include "tavolin/text/text_object.h"

#include <algorithm>
#include <cmath>
#include <sstream>
#include <vector>

namespace
{

constexpr int beyond_edge = 200; // layers may reach further than the picture

struct Hash {
    uint64_t sum = 14695981039346656037u;

    void Add(uint64_t value) { sum = (sum ^ value) * 1099511628211u; }
    template <class Bytes>
    void AddBytes(const Bytes& bytes)
    {
        for (const auto byte : bytes)
            Add(uint8_t(byte));
    }
};

void put(std::ostream& out, const Rect& r)
{
    out << r.left << ' ' << r.top << ' ' << r.right << ' ' << r.bottom;
}
void put(std::ostream& out, TNxPoint place)
{
    out << place.x << ',' << place.y;
}
void put(std::ostream& out, const TNxStringUTF8& text)
{
    out << text.GetUTF8();
}
template <class Value>
void put(std::ostream& out, const Value& value)
{
    if constexpr (std::is_enum_v<Value>)
        out << int64_t(value);
    else
        out << +value;
}

// Names what it is given below a path.
class Teller
{
public:
    Teller(Contents& contents, const canvas& document, std::string path = {})
        : m_contents(contents), m_document(document), m_path(std::move(path))
    {
    }

    Teller Below(const std::string& name) const { return {m_contents, m_document, m_path + name + "/"}; }

    template <class... Values>
    void Tell(const std::string& name, const Values&... values) const
    {
        std::ostringstream text;
        [[maybe_unused]] const char* gap = "";
        ((text << std::exchange(gap, " "), put(text, values)), ...);
        m_contents[m_path + name] = text.str();
    }

    // Those below `mask` that differ from the first one, which lies beyond everything.
    void TellPixels(const std::string& name, const picture& owner, const picture_database& plane, uint32_t mask) const
    {
        if (!database_ref_is_valid(plane))
            return;
        TellRows(name, owner.is_canvas ? 0 : beyond_edge, [&](int v, int h, std::vector<uint32_t>& row) {
            plane->pb_get(v - owner.origin_v, h - owner.origin_h, int(row.size()), row.data());
            for (uint32_t& pixel : row)
                pixel = !owner.is_canvas && mask == 0xFFFFFFFF && pixel >> 24 == 0xFF ? 0xFF000000 : pixel & mask;
        });
    }

    // `read` fills a row that begins at a place of the document.
    template <class Read>
    void TellRows(const std::string& name, int beyond, const Read& read) const
    {
        Hash hash;
        std::vector<uint32_t> row(size_t(m_document.width + 2 * beyond));
        std::optional<uint32_t> ground;
        bool is_even = true;
        for (int v = -beyond; v < m_document.height + beyond; ++v) {
            read(v, -beyond, row);
            ground = ground.value_or(row[0]);
            is_even = is_even && std::ranges::all_of(row, [&](uint32_t pixel) { return pixel == *ground; });
            for (const uint32_t pixel : row)
                hash.Add(pixel);
        }
        if (!is_even)
            Tell(name, hash.sum);
    }

private:
    Contents& m_contents;
    const canvas& m_document;
    const std::string m_path;
};

void tell_channel(const Teller& teller, const picture& owner, const mask_channel& channel)
{
    teller.Tell("name", channel.name);
    teller.Tell("look of channel", channel.shown, channel.opacity, channel.color);
    teller.TellRows("values", 0, [&](int v, int h, std::vector<uint32_t>& row) {
        std::vector<uint8_t> values(row.size());
        channel.database->pb_get_mask_packed(v - owner.origin_v, h - owner.origin_h, int(row.size()), values.data(),
                                             channel.view_masked);
        std::ranges::copy(values, row.begin());
    });
}

void tell_paths(const Teller& teller, const ListLink& paths)
{
    int number = 0;
    for (const frisket& path : list_members<const frisket>(paths)) {
        const Teller one = teller.Below("path " + std::to_string(++number));
        one.Tell("name", path.name);
        one.Tell("kind", path.flags & ~(frisket_flag::busy | frisket_flag::cp_busy | frisket_flag::picked),
                 path.feather_radius, path.opacity, path.group, path.open);
        Hash hash;
        for (const TNxPoint& point : path.points)
            hash.Add(uint64_t(uint32_t(point.x)) << 32 | uint32_t(point.y));
        for (const FrisketControlPoint& point : path.control_points)
            for (const TNxPoint& place : {point.anchor, point.c1, point.c2})
                hash.Add(uint64_t(uint32_t(place.x)) << 32 | uint32_t(place.y));
        one.Tell("points", path.points.size(), path.control_points.size(), hash.sum);
        tell_paths(one, path.children);
    }
}

// What documents and layers have in common.
void tell_picture(const Teller& teller, const picture& owner)
{
    teller.TellPixels("pixels", owner, owner.pixels, owner.is_canvas ? 0xFFFFFF : 0xFFFFFFFF);
    if (owner.type != CruiserType::LiquidInk)
        teller.TellPixels("water", owner, owner.wet_plane, 0xFFFFFFFE);
    teller.TellPixels("relief", owner, owner.depth_plane, 0xFFFFFFFE);
    teller.TellPixels("wet paint", owner, owner.digital_wet_plane, 0xFFFFFFFE);
    teller.TellPixels("wet markers", owner, owner.digital_wet_plane2, 0xFFFFFFFE);
    teller.Tell("wrap", owner.wrap_on, owner.wrap_kind, owner.wrap_shift, owner.wrap_value3, owner.wrap_value4);
    int number = 0;
    for (const mask_channel& channel : list_members<const mask_channel>(owner.mask_channels))
        tell_channel(teller.Below("channel " + std::to_string(++number)), owner, channel);
    number = 0;
    for (const annotation& note : list_members<const annotation>(owner.annotations)) {
        const int h = owner.origin_h, v = owner.origin_v;
        teller.Tell("annotation " + std::to_string(++number), note.text, note.area.left + h, note.area.top + v,
                    note.area.right + h, note.area.bottom + v);
    }
    if (owner.is_canvas && picture_has_selection(&owner)) // nobody asks for the outlines that layers were made of
        tell_paths(teller, owner.friskets);
}

void tell_mask(const Teller& teller, const layer_mask_channel& mask)
{
    teller.Tell("mask", mask.mask_enabled, mask.stored_flag, mask.outside_value);
    teller.Tell("look of mask", mask.color, mask.opacity);
    teller.TellRows("mask values", 0, [&](int v, int h, std::vector<uint32_t>& row) {
        std::vector<uint8_t> values(row.size());
        read_layer_mask_block(mask, {int16_t(v), int16_t(h), int16_t(v + 1), int16_t(h + int(row.size()))},
                              values.data());
        std::ranges::copy(values, row.begin());
    });
}

// Beside the ink, its colour is nobody's.
void tell_ink(const Teller& teller, const liquid_ink_layer& ink)
{
    teller.Tell("ink", ink.surface.threshold, ink.surface.relief);
    teller.TellRows("color of ink", beyond_edge, [&](int v, int h, std::vector<uint32_t>& row) {
        std::vector<uint32_t> heights(row.size());
        ink.Ink()->pb_get(v - ink.origin_v, h - ink.origin_h, int(row.size()), heights.data());
        ink.InkColour()->pb_get(v - ink.origin_v, h - ink.origin_h, int(row.size()), row.data());
        for (size_t i = 0; i < row.size(); ++i)
            row[i] = heights[i] == heights[0] ? 0 : row[i];
    });
}

void tell_layer(const Teller& teller, const layer& image)
{
    tell_picture(teller, image);
    teller.Tell("opacity", image.opacity);
    teller.Tell("method", image.composite_method, image.depth_method);
    teller.Tell("masking", image.masking_on, image.masking_inverted);
    if (image.type == CruiserType::Image)
        teller.Tell("is painted, but leaves its method to brushes", image.auto_method && content_area(image));
    teller.Tell("transparency shown", image.transparency_shown);
    if (image.reference_kind != ReferenceKind::None) {
        const layer_transform& t = image.transform;
        const picture* const source = source_of_reference(image);
        const Rect corner = source ? source->bounds : Rect{};
        teller.Tell("reference", image.interpolation, image.retain_mask);
        teller.Tell("transform", t.source_x - corner.left * 65536, t.source_y - corner.top * 65536, t.forwards_xx,
                    t.forwards_xy, t.forwards_yx, t.forwards_yy, t.dest_x, t.dest_y);
        if (source)
            teller.Below("source").TellPixels("pixels", *source, source->pixels, 0xFFFFFFFF);
    }
    if (const auto* const ink = dynamic_cast<const liquid_ink_layer*>(&image))
        tell_ink(teller, *ink);
    if (const auto* const made = dynamic_cast<const cruiser_plugin*>(&image)) {
        Hash hash;
        hash.AddBytes(made->settings);
        hash.AddBytes(made->places);
        teller.Tell("plug-in", TNxStringUTF8(made->plugin), made->plugin_flags, hash.sum, made->held != nullptr);
    }
}

void tell_shape(const Teller& teller, const shape& outline)
{
    teller.Tell("drawn as", outline.flags & shape_flag::all);
    teller.Tell("fill", outline.fill_color, outline.fill_opacity);
    teller.Tell("stroke", outline.stroke_color, outline.stroke_opacity, outline.stroke_width, outline.cap_and_join,
                outline.miter_limit);
    teller.Tell("form", outline.flatness, outline.render_mode, outline.spare);
    Hash hash;
    for (const ShapePoint& point : outline.points) {
        hash.Add(point.flags & point_flag::corner);
        for (const TNxPoint& place : {point.anchor, point.c1, point.c2})
            hash.Add(uint64_t(uint32_t(place.x)) << 32 | uint32_t(place.y));
    }
    teller.Tell("points", outline.points.size(), hash.sum);
    int number = 0;
    for (const shape& child : list_members<const shape>(outline.children))
        tell_shape(teller.Below("inside " + std::to_string(++number)), child);
}

void tell_text_effect(const Teller& teller, const char* name, const TextEffect& effect)
{
    teller.Tell(name, effect.colour, effect.opacity, effect.blur, effect.motion_direction, effect.blur_method,
                effect.composite_method);
}

void tell_text(const Teller& teller, const text_block& text)
{
    const LetterStyle& style = text.style;
    teller.Tell("letters", text_get_string(text));
    teller.Tell("font", style.font ? style.font->fullName : TNxStringUTF8());
    teller.Tell("size", style.point_size, style.ratio);
    teller.Tell("form", style.angle, style.slant, style.justification);
    teller.Tell("spacing", style.tracking, style.leading, style.centering);
    teller.Tell("shadow", style.shadow_method, style.shadow_x, style.shadow_y);
    tell_text_effect(teller, "look of letters", style.fill);
    tell_text_effect(teller, "look of shadow", style.shadow);
    teller.Tell("place", text_place(text));
    std::ostringstream curve;
    for (const CurveNode& node : text.curve.Nodes())
        for (const PlanePoint place : {node.c1, node.c2, node.end})
            curve << ' ' << std::lround(place.x * 16) << ',' << std::lround(place.y * 16);
    teller.Tell("curve", style.curve_mode, TNxStringUTF8(curve.str()));
}

void tell_members(const Teller& teller, const canvas& document, const cruiser_group& holder)
{
    int number = 0;
    for (cruiser& object : list_members<cruiser>(holder.members)) {
        const Teller one = teller.Below("layer " + std::to_string(++number));
        one.Tell("kind", object.type);
        one.Tell("name", object.name);
        constexpr uint32_t link_area = cruiser_flag::has_link | cruiser_flag::link_rectangle |
                                       cruiser_flag::link_circle | cruiser_flag::link_polygon;
        one.Tell("is hidden", object.IsHidden());
        one.Tell("is locked", object.flags & cruiser_flag::locked);
        one.Tell("is source image", object.flags & cruiser_flag::clone_source);
        one.Tell("link", object.link_url, object.flags & link_area);
        one.Tell("carried", object.carried_value);
        one.Tell("is current", &object == document.current_layer);
        if (object.type == CruiserType::Group)
            one.Tell("is open", object.open);
        else
            one.Tell("bounds", get_layer_bounds(object));
        if (object.layer_mask)
            tell_mask(one, *object.layer_mask);
        if (const auto* const image = dynamic_cast<const layer*>(&object))
            tell_layer(one, *image);
        if (const auto* const outline = dynamic_cast<const shape*>(&object))
            tell_shape(one, *outline);
        if (const auto* const text = dynamic_cast<const text_cruiser*>(&object))
            tell_text(one, *text->text);
        if (const auto* const group = dynamic_cast<const cruiser_group*>(&object))
            tell_members(one, document, *group);
    }
}

void tell_selection(const Teller& teller, const canvas& document)
{
    teller.Tell("selected", picture_has_selection(&document));
    teller.Tell("feather", document.feathered, document.feather);
    if (!picture_has_selection(&document))
        return;
    teller.Tell("paint keeps within the selection", document.path_mode, document.path_mode_alt);
    teller.TellRows("selection", 0, [&](int v, int h, std::vector<uint32_t>& row) {
        document.pixels->pb_get(v, h, int(row.size()), row.data());
        for (uint32_t& pixel : row)
            pixel >>= 24;
    });
}

void tell_guides(const Teller& teller, const canvas& document)
{
    const RulerSettings& ruler = document.ruler;
    teller.Tell("ruler", ruler.shown, ruler.unit, ruler.origin, ruler.snap);
    teller.Tell("guides shown", document.guides.shown, document.guides.snap);
    for (const bool upright : {true, false})
        for (const RulerGuide& guide : document.guides.Along(upright)) {
            const std::string name = (upright ? "guide at column " : "guide at row ") + std::to_string(guide.position);
            teller.Tell(name);
            teller.Tell("look of " + name, guide.colour, guide.locked);
        }
    const GoldenGridParam& golden = document.divine_proportion;
    teller.Tell("divine proportion", golden.shown, golden.orientation, golden.size, golden.angle, golden.grid_shown,
                golden.grid_color, golden.spiral_shown, golden.spiral_color, golden.axis_shown, golden.axis_color,
                golden.offset_x, golden.offset_y, golden.opacity, golden.levels);
    const LayoutGridParam& grid = document.layout_grid;
    teller.Tell("layout grid", grid.shown, grid.divisions_linked, grid.vertical_divisions, grid.horizontal_divisions,
                grid.sizes_linked, grid.vertical_size, grid.horizontal_size, grid.offset_x, grid.offset_y, grid.angle,
                grid.vertical_shown, grid.vertical_color, grid.horizontal_shown, grid.horizontal_color, grid.opacity);
}

void tell_mosaic(const Teller& teller, const canvas& document)
{
    const Mosaic& mosaic = mosaic_of(document);
    Hash hash;
    for (const OwnedTile& tile : mosaic.Tiles())
        if (!tile->is_edge) {
            hash.Add(tile->colour);
            for (const TNxPoint& point : tile->shape.Points())
                hash.Add(uint64_t(uint32_t(point.x)) << 32 | uint32_t(point.y));
            if (const TileSettings* const laid_with = mosaic.SettingsOf(*tile))
                hash.Add(uint32_t(laid_with->width));
        }
    if (mosaic.TileCount())
        teller.Tell("mosaic", mosaic.TileCount(), hash.sum);
}

// The current one is the document itself.
void tell_frames(const Teller& teller, const movie& shown)
{
    const std::unique_ptr<FrameStack> frames = FrameStack::Open(shown.frames->Path());
    for (int i = 0; i < frames->FrameCount(); ++i)
        if (i != shown.current_frame && frames->LoadFrame(i))
            teller.TellRows("frame " + std::to_string(i + 1), 0,
                            [&](int v, int, std::vector<uint32_t>& row) { frames->GetRow(v, row.data()); });
}

} // namespace

Contents contents_of(canvas& document)
{
    Contents contents;
    const Teller teller(contents, document);
    teller.Tell("size", document.width, document.height);
    teller.Tell("resolution", std::lround(document.resolution));
    teller.Tell("units", document.resolution_unit, document.width_unit, document.height_unit,
                document.resolution_display_unit);
    teller.Tell("canvas is hidden", document.IsHidden());
    teller.Tell("link", document.link_url, document.flags & cruiser_flag::link_rectangle);
    teller.Tell("paper color", document.paper_color);
    teller.Tell("uncompressed", document.uncompressed);
    teller.Tell("crop rectangle", document.crop_rect);
    teller.Tell("names count from", document.shape_counter, document.blend_counter, document.channel_name_counter);
    teller.Tell("canvas is current", document.current_layer == nullptr);
    tell_picture(teller, document);
    tell_selection(teller, document);
    tell_guides(teller, document);
    tell_mosaic(teller, document);

    teller.Tell("relief shown", document.impasto_display && document.impasto_map);
    if (document.impasto_map) {
        std::vector<uint8_t> packed(CEmap::packed_size);
        document.impasto_map->pack_emap_impasto(packed.data());
        Hash hash;
        hash.AddBytes(packed);
        teller.Tell("lights", hash.sum);
    }
    if (document.auto_painting) {
        Hash hash;
        hash.AddBytes(write_auto_painting_record(*document.auto_painting));
        teller.Tell("auto-painting", hash.sum);
    }
    if (const std::optional<StructuredCloneParams> cells = nozzle_cells_of(document))
        teller.Tell("nozzle", cells->width, cells->height, cells->rank_dimensions, cells->rank_counts[0],
                    cells->rank_counts[1], cells->rank_counts[2], cells->align_to_grid);
    if (document.frame_of)
        tell_frames(teller, *document.frame_of);
    const CMDocument& colours = colours_of(document);
    teller.Tell("profile", TNxStringUTF8(colours.GetProfile().GetName()));
    teller.Tell("profile is its own", !colours.IsUntagged(), colours.EmbedsProfile());
    teller.Tell("colors on screen", colours.IsManaged(), colours.IsProofing());
    tell_members(teller, document, document);
    return contents;
}
