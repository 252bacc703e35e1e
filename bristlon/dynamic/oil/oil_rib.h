#pragma once

#include "bristlon/dynamic/oil/oil_point.h"
#include "bristlon/dynamic/oil/oil_values.h"

#include <array>
#include <cstdint>

struct CBrush;

namespace bristlon
{

// The paint in an oil brush: samples side by side from one end of the brush to the other. They take paint up from the
// canvas wherever the brush goes, and lose some.
class OilRib
{
public:
    static constexpr int most_samples = 1650;
    template <class Value>
    using Samples = std::array<Value, most_samples>;

    struct Load {
        Samples<uint32_t> colors{}; // the top byte: how much colour there is, 0 none yet
        Samples<int32_t> amounts{};
        Samples<int32_t> depths{}; // up to 1024, while the stroke paints depth
    };

    // For a radius in pixels.
    void SetSize(float radius);

    // Chooses the brush's shape from the variant's profile, and how its bristles stand out.
    void BuildProfile(const OilValues& values, float diameter);

    // Fills the brush at the start of a stroke; `clone_at` is the place whose clone colours it gets, or null.
    void Fill(const CBrush& brush, const OilValues& values, const OilPoint* clone_at);

    // Takes paint up along the brush where it stands.
    void PickUp(const CBrush& brush, const OilValues& values, const OilRibLine& line);
    void Smooth(); // evens out the amounts

    // A dirty brush starts the next stroke with what the last one left in it, and shows it in the mixer.
    void KeepLoad();
    void ForgetKeptLoad() { m_is_kept = false; }

    int count = 100;
    Load now, before;         // before the latest pick-up
    Samples<float> profile{}; // lengths of the bristles, 0 to 1
    Samples<float> bristle_factor{}, edge_shade{};
    bool reversed = false; // the first sample is at the line's right end
    int32_t noise_offset = 0;

private:
    float BristleNoise(int sample, const OilValues& values, float diameter) const;
    bool FillFromMixer();
    bool FillFromClone(const CBrush& brush, const OilPoint& at);
    void MixIn(int sample, uint32_t paint, int32_t depth, int32_t offered, float wetness, float noise_step,
               const OilValues& values);

    Samples<float> m_edge_falloff{}; // the ends take up less
    Samples<uint32_t> m_kept_colors{};
    bool m_is_kept = false;
};

} // namespace bristlon
