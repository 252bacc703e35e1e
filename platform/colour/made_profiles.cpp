#include "platform/colour/press.h"
#include "platform/colour/profiles.h"

#include <algorithm>
#include <array>
#include <cmath>

#include <lcms2.h>

namespace
{

std::vector<uint8_t> save_and_close(cmsHPROFILE profile)
{
    cmsUInt32Number size = 0;
    cmsSaveProfileToMem(profile, nullptr, &size);
    std::vector<uint8_t> bytes(size);
    cmsSaveProfileToMem(profile, bytes.data(), &size);
    cmsCloseProfile(profile);
    return bytes;
}

// --- The press: four inks on coated paper, computed from the colours of their sixteen overprints. Each overprint
// covers the part of the paper where its dots meet by chance.

using Inks = std::array<double, 4>; // cyan, magenta, yellow, black; 0 to 1

// Solid overprints in Lab, relative to the paper. The index has a bit for each ink, from cyan on.
constexpr std::array<cmsCIELab, 16> overprints = {{
    {100, 0, 0},
    {57, -37, -46},
    {50, 73, -2},
    {26, 20, -45},
    {93, -5, 92},
    {51, -66, 28},
    {49, 68, 48},
    {25, 0, 1},
    {17, 0, 0},
    {11, -3, -5},
    {12, 6, -1},
    {8, 2, -5},
    {14, -1, 7},
    {10, -6, 2},
    {11, 6, 4},
    {6, 0, 0},
}};
constexpr double light_spread = 1.8; // light that enters between the dots leaves through them
constexpr double dot_gain = 0.15;    // at half tone

using Reflectances = std::array<std::array<double, 3>, 16>;

const Reflectances& spread_overprints()
{
    static const Reflectances reflectances = [] {
        Reflectances made;
        for (size_t i = 0; i < overprints.size(); i++) {
            cmsCIEXYZ colour;
            cmsLab2XYZ(nullptr, &colour, &overprints[i]);
            made[i] = {std::pow(colour.X, 1 / light_spread), std::pow(colour.Y, 1 / light_spread),
                       std::pow(colour.Z, 1 / light_spread)};
        }
        return made;
    }();
    return reflectances;
}

cmsCIELab print(const Inks& inks)
{
    Inks dots;
    std::ranges::transform(inks, dots.begin(), [](double ink) { return ink + 4 * dot_gain * ink * (1 - ink); });
    std::array<double, 3> sums = {};
    for (size_t i = 0; i < overprints.size(); i++) {
        double share = 1;
        for (size_t ink = 0; ink < dots.size(); ink++)
            share *= i >> ink & 1 ? dots[ink] : 1 - dots[ink];
        for (size_t part = 0; part < 3; part++)
            sums[part] += share * spread_overprints()[i][part];
    }
    const cmsCIEXYZ colour = {std::pow(sums[0], light_spread), std::pow(sums[1], light_spread),
                              std::pow(sums[2], light_spread)};
    cmsCIELab lab;
    cmsXYZ2Lab(nullptr, &lab, &colour);
    return lab;
}

using Vector = std::array<double, 3>;
using Matrix = std::array<Vector, 3>; // columns

double determinant(const Matrix& m)
{
    return m[0][0] * (m[1][1] * m[2][2] - m[2][1] * m[1][2]) - m[1][0] * (m[0][1] * m[2][2] - m[2][1] * m[0][2]) +
           m[2][0] * (m[0][1] * m[1][2] - m[1][1] * m[0][2]);
}

Vector solve(const Matrix& m, const Vector& right)
{
    const double whole = determinant(m);
    Vector solution;
    for (size_t i = 0; i < 3; i++) {
        Matrix replaced = m;
        replaced[i] = right;
        solution[i] = determinant(replaced) / whole;
    }
    return solution;
}

double product(const Vector& a, const Vector& b)
{
    return a[0] * b[0] + a[1] * b[1] + a[2] * b[2];
}

Vector miss(const Inks& inks, const cmsCIELab& wanted)
{
    const cmsCIELab printed = print(inks);
    return {printed.L - wanted.L, printed.a - wanted.a, printed.b - wanted.b};
}

// Cyan, magenta and yellow that come nearest to a colour while black stays: least squares, in steps that grow shorter
// where they lead away.
void match(const cmsCIELab& wanted, Inks& inks)
{
    double damping = 1;
    Vector error = miss(inks, wanted);
    for (int round = 0; round < 40 && product(error, error) > 1e-4 && damping < 1e9; round++) {
        constexpr double probe = 1e-4;
        Matrix slopes;
        for (size_t ink = 0; ink < 3; ink++) {
            Inks tried = inks;
            tried[ink] += inks[ink] < 0.5 ? probe : -probe;
            const Vector moved = miss(tried, wanted);
            for (size_t part = 0; part < 3; part++)
                slopes[ink][part] = (moved[part] - error[part]) / (tried[ink] - inks[ink]);
        }
        Matrix squares;
        Vector pull;
        for (size_t i = 0; i < 3; i++) {
            pull[i] = -product(slopes[i], error);
            const bool stuck = (inks[i] <= 0 && pull[i] < 0) || (inks[i] >= 1 && pull[i] > 0);
            if (stuck) {
                slopes[i] = {};
                pull[i] = 0;
            }
        }
        for (size_t i = 0; i < 3; i++) {
            for (size_t j = 0; j < 3; j++)
                squares[i][j] = product(slopes[i], slopes[j]);
            squares[i][i] += damping;
        }
        const Vector step = solve(squares, pull);
        Inks tried = inks;
        for (size_t i = 0; i < 3; i++)
            tried[i] = std::clamp(inks[i] + step[i], 0.0, 1.0);
        if (const Vector found = miss(tried, wanted); product(found, found) < product(error, error)) {
            error = found;
            inks = tried;
            damping *= 0.2;
        } else {
            damping *= 8;
        }
    }
}

// Black takes the place of most of what the three inks have in common, more in the shadows.
Inks separate(const cmsCIELab& wanted)
{
    Inks inks = {0.5, 0.5, 0.5, 0};
    match(wanted, inks);
    const double common = std::min({inks[0], inks[1], inks[2]});
    if (common > 0.2) {
        inks[3] = std::pow((common - 0.2) / 0.8, 1.6) * 0.95;
        match(wanted, inks);
    }
    // More ink than this would not dry.
    constexpr double most_ink = 3.2;
    const double room = most_ink - inks[3], coloured = inks[0] + inks[1] + inks[2];
    for (size_t i = 0; coloured > room && i < 3; i++)
        inks[i] *= room / coloured;
    return inks;
}

constexpr double full = 65535;

cmsInt32Number sample_print(const cmsUInt16Number inks[], cmsUInt16Number lab[], void*)
{
    const cmsCIELab colour = print({inks[0] / full, inks[1] / full, inks[2] / full, inks[3] / full});
    cmsFloat2LabEncoded(lab, &colour);
    return TRUE;
}

cmsInt32Number sample_separation(const cmsUInt16Number lab[], cmsUInt16Number inks[], void*)
{
    cmsCIELab colour;
    cmsLabEncoded2Float(&colour, lab);
    const Inks separated = separate(colour);
    std::ranges::transform(separated, inks, [](double ink) { return cmsUInt16Number(ink * full + 0.5); });
    return TRUE;
}

void write_table(cmsHPROFILE profile, cmsTagSignature tag, int from, int to, int steps, cmsSAMPLER16 sample)
{
    cmsPipeline* const table = cmsPipelineAlloc(nullptr, cmsUInt32Number(from), cmsUInt32Number(to));
    cmsStage* const lattice =
        cmsStageAllocCLut16bit(nullptr, cmsUInt32Number(steps), cmsUInt32Number(from), cmsUInt32Number(to), nullptr);
    cmsStageSampleCLut16bit(lattice, sample, nullptr, 0);
    cmsPipelineInsertStage(table, cmsAT_BEGIN, cmsStageAllocToneCurves(nullptr, cmsUInt32Number(from), nullptr));
    cmsPipelineInsertStage(table, cmsAT_END, lattice);
    cmsPipelineInsertStage(table, cmsAT_END, cmsStageAllocToneCurves(nullptr, cmsUInt32Number(to), nullptr));
    cmsWriteTag(profile, tag, table);
    cmsPipelineFree(table);
}

void write_text(cmsHPROFILE profile, cmsTagSignature tag, const char* text)
{
    cmsMLU* const texts = cmsMLUalloc(nullptr, 1);
    cmsMLUsetASCII(texts, "en", "US", text);
    cmsWriteTag(profile, tag, texts);
    cmsMLUfree(texts);
}

} // namespace

