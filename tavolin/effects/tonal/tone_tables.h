#pragma once

#include "tavolin/effects/effect_surface.h"

#include <array>
#include <cstdint>

struct canvas;

// Effects that map each channel through a table of its own. Their dialogs show the result on the document itself.

using ToneTable = std::array<uint8_t, 256>;

struct ToneTables {
    ToneTable red, green, blue; // blue also for the values of masks
    ToneTable transparency;     // kept with the others in scripts

    ToneTables(); // change nothing
    explicit ToneTables(const ToneTable& all) : red(all), green(all), blue(all), transparency(all) {}

    friend bool operator==(const ToneTables&, const ToneTables&) = default;
};

// Leaves so many levels, from black to white; at least 2.
ToneTable posterize_table(int levels);

EffectWork map_tones(const ToneTables& tables);

// While it lives, the document shows what the effect would do, where it works; an edited channel is shown alone.
class TonePreview
{
public:
    explicit TonePreview(canvas& document);
    ~TonePreview();
    TonePreview(const TonePreview&) = delete;
    TonePreview& operator=(const TonePreview&) = delete;

    void Show(const ToneTables& tables, bool everywhere = false); // whatever is selected

private:
    canvas& m_document;
    bool m_shows_channel = false;
    bool m_is_everywhere = false;
};
