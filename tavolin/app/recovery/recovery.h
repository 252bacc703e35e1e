#pragma once

#include <cstdint>

// Changed documents survive a crash, a hang or a lost display: while the program is idle it keeps copies of them, and
// the next start finds the copies of a program that did not end by itself.

void register_documents_recovery(); // first of all; does nothing in editions without it

// Between the painter's actions: copies one document that has changed, if it is time. True when it did. Copying begins
// in any short pause and gives way to the next action; after some minutes without a copy it is done at once. Documents
// that changed after `newest_change` are left out.
bool write_recovery_copy(uint64_t newest_change = UINT64_MAX);
bool recovery_copy_waits(); // for the next pause, which should be noticed soon

void tell_missing_recovery_copies(); // once, when no place takes them

// At once, for whatever changed since its last copy; the program is about to end. Where its memory cannot be trusted,
// earlier copies stay beside the new ones.
void save_recovered_documents(bool memory_is_sound = true);

// Start-up step: moves what a lost program left into the user's documents, or leaves it where it is when these cannot
// be written, and offers to open it. True when a document was opened.
bool open_recovered_documents();

void forget_recovery_copies(); // nothing is left to lose
