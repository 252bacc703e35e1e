#pragma once

struct canvas;

// Says that a document differs from its file, or no longer does. A change also drops the thumbnails that show it.
void mark_document_modified(canvas* document, bool modified);
