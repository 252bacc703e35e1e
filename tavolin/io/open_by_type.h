#pragma once

#include "tavolin/base/files/file_types.h"

// Reads a picture file of any type. Its contents take the place of those of the `reverted` document, which stays as it
// is when reading fails. The caller gets one use of the document, or null; `type`, which may be null, is set even then.
canvas* open_document_by_type(const OpenRequest& request, file_type_id* type = nullptr);
