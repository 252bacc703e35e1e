#include "tavolin/layers/annotations.h"

#include "platform/drawing/theme.h"
#include "platform/toolbox/port_scopes.h"
#include "platform/toolbox/quickdraw.h"
#include "platform/toolbox/windows.h"
#include "tavolin/base/dialogs/dialog_fonts.h"
#include "tavolin/base/toolbox/port_colours.h"
#include "tavolin/colour/colour_set.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/composited_pixels.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/rects.h"
#include "tavolin/layers/layer_picking.h"
#include "tavolin/layers/shown_item.h"
#include "tavolin/scripts/number_commands.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/undo_changes.h"
#include "tavolin/undo/undo_stack_entry.h"
#include "tavolin/upcalls/interface_state.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <memory>
#include <span>
#include <utility>
#include <vector>

namespace
{

constexpr size_t longest_name = 31;

bool shown = true;
annotation* selected = nullptr;

// --- Names of colours

// At most so many bytes, and no half of a character.
std::string cut_name(std::string name)
{
    if (name.size() <= longest_name)
        return name;
    size_t end = longest_name;
    while (end > 0 && (uint8_t(name[end]) & 0xC0) == 0x80)
        --end;
    name.resize(end);
    return name;
}

// The nearest colour that has a name; a star tells that it is not the same.
TNxStringUTF8 name_of_colour(uint32_t colour)
{
    ColorSet named;
    std::ranges::copy_if(color_set().squares, std::back_inserter(named.squares),
                         [](const ColourSquare& square) { return !square.name.empty(); });
    const int nearest = named.Nearest(colour);
    if (nearest < 0)
        return {};
    const ColourSquare& square = named.squares[size_t(nearest)];
    const bool exact = (square.rgb & 0xFFFFFF) == (colour & 0xFFFFFF);
    return exact ? square.name : cut_name(square.name) + '*';
}

uint32_t seen_colour(canvas& document, Point place)
{
    return get_composited_pixel(&document, std::clamp<int>(place.h, 0, document.width - 1),
                                std::clamp<int>(place.v, 0, document.height - 1));
}

// --- Of layers that become part of a picture

struct KeptAnnotation {
    Rect area;
    TNxStringUTF8 text;
};

void append_annotations(picture& owner, std::span<const KeptAnnotation> added)
{
    for (const auto& [area, text] : added) {
        auto* const note = new annotation;
        note->area = area;
        note->text = text;
        list_append(&owner.annotations, note);
    }
}

// Painters remove annotations without a step of Undo: those that are gone stay away.
class AddedAnnotations : public UndoChange
{
public:
    AddedAnnotations(picture& owner, std::vector<KeptAnnotation> added) : m_owner(owner), m_added(std::move(added)) {}

    void Swap(bool undo, Rect&) override
    {
        if (undo)
            std::erase_if(m_added, [this](KeptAnnotation& kept) { return !TakeOut(kept); });
        else
            append_annotations(m_owner, m_added);
    }

private:
    bool TakeOut(KeptAnnotation& kept) const
    {
        for (annotation& note : list_members<annotation>(m_owner.annotations)) {
            if (note.area != kept.area)
                continue;
            kept.text = note.text;
            if (selected == &note)
                selected = nullptr;
            list_remove(&note);
            delete &note;
            return true;
        }
        return false;
    }

