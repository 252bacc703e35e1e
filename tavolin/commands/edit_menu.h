#pragma once

// Names Undo and Redo after the steps that they would swap.
void update_edit_menu();

// Enables Cut, Copy, Paste and Clear by what they would act on.
void update_edit_command_states();
