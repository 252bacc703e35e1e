#pragma once

#include "tavolin/base/toolbox/alert_silence.h"
#include "tavolin/engine/engine_state.h"

#include <cstdint>
#include <filesystem>
#include <optional>

struct BrushName;

// Brushes can paint with an image, taken from a picture: dark is paint.

// The selected rectangle of the canvas becomes the dab of the current brush.
void capture_dab();
bool paint_with_dab(CapturedDab dab); // false: it cannot be built, and all is as before

// Reads the image that the current variant's dab was captured as; without one the dab is empty.
void load_current_dab_image();
CapturedDab read_captured_dab(const std::filesystem::path& file);
CapturedDab captured_dab_of(const BrushName& brush);          // that it paints with, also when another brush is current
bool is_same_dab(const CapturedDab& a, const CapturedDab& b); // also when one of them comes from a file

// The image, for brushes that paint with one; else null.
const uint8_t* captured_dab_in_use();

// For as long as it lives, a variant that is painted with for a preview has its own captured dab, not that of the brush
// in hand. Where the image is lost, the preview stays empty: nobody asked to paint.
class DabLoan
{
public:
    DabLoan(const BrushVariant& variant, const BrushName& brush); // that it is a variant of
    DabLoan(const BrushVariant& variant, CapturedDab dab);
    ~DabLoan();
    DabLoan(const DabLoan&) = delete;

private:
    std::optional<CapturedDab> m_painters; // nothing: the variant needs no other
    const AlertSilence m_silence;
};
