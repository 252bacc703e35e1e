#pragma once

#include <cstdint>
#include <functional>
#include <iosfwd>

struct canvas;
struct PsdLayerPlan;

// Files without layers show the picture alone. Relief needs layers, too: what keeps it stands behind them.
bool needs_psd_layers(const canvas& document, const PsdLayerPlan& plan);

enum class PsdLayers {
    failed,     // they are too large for this type of file, or could not be written
    look_alone, // there was no room or memory for what keeps them as they are
    whole,
};

// The part of a PSD file that holds the layers, its length included. `advance` is told every row.
PsdLayers write_psd_layers(std::ostream& stream, canvas& document, const PsdLayerPlan& plan,
                           const std::function<void()>& advance);

int64_t count_psd_rows(const PsdLayerPlan& plan);
