#pragma once

// Who gathers records to write them together is asked for them before any other record is written.
void write_before_script_records(void (*write)());

// The same when a recording begins or ends: it holds what was done meanwhile, and nothing else.
void write_held_records();
