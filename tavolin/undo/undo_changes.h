#pragma once

#include "platform/toolbox/types.h"

#include <functional>
#include <memory>

struct canvas;
struct cruiser;

// One thing that a step exchanges beside its tiles. A step undoes its changes from the last to the first and
// redoes them from the first to the last.
class UndoChange
{
public:
    virtual ~UndoChange() = default;

    // Adds what has to be redrawn, in document coordinates.
    virtual void Swap(bool undo, Rect& changed) = 0;
    virtual bool ChangesStack() const { return false; }  // of layers: the step tells whoever shows it, once
    virtual bool ChangesPixels() const { return false; } // beside those that the step itself keeps
    virtual int32_t ReleaseSnapshots() { return 0; }

    // A layer that gets back all that it was, wherever it has been moved since.
    virtual const cruiser* KeepsAllOf() const { return nullptr; }
};

void undo_entry_add_change(std::unique_ptr<UndoChange> change);
bool undo_step_keeps_all_of(const cruiser& object); // the newest step, of which this may be one of many parts

// While it lives, no step hears of changes: what is changed belongs to no picture yet, and may be gone before the step.
class UndoRecordingPause
{
public:
    UndoRecordingPause();
    ~UndoRecordingPause();
    UndoRecordingPause(const UndoRecordingPause&) = delete;
    UndoRecordingPause& operator=(const UndoRecordingPause&) = delete;
};

// The value that a variable had.
template <class Value>
class RememberedValue : public UndoChange
{
public:
    RememberedValue(Value& where, std::function<void()> when_changed)
        : m_variable(where), m_other(where), m_refresh(std::move(when_changed))
    {
    }

    void Swap(bool, Rect&) override
    {
        std::swap(m_variable, m_other);
        if (m_refresh)
            m_refresh();
    }

private:
    Value& m_variable;
    Value m_other;
    std::function<void()> m_refresh;
};

// Records a variable of a document or layer that is about to change: opacity, name, method, resolution.
// `refresh` brings in line whatever shows it.
template <class Value>
void undo_entry_remember(Value& variable, std::function<void()> refresh = nullptr)
{
    undo_entry_add_change(std::make_unique<RememberedValue<Value>>(variable, std::move(refresh)));
}
