// What looks the same goes on looking the same, whatever form the picture holds it in. Gives each command, tool, brush
// category, palette value and type of file in pictures of several kinds, and in others that look like them: a layer in
// a group, with a mask and with the mask applied, at 60% and painted that faint, of another kind and as pixels, or with
// a piece that floated. Says on stdout what looks otherwise then, by how much, and where.
//
// What follows from a form is no difference: new paint on a layer at 60% may look as in a layer that becomes faint
// before, or afterwards. With FORM=NAME only that one is tried, and what it is compared with: see forms. See trials.h
// for what else can be set.
//
// usage: another_form FILE [@SCENE...] [PART...]      FILE gets pictures of the scenes; only these scenes, and what has
//                                                     one of the parts in its name

#include "platform/drawing/bitmap.h"
#include "riplib/picture_database.h"
#include "tavolin/cloning/underpainting.h"
#include "tavolin/commands/command_table.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_locks.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/wet_paint.h"
#include "tavolin/layers/layer_attributes.h"
#include "tavolin/layers/layer_changes.h"
#include "tavolin/layers/layer_conversion.h"
#include "tavolin/selection/selection_shapes.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/upcalls/document_windows.h"
#include "tavolin/upcalls/drawn_layers.h"
#include "tavolin/views/tools/transform_tool.h"
#include "tests/end_to_end/files/file_kinds.h"
#include "tests/end_to_end/replay/outcome.h"
#include "tests/end_to_end/replay/painters_choice.h"
#include "tests/end_to_end/replay/trials.h"

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <unistd.h>

