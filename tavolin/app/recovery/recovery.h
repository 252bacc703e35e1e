#pragma once

// Changed documents survive a crash, a hang or a lost display: while the program is idle it keeps copies of them, and
// the next start finds the copies of a program that did not end by itself.

void register_documents_recovery(); // first of all; does nothing in editions without it

// Idle step: copies one document that has changed for a while. True when it did.
bool write_recovery_copy();

// At once, for whatever changed since its last copy; the program is about to end.
void save_recovered_documents();

// Start-up step: moves what a lost program left into the user's documents, and offers to open it. True when a document
// was opened.
bool open_recovered_documents();

void forget_recovery_copies(); // nothing is left to lose
