#pragma once

#include <cstdint>
#include <functional>
#include <vector>

struct canvas;

// Changes that are one step for the painter, and also for whoever plays their recording. `name_id` is the opcode of the
// action.
class RecordedUndoGroup
{
public:
    RecordedUndoGroup(canvas& document, int16_t name_id);
    ~RecordedUndoGroup();
    RecordedUndoGroup(const RecordedUndoGroup&) = delete;
    RecordedUndoGroup& operator=(const RecordedUndoGroup&) = delete;

private:
    canvas& m_document;
};

// One step that takes several commands to play.
class RecordedAsOneStep
{
public:
    explicit RecordedAsOneStep(int16_t name_id);
    ~RecordedAsOneStep();
    RecordedAsOneStep(const RecordedAsOneStep&) = delete;
    RecordedAsOneStep& operator=(const RecordedAsOneStep&) = delete;
};

// The lines of a script that play such commands.
void print_as_one_step(int16_t name_id, const std::function<void()>& print_commands);

// A command that may need other steps before its own, as texts become pixels before they are mirrored.
class JoinedSteps
{
public:
    JoinedSteps(canvas& document, int16_t name_id);

    // All steps since the beginning are one from now on, also when what `record` tells is played. A script that is
    // played has the steps that were recorded.
    void Join(const std::function<void()>& record) const;

private:
    canvas& m_document;
    const int16_t m_name_id;
    const uint64_t m_newest_before; // by its serial
};

// While a script pauses, what the painter does is no part of the groups that it has begun: Undo would take back what
// came before them. It goes on in the same steps, unless the painter has made others.
void leave_undo_groups(const std::vector<canvas*>& groups); // the last one first
void return_to_undo_groups(std::vector<canvas*>& groups);   // those of closed documents go