std::array<double, 3> press_overprint(size_t inks)
{
    const cmsCIELab& colour = overprints[inks];
    return {colour.L, colour.a, colour.b};
}

double press_luminance(const std::array<double, 4>& inks)
{
    const cmsCIELab colour = print(inks);
    cmsCIEXYZ light;
    cmsLab2XYZ(nullptr, &light, &colour);
    return light.Y;
}

std::vector<uint8_t> make_srgb_profile()
{
    return save_and_close(cmsCreate_sRGBProfile());
}

std::vector<uint8_t> make_press_profile(const char* name)
{
    const cmsHPROFILE profile = cmsCreateProfilePlaceholder(nullptr);
    cmsSetProfileVersion(profile, 4.2);
    cmsSetDeviceClass(profile, cmsSigOutputClass);
    cmsSetColorSpace(profile, cmsSigCmykData);
    cmsSetPCS(profile, cmsSigLabData);
    write_text(profile, cmsSigProfileDescriptionTag, name);
    write_text(profile, cmsSigCopyrightTag, "Free for any use");
    cmsWriteTag(profile, cmsSigMediaWhitePointTag, cmsD50_XYZ());
    write_table(profile, cmsSigAToB0Tag, 4, 3, 9, sample_print);
    write_table(profile, cmsSigBToA0Tag, 3, 4, 21, sample_separation);
    for (const cmsTagSignature tag : {cmsSigAToB1Tag, cmsSigAToB2Tag})
        cmsLinkTag(profile, tag, cmsSigAToB0Tag);
    for (const cmsTagSignature tag : {cmsSigBToA1Tag, cmsSigBToA2Tag})
        cmsLinkTag(profile, tag, cmsSigBToA0Tag);
    return save_and_close(profile);
}
