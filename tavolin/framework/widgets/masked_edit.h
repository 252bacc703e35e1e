#pragma once

#include "tavolin/base/binding/events.h"
#include "tavolin/framework/data/formatter_object.h"
#include "tavolin/framework/widgets/hosted_control.h"

#include <optional>
#include <string>

// A field of one line that shows a value through a formatter, takes only characters that the formatter allows, and
// steps numbers with the arrow keys. What was typed counts with Return or when the keys go elsewhere; a "live" field
// follows every key.
namespace Framework
{

class MaskedEdit : public HostedControl,
                   public FormatterObject,
                   public IPathDataFormatterHost,
                   public DataBinding::IEventSender
{
public:
    // Comes with the changed event as a pointer.
    struct ChangedArguments {
        std::wstring text;
    };

    explicit MaskedEdit(Object* parent);

    void CreateWithBounds(const Utility::Bounds& place); // for elements that build their own parts
    void SetValueRange(float minimum, float maximum);
    void SetValuePrecision(int digits);
    void SetValueStep(float step);

    void LoadAttributes(AttributeMap& attributes) override;
    void BindDataSource() override;
    void FinishLoading() override;
    void OnDataChanged(DataBinding::IDataSource* source) override;
    void SetBounds(int32_t x, int32_t y, int32_t width, int32_t height) override;
    bool HasCaption() const override { return true; }
    Utility::Size GetCaptionExtent() override;
    int32_t GetNormalWidth() override;
    int32_t GetNormalHeight() override;

    std::wstring GetText();
    void SetText(const std::wstring& text);
    void Commit();    // what was typed, if it says anything else than what was shown
    void ShowValue(); // what was typed is forgotten
    bool StepUp();    // false: it is not for numbers
    bool StepDown();
    DataBinding::Event& ChangedEvent() { return m_changed; }
    DataBinding::Event& LeftEvent() { return m_left; } // the keys go elsewhere

    bool FitsText(const std::wstring& text) const override;
    bool ShortensPath() const override { return m_clip_path; }

protected:
    bool HandleMessage(HWND window, UINT message, WPARAM w, LPARAM l, LRESULT& result) override;
    bool HandleHostMessage(UINT message, WPARAM w, LPARAM l, LRESULT& result) override;

private:
    bool IsAllowed(wchar_t character) const;
    std::wstring WithoutRefused(std::wstring text) const;
    void TellChanged();
    void Store();
    bool Step(void (MaskedEditDataFormatter::*step)(IDataSource& source));

    DataBinding::Event m_changed, m_left;
    bool m_read_only = false, m_clip_path = false, m_live = false, m_dark = false;
    Utility::UnitValue<float> m_font_size{0};
    std::wstring m_shown; // what the value read as
    bool m_storing = false;
};

namespace Win
{
using MaskedEdit = Framework::MaskedEdit;
}

} // namespace Framework
