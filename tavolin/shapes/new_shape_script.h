#pragma once

// Scripts tell how shapes look before they draw them, so that they do not come out as the painter draws at the moment.
void record_new_shapes();
