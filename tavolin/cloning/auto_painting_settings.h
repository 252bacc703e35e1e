#pragma once

#include "platform/toolbox/types.h"

#include <cstdint>
#include <span>
#include <string>
#include <vector>

// How a document is painted by automatic strokes. Each document keeps its own settings, and so does its file.

enum class AutoStrokeMode : uint8_t {
    SourceCopy = 1, // the clone source as it is
    Smart = 2,      // strokes that follow its shapes
    Custom = 3,     // a recorded stroke, varied at random
};

// One pass of smart strokes. Numbers are 16.16.
struct SmartStrokePass {
    Fixed source_smoothing = 0;
    Fixed average_length = 0, least_length = 0, greatest_length = 0, random_length = 0;
    Fixed sampling = 0;
    Fixed gradient_threshold = 0, details_threshold = 0;
    Fixed loops = 0;
    std::string brush_category, brush_variant;
    Fixed brush_size = 0;
    int32_t colour_source = 1; // 0: `colour` is a colour; 1: it says whether the pass clones: 1 yes, 0 no, 2 as before
    int32_t colour = 2;

    friend bool operator==(const SmartStrokePass&, const SmartStrokePass&) = default;
};
std::vector<SmartStrokePass> default_smart_strokes();

// What a style says about the picture below it. Its file keeps that.
struct PicturePreparation {
    Fixed smart_blur = 0;
    uint16_t edge_effect = 0, colour_scheme = 0, paper = 0;

    friend bool operator==(const PicturePreparation&, const PicturePreparation&) = default;
};

struct AutoPaintingSettings {
    PicturePreparation preparation;
    std::string brush_category, brush_variant;
    AutoStrokeMode mode = AutoStrokeMode::Smart;
    bool smart_settings = true; // smart strokes go through the passes, from coarse to fine
    int16_t smart_style = 1;    // its place in the list of styles
    std::string stroke_name;    // the saved stroke; where there is none of that name, `shape` tells
    Fixed smart_detail = 0x10000;
    std::vector<SmartStrokePass> passes = default_smart_strokes(); // at most 20
    int16_t shape = 1; // its place in the list; 0: the stroke that was recorded last
    Fixed randomness = 0xCCCD;
    bool random_pressure = true, random_length = true, random_rotation = true;
    Fixed pressure = 0xD99A;
    Fixed length = 0xC000;
    Fixed rotation = 0x32440; // radians
    Fixed brush_size = 0xC000;
    Fixed speed = 0x10000;
    Fixed number_of_strokes = 0x10000;

    friend bool operator==(const AutoPaintingSettings&, const AutoPaintingSettings&) = default;
};

// The record of document files. Reading accepts any bytes of the right size, and leaves out what makes no sense.
inline constexpr size_t auto_painting_record_size = 11872;
std::vector<uint8_t> write_auto_painting_record(const AutoPaintingSettings& settings);
bool read_auto_painting_record(std::span<const uint8_t> record, AutoPaintingSettings& settings);
