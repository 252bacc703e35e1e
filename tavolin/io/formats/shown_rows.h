#pragma once

#include <cstdint>
#include <span>
#include <vector>

class document_progress;
struct canvas;
struct mask_channel;

// What a document shows, row by row, for writers of pictures: one pass, up or down. Each row moves the progress on.
class shown_rows
{
public:
    // `alpha`: a channel whose values stand in the top bytes; null: those of the selection stay.
    shown_rows(canvas& document, document_progress& progress, const mask_channel* alpha = nullptr);

    std::span<uint32_t> Row(int v); // until the next one

private:
    canvas& document_;
    const mask_channel* const alpha_;
    document_progress& progress_;
    std::vector<uint32_t> row_;
};

// The channel that files of one alpha channel keep, or null.
const mask_channel* first_alpha_channel(const canvas& document);
