#include "tavolin/shapes/point_paths.h"

#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/current_layer.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/shape_outline.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/string_commands.h"
#include "tavolin/shapes/point_selection.h"
#include "tavolin/undo/chosen_layers.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/upcalls/drawn_layers.h"

#include <algorithm>
#include <charconv>
#include <vector>

namespace
{

enum class PathError : int16_t { Syntax = 551, Structure = 552 };

constexpr int deepest_level = 256;

std::string finished(std::string text)
{
    return text + (text.size() % 2 ? "~" : "~~");
}

template <class Member>
Member* member_at(ListLink& list, int index)
{
    ListLink* link = list.next;
    while (index-- > 0 && link != &list)
        link = link->next;
    return link == &list ? nullptr : static_cast<Member*>(link);
}

int index_of(const ListLink& member, const ListLink& list)
{
    int index = 0;
    for (const ListLink* link = list.next; link != &member; link = link->next)
        ++index;
    return index;
}

// --- Writing

bool has_selected_layer(const cruiser& object)
{
    if (object.selected)
        return true;
    if (object.type == CruiserType::Shape)
        return shape_has_selection(static_cast<const shape&>(object));
    return is_container(object) &&
           std::ranges::any_of(list_members<const cruiser>(static_cast<const cruiser_group&>(object).members),
                               has_selected_layer);
}

std::string points_text(const shape& outline)
{
    const auto bits = [](const ShapePoint& point) {
        return (point.flags & point_flag::selected ? 1 : 0) | (point.flags & point_flag::segment_selected ? 2 : 0);
    };
    if (std::ranges::all_of(outline.points,
                            [](const ShapePoint& point) { return !(point.flags & point_flag::any_selection); }))
        return {};
    if (std::ranges::all_of(outline.points, [&](const ShapePoint& point) { return bits(point) == 3; }))
        return "{all+}";
    std::string text = "{";
    for (const ShapePoint& point : outline.points)
        text += char('0' + bits(point));
    return text + "}";
}

std::string shape_text(const shape& outline)
{
    std::string text = points_text(outline), holes;
    int index = 0;
    for (const shape& hole : list_members<const shape>(outline.children)) {
        if (hole.selected || shape_has_selection(hole))
            holes += (holes.empty() ? "" : ",") + std::to_string(index) + (hole.selected ? "" : "*") + shape_text(hole);
        ++index;
    }
    return holes.empty() ? text : text + "[" + holes + "]";
}

std::string group_text(const cruiser_group& holder)
{
    std::string text;
    int index = 0;
    for (const cruiser& member : list_members<const cruiser>(holder.members)) {
        if (has_selected_layer(member)) {
            text += (text.empty() ? "" : ",") + std::to_string(index) + (member.selected ? "" : "*");
            if (member.type == CruiserType::Shape)
                text += shape_text(static_cast<const shape&>(member));
            else if (is_container(member))
                text += group_text(static_cast<const cruiser_group&>(member));
        }
        ++index;
    }
    return text.empty() ? text : "(" + text + ")";
}

bool shows_members(const cruiser& object)
{
    return is_container(object) && (object.type == CruiserType::Image || object.open);
}

std::string layer_group_text(const canvas& document, const cruiser_group& holder)
{
    std::string text;
    int index = 0;
    for (const cruiser& member : list_members<const cruiser>(holder.members)) {
        const std::string inside =
            shows_members(member) ? layer_group_text(document, static_cast<const cruiser_group&>(member)) : "";
        if (member.type != CruiserType::PlugIn && (member.selected || !inside.empty()))
            text += (text.empty() ? "" : ",") + std::to_string(index) + (member.selected ? "" : "*") +
                    (&member == document.current_layer ? "#" : "") + inside;
        ++index;
    }
    return text.empty() ? text : "(" + text + ")";
}

// --- Reading

class PathReader
{
public:
    explicit PathReader(const std::string& text) : m_at(text.data()), m_end(m_at + text.size()) {}

