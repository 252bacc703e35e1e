#include "tavolin/framework/data/formatter_object.h"

#include "tavolin/framework/core/object.h"

#include <charconv>
#include <limits>
#include <optional>

namespace Framework
{

namespace
{

template <class Formatter>
std::unique_ptr<IDataFormatter> make()
{
    return std::make_unique<Formatter>();
}

constexpr struct {
    const char* format;
    std::unique_ptr<IDataFormatter> (*make)();
} formats[] = {
    {"percent", make<PercentDataFormatter>}, {"log", make<ExpDataFormatter>},   {"float", make<FloatDataFormatter>},
    {"degrees", make<DegreeDataFormatter>},  {"path", make<PathDataFormatter>}, {"preset", make<PresetDataFormatter>},
};

std::unique_ptr<IDataFormatter> make_formatter(const std::string& format)
{
    for (const auto& known : formats)
        if (format == known.format)
            return known.make();
    return make<StringDataFormatter>();
}

std::optional<float> number_in(const std::string& text)
{
    float number = 0;
    const auto read = std::from_chars(text.data(), text.data() + text.size(), number);
    return read.ec == std::errc() ? std::optional(number) : std::nullopt;
}

} // namespace

void FormatterObject::LoadFormatAttributes(const AttributeMap& attributes)
{
    m_source_name = attribute_text(attributes, "format-source");
    m_own = make_formatter(attribute_text(attributes, "format"));
    auto* const numbers = dynamic_cast<MaskedEditDataFormatter*>(m_own.get());
    if (!numbers)
        return;
    constexpr float most = std::numeric_limits<float>::max();
    numbers->SetMinimum(number_in(attribute_text(attributes, "min")).value_or(-most));
    numbers->SetMaximum(number_in(attribute_text(attributes, "max")).value_or(most));
    if (const std::optional<float> step = number_in(attribute_text(attributes, "step")))
        numbers->SetStep(*step);
    if (const std::optional<float> scale = number_in(attribute_text(attributes, "scale")); scale && *scale != 0)
        numbers->SetScale(*scale);
    if (const std::optional<float> precision = number_in(attribute_text(attributes, "precision")))
        numbers->SetPrecision(int16_t(std::clamp(*precision, 0.0F, 9.0F)));
}

void FormatterObject::BindFormatter(std::function<void()> changed)
{
    m_changed = std::move(changed);
    if (!m_own)
        m_own = make_formatter({});
    SetFormatSource(m_source_name);
}

void FormatterObject::SetFormatSource(const std::string& name)
{
    m_source_name = name;
    if (name.empty()) {
        m_source.Unbind();
        m_changed();
    } else {
        m_source.Bind(name, [this](IDataSource*) { m_changed(); });
    }
}

IDataFormatter* FormatterObject::GetFormatter() const
{
    return m_source_name.empty() ? m_own.get() : m_source.GetValue();
}

MaskedEditDataFormatter* FormatterObject::GetNumberFormatter() const
{
    return dynamic_cast<MaskedEditDataFormatter*>(GetFormatter());
}

std::wstring FormatterObject::Format(IDataSource& source, const IFormatHost* host) const
{
    IDataFormatter* const formatter = GetFormatter();
    return formatter ? formatter->Format(source, host) : std::wstring();
}

void FormatterObject::Parse(const std::wstring& text, IDataSource& source) const
{
    if (IDataFormatter* const formatter = GetFormatter())
        formatter->Parse(text, source);
}

} // namespace Framework
