#pragma once

#include "tavolin/base/binding/data_source.h"

#include <string>

// Between a field of the interface and the named value that it is bound to: how the value reads, which characters may
// be typed, what a typed text means, and steps up and down. Sources of the type int32_t hold 16.16 numbers. A source of
// a type that a formatter does not know stays as it is.
namespace Framework
{

using DataBinding::IDataSource;

// The element that asks; most formatters need nothing from it.
class IFormatHost
{
public:
    virtual ~IFormatHost() = default;
};

class IPathDataFormatterHost : public IFormatHost
{
public:
    virtual bool FitsText(const std::wstring& text) const = 0;
    virtual bool ShortensPath() const = 0;
};

class IDataFormatter
{
public:
    virtual ~IDataFormatter() = default;
    virtual std::wstring Format(IDataSource& source, const IFormatHost* host = nullptr) = 0;
    virtual void Parse(const std::wstring& text, IDataSource& source) = 0;
};

class IMaskedEditDataFilter
{
public:
    virtual ~IMaskedEditDataFilter() = default;
    virtual bool IsCharAllowed(wchar_t character) const = 0;
};

// Numbers within limits. Both limits are 0 until somebody sets them, and then everything typed becomes 0.
class MaskedEditDataFormatter : public IMaskedEditDataFilter, public IDataFormatter
{
public:
    void SetMaximum(float value) { m_maximum = value; }
    void SetMinimum(float value) { m_minimum = value; }
    void SetStep(float value) { m_step = value; }
    void SetPrecision(int16_t decimals) { m_precision = decimals; }
    void SetScale(float scale) { m_scale = scale; } // what is shown is divided by it; percent and degrees ignore it
    float GetScale() const { return m_scale; }
    float Minimum() const { return m_minimum; } // of what is shown
    float Maximum() const { return m_maximum; }

    // 16.16 sources only.
    void Increment(IDataSource& source) { Step(source, true); }
    void Decrement(IDataSource& source) { Step(source, false); }

protected:
    virtual void Step(IDataSource& source, bool up) const;
    float Stepped(float value, bool up) const;
    float Limited(float value) const;
    int Precision() const;

private:
    float m_scale = 1;
    float m_maximum = 0;
    float m_minimum = 0;
    float m_step = 1;
    int16_t m_precision = 1;
};

// Shown as it is stored.
class FloatDataFormatter : public MaskedEditDataFormatter
{
public:
    bool IsCharAllowed(wchar_t character) const override;
    std::wstring Format(IDataSource& source, const IFormatHost* host) override;
    void Parse(const std::wstring& text, IDataSource& source) override;

protected:
    void Step(IDataSource& source, bool up) const override;
    void Store(float shown, IDataSource& source) const;
};

class UnsignedIntegerDataFormatter : public FloatDataFormatter
{
public:
    UnsignedIntegerDataFormatter() { SetPrecision(0); }
    bool IsCharAllowed(wchar_t character) const override;
};

// With the unit behind the number, and punctuated as the user is used to.
class MeasureDataFormatter : public UnsignedIntegerDataFormatter
{
public:
    explicit MeasureDataFormatter(const wchar_t* unit) : m_unit(unit) {}
    std::wstring Format(IDataSource& source, const IFormatHost* host) override;
    void Parse(const std::wstring& text, IDataSource& source) override;

private:
    const wchar_t* const m_unit; // key of the texts
};

class PixelDataFormatter : public MeasureDataFormatter
{
public:
    PixelDataFormatter() : MeasureDataFormatter(L"Pixels") {}
};

class DPIDataFormatter : public MeasureDataFormatter
{
public:
    DPIDataFormatter() : MeasureDataFormatter(L"DPI") {}
};

// Holds the natural logarithm of what it shows.
class ExpDataFormatter : public MaskedEditDataFormatter
{
public:
    bool IsCharAllowed(wchar_t character) const override;
    std::wstring Format(IDataSource& source, const IFormatHost* host) override;
    void Parse(const std::wstring& text, IDataSource& source) override;
};

class PercentDataFormatter : public MaskedEditDataFormatter
{
public:
    bool IsCharAllowed(wchar_t character) const override;
    std::wstring Format(IDataSource& source, const IFormatHost* host) override;
    void Parse(const std::wstring& text, IDataSource& source) override;
};

// Holds radians.
class DegreeDataFormatter : public MaskedEditDataFormatter
{
public:
    bool IsCharAllowed(wchar_t character) const override;
    std::wstring Format(IDataSource& source, const IFormatHost* host) override;
    void Parse(const std::wstring& text, IDataSource& source) override;
};

class StringDataFormatter : public IDataFormatter
{
public:
    std::wstring Format(IDataSource& source, const IFormatHost* host) override;
    void Parse(const std::wstring& text, IDataSource& source) override;
};

// Names that may become files.
class PresetDataFormatter : public StringDataFormatter, public IMaskedEditDataFilter
{
public:
    bool IsCharAllowed(wchar_t character) const override;
};

// Shows the end of a path that is too long. Typing does not change the path.
class PathDataFormatter : public IMaskedEditDataFilter, public IDataFormatter
{
public:
    bool IsCharAllowed(wchar_t character) const override;
    std::wstring Format(IDataSource& source, const IFormatHost* host) override;
    void Parse(const std::wstring& text, IDataSource& source) override;

private:
    std::wstring m_path;
    bool m_clipped = false; // of the last Format
};

// The presets of the dialog for new documents: a bool that says landscape, and a resolution.
class OrientationDataFormatter : public IDataFormatter
{
public:
    std::wstring Format(IDataSource& source, const IFormatHost* host) override;
    void Parse(const std::wstring& text, IDataSource& source) override;
};

class ResolutionDataFormatter : public IDataFormatter
{
public:
    std::wstring Format(IDataSource& source, const IFormatHost* host) override;
    void Parse(const std::wstring& text, IDataSource& source) override;
};

} // namespace Framework