    bool Take(char wanted)
    {
        if (m_at == m_end || *m_at != wanted)
            return false;
        ++m_at;
        return true;
    }
    void Back() { --m_at; }
    char Next() { return m_at == m_end ? '\0' : *m_at++; }
    bool AtNumber() const { return m_at != m_end && (*m_at == '-' || (*m_at >= '0' && *m_at <= '9')); }
    int Number()
    {
        int number = 0;
        const auto [behind, error] = std::from_chars(m_at, m_end, number);
        if (error != std::errc())
            throw PathError::Syntax;
        m_at = behind;
        return number;
    }
    void Expect(char wanted)
    {
        if (!Take(wanted))
            throw PathError::Syntax;
    }

private:
    const char* m_at;
    const char* const m_end;
};

template <class Member>
Member& indexed(ListLink& list, int index)
{
    Member* const found = index < 0 ? nullptr : member_at<Member>(list, index);
    if (!found)
        throw PathError::Structure;
    return *found;
}

template <class Read>
std::optional<PathError> error_of(const Read& read)
{
    try {
        read();
        return {};
    } catch (const PathError error) {
        return error;
    }
}

bool succeeds(std::optional<PathError> error) // the painter is told if not
{
    if (!error)
        return true;
    show_alert_message(int16_t(*error));
    return false;
}

template <class Read>
bool read_path(const Read& read)
{
    return succeeds(error_of(read));
}

void read_points(PathReader& text, shape& outline)
{
    if (text.Take('a')) {
        text.Expect('l');
        text.Expect('l');
        const uint32_t bits = text.Take('+') ? point_flag::any_selection : point_flag::selected;
        for (ShapePoint& point : outline.points)
            point.flags = (point.flags & ~point_flag::any_selection) | bits;
        text.Expect('}');
        return;
    }
    for (size_t i = 0; !text.Take('}'); ++i) {
        const char digit = text.Next();
        if (digit < '0' || digit > '3')
            throw PathError::Syntax;
        if (i >= outline.points.size())
            throw PathError::Structure;
        const int bits = digit - '0';
        outline.points[i].flags |=
            (bits & 1 ? point_flag::selected : 0) | (bits & 2 ? point_flag::segment_selected : 0);
    }
}

void read_shape(PathReader& text, shape& outline)
{
    if (text.Take('{'))
        read_points(text, outline);
    if (!text.Take('['))
        return;
    while (text.AtNumber()) {
        shape& hole = indexed<shape>(outline.children, text.Number());
        hole.selected = !text.Take('*');
        read_shape(text, hole);
        text.Take(',');
    }
    text.Expect(']');
}

void read_group(PathReader& text, canvas& document, cruiser_group& holder)
{
    text.Expect('(');
    while (text.AtNumber()) {
        cruiser& member = indexed<cruiser>(holder.members, text.Number());
        note_layer_changed(&document, &member);
        member.selected = !text.Take('*');
        if (member.type == CruiserType::Shape)
            read_shape(text, static_cast<shape&>(member));
        else if (is_container(member) && text.Take('(')) {
            text.Back();
            read_group(text, document, static_cast<cruiser_group&>(member));
        }
        text.Take(',');
    }
    text.Expect(')');
}

struct LayerChoice {
    canvas& document;
    bool with_points;
    cruiser* current = nullptr;
    bool marked = false;
};

void read_layer_group(PathReader& text, LayerChoice& choice, cruiser_group& holder)
{
    text.Expect('(');
    while (text.AtNumber()) {
        cruiser& member = indexed<cruiser>(holder.members, text.Number());
        note_layer_changed(&choice.document, &member);
        member.selected = !text.Take('*');
        if (member.selected && choice.with_points)
            layer_select_all_points(choice.document, member);
        if (member.selected && !choice.current)
            choice.current = &member;
        if (text.Take('#'))
            choice.current = &member;
        if (is_container(member) && text.Take('(')) {
            text.Back();
            read_layer_group(text, choice, static_cast<cruiser_group&>(member));
        }
        text.Take(',');
        text.Take(' ');
    }
    text.Expect(')');
}

cruiser* read_item(PathReader& text, cruiser_group& holder)
{
    cruiser* found = nullptr;
    text.Expect('(');
    while (text.AtNumber()) {
        cruiser& member = indexed<cruiser>(holder.members, text.Number());
        cruiser* here = &member;
        if (text.Take('*'))
            here = is_container(member) ? read_item(text, static_cast<cruiser_group&>(member)) : nullptr;
        if (found && here)
            throw PathError::Syntax;
        found = found ? found : here;
        text.Take(',');
        text.Take(' ');
    }
    text.Expect(')');
    return found;
}

std::optional<PathError> read_full_selection(canvas& document, const std::string& text)
{
    deselect_all_points(document);
    unselect_all_layers(&document);
    const std::optional<PathError> error = error_of([&] {
        PathReader reader(text);
        if (reader.Take('~'))
            return;
        read_group(reader, document, document);
        reader.Expect('~');
    });
    show_chosen_layers(document);
    update_current_layer_from_selection(document);
    return error;
}

// What was selected before a recording began may be missing where it is played.
void select_points_if_there(canvas& document, const std::string& text)
{
    const ChosenLayers before(document);
    if (!read_full_selection(document, text))
        return;
    deselect_all_points(document);
    before.Choose(document);
}

// --- Scripts

constexpr TextScriptCommand full_record = {"full_selection_path", 217, "if_there"};
constexpr TextScriptCommand layer_record = {"item_selection_path", 218, "all_cpts"};

bool script_full_selection_path(const ScriptCall& call)
{
    return run_text_script_command(call, full_record, script_full_selection_path,
                                   [](const std::string& text, bool if_there) {
                                       record_script_long_text(full_record, text, if_there);
                                       canvas& document = *current_document();
                                       if (!if_there)
                                           return apply_full_selection_path(document, text);
                                       select_points_if_there(document, text);
                                       return true;
                                   });
}

bool script_item_selection_path(const ScriptCall& call)
{
    return run_text_script_command(call, layer_record, script_item_selection_path,
                                   [](const std::string& text, bool with_points) {
                                       record_script_long_text(layer_record, text, with_points);
                                       return apply_layer_selection_path(*current_document(), text, with_points);
                                   });
}

const ScriptCommands commands = {script_full_selection_path, script_item_selection_path};

} // namespace

