#pragma once

// The progress dialog around long work; it shows only when the work takes long enough to be noticed.
void progress_begin(const char* title);
bool progress_update(float fraction, bool force); // true: the user wants to stop
void progress_end();
