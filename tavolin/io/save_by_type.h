#pragma once

#include <cstdint>

struct canvas;

// Writes a document in the type that it remembers. The old file survives any failure.
enum class SaveResult : int16_t;
struct SaveRequest {
    bool keep_alpha = false;
    bool with_resources = true; // also what only this program reads
    bool keep_backup = false;
    bool ask = true;
    bool replace = false; // the user has just chosen the file, whatever it is by now
};
SaveResult save_document_by_type(canvas* document, const SaveRequest& request);
