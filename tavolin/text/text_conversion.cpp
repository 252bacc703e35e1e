#include "tavolin/text/text_conversion.h"

#include "riplib/picture_database.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/layer_combine.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_locks.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/owned_cruiser.h"
#include "tavolin/document/pixels/box_blur.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/shape.h"
#include "tavolin/document/shape_outline.h"
#include "tavolin/layers/layer_conversion.h"
#include "tavolin/layers/part_masks.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/shapes/shape_hits.h"
#include "tavolin/shapes/united_outlines.h"
#include "tavolin/text/text_marks.h"
#include "tavolin/text/text_object.h"
#include "tavolin/text/text_scripts.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/undo_steps.h"

#include <algorithm>
#include <memory>
#include <set>

namespace
{

constexpr size_t longest_name = 31;

TNxStringUTF8 name_of_result(const text_block& text)
{
    std::wstring name = text.placement.Text();
    std::ranges::replace(name, line_break, L' ');
    name.resize(std::min(name.size(), longest_name));
    return name;
}

TNxStringUTF8 shadow_name()
{
    TNxStringUTF8 name;
    get_ind_string_utf8(name, 1, 259);
    return name;
}

bool has_letters(const text_block& text)
{
    return !text_is_empty(text) && text.style.fill.opacity != 0;
}

bool has_visible_shadow(const text_block& text)
{
    return !text_is_empty(text) && has_shadow(text);
}

// Without its letters a text shows no shadow, either.
TextEffect shown_shadow(const LetterStyle& style)
{
    TextEffect shadow = style.shadow;
    if (style.fill.opacity == 0)
        shadow.opacity = 0;
    return shadow;
}

// `write`(pixels, row length, area) gives them their coverage, and may give them other colours than the effect's.
template <class Write>
layer* new_layer_of(const text_block& text, const TextEffect& effect, const TextRect& bounds, const Write& write)
{
    constexpr int band_rows = 64;
    const Rect area = bounds.Pixels();
    layer* const made = is_empty_rect(area) ? nullptr : new_layer_for_rect(text.document, area, 0xFF000000);
    if (!made)
        return nullptr;
    made->opacity = fixed_opacity(effect.opacity);
    made->composite_method = effect.composite_method;
    made->masking_on = true;

    const int width = rect_width(area);
    std::vector<uint32_t> pixels;
    for (int top = area.top; top < area.bottom; top += band_rows) {
        const Rect band = {int16_t(top), area.left, int16_t(std::min<int>(top + band_rows, area.bottom)), area.right};
        pixels.assign(size_t(width) * size_t(rect_height(band)), effect.colour);
        write(pixels.data(), width, band);
        for (int row = 0; row < rect_height(band); ++row)
            made->pixels->pb_put(band.top + row - made->origin_v, area.left - made->origin_h, width,
                                 &pixels[size_t(row) * size_t(width)]);
    }
    return made;
}

layer* render_part(const text_block& text, TextPart part, const TextEffect& effect, const TextRect& bounds)
{
    return new_layer_of(text, effect, bounds, [&](uint32_t* pixels, int row_length, const Rect& area) {
        write_text_coverage(text, part, pixels, row_length, area);
    });
}

// --- A shadow inside colours a part of each letter. As layers of their own both have soft edges, through which what
// lies below would shine less than through the text.

bool has_normal_parts(const LetterStyle& style)
{
    return is_normal_method(style.fill.composite_method) && is_normal_method(style.shadow.composite_method);
}

struct ShadowInside {
    const TextEffect &letters, &shadow;

    explicit ShadowInside(const LetterStyle& style) : letters(style.fill), shadow(style.shadow) {}

    float Opacity() const { return shadow.opacity * letters.opacity; }

