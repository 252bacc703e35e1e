#pragma once

#include <cstdint>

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
