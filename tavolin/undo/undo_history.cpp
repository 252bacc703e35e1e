#include "tavolin/undo/undo_history.h"

#include "tavolin/base/binding/source_registry.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/document/canvas.h"
#include "tavolin/undo/counted_steps.h"
#include "tavolin/undo/undo_stack_entry.h"

#include <algorithm>

namespace
{

uint64_t next_serial()
{
    static uint64_t last = 0;
    return ++last;
}

} // namespace

base_undo_stack_entry::base_undo_stack_entry() : serial(next_serial()) {}

UndoHistory::UndoHistory() = default;
UndoHistory::~UndoHistory() = default;

UndoQueue& UndoHistory::Active()
{
    return m_open_group ? m_open_group->members : undo;
}

base_undo_stack_entry* UndoHistory::Newest()
{
    UndoQueue& queue = Active();
    return queue.empty() ? nullptr : queue.front().get();
}

uint64_t UndoHistory::NewestSerial()
{
    const base_undo_stack_entry* const step = Newest();
    return step ? step->serial : 0;
}

namespace
{

base_undo_stack_entry* naming_entry(const UndoQueue& queue)
{
    if (queue.empty())
        return nullptr;
    const auto* group = dynamic_cast<const group_undo_stack_entry*>(queue.front().get());
    if (!group)
        return queue.front().get();
    return group->members.empty() ? nullptr : group->members.front().get();
}

} // namespace

base_undo_stack_entry* UndoHistory::LastUndoEntry()
{
    return naming_entry(undo);
}

base_undo_stack_entry* UndoHistory::LastRedoEntry()
{
    return naming_entry(redo);
}

void UndoHistory::Trim()
{
    CountedSteps steps;
    const auto too_old =
        std::ranges::find_if(undo, [&](const auto& step) { return steps.Add(*step) > undo_steps_kept(); });
    undo.erase(too_old, undo.end());
}

void UndoHistory::ClearRedo()
{
    redo.clear();
}

void UndoHistory::OpenGroup(int16_t name_id, std::wstring display_name)
{
    if (m_depth++ > 0)
        return;
    ClearRedo();
    m_open_group = std::make_unique<group_undo_stack_entry>();
    m_open_group->name_id = name_id;
    m_open_group->display_name = std::move(display_name);
}

void UndoHistory::BeginGroup(int16_t name_id)
{
    OpenGroup(name_id, {});
}

void UndoHistory::BeginGroup(const std::wstring& name, const std::wstring& category)
{
    OpenGroup(0, StringTable::Instance().Lookup(category, name));
}

int UndoHistory::EndGroup(bool keep)
{
    if (m_depth == 0 || --m_depth > 0)
        return m_depth;
    std::unique_ptr<group_undo_stack_entry> group = std::move(m_open_group);
    for (const auto& member : group->members) {
        member->display_name = group->display_name;
        if (group->name_id > 0)
            member->name_id = group->name_id;
    }
    if (keep && !group->members.empty()) {
        undo.push_front(std::move(group));
        Trim();
    }
    publish_undo_state();
    return 0;
}

// The Undo and Redo items of every menu and palette listen to these.
void publish_undo_state()
{
    const canvas* const document = current_document();
    if (!document || document->flags & cruiser_flag::clone_source)
        return;
    DataBinding::set_source_value("enable-undo", !document->history.undo.empty());
    DataBinding::set_source_value("enable-redo", !document->history.redo.empty());
}

void begin_undo_group(canvas* document, int16_t name_id)
{
    document->history.BeginGroup(name_id);
}

void begin_undo_group_named(canvas* document, const std::wstring& name, const std::wstring& category)
{
    document->history.BeginGroup(name, category);
}

void end_undo_group_keep(canvas* document)
{
    document->history.EndGroup(true);
}

void end_undo_group_discard(canvas* document)
{
    document->history.EndGroup(false);
}

void clear_redo_queue(canvas* document)
{
    document->history.ClearRedo();
}

void trim_undo_queue(canvas* document)
{
    document->history.Trim();
}