    picture& m_owner;
    std::vector<KeptAnnotation> m_added;
};

// --- In scripts

constexpr double far_away = 32767;
constexpr ScriptNumberField script_fields[] = {{"source x", ScriptNumber::Short, -far_away, far_away},
                                               {"y", ScriptNumber::Short, -far_away, far_away},
                                               {"dest x", ScriptNumber::Short, -far_away, far_away},
                                               {"y", ScriptNumber::Short, -far_away, far_away}};
constexpr NumberScriptCommand script_command = {"annotation", 87, ScriptNeeds::Picture, script_fields};

// The words before each place stand alone.
bool parse_script_line(const ScriptCall& call)
{
    int16_t places[4] = {};
    const auto read_place = [&](const char* word, int16_t* place) {
        return call.text->ExpectKeyword(word) && call.text->ReadShort("x", place[0]) &&
               call.text->ReadShort("y", place[1]);
    };
    if (!read_place("source", places) || !read_place("dest", places + 2) || !call.text->ExpectEnd())
        return false;
    session_put_header(*call.session, {script_command.opcode, 0, 8 + sizeof places});
    for (const int16_t place : places)
        session_put_short(*call.session, place);
    return true;
}

bool annotation_script_proc(const ScriptCall& call)
{
    if (call.mode == ScriptMode::ParseText)
        return parse_script_line(call);
    return run_number_script_command(call, script_command, annotation_script_proc, [&](ScriptNumbers places) {
        canvas* const document = current_document();
        if (!document || !document->view)
            return;
        Point source = {int16_t(places[1]), int16_t(places[0])}, destination = {int16_t(places[3]), int16_t(places[2])};
        rect_mapping_map_point(playback_mapping(call), source);
        rect_mapping_map_point(playback_mapping(call), destination);
        add_annotation(*document, *document, source, destination);
    });
}

const ScriptCommands commands = {annotation_script_proc};

// --- In the window

void use_label_font()
{
    use_ui_font();
    TextSize(int16_t(theme::scaled(qd.thePort->textSize)));
}

struct ShownAnnotation {
    Point source, destination;
    std::string text;
    Rect label;
};

ShownAnnotation in_window(const canvas& document, const picture& owner, const annotation& note)
{
    const AnnotationLine line = annotation_line(owner, note);
    ShownAnnotation found = {document.PictureToWindowPoint(line.source),
                             document.PictureToWindowPoint(line.destination),
                             note.text.GetUTF8(),
                             {}};
    const int width = TextWidth(found.text.data(), 0, int16_t(found.text.size()));
    found.label = annotation_label(found.source, found.destination, width, theme::scaled(100) / 100.0);
    return found;
}

void draw_annotation(const ShownAnnotation& note, bool is_selected)
{
    MoveTo(note.source.h, note.source.v);
    MacLineTo(note.destination.h, note.destination.v);
    MoveTo(int16_t(note.label.left + theme::scaled(2)), int16_t(note.label.top + theme::scaled(9)));
    DrawText(note.text.data(), 0, int16_t(note.text.size()));
    if (is_selected)
        InvertRect(&note.label);
}

void show_change(canvas& document)
{
    if (document.view)
        document.view->Invalidate();
}

} // namespace

bool annotations_shown()
{
    return shown;
}

void toggle_show_annotations()
{
    canvas* const document = current_document();
    if (!document)
        return;
    shown = !shown;
    set_ui_state(kAnnotationsShown, shown);
    show_change(*document);
}

annotation* add_annotation(canvas& document, picture& target, Point source, Point destination)
{
    if (target.type != CruiserType::Image)
        return nullptr;
    auto* const note = new annotation;
    note->text = name_of_colour(seen_colour(document, source));
    note->area = {source.v, source.h, destination.v, destination.h};
    MacOffsetRect(&note->area, int16_t(-target.origin_h), int16_t(-target.origin_v));
    list_append(&target.annotations, note);
    record_script_numbers(script_command, {source.h, source.v, destination.h, destination.v});
    tell_document_changed(document);
    show_change(document);
    return note;
}

void remove_annotation(canvas& document, annotation& note)
{
    if (selected == &note)
        selected = nullptr;
    list_remove(&note);
    delete &note;
    tell_document_changed(document);
    show_change(document);
}

void relabel_annotation(canvas& document, annotation& note, uint32_t colour)
{
    note.text = name_of_colour(colour);
    show_change(document);
}

