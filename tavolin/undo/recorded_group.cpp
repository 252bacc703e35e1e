#include "tavolin/undo/recorded_group.h"

#include "tavolin/document/canvas.h"
#include "tavolin/document/documents.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/undo/undo_history.h"
#include "tavolin/undo/undo_stack_entry.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/upcalls/tracing_paper.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <map>
#include <ranges>

namespace
{

constexpr uint16_t group_opcode = 347;
constexpr int16_t auto_painting = 72; // the name of such a group
constexpr const char* begin_keyword = "begin_undo_group";
constexpr const char* end_keyword = "end_undo_group";

struct GroupMark {
    bool begins = false;
    int16_t name_id = 0;
};

void put_mark(ScriptSession& session, const GroupMark& mark)
{
    session_put_header(session, {group_opcode, mark.begins, 10});
    session_put_short(session, mark.name_id);
}

void record_mark(const GroupMark& mark)
{
    record_with([&mark](ScriptSession& session) { put_mark(session, mark); });
}

// The group that a script has begun last, around those in it.
struct PlayedGroup {
    int16_t name_id = 0;
    uint64_t step = 0; // that it has become, by its serial; 0: none
};

PlayedGroup& last_played_group(const canvas& document)
{
    static std::map<const canvas*, PlayedGroup> all;
    return all[&document];
}

uint64_t newest_step(const canvas& document)
{
    return document.history.undo.empty() ? 0 : document.history.undo.front()->serial;
}

bool can_go_on(const canvas& document)
{
    const uint64_t step = last_played_group(document).step;
    return !document.history.InGroup() && step != 0 && step == newest_step(document);
}

// A name below 0 goes on with the step that the last one has become.
void begin_played_group(canvas& document, int16_t name_id)
{
    UndoQueue last;
    if (name_id < 0 && can_go_on(document))
        last.splice(last.end(), document.history.undo, document.history.undo.begin());
    const auto name = int16_t(std::abs(name_id));
    if (!document.history.InGroup())
        last_played_group(document) = {name};
    begin_undo_group(&document, name);
    if (!last.empty())
        document.history.Active().splice(document.history.Active().end(),
                                         static_cast<group_undo_stack_entry&>(*last.front()).members);
}

void end_played_group(canvas& document)
{
    const uint64_t before = newest_step(document);
    end_undo_group_keep(&document);
    if (const uint64_t now = newest_step(document); now != before)
        last_played_group(document).step = now;
}

// A script that ends before its group leaves the end to its playback.
void play_mark(const GroupMark& mark, ScriptPlaybackNode& node)
{
    if (mark.begins) {
        canvas* const document = current_document();
        node.undo_groups.push_back(document);
        begin_played_group(*document, mark.name_id);
        if (std::abs(mark.name_id) == auto_painting)
            toggle_tracing_paper(false); // as where it was recorded
    } else if (!node.undo_groups.empty()) {
        end_played_undo_group(node);
    }
    record_mark(mark);
}

bool group_command(const ScriptCall& call)
{
    GroupMark mark = {(call.mode == ScriptMode::ParseText ? call.first_mark : call.header.word2 & 1) != 0};
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword_unique(begin_keyword, group_command, true);
        register_script_keyword_unique(end_keyword, group_command, false);
        register_script_opcode(group_opcode, group_command, ScriptNeeds::Picture | ScriptNeeds::Quiet);
        set_script_opcode_flags(group_opcode, ScriptAttributes::LeavesTool); // Free Transform may be in the group
        return true;
    case ScriptMode::ParseText:
        if ((mark.begins && !call.text->ReadShort("", mark.name_id)) || !call.text->ExpectEnd())
            return false;
        put_mark(*call.session, mark);
        return true;
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    default:
        break;
    }
    if (!session_get_short(*call.session, mark.name_id))
        return false;
    if (call.mode == ScriptMode::PrintText)
        return mark.begins ? script_print_name_int(begin_keyword, mark.name_id) : script_print_line(end_keyword);
    if (call.node)
        play_mark(mark, *call.node);
    return true;
}

const ScriptCommands commands = {group_command};

} // namespace

RecordedUndoGroup::RecordedUndoGroup(canvas& document, int16_t name_id) : m_document(document)
{
    begin_undo_group(&document, name_id);
    record_mark({true, name_id});
}

RecordedUndoGroup::~RecordedUndoGroup()
{
    end_undo_group_keep(&m_document);
    record_mark({});
}

RecordedAsOneStep::RecordedAsOneStep(int16_t name_id)
{
    record_mark({true, name_id});
}

RecordedAsOneStep::~RecordedAsOneStep()
{
    record_mark({});
}

void print_as_one_step(int16_t name_id, const std::function<void()>& print_commands)
{
    script_print_name_int(begin_keyword, name_id);
    print_commands();
    script_print_line(end_keyword);
}

JoinedSteps::JoinedSteps(canvas& document, int16_t name_id)
    : m_document(document), m_name_id(name_id), m_newest_before(document.history.NewestSerial())
{
}

void JoinedSteps::Join(const std::function<void()>& record) const
{
    UndoQueue& steps = m_document.history.undo;
    const auto last = std::ranges::find_if(steps, [this](const auto& step) { return step->serial <= m_newest_before; });
    if (is_script_playing() || m_document.history.InGroup() || std::distance(steps.begin(), last) < 2) {
        record();
        return;
    }
    auto group = std::make_unique<group_undo_stack_entry>();
    group->name_id = m_name_id;
    group->members.splice(group->members.end(), steps, steps.begin(), last);
    for (const auto& member : group->members)
        member->name_id = m_name_id;
    steps.push_front(std::move(group));
    publish_undo_state();
    const RecordedAsOneStep one(m_name_id);
    record();
}

void end_played_undo_group(ScriptPlaybackNode& node)
{
    canvas* const document = node.undo_groups.back();
    node.undo_groups.pop_back();
    if (document_exists(document))
        end_played_group(*document);
}

void leave_undo_groups(const std::vector<canvas*>& groups)
{
    for (canvas* const document : groups | std::views::reverse)
        if (document_exists(document)) {
            end_played_group(*document);
            record_mark({});
        }
}

void return_to_undo_groups(std::vector<canvas*>& groups)
{
    std::erase_if(groups, [](const canvas* document) { return !document_exists(document); });
    for (canvas* const document : groups) {
        const int16_t name_id = last_played_group(*document).name_id;
        const auto wanted = int16_t(can_go_on(*document) ? -name_id : name_id);
        begin_played_group(*document, wanted);
        record_mark({true, wanted});
    }
}
