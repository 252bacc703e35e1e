#pragma once

#include "tavolin/base/dialogs/preview_control.h"
#include "tavolin/effects/vintrel/vintrel_apply.h"

#include <memory>
#include <vector>

// The picture in the dialog of the colour transform: as it is, or as a program would leave it.
class CVintrelPreviewCtrl : public CPreviewCtrl
{
public:
    CVintrelPreviewCtrl(DialogPtr dialog, int16_t item, const VintrelTargets& targets);

    // From now on; an empty program shows the picture as it is. False: it reads inks, and there are no tables for them.
    bool Run(const VintrelProgram& program, uint32_t noise);
    void ReleaseImage() override { m_runner = nullptr; }

private:
    // Pixels of both pictures, as large as the part that is shown.
    struct Shown {
        std::vector<uint32_t> first, second;
    };

    void DrawImage(const Rect& from, const Rect& to) override;
    void Render(const Rect& from, Shown& shown) const;

    const VintrelTargets& m_targets;
    std::unique_ptr<VintrelRunner> m_runner;
};
