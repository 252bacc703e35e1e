#pragma once

#include <cstdint>
#include <span>
#include <vector>

class DocumentProgress;
struct canvas;
struct mask_channel;

// A row of what a document shows, with its selection in the top bytes, whether its own pixels are shown or not.
void read_shown_row(canvas& document, int v, std::span<uint32_t> row);

// What a document shows, row by row, for writers of pictures: one pass, up or down. Each row moves the progress on.
class ShownRows
{
public:
    // `alpha`: a channel whose values stand in the top bytes; null: those of the selection stay.
    ShownRows(canvas& document, DocumentProgress& progress, const mask_channel* alpha = nullptr);

    std::span<uint32_t> Row(int v); // until the next one

private:
    canvas& m_document;
    const mask_channel* const m_alpha;
    DocumentProgress& m_progress;
    std::vector<uint32_t> m_row;
};

// The channel that files of one alpha channel keep, or null.
const mask_channel* first_alpha_channel(const canvas& document);