namespace
{

constexpr Rect part = {60, 50, 230, 260};
constexpr uint16_t faint = 0x9999;
constexpr Fixed usual_wet_fringe = 0x8000; // which pictures are compared with

void run(const char* key)
{
    ExecuteCommandByKey(key);
}

void select_alone(canvas& document, cruiser& item)
{
    clear_current_layer(&document, false);
    select_layer(&document, &item);
}

// --- How a layer is held

void make_faint()
{
    set_selected_layers_opacity(*current_document(), faint);
}

// It hides one half of the part, and weakens the other.
void give_mask()
{
    canvas& document = *current_document();
    cruiser* const owner = document.current_layer;
    if (!owner || owner->layer_mask || !create_layer_mask_covering(owner, document.Whole(), 255))
        return;
    const Rect covered = mask_channel_get_bounds(*owner->layer_mask);
    std::vector<uint8_t> values(size_t(rect_width(part)), 0);
    std::fill(values.begin() + rect_width(part) / 2, values.end(), uint8_t(128));
    for (int v = part.top; v < part.bottom; ++v)
        owner->layer_mask->database->pb_put_mask_packed(v - covered.top, part.left - covered.left, rect_width(part),
                                                        values.data());
    note_layer_changed(&document, owner);
}

void paint_as_faint_as_it_is(layer& object)
{
    std::vector<uint32_t> row(size_t(object.width));
    for (int v = 0; v < object.height; ++v) {
        object.pixels->pb_get(v, 0, object.width, row.data());
        for (uint32_t& pixel : row) {
            const uint32_t cover = ((255 - (pixel >> 24)) * object.opacity + 0x7FFF) / 0xFFFF;
            pixel = (pixel & 0xFFFFFF) | (255 - cover) << 24;
        }
        object.pixels->pb_put(v, 0, object.width, row.data());
    }
    object.opacity = 0xFFFF;
}

// Texts, shapes, ink, watercolor and placed pictures as layers of paint, without masks, opaque and dry.
void become_pixels()
{
    canvas& document = *current_document();
    const PaintersChoice choice(document);
    dry_wet_paint(document, document);
    for (cruiser* const item : items_of(document)) {
        if (item->type == CruiserType::Group)
            continue;
        select_alone(document, *item);
        commit_dynamic_layer(item);
        auto& made = static_cast<layer&>(*document.current_layer);
        dry_wet_paint(document, made);
        run("MenuLayers|Apply_Layer_Mask");
        paint_as_faint_as_it_is(made);
        note_layer_changed(&document, &made);
    }
    choice.In(document);
}

void become_a_group()
{
    run("MenuLayers|Group");
}

void go_into_a_group()
{
    canvas& document = *current_document();
    std::vector<cruiser*> chosen = items_of(document);
    std::erase_if(chosen, [&](const cruiser* item) { return !item->selected || item == document.current_layer; });
    chosen.push_back(document.current_layer);
    become_a_group();
    clear_current_layer(&document, false);
    for (cruiser* const member : chosen)
        select_layer(&document, member, chosen.size() > 1);
}

void float_and_drop()
{
    canvas& document = *current_document();
    const PaintersChoice choice(document);
    make_rectangle_selection(&document, part, SelectionMode::Replace);
    run("MenuSelect|Float");
    run("MenuLayers|Drop");
    run("MenuSelect|None");
    choice.In(document);
}

// The layer that it floats on is current then.
void drop_floater()
{
    run("MenuLayers|Drop");
}

// Only the canvas takes what is dropped; layers are joined.
void cut_and_paste()
{
    canvas& document = *current_document();
    const PaintersChoice choice(document);
    cruiser* const layer = document.current_layer;
    make_rectangle_selection(&document, part, SelectionMode::Replace);
    run("MenuEdit|Cut");
    run("MenuEdit|Paste_In_Place");
    if (layer)
        select_layer(&document, layer, true);
    run(layer ? "MenuLayers|Collapse" : "MenuLayers|Drop");
    run("MenuSelect|None");
    choice.In(document);
}

// --- What a picture has

bool is_transformed(canvas&)
{
    return current_tool_kind() == ToolKind::Transform;
}

bool can_be_changed(canvas& document)
{
    const cruiser* const current = document.current_layer;
    return !is_transformed(document) && (!current || (!layer_is_locked(*current) && !current->IsHidden()));
}

bool has_free_layer(canvas& document)
{
    return document.current_layer && document.current_layer->holder == &document && can_be_changed(document);
}

bool has_single_layer(canvas& document)
{
    return has_free_layer(document) && document.current_layer->type != CruiserType::Group;
}

bool has_unmasked_layer(canvas& document)
{
    return has_single_layer(document) && !document.current_layer->layer_mask;
}

bool has_floater(canvas& document)
{
    return document.current_layer && floats_on(*document.current_layer);
}

// Of several layers none floats by itself.
bool has_pixels(canvas& document)
{
    return can_be_changed(document) && !has_floater(document) &&
           std::ranges::count_if(items_of(document), [](const cruiser* item) { return item->selected; }) < 2 &&
           (!document.current_layer || is_plain_image(*document.current_layer));
}

bool holds_wet_paint(const cruiser& item)
{
    const auto* const pixels = dynamic_cast<const picture*>(&item);
    return pixels && has_wet_paint(*pixels);
}

bool holds_other_than_pixels(canvas& document)
{
    if (is_transformed(document))
        return false;
    return has_wet_paint(document) || std::ranges::any_of(items_of(document), [](const cruiser* item) {
               return item->type != CruiserType::Group && (!is_plain_image(*item) || holds_wet_paint(*item));
           });
}

// Texts and shapes have colors, letters and points of their own, ink and watercolor their brushes, and paint lies below
// what is still wet.
bool takes_paint_otherwise(canvas& document)
{
    return has_wet_paint(document) || std::ranges::any_of(items_of(document), [](const cruiser* item) {
               return (item->type != CruiserType::Group && item->type != CruiserType::Image) || holds_wet_paint(*item);
           });
}

bool is_any(canvas&)
{
    return true;
}

void stay() {}

struct Form {
    const char* name;
    const char* like; // one that comes before; null: others are compared with it
    bool (*fits)(canvas& document);
    void (*take)();
    void (*take_afterwards)() = nullptr; // after deeds that lead to something else than in the one which it is like
};
constexpr Form forms[] = {
    {"", nullptr, is_any, stay},
    {"pixels", "", holds_other_than_pixels, become_pixels},
    {"in a group", "", has_free_layer, go_into_a_group},
    {"a group", "", has_free_layer, become_a_group},
    {"floated and dropped", "", has_pixels, float_and_drop},
    {"cut and pasted", "", has_pixels, cut_and_paste},
    {"dropped", "", has_floater, drop_floater},
    {"transformed", "", is_transformed, commit_transform},
    {"masked, then pixels", nullptr, has_unmasked_layer, [] { give_mask(), become_pixels(); }},
    {"masked", "masked, then pixels", has_unmasked_layer, give_mask},
    {"masked afterwards", "masked", has_unmasked_layer, stay, give_mask},
    {"faint, then pixels", nullptr, has_single_layer, [] { make_faint(), become_pixels(); }},
    {"faint", "faint, then pixels", has_single_layer, make_faint},
    {"faint afterwards", "faint", has_single_layer, stay, make_faint},
};

// What it leads to may still be as in another form that comes later.
bool is_compared_later(const Form& form)
{
    return std::ranges::any_of(
        forms, [&](const Form& other) { return other.take_afterwards && std::string_view(other.like) == form.name; });
}

// Groups take no paint, have no pixels that could be selected by their color, are cut whole, and transformed only by
// commands.
constexpr const char* needing_pixels[] = {"brush ",      "tool 1 ",      "tool 3 ",       "tool 8 ",  "tool 21 ",
                                          "tool 22 ",    "tool 26 ",     "tool 27 ",      "tool 28 ", "tool 30 ",
                                          "Auto_Select", "Color_Select", "palette value", "Delete_",  "|Cut",
                                          "|Clear",      "key "};

Deed save_and_open(const FileKind& kind)
{
    return {"file " + kind.Name(),
            [&kind](MemoryScreen&) {
                const std::string file = file_of_run("saved") + std::to_string(getpid()) + "." + kind.Name();
                kind.Save(*current_document(), file);
                close_document(current_document(), false);
                kind.Open(file);
                std::filesystem::remove(file);
            },
            [&kind] { return kind.CanBeOpened() && kind.Takes(*current_document()); }};
}

// Strokes alone would tell little about edges and about what a mask hides.
void paint_figure(layer& object)
{
    const Rect figure = moved_rect({80, 140, 210, 330}, -object.origin_h, -object.origin_v);
    fill_picture_rect(&object, figure, 0x30A050, true, false);
    include_layer_content(object);
    note_layer_changed(current_document(), &object);
}

std::vector<PixelPlane> look_and_selection()
{
    canvas& document = *current_document();
    return {look_of(document), selection_of(document)};
}

std::string difference_in_look(const std::vector<PixelPlane>& wanted, const std::vector<PixelPlane>& planes)
{
    constexpr int hardly_seen = 10;
    std::string told;
    for (size_t i = 0; i < wanted.size(); ++i) {
        const PixelPlane &a = wanted[i], &b = planes[i];
        if (a.width != b.width || a.pixels.size() != b.pixels.size())
            return " !! another size: " + std::to_string(a.width) + " is " + std::to_string(b.width);
        if (const LargestStep step = largest_step_of_means(a, b); step.size > hardly_seen)
            told += " !! " + difference_of(a, b) + ", by " + std::to_string(step.size) + " at " +
                    std::to_string(step.h) + "," + std::to_string(step.v);
    }
    return told;
}

// What should be seen, and to the right of it what is seen.
void save_both(const PixelPlane& wanted, const PixelPlane& plane, const std::string& path)
{
    const auto height = [](const PixelPlane& one) { return int(one.pixels.size()) / one.width; };
    NativeBitmap both(wanted.width + plane.width, std::max(height(wanted), height(plane)));
    int left = 0;
    for (const PixelPlane* const one : {&wanted, &plane}) {
        for (size_t i = 0; i < one->pixels.size(); ++i)
            both.Row(int(i) / one->width)[left + int(i) % one->width] = one->pixels[i] | 0xFF000000;
        left += one->width;
    }
    save_png(both, {path.begin(), path.end()});
}

class AnotherForm : public Trials
{
public:
    using Trials::Trials;

private:
    std::vector<Deed> Deeds() override
    {
        std::vector<Deed> deeds = all_deeds();
        for (const auto& kind : file_kinds())
            deeds.push_back(save_and_open(*kind));
        return deeds;
    }