    // How much of the letters has to be left below it, of 255, where so much of a pixel is covered.
    uint8_t LeftBelow(int letter, int shaded) const
    {
        if (letter == 0)
            return 255;
        const float hidden = std::min(shadow.opacity * float(shaded) / float(letter), 1.0f);
        const float seen_through = 1 - hidden * letters.opacity * float(letter) / 255;
        return seen_through < 0.002f ? 255 : uint8_t(255 * (1 - hidden) / seen_through + 0.5f);
    }
};

void leave_room_for_shadow(const layer& letters, const layer& shadow, const ShadowInside& inside)
{
    const Rect area = letters.bounds;
    std::vector<uint32_t> pixels(size_t(rect_width(area))), shade(pixels.size());
    for (int v = area.top; v < area.bottom; ++v) {
        letters.pixels->pb_get(v - letters.origin_v, area.left - letters.origin_h, int(pixels.size()), pixels.data());
        shadow.pixels->pb_get(v - shadow.origin_v, area.left - shadow.origin_h, int(shade.size()), shade.data());
        for (size_t i = 0; i < pixels.size(); ++i) {
            const int covered = 255 - int(pixels[i] >> 24);
            const int left = covered * inside.LeftBelow(covered, 255 - int(shade[i] >> 24)) / 255;
            pixels[i] = (pixels[i] & 0xFFFFFF) | uint32_t(255 - left) << 24;
        }
        letters.pixels->pb_put(v - letters.origin_v, area.left - letters.origin_h, int(pixels.size()), pixels.data());
    }
}

// Takes from the letters what has to be seen through the shadow alone.
layer* render_shadow(const text_block& text, layer* letters)
{
    const bool inside = text.style.shadow_method == TextShadow::Inside;
    TextRect area = text_shadow_bounds(text);
    if (inside)
        area.Add(text_fill_bounds(text));
    layer* const made = render_part(text, TextPart::Shadow, shown_shadow(text.style), area);
    if (made && inside && letters) {
        const ShadowInside part(text.style);
        made->opacity = fixed_opacity(part.Opacity());
        leave_room_for_shadow(*letters, *made, part);
    }
    return made;
}

// Other methods need the colours that both make together: each pixel then belongs to the letters or to the shadow.
bool splits_letters(const text_block& text)
{
    return has_letters(text) && has_visible_shadow(text) && text.style.shadow_method == TextShadow::Inside &&
           !has_normal_parts(text.style);
}

// Either part of split letters. Null: no memory, or blanks.
layer* render_split_part(const text_block& text, TextPart part)
{
    return new_layer_of(text, text.style.fill, text_fill_bounds(text),
                        [&](uint32_t* pixels, int row_length, const Rect& area) {
                            write_shaded_letters(text, pixels, row_length, area);
                            for (uint32_t& pixel : std::span(pixels, size_t(row_length) * size_t(rect_height(area)))) {
                                const bool is_shaded = (pixel & 0xFFFFFF) != (text.style.fill.colour & 0xFFFFFF);
                                if (is_shaded != (part == TextPart::Shadow))
                                    pixel |= 0xFF000000;
                            }
                        });
}

OwnedCruiser<cruiser> grouped(OwnedCruiser<cruiser> below, OwnedCruiser<cruiser> above, const TNxStringUTF8& name)
{
    OwnedCruiser<cruiser_group> group(new_cruiser_group());
    if (!group)
        return nullptr;
    group->name = name;
    put_layer(*below.release(), top_of(*group));
    put_layer(*above.release(), top_of(*group));
    update_group_bounds(*group);
    return group;
}

// --- Shapes

// In a text, letters that overlap are one. Shapes are laid over each other, which shows unless they are opaque.
enum class Overlaps { StayTwoShapes, BecomeOneWhereItShows };

struct ShapeLook {
    const TextEffect& effect;
    PlanePoint offset;
    Overlaps overlaps;
};

// The control points of a straight piece lie on its ends: it is dragged as a whole, and bends nowhere. Letters have
// them at a third and two thirds of its way.
OutlinePiece as_segment(PlanePoint from, const OutlinePiece& piece)
{
    constexpr double near = 0.01;
    const PlanePoint third = (piece.end - from) * (1.0 / 3);
    const bool is_straight =
        (piece.c1 - from - third).Length() < near && (piece.c2 - piece.end + third).Length() < near;
    return is_straight ? OutlinePiece{from, piece.end, piece.end} : piece;
}

OwnedCruiser<shape> outline_as_shape(const LetterContour& contour, const ShapeLook& look)
{
    OwnedCruiser<shape> made(new shape);
    made->flags = shape_flag::filled | uint32_t(look.effect.composite_method) << shape_flag::fill_method_shift;
    made->fill_color = look.effect.colour;
    made->fill_opacity = fixed_opacity(look.effect.opacity);
    made->stroke_width = made->miter_limit = 0x10000;
    made->stroke_opacity = 0xFFFF;
    made->cap_and_join = 1;
    made->render_mode = 104; // made of a letter
    PlanePoint from = contour.start;
    for (const OutlinePiece& piece : contour.pieces) {
        if (made->points.size() == shape::most_points)
            break;
        const OutlinePiece segment = as_segment(from, piece);
        made->points.push_back({0, fixed_point(from + look.offset), fixed_point(segment.c1 + look.offset),
                                fixed_point(segment.c2 + look.offset)});
        from = piece.end;
    }
    shape_compute_bounds(*made);
    return made;
}

double area_of(const shape& outline)
{
    return double(outline.extent.right - outline.extent.left) * (outline.extent.bottom - outline.extent.top);
}

// A hole runs the other way than what it lies in. Whatever order the font has, each outline goes into the narrowest
// one of the other kind around it.
std::vector<OwnedCruiser<shape>> nested_shapes(const DrawnLetter& letter, const ShapeLook& look)
{
    std::vector<OwnedCruiser<shape>> outlines;
    for (const LetterContour& contour : letter.contours)
        if (OwnedCruiser<shape> outline = outline_as_shape(contour, look); area_of(*outline) > 0)
            outlines.push_back(std::move(outline)); // fonts mark places by outlines of one point
    std::ranges::stable_sort(outlines, std::greater(), [](const OwnedCruiser<shape>& one) { return area_of(*one); });
    std::vector<shape*> holders(outlines.size(), nullptr);
    for (size_t i = 0; i < outlines.size(); ++i)
        for (size_t around = i; around-- > 0 && !holders[i];)
            if (is_clockwise(*outlines[around]) != is_clockwise(*outlines[i]) &&
                point_in_shape_fill(outlines[i]->points.front().anchor, *outlines[around]))
                holders[i] = outlines[around].get();
    std::vector<OwnedCruiser<shape>> outermost;
    for (size_t i = 0; i < outlines.size(); ++i)
        if (holders[i])
            list_append(&holders[i]->children, outlines[i].release());
        else
            outermost.push_back(std::move(outlines[i]));
    return outermost;
}

struct LetterShape {
    OwnedCruiser<shape> outline;
    std::set<size_t> letters; // that it was made of
};

bool shows_overlaps(const text_block& text, const TextEffect& effect)
{
    const layer_mask_channel* const mask = text.layer ? text.layer->layer_mask : nullptr;
    const bool is_masked =
        (mask && mask->mask_enabled) || (text.style.shadow_method == TextShadow::Inside && has_visible_shadow(text));
    return is_masked || !is_normal_method(effect.composite_method) || fixed_opacity(effect.opacity) != 0xFFFF;
}

// Takes in those before that overlap it.
void add_united(std::vector<LetterShape>& shapes, LetterShape added)
{
    size_t place = shapes.size();
    for (size_t i = shapes.size(); i-- > 0;)
        if (unite_overlapping_shapes(*shapes[i].outline, *added.outline)) {
            shapes[i].letters.merge(added.letters);
            added = std::move(shapes[i]);
            shapes.erase(shapes.begin() + ptrdiff_t(i));
            place = i;
        }
    shapes.insert(shapes.begin() + ptrdiff_t(place), std::move(added));
}

std::vector<LetterShape> letter_shapes(const text_block& text, const ShapeLook& look)
{
    const bool unites = look.overlaps == Overlaps::BecomeOneWhereItShows && shows_overlaps(text, look.effect);
    std::vector<LetterShape> shapes;
    for (size_t i = 0; i < text.drawn.size(); ++i)
        for (OwnedCruiser<shape>& outline : nested_shapes(text.drawn[i], look)) {
            shape_set_winding(*outline, true);
            LetterShape made = {std::move(outline), {i}};
            if (unites)
                add_united(shapes, std::move(made));
            else
                shapes.push_back(std::move(made));
        }
    return shapes;
}

// The first letter lies on top, so that the list of layers reads as the text does.
void add_shapes(const text_block& text, const ShapeLook& look, cruiser_group& group)
{
    for (LetterShape& made : letter_shapes(text, look)) {
        std::wstring name;
        for (const size_t letter : made.letters)
            name += text.drawn[letter].code;
        name.resize(std::min(name.size(), longest_name));
        made.outline->name = name;
        refresh_shape(*made.outline);
        put_layer(*made.outline.release(), bottom_of(group));
    }
    update_group_bounds(group);
}

OwnedCruiser<cruiser> shapes_of(const text_block& text, Overlaps overlaps)
{
    const LetterStyle& style = text.style;
    const auto part = [&](const ShapeLook& look, const TNxStringUTF8& name) {
        OwnedCruiser<cruiser_group> group(new_cruiser_group());
        if (group) {
            group->name = name;
            add_shapes(text, look, *group);
        }
        return group;
    };
    const TNxStringUTF8 name = name_of_result(text);
    const bool inside = style.shadow_method == TextShadow::Inside && has_letters(text);
    TextEffect shade = shown_shadow(style);
    if (inside) // the letters once more; masks leave the shaded part of them
        shade.opacity = ShadowInside(style).Opacity();
    const ShapeLook letters = {style.fill, {}, overlaps};
    const ShapeLook shadow = {shade, inside ? PlanePoint{} : PlanePoint{style.shadow_x, style.shadow_y}, overlaps};
    if (!has_visible_shadow(text))
        return part(letters, name);
    if (!has_letters(text))
        return part(shadow, name);
    OwnedCruiser<cruiser> above = part(letters, name), below;
    if (splits_letters(text)) // the shadow has many colours, which shapes cannot have
        below.reset(render_split_part(text, TextPart::Shadow));
    else
        below = part(shadow, {});
    if (!below || !above)
        return nullptr;
    below->name = shadow_name();
    if (style.shadow_method == TextShadow::Inside)
        std::swap(below, above);
    return grouped(std::move(below), std::move(above), name);
}

// --- Masks of the parts

ByteArea coverage_of(const text_block& text, TextPart part)
{
    ByteArea covered(text_fill_bounds(text).Pixels(), 0);
    std::vector<uint32_t> pixels(covered.count);
    write_text_coverage(text, part, pixels.data(), rect_width(covered.bounds), covered.bounds);
    std::ranges::transform(pixels, covered.values.get(), [](uint32_t pixel) { return uint8_t(255 - (pixel >> 24)); });
    return covered;
}

ByteArea cover_of_upper_part(const text_block& text)
{
    const bool is_shadow = text.style.shadow_method == TextShadow::Inside;
    ByteArea covered = coverage_of(text, is_shadow ? TextPart::Shadow : TextPart::Fill);
    const float opacity = std::min(is_shadow ? ShadowInside(text.style).Opacity() : text.style.fill.opacity, 1.0f);
    for (uint8_t& value : covered.All())
        value = uint8_t(float(value) * opacity + 0.5f);
    return covered;
}

bool add_mask(cruiser& part, const Rect& container)
{
    if (part.layer_mask && !part.layer_mask->mask_enabled)
        free_layer_mask(&part); // the one that is needed has to be on
    return part.layer_mask || create_layer_mask_covering(&part, container, 255);
}

bool add_masks(cruiser_group& group, const Rect& container)
{
    return std::ranges::all_of(list_members<cruiser>(group.members), [&](cruiser& member) {
        return member.type == CruiserType::Group ? add_masks(static_cast<cruiser_group&>(member), container)
                                                 : add_mask(member, container);
    });
}

// Leaves of the letters what the layer above them does not show.
bool split_shapes(const text_block& text, cruiser_group& parts)
{
    auto& letters = static_cast<cruiser_group&>(*parts.members.next);
    if (!add_masks(letters, text.document->bounds))
        return false;
    const auto& shaded = static_cast<const layer&>(*parts.members.prev);
    change_masks(letters, shaded.bounds, [&](int v, int h, int shown) {
        const uint32_t pixel = shaded.pixels->GetPixel(v - shaded.origin_v, h - shaded.origin_h);
        return uint8_t(pixel >> 24 == 0xFF ? shown : 0);
    });
    return true;
}

// Shapes know no shadow inside: masks leave the shaded part of the upper letters, and what belongs below it.
bool shade_shapes(const text_block& text, cruiser_group& parts)
{
    if (splits_letters(text))
        return split_shapes(text, parts);
    if (!add_masks(parts, text.document->bounds))
        return false;
    ByteArea letters = coverage_of(text, TextPart::Fill), shaded = coverage_of(text, TextPart::Shadow);
    const ShadowInside inside(text.style);
    const auto weigh = [&](cruiser& part, const auto& weight) {
        change_masks(part, letters.bounds, [&](int v, int h, int shown) {
            const int column = h - letters.bounds.left, letter = letters.Row(v)[column];
            return uint8_t(letter ? shown * weight(letter, int(shaded.Row(v)[column])) / 255 : shown);
        });
    };
    weigh(*static_cast<cruiser*>(parts.members.next),
          [&](int letter, int shade) { return int(inside.LeftBelow(letter, shade)); });
    weigh(*static_cast<cruiser*>(parts.members.prev),
          [](int letter, int shade) { return std::min(255 * shade / letter, 255); });
    return true;
}

void tell_nothing_to_convert()
{
    if (!is_script_playing())
        message_box_by_key("Nothing Painted");
}

// Null: there is none, or the painter knows why it stays a text.
text_cruiser* text_to_convert()
{
    text_cruiser* const layer = current_text_layer(current_document());
    if (!layer || refuse_locked_layer(layer))
        return nullptr;
    if (has_letters(*layer->text) || has_visible_shadow(*layer->text))
        return layer;
    tell_nothing_to_convert();
    return nullptr;
}

void convert(text_cruiser& layer, OwnedCruiser<cruiser> made, TextOpcode step, uint16_t mark = 0)
{
    if (!made) {
        show_alert_message(message_out_of_memory);
        return;
    }
    canvas& document = *layer.text->document;
    const bool has_both = has_letters(*layer.text) && has_visible_shadow(*layer.text);
    auto* const parts =
        has_both && made->type == CruiserType::Group ? static_cast<cruiser_group*>(made.get()) : nullptr;
    const bool is_masked = parts && layer.layer_mask && has_normal_parts(layer.text->style);
    ByteArea cover = is_masked ? cover_of_upper_part(*layer.text) : ByteArea({}, 0);
    const bool shades_shapes =
        parts && step == TextOpcode::ToShapes && layer.text->style.shadow_method == TextShadow::Inside;
    DocumentChange change(document);
    prepare_undo_layers(int16_t(step), &document);
    if (!replace_with_image(document, layer, std::move(made))) {
        show_alert_message(message_out_of_memory);
        return;
    }
    if (is_masked)
        hide_below(cover, *static_cast<cruiser*>(parts->members.next));
    if (shades_shapes && !shade_shapes(*layer.text, *parts))
        show_alert_message(message_out_of_memory);
    change.IsDrawn();
    change.Finish();
    record_script_opcode_word(uint16_t(step), mark);
}

// What follows in a recording picks shapes by their number. Those of older scripts are one for each letter.
constexpr uint16_t united_mark = 1;
constexpr const char *to_shapes_keyword = "text_to_shapes", *united_word = "united";

void convert_to_shapes(Overlaps overlaps)
{
    text_cruiser* const layer = text_to_convert();
    if (!layer || text_is_blurred(*layer->text))
        return;
    const BusyCursor busy;
    const text_block& text = *layer->text;
    const bool unites = overlaps == Overlaps::BecomeOneWhereItShows &&
                        (shows_overlaps(text, text.style.fill) ||
                         (has_visible_shadow(text) && shows_overlaps(text, text.style.shadow)));
    convert(*layer, shapes_of(text, overlaps), TextOpcode::ToShapes, unites ? united_mark : 0);
}

bool to_layers_command(const ScriptCall& call)
{
    return run_bare_script_command(call, {"text_to_layers", uint16_t(TextOpcode::ToLayers), ScriptNeeds::Picture},
                                   to_layers_command, convert_text_to_layers);
}

bool to_shapes_command(const ScriptCall& call)
{
    const bool unites = call.header.word2 & united_mark;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword(to_shapes_keyword, to_shapes_command);
        register_script_opcode(uint16_t(TextOpcode::ToShapes), to_shapes_command, ScriptNeeds::Picture);
        return true;
    case ScriptMode::ParseText: {
        const uint16_t mark = call.text->MatchKeyword(united_word) ? united_mark : 0;
        if (!call.text->ExpectEnd())
            return false;
        session_put_opcode_word(*call.session, uint16_t(TextOpcode::ToShapes), mark);
        return true;
    }
    case ScriptMode::PrintText:
        return script_print_line(std::string(to_shapes_keyword) + (unites ? std::string(" ") + united_word : ""));
    case ScriptMode::PlayBack:
        convert_to_shapes(unites ? Overlaps::BecomeOneWhereItShows : Overlaps::StayTwoShapes);
        return true;
    case ScriptMode::Describe:
        return true;
    }
    return false;
}

