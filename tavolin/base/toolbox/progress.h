#pragma once

#include <string>

// The progress dialog around long work; it shows only when the work takes long enough to be noticed. Work inside other
// work has a dialog of its own. Every begin needs its end, whatever happens between them.

void progress_begin(const char* title);
void progress_open(const char* title, bool deferred); // not deferred: shows at once

// From 0 to 1. True: the user wants to stop, which is asked for only with `check_cancel`.
bool progress_update(float fraction, bool check_cancel);
void progress_end();

// Begins and ends with a scope.
class ProgressScope
{
public:
    explicit ProgressScope(const std::string& title) { progress_begin(title.c_str()); }
    ~ProgressScope() { progress_end(); }
    ProgressScope(const ProgressScope&) = delete;
    ProgressScope& operator=(const ProgressScope&) = delete;
};

// Work that was broken off may have left some behind.
int open_progress_dialogs();
void end_progress_above(int dialogs);

bool progress_was_cancelled(); // the last one, by the user
bool& progress_may_be_cancelled();

// No dialogs for work that begins while it lives. Such work may be broken off: `at_each_step` throws then.
class ProgressSilence
{
public:
    explicit ProgressSilence(void (*at_each_step)() = nullptr);
    ~ProgressSilence();
    ProgressSilence(const ProgressSilence&) = delete;
    ProgressSilence& operator=(const ProgressSilence&) = delete;

private:
    void (*const m_step_before)();
};
