#pragma once

// What scripts tell about nozzles. Nothing is recorded without one, or of one that no library has.
void record_nozzle_change();
void record_nozzle_scale();
void record_nozzle_check_out();
