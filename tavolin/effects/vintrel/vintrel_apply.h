#pragma once

#include "tavolin/effects/effect_target.h"
#include "tavolin/effects/vintrel/vintrel_runner.h"

#include <optional>
#include <span>
#include <vector>

// The pictures that a program works on. Places of both belong together where they lie over each other in the document.
struct VintrelTargets {
    EffectTarget first;
    std::optional<EffectTarget> second;

    // What the painter edits; below a layer, the document's own pixels. Nothing: there is nothing to change.
    static std::optional<VintrelTargets> Find();
};

// Rows of both, read and written as the program says.
class VintrelRows
{
public:
    VintrelRows(const VintrelRunner& runner, const VintrelTargets& targets) : m_runner(runner), m_targets(targets) {}

    // From any thread. `first` takes a row of the first picture's area as the program leaves it, `second` what lies
    // under it.
    void Make(int v, std::span<uint32_t> first, std::vector<uint32_t>& second) const;
    void WriteSecond(int v, std::span<uint32_t> second) const; // the row that belongs to `v`

private:
    const VintrelRunner& m_runner;
    const VintrelTargets& m_targets;
};

// Runs the program on the area of `first`, which stands for the first picture. False: it was stopped, or changes
// nothing.
bool vintrel_apply(const VintrelRunner& runner, const VintrelTargets& targets, EffectSurface& first);

// The same on what is edited now, as one step of Undo. False: nothing has changed.
bool run_vintrel(const VintrelProgram& program, const VintrelTargets& targets, uint32_t noise);
