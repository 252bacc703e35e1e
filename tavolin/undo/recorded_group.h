#pragma once

#include <cstdint>
#include <functional>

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
