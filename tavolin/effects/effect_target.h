#pragma once

#include "tavolin/document/mask_values.h"
#include "tavolin/effects/effect_surface.h"

#include <atomic>
#include <optional>

struct canvas;
struct picture;

// What an effect changes in the current document. Effects themselves know surfaces only.
class EffectTarget
{
public:
    // Layers that are no pixels are made so; the painter may refuse. Nothing: there is nothing to change.
    static std::optional<EffectTarget> Find();

    // A part of the document's own pixels or of a painted layer, whatever is edited or selected.
    EffectTarget(canvas& document, picture& pixels, const Rect& area);

    canvas& Document() const { return *m_document; }
    picture& Pixels() const { return *m_pixels; }
    const Rect& Area() const { return m_area; }
    Rect Whole() const;
    Point Origin() const; // of these places in the document
    bool HasColours() const { return m_plane == Plane::Canvas || m_plane == Plane::Layer; } // else values, as greys

    bool HoldsPaint() const; // false: a layer that is clear here, as far as it is selected

    bool HasTransparency() const { return m_plane == Plane::Layer; }

    EffectTarget CanvasBelow() const; // the document's own pixels under the area, with the same selection

    // For effects whose colours spread: the area with the pixels around it that they can reach, where a layer is clear
    // and nothing is selected.
    Rect AreaWithRoom(const Rect& spread) const;
    void MakeRoom(const Rect& spread); // takes them into the area

    void Read(int v, int h, std::span<uint32_t> pixels) const;
    // As they can be written: gives back what has to stay, such as what is not selected.
    void Merge(int v, int h, std::span<uint32_t> pixels) const;
    void Write(int v, int h, std::span<uint32_t> pixels) const;        // merged
    void ReadUnselected(int v, int h, std::span<uint8_t> parts) const; // 255: not selected

    void PrepareUndo(int16_t name_id) const;
    Rect TakeChange() const; // its layer follows its new pixels; answers what looks different in the document
    void ShowChange() const; // while a dialog goes on changing it

private:
    enum class Plane { Canvas, Layer, Transparency, Mask };

    EffectTarget(canvas& document, picture& pixels, Plane plane);
    void KeepTransparencyOfPart(int v, int h, std::span<uint32_t> pixels) const;
    void MergePart(int v, int h, std::span<uint32_t> pixels) const;
    void WritePart(int v, int h, std::span<uint32_t> pixels) const;

    canvas* m_document;
    picture* m_pixels;
    Plane m_plane;
    MaskValues m_mask;
    Rect m_area = {};
    bool m_merges = false;     // parts of the area are not selected, or partly
    bool m_keeps_transparency; // as the painter wants it for layers
};

// The target as effects see it. Its progress goes to the dialog that is open.
class TargetSurface : public EffectSurface
{
public:
    explicit TargetSurface(const EffectTarget& target)
        : EffectSurface(&target.Document(), target.Area(), target.Whole(), target.Origin()), m_target(target)
    {
    }

    void Read(int v, int h, std::span<uint32_t> pixels) const override { m_target.Read(v, h, pixels); }
    void Write(int v, int h, std::span<uint32_t> pixels) override;
    bool Progress(float fraction) override;
    bool IsPreview() const override { return false; }
    bool HasTransparency() const override { return m_target.HasTransparency(); }
    EffectSurface* Relief() override;

    bool IsAsItWas() const { return m_is_written && !m_has_changed; } // whatever was written

private:
    const EffectTarget& m_target;
    std::atomic<bool> m_is_written = false, m_has_changed = false;
    float m_progress = 0; // work in several steps may begin anew; the painter does not see it go back
    std::unique_ptr<EffectSurface> m_relief;
};
