#pragma once

#include "tavolin/io/psd/contents.h"

#include <cstdint>
#include <iosfwd>
#include <span>

struct canvas;
struct picture;
struct PsdRecord;

// PSD files know no relief: its light is painted into their layers. In a block of our own (kept_block.h) stands what
// these layers are without it.

// The layers that light has changed, each with the number of its record, as this program has it. `checksum` is that of
// all layers, `most` what the block may take; false: it needs more, or memory ran out, and there is no such block.
struct PsdLitLayer {
    uint16_t number;
    const PsdRecord* own;
};
bool write_psd_relief(std::ostream& stream, canvas& document, std::span<const PsdLitLayer> layers, uint32_t checksum,
                      int64_t most);

// Gives a document that was read from the file its relief again. `pictures` are what became of the records: layers, the
// document itself, or null. Whatever is not as it was written leaves all as it is.
void take_psd_relief(PsdInput& file, PsdContents& contents, canvas& document, std::span<picture* const> pictures);