std::string full_selection_path_text(canvas& document)
{
    return finished(group_text(document));
}

std::string layer_selection_path_text(canvas& document)
{
    return finished(layer_group_text(document, document));
}

std::string item_path_text(canvas& document, const cruiser& item)
{
    if (&item == &document)
        return finished("^");
    std::string text;
    const cruiser* at = &item;
    while (at != &document) {
        const cruiser_group* const holder = at->holder;
        if (!holder)
            return {};
        text = "(" + std::to_string(index_of(*at, holder->members)) + (text.empty() ? "" : "*") + text + ")";
        at = holder;
    }
    return finished(text);
}

bool apply_full_selection_path(canvas& document, const std::string& text)
{
    if (succeeds(read_full_selection(document, text)))
        return true;
    request_playback_stop(); // the script ends here: nobody has to be told again
    return false;
}

bool apply_layer_selection_path(canvas& document, const std::string& text, bool with_points)
{
    set_current_layer(&document, nullptr);
    unselect_all_layers(&document);
    if (with_points)
        deselect_all_points(document);
    LayerChoice choice = {document, with_points};
    const bool done = read_path([&] {
        PathReader reader(text);
        if (reader.Take('~'))
            return;
        read_layer_group(reader, choice, document);
        reader.Expect('~');
    });
    if (choice.current)
        set_current_layer(&document, choice.current);
    show_chosen_layers(document);
    if (done)
        tell_document_changed(document);
    else
        request_playback_stop();
    return done;
}

cruiser* find_item_by_path(canvas& document, const std::string& text)
{
    cruiser* found = nullptr;
    read_path([&] {
        PathReader reader(text);
        if (reader.Take('^')) {
            found = &document;
            return;
        }
        cruiser* const item = reader.Take('~') ? nullptr : read_item(reader, document);
        if (!item)
            throw PathError::Structure;
        reader.Expect('~');
        found = item;
    });
    return found;
}

std::string control_point_path_text(canvas& document, const PointPlace& place)
{
    std::string holes, layers;
    for (const shape* at = place.outline; at != place.layer;) {
        const shape* holder = nullptr;
        for_each_outline(*place.layer, [&](const shape& outline) {
            for (const shape& hole : list_members<const shape>(outline.children))
                if (&hole == at)
                    holder = &outline;
        });
        if (!holder)
            return {};
        holes = ":" + std::to_string(index_of(*at, holder->children)) + holes;
        at = holder;
    }
    for (const cruiser* at = place.layer; at != &document;) {
        const cruiser_group* const holder = at->holder;
        if (!holder)
            return {};
        layers = "/" + std::to_string(index_of(*at, holder->members)) + layers;
        at = holder;
    }
    return finished(layers + holes + ";" + std::to_string(place.index) + "." + std::to_string(place.part));
}

std::optional<PointPlace> find_control_point_by_path(canvas& document, const std::string& text)
{
    std::optional<PointPlace> found;
    read_path([&] {
        PathReader reader(text);
        cruiser* item = &document;
        int level = 0;
        while (reader.Take('/')) {
            if (!is_container(*item) || ++level > deepest_level)
                throw PathError::Structure;
            item = &indexed<cruiser>(static_cast<cruiser_group&>(*item).members, reader.Number());
        }
        if (item->type != CruiserType::Shape)
            throw PathError::Structure;
        auto* const layer = static_cast<shape*>(item);
        shape* outline = layer;
        while (reader.Take(':'))
            outline = &indexed<shape>(outline->children, reader.Number());
        reader.Expect(';');
        const int index = reader.Number();
        reader.Expect('.');
        const int part = reader.Number();
        reader.Expect('~');
        if (index < 0 || index >= int(outline->points.size()))
            throw PathError::Structure;
        found = PointPlace{layer, outline, index, part};
    });
    return found;
}

void record_full_selection_path(canvas& document, bool if_there)
{
    if (is_script_recording())
        record_script_long_text(full_record, full_selection_path_text(document), if_there);
}

void record_item_selection_path(canvas& document, bool with_points)
{
    if (is_script_recording())
        record_script_long_text(layer_record, layer_selection_path_text(document), with_points);
}

void record_chosen_item(canvas& document, const cruiser& item)
{
    if (is_script_recording())
        record_script_long_text(layer_record, item_path_text(document, item), false);
}
