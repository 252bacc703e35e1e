#pragma once

#include "tavolin/framework/palettes/custom_type.h"

namespace Framework
{

// A disc that opens at the pointer and goes again when the pointer has left it, unless it is pinned. A button closes
// it, another one pins it.
class TemporalPalette : public CustomType
{
public:
    explicit TemporalPalette(CustomWindow& window);
    ~TemporalPalette() override;

    void LoadAttributes(AttributeMap& attributes) override;
    void RecomputeSizes() override;
    HitArea HitTest(POINT point) override;
    Utility::Bounds GetFrameRect() override;
    Utility::Bounds GetContentRect() override;
    NativeRegion GetContentRegion() override;
    void Draw(Graphics& graphics) override;

    void OnPointerMove(HitArea area) override;
    void OnPointerUp(HitArea area) override;
    void Activate() override;
    void Deactivate() override;
    bool IsPinned() const override { return m_pinned; }

private:
    FRect Disc() const;
    FRect CloseButton() const;
    FRect PinButton() const;
    HitArea EdgeAt(POINT point);
    void Highlight(HitArea area);
    void StartCountdown();
    void OnTimeout();
    void DrawButton(Graphics& graphics, const FRect& place, bool lit, bool pin) const;

    float m_lit_alpha = 0.8f, m_quiet_alpha = 0.15f; // of its buttons
    HitArea m_lit = HitArea::Outside;
    std::string m_guid;
    bool m_pinned = true;
    float m_seconds = 1; // that it stays
    AnimationTimer m_timeout;
};

namespace Win
{
using TemporalPalette = Framework::TemporalPalette;
}

} // namespace Framework
