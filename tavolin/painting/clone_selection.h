#pragma once

// After a stroke of a cloning brush that copies the selection of its source: the painted area is the selection now.
void copy_clone_source_selection();
