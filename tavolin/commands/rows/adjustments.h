#pragma once

struct CommandState;

// What the menu shows of commands whose state is more than an answer of the conditions.

void adjust_last_effect(CommandState& state);
void adjust_second_last_effect(CommandState& state);
void adjust_float(CommandState& state);
void adjust_tracing_paper(CommandState& state);
void adjust_tracing_paper_switch(CommandState& state);
void adjust_layers_palette(CommandState& state);
void adjust_proofing(CommandState& state);
