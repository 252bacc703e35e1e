#pragma once

#include "platform/drawing/graphics.h"
#include "tavolin/framework/core/object.h"
#include "tavolin/framework/drawing/drawing_traits.h"
#include "tavolin/framework/palettes/fade.h"

#include <memory>
#include <string>

namespace Framework
{

class CustomWindow;

// What lies at a place of a window that draws its own frame.
enum class HitArea {
    Outside = -1,
    Caption = 0,
    Left = 1,
    Bottom = 2,
    Top = 3,
    Right = 4,
    TopLeft = 5,
    BottomLeft = 6,
    TopRight = 7,
    BottomRight = 8,
    Close = 9,
    Shadow = 10,
    Body = 11,
    Pin = 12,
};

// How a custom window looks and behaves: its sizes, its frame, and how it comes, fades and goes. Places count from the
// window's corner.
class CustomType
{
public:
    explicit CustomType(CustomWindow& window);
    virtual ~CustomType();
    CustomType(const CustomType&) = delete;
    CustomType& operator=(const CustomType&) = delete;

    virtual void LoadAttributes(AttributeMap& attributes);
    Utility::IDrawingTraits* GetTraits() { return &m_traits; } // for what stands inside

    // --- Sizes, from the screen's
    virtual void RecomputeSizes(); // the screen or the main window has another size
    virtual Utility::Size GetDefaultSize() const { return m_default; }
    Utility::Size GetMaximumSize() const { return m_maximum; }
    Utility::Size GetMinimumSize() const { return m_minimum; }

    // --- Its look
    virtual HitArea HitTest(POINT point) = 0;
    virtual Utility::Bounds GetFrameRect() = 0;
    virtual Utility::Bounds GetContentRect() = 0;
    virtual NativeRegion GetContentRegion() = 0; // where the elements inside are seen
    virtual void Draw(Graphics& graphics) = 0;
    virtual void SizeChanged() {}

    // --- Its life
    virtual void OnPointerMove(HitArea) {}
    virtual void OnPointerUp(HitArea) {}
    void ShowAnimated(); // unless it is pinned, at the pointer
    void HideAnimated();
    void SetBrushMode(bool hidden_by_brush) { m_brush_mode = hidden_by_brush; }
    virtual void Activate();
    virtual void Deactivate();
    void SetMinimumAlpha(float alpha);
    bool IsActive() const { return m_active; }
    virtual bool IsPinned() const { return true; }

protected:
    struct Scales {
        float usual, most, least; // of the main monitor
    };
    void SetScales(const Scales& scales) { m_scales = scales; }
    const Scales& GetScales() const { return m_scales; }
    int32_t Limited(int32_t length) const;
    CustomWindow& GetWindow() const { return m_window; }

    Utility::Size m_default{0, 0}, m_maximum{0, 0}, m_minimum{0, 0};

private:
    bool Step(float alpha);
    void End(float alpha);

    CustomWindow& m_window;
    Utility::DrawingTraits m_traits;
    Scales m_scales{0.25f, 0.5f, 0.15f};
    int32_t m_limit_maximum = Utility::kUnset, m_limit_minimum = Utility::kUnset;
    float m_maximum_alpha = 0.75f, m_minimum_alpha = 0.375f;
    struct {
        float show = 0.25f, hide = 0.25f, brush_over_hide = 0.1f, brush_up_show = 1.5f, activate = 0.25f,
              deactivate = 0.25f;
    } m_seconds;
    bool m_active = false;
    bool m_brush_mode = false;
    AnimationTimer m_fade;
};

class ITypeCreator
{
public:
    virtual ~ITypeCreator() = default;
    virtual std::unique_ptr<CustomType> Create(CustomWindow& window) = 0;
};

template <class T>
class TypeCreator : public ITypeCreator
{
public:
    std::unique_ptr<CustomType> Create(CustomWindow& window) override { return std::make_unique<T>(window); }
};

void RegisterTypeCreator(const std::string& name, ITypeCreator* creator); // lasts as long as the program
std::unique_ptr<CustomType> create_custom_type(const std::string& name, CustomWindow& window); // null: no such type

// "key: 0.5" within a text of several.
void read_number_after(const std::string& text, const std::string& key, float& number);
void read_number(const std::string& text, float& number);

} // namespace Framework
