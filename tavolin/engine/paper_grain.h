#pragma once

#include "tavolin/engine/paper_texture.h"

#include <string>

// What the painter sets of a paper's grain, and each paper keeps: see materials/paper_settings.h.
struct GrainState {
    bool inverted = false;
    Fixed scale = 0x10000;
    Fixed contrast = 0x10000;
    Fixed brightness = 0x8000;

    friend bool operator==(const GrainState&, const GrainState&) = default;
};

// The paper that every grainy operation reads: one at a time, tiled over the picture.
struct PaperRecord : GrainState {
    std::string name;                       // in the library
    std::optional<PaperTexture> not_listed; // instead, when a document brought a paper that the library does not have
    bool directional = false;               // directional grain, for the brush engine

    // The map holds the grain of every row, repeated beyond `width` so that a run of 240 values may start at any
    // column. Without a paper `width` and `height` are 0.
    std::vector<uint8_t> map;
    uint8_t* grain = nullptr; // the map's first byte, where the engine looks for it
    int16_t width = 0;
    int16_t height = 0;
    int16_t row_stride = 0;
    int16_t offset_h = 0; // where the paper begins
    int16_t offset_v = 0;
    int16_t frame_h = 0; // the same, as long as frames of a movie are changed, for papers that are installed meanwhile
    int16_t frame_v = 0;

    uint8_t grain_min = 0;
    uint8_t grain_max = 255;
    uint8_t grain_median = 128;
};

PaperRecord& get_current_paper();

// Makes a texture the current paper, with the settings of the record. What fails has been told to the user, and the
// paper of before stays.
bool install_paper_texture(const PaperTexture& texture);

// Settings that take effect with the next installation, except for the inversion.
void set_paper_scale(Fixed scale);
void set_paper_contrast(Fixed contrast);
void set_paper_brightness(Fixed brightness);
void set_paper_inverted(bool inverted);
void set_paper_directional(bool directional);
bool paper_grain_flag(); // directional grain

// The grain below `count` pixels of what is painted on, from row `v` and column `h`. Without a paper nothing is
// written.
void get_grain_run(int16_t v, int16_t h, int16_t count, uint8_t* grain);
// The same below pixels of the document, also with each value in all four bytes of a word.
void get_document_grain_run(int v, int h, int count, uint8_t* grain);
void get_grain_run_words(int16_t v, int16_t h, int16_t count, uint32_t* words);
