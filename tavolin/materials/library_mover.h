#pragma once

#include "tavolin/upcalls/library_kinds.h"

// Shows the library in use beside another one of its kind. The painter drags items from one to the other, deletes them
// and gives them other names. True: something was copied or deleted.
bool run_library_mover(LibraryKind kind);
