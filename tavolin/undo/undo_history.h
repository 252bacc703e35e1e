#pragma once

#include <cstdint>
#include <list>
#include <memory>
#include <string>

struct canvas;

// One thing that can be undone. A step holds what its change destroyed; `Swap` exchanges that with what the
// document holds now, so swapping twice leads back.
struct base_undo_stack_entry {
    base_undo_stack_entry();
    virtual ~base_undo_stack_entry() = default;

    // Swaps and shows the change; the caller moves the step between the queues.
    virtual void Undo() = 0;
    virtual void Redo() = 0;

    // Gives back the tiles that the finished change did not touch.
    virtual void ReleaseSnapshots() = 0;
    virtual void Swap() = 0;

    std::wstring display_name; // empty: the name of the script command `name_id`
    int16_t name_id = 0;
    const uint64_t serial; // from 1; no two steps have the same
};

using UndoQueue = std::list<std::unique_ptr<base_undo_stack_entry>>; // newest first

struct group_undo_stack_entry;

// What a document keeps to go back and forth. While a group is open, new steps become its members.
class UndoHistory
{
public:
    UndoHistory();
    ~UndoHistory();

    UndoQueue undo;
    UndoQueue redo;

    // The queue that takes new steps: `undo`, or the members of the open group.
    UndoQueue& Active();
    // The newest step, that of an open group included; null when there is none.
    base_undo_stack_entry* Newest();
    uint64_t NewestSerial(); // 0: there is none

    // Where the Edit menu finds its names: the newest member stands for a group.
    base_undo_stack_entry* LastUndoEntry();
    base_undo_stack_entry* LastRedoEntry();

    // Gives up the oldest steps beyond the undo level limit.
    void Trim();
    void ClearRedo();

    // Groups nest; the outermost one becomes a step. Its members are named by the script command `name_id`,
    // or by the text `name` of the string table's `category`.
    void BeginGroup(int16_t name_id);
    void BeginGroup(const std::wstring& name, const std::wstring& category);
    // Returns the depth that is left. `keep` false throws the group's steps away as they are.
    int EndGroup(bool keep);
    bool InGroup() const { return m_depth > 0; }

private:
    void OpenGroup(int16_t name_id, std::wstring display_name);

    std::unique_ptr<group_undo_stack_entry> m_open_group;
    int m_depth = 0;
};

// The names by which the rest of the program calls the above.
void begin_undo_group(canvas* document, int16_t name_id);
void begin_undo_group_named(canvas* document, const std::wstring& name, const std::wstring& category);
void end_undo_group_keep(canvas* document);
void end_undo_group_discard(canvas* document);
void clear_redo_queue(canvas* document);
void trim_undo_queue(canvas* document);