    std::vector<SceneVersion> Versions() override
    {
        if (cruiser* const current = current_document()->current_layer;
            current && is_plain_image(*current) && !is_transformed(*current_document())) // or it would be lost
            paint_figure(static_cast<layer&>(*current));
        get_underpainting().Commit(); // or what comes next would do it
        set_wet_fringe(usual_wet_fringe);
        m_takes_paint_otherwise = takes_paint_otherwise(*current_document());
        const char* const wanted = std::getenv("FORM");
        std::vector<SceneVersion> versions;
        for (const Form& form : forms)
            if (form.fits(*current_document()) &&
                (!wanted || !*form.name || std::string_view(form.name).starts_with(wanted)))
                versions.push_back({form.name, {form.take, [this, &form] { m_form = &form; }}});
        return versions.size() > 1 ? versions : std::vector<SceneVersion>();
    }

    // Menus and places in palettes lead to the commands and values that are tried.
    bool IsTried(const Deed& deed) override
    {
        if (deed.item || deed.name.starts_with("press") || deed.name.ends_with("_Document"))
            return false;
        if (deed.name.starts_with("file ") && is_transformed(*current_document())) // Save asks first
            return false;
        if (Version().name == "a group" && std::ranges::any_of(needing_pixels, [&](const char* part) {
                return deed.name.find(part) != std::string::npos;
            }))
            return false;
        if (m_takes_paint_otherwise && *m_form->name && Version().name != "in a group" &&
            !deed.name.starts_with("Menu") && !deed.name.starts_with("file "))
            return false;
        if (!*m_form->name)
            return deed.is_possible();
        if (!std::filesystem::exists(OutcomeOf(m_form->take_afterwards ? m_form->like : "", &deed)))
            return false;
        return IsStillPossible(deed);
    }

