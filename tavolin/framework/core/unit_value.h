#pragma once

#include <cstdint>
#include <string>
#include <type_traits>

// Lengths as layouts write them: "12", "12px", "5 mm", "30%aw", or "minimum: 100; value: 30%aw;". What they give is
// pixels of the screen: "px" and plain numbers grow with the interface's scale.
namespace Utility
{

// A length that was not given.
constexpr int32_t kUnset = INT32_MIN;

enum class UnitKind {
    Pixels,
    Centimetres,
    Millimetres,
    Inches,
    LayoutUnits,
    ScreenWidth, // percent
    ScreenHeight,
    MainWindowWidth,
    MainWindowHeight,
};

UnitKind classify_unit_text(const std::wstring& text);
int32_t evaluate_unit_text(const std::wstring& text); // kUnset for a text that doesn't begin with a number
float evaluate_unit_text_exactly(const std::wstring& text);

// The text of "key", which ends with ":", up to the next ";", trimmed. Empty when there is no such field.
std::wstring field_text(const std::wstring& text, const std::wstring& key);
std::string field_text(const std::string& text, const std::string& key);

// A length and the least that it may be. Texts relative to the main window are evaluated at every read, so such a
// length follows the window and keeps doing so whatever is stored into it.
template <class T>
class UnitValue
{
public:
    UnitValue() = default;
    explicit UnitValue(T value) { Set(value); }
    static UnitValue FromText(const std::wstring& text);

    T Get() const
    {
        const T value = m_value.Get(), minimum = m_minimum.Get();
        return value < minimum ? minimum : value;
    }
    bool IsSet() const { return Get() != T(kUnset); }
    bool FollowsMainWindow() const { return !m_value.followed.empty() || !m_minimum.followed.empty(); }
    T GetOr(T otherwise) const { return IsSet() ? Get() : otherwise; }
    T GetMinimum() const { return m_minimum.Get(); } // kUnset: none
    void Set(T value) { m_value.number = value; }
    void SetFromText(const std::wstring& text) { m_value.SetFromText(text); }
    void SetMinimumFromText(const std::wstring& text) { m_minimum.SetFromText(text); }
    friend bool operator==(const UnitValue&, const UnitValue&) = default;

private:
    struct Part {
        T number = T(kUnset);
        std::wstring followed; // empty: the number holds
        friend bool operator==(const Part&, const Part&) = default;

        T Get() const { return followed.empty() ? number : Evaluate(followed); }
        void SetFromText(const std::wstring& text);
        static T Evaluate(const std::wstring& text)
        {
            if constexpr (std::is_floating_point_v<T>)
                return evaluate_unit_text_exactly(text);
            else
                return evaluate_unit_text(text);
        }
    };
    Part m_value, m_minimum;
};

template <class T>
void UnitValue<T>::Part::SetFromText(const std::wstring& text)
{
    const UnitKind kind = classify_unit_text(text);
    if (followed.empty() && (kind == UnitKind::MainWindowWidth || kind == UnitKind::MainWindowHeight))
        followed = text;
    else
        number = Evaluate(text);
}

template <class T>
UnitValue<T> UnitValue<T>::FromText(const std::wstring& text)
{
    UnitValue value;
    const std::wstring minimum = field_text(text, L"minimum:");
    if (minimum.empty()) {
        if (!text.empty())
            value.SetFromText(text);
        return value;
    }
    value.SetMinimumFromText(minimum);
    if (const std::wstring wanted = field_text(text, L"value:"); !wanted.empty())
        value.SetFromText(wanted);
    return value;
}

// Two lengths; either may be unset. As text "7", or "x: 7px; y: 9px;" at scale 1.
struct Size {
    int32_t x = kUnset, y = kUnset;

    static Size FromText(const std::wstring& text);
    std::wstring ToText() const;
    friend bool operator==(const Size&, const Size&) = default;
};

// The "indent" and "spacing" of elements: "default" and "true" are the layout unit times the factor.
Size parse_extent_pair(const std::string& text, double factor);

// Where a text stands in its element, and what becomes of it when it is too long: one bit of each group.
struct TextAlignment {
    enum Bits : uint32_t {
        Left = 1,
        Right = 2,
        HorizontalCentre = 4,
        Truncate = 8,
        Ellipsis = 0x10,
        Wrap = 0x20,
        Fit = 0x40,
        Scale = 0x80,
        Top = 0x100,
        Bottom = 0x200,
        VerticalCentre = 0x400,
    };
    uint32_t bits = 0;

    static TextAlignment FromText(const std::wstring& text);
    std::wstring ToText() const;
    void Merge(TextAlignment other); // its groups replace these
    bool Has(Bits bit) const { return bits & bit; }
    friend bool operator==(const TextAlignment&, const TextAlignment&) = default;
};

// A place in the client area of an element's parent.
struct Bounds {
    int32_t x = 0, y = 0, width = 0, height = 0;
    friend bool operator==(const Bounds&, const Bounds&) = default;
};

void inflate_rect_centered(Bounds& bounds, int32_t dx, int32_t dy);

} // namespace Utility