const ScriptCommands commands = {to_layers_command, to_shapes_command};

} // namespace

bool render_text_to_layers(const text_block& text, TextImages& made)
{
    made = {.shadow_below = text.style.shadow_method != TextShadow::Inside};
    const bool is_split = splits_letters(text);
    if (has_letters(text)) {
        made.letters = is_split ? render_split_part(text, TextPart::Fill)
                                : render_part(text, TextPart::Fill, text.style.fill, text_fill_bounds(text));
        if (!made.letters)
            return text.outline_bounds.IsEmpty(); // blanks
        made.letters->name = name_of_result(text);
    }
    if (has_visible_shadow(text)) {
        made.shadow = is_split ? render_split_part(text, TextPart::Shadow) : render_shadow(text, made.letters);
        if (!made.shadow) {
            release_cruiser(std::exchange(made.letters, nullptr));
            return text.outline_bounds.IsEmpty();
        }
        made.shadow->name = shadow_name();
    }
    return true;
}

layer* render_shaded_text(const text_block& text)
{
    return new_layer_of(text, text.style.fill, text_fill_bounds(text),
                        [&](uint32_t* pixels, int row_length, const Rect& area) {
                            write_shaded_letters(text, pixels, row_length, area);
                        });
}

cruiser* text_as_shapes(const text_block& text)
{
    return shapes_of(text, Overlaps::BecomeOneWhereItShows).release();
}

cruiser* text_as_layers(const text_block& text)
{
    TextImages made;
    render_text_to_layers(text, made);
    OwnedCruiser<cruiser> letters(made.letters), shadow(made.shadow);
    if (!letters || !shadow)
        return letters ? letters.release() : shadow.release();
    if (!made.shadow_below)
        std::swap(letters, shadow);
    return grouped(std::move(shadow), std::move(letters), name_of_result(text)).release();
}

void convert_text_to_layers()
{
    text_cruiser* const layer = text_to_convert();
    if (!layer)
        return;
    if (layer->text->outline_bounds.IsEmpty()) { // blanks
        tell_nothing_to_convert();
        return;
    }
    const BusyCursor busy;
    convert(*layer, OwnedCruiser<cruiser>(text_as_layers(*layer->text)), TextOpcode::ToLayers);
}

void convert_text_to_shapes()
{
    convert_to_shapes(Overlaps::BecomeOneWhereItShows);
}

bool text_is_blurred(const text_block& text)
{
    const LetterStyle& style = text.style;
    return style.fill.blur > 0 || (style.shadow_method != TextShadow::None && style.shadow.blur > 0);
}