    void BeforeDeeds() override
    {
        m_document = current_document();
        m_layer = m_document->current_layer;
        m_before = look_and_selection();
        if (!m_form->take_afterwards)
            Compare();
    }

    void AfterDeed() override
    {
        if (!current_document())
            return;
        if (CurrentDeed()->name.starts_with("palette value")) // a stroke shows what it has chosen
            Then([this] { Screen().Drag({300, 500}, {600, 320}, 8); });
        else if (!*m_form->name && !Shows())
            return;
        Then([this] {
            if (m_form->take_afterwards && IsStillChosen())
                m_form->take_afterwards();
            Compare();
        });
    }

    // Some effects put a layer of pixels in its place.
    bool IsStillChosen() const
    {
        canvas& document = *current_document();
        const cruiser* const current = document.current_layer;
        return current == m_layer ||
               (current && current->type == CruiserType::Image && !std::ranges::count(items_of(document), m_layer));
    }

    bool Shows() const
    {
        return CurrentDeed()->name.starts_with("file ") || current_document() != m_document ||
               !difference_of(m_before, look_and_selection()).empty();
    }

    std::string OutcomeOf(const std::string& form, const Deed* deed) const
    {
        return file_of_run("outcome") + form + FileOf(deed).substr(File().size());
    }

    void Compare()
    {
        std::vector<PixelPlane> planes = look_and_selection();
        const std::string like = m_form->like ? OutcomeOf(m_form->like, CurrentDeed()) : "";
        const bool has_like = std::filesystem::exists(like);
        const std::vector<PixelPlane> wanted = has_like ? read_outcome(like).planes : std::vector<PixelPlane>();
        const std::string told = difference_in_look(wanted, planes);
        if (!*m_form->name && CurrentDeed() && CurrentDeed()->name.starts_with("palette value") && IsKnown(planes))
            return;
        if (!m_form->like || (CurrentDeed() && is_compared_later(*m_form) && !told.empty()))
            return keep_outcome(OutcomeOf(m_form->name, CurrentDeed()), {{}, {}, {}, std::move(planes)});
        if (told.empty())
            return;
        Tell(told);
        save_both(wanted.front(), planes.front(), FileOf(CurrentDeed()) + "." + m_form->name + ".png");
        if (!CurrentDeed())
            std::_Exit(0); // it is another picture
    }

    // Most values of palettes lead to the same stroke.
    static bool IsKnown(const std::vector<PixelPlane>& planes)
    {
        size_t sum = 0;
        for (const PixelPlane& plane : planes)
            for (const uint32_t pixel : plane.pixels)
                sum = sum * 31 + pixel;
        const std::string mark = file_of_run("known") + std::to_string(sum);
        return std::filesystem::exists(mark) || !std::ofstream(mark);
    }

    const Form* m_form = nullptr;
    bool m_takes_paint_otherwise = false;
    canvas* m_document = nullptr;
    const cruiser* m_layer = nullptr;
    std::vector<PixelPlane> m_before;
};

} // namespace

int main(int count, char** arguments)
{
    return run_trials<AnotherForm>(count, arguments);
}
