#pragma once

#include <functional>
#include <iosfwd>

struct canvas;
struct psd_layer_plan;

// The part of a PSD file that holds the layers, its length included. `advance` is told every row. False: the layers
// are too large for this type of file, or could not be written.
bool write_psd_layers(std::ostream& stream, canvas& document, const psd_layer_plan& plan,
                      const std::function<void()>& advance);

int64_t count_psd_rows(const psd_layer_plan& plan);