void copy_annotations_of_shown(cruiser& item, picture& target)
{
    std::vector<KeptAnnotation> copies;
    for_each_shown(item, [&](const cruiser& member) {
        if (member.type != CruiserType::Image)
            return;
        const auto& owner = static_cast<const layer&>(member);
        for (const annotation& note : list_members<annotation>(owner.annotations))
            copies.push_back(
                {moved_rect(note.area, owner.origin_h - target.origin_h, owner.origin_v - target.origin_v), note.text});
    });
    if (copies.empty())
        return;
    append_annotations(target, copies);
    undo_stack_entry* const step = open_undo_step();
    if (step && step->document == document_of(target))
        step->Add(std::make_unique<AddedAnnotations>(target, std::move(copies)));
}

picture& annotated_picture_at(canvas& document, Point point)
{
    for (const PickedLayer& hit : layers_under_point(document, {point.h * 65536, point.v * 65536}))
        if (hit.layer->type == CruiserType::Image)
            return static_cast<layer&>(*hit.layer);
    return document;
}

AnnotationLine annotation_line(const picture& owner, const annotation& note)
{
    const auto in_document = [&](int v, int h) {
        return Point{to_short(v + owner.origin_v), to_short(h + owner.origin_h)};
    };
    return {in_document(note.area.top, note.area.left), in_document(note.area.bottom, note.area.right)};
}

void for_each_annotation(canvas& document, const std::function<void(picture& owner, annotation& note)>& visit)
{
    const auto visit_those_of = [&](picture& owner) {
        for (annotation& note : list_members<annotation>(owner.annotations))
            visit(owner, note);
    };
    visit_those_of(document);
    for_each_layer_in(document, [&](cruiser& object) {
        if (object.type == CruiserType::Image)
            visit_those_of(static_cast<layer&>(object));
    });
}

Rect annotation_label(Point source, Point destination, int text_width, double unit)
{
    const auto units = [unit](int count) { return int(std::lround(count * unit)); };
    const int width = text_width + units(4);
    int top = destination.v - units(9), left = destination.h;
    if (std::abs(destination.v - source.v) >= std::abs(destination.h - source.h)) {
        left -= width / 2;
        top = destination.v <= source.v ? destination.v - units(14) : destination.v + units(2);
    } else if (destination.h < source.h)
        left -= width;
    return {to_short(top), to_short(left), to_short(top + units(12)), to_short(left + width)};
}

int annotation_text_width(const annotation& note)
{
    GrafPort* before = nullptr;
    GetPort(&before);
    GrafPort port = {};
    OpenCPort(&port);
    use_ui_font();
    const std::string text = note.text.GetUTF8();
    const int width = TextWidth(text.data(), 0, int16_t(text.size()));
    CloseCPort(&port);
    MacSetPort(before);
    return width;
}

void draw_annotations(canvas& document)
{
    if (!shown || !picture_has_annotations(document))
        return;
    const ClipScope content(document.view_state.content_rect);
    PenNormal();
    rgb_fore_color(0);
    use_label_font();
    for_each_annotation(document, [&](const picture& owner, const annotation& note) {
        draw_annotation(in_window(document, owner, note), &note == selected);
    });
    TextFont(systemFont);
    TextSize(12);
}

bool picture_has_annotations(const canvas& document)
{
    bool found = false;
    for_each_annotation(const_cast<canvas&>(document), [&](const picture&, const annotation&) { found = true; });
    return found;
}

annotation* find_annotation_at(canvas& document, Point window_point)
{
    annotation* found = nullptr;
    const CurrentPort port(document.window);
    use_label_font();
    for_each_annotation(document, [&](const picture& owner, annotation& note) {
        const Rect label = in_window(document, owner, note).label;
        if (!found && MacPtInRect(window_point, &label))
            found = &note;
    });
    return found;
}

void select_annotation(canvas& document, annotation* note)
{
    selected = note;
    show_change(document);
}

annotation* selected_annotation()
{
    return selected;
}
