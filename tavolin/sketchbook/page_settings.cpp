#include "tavolin/sketchbook/page_settings.h"

#include "bristlon/shared/fixed_math.h"
#include "platform/toolbox/paths.h"

#include <algorithm>
#include <cmath>

namespace Drafton
{

namespace
{

constexpr float least_resolution = 50, largest_resolution = 600; // pixels per inch
constexpr float centimetres_per_inch = 2.54F;
constexpr float largest_side = 5100; // pixels
constexpr double one = 65536;

int16_t whole(int32_t fixed)
{
    return int16_t((int64_t(fixed) + 0x8000) >> 16);
}

void set_limits(Framework::FloatDataFormatter& format, float divisor, float least, float largest)
{
    constexpr int16_t decimals = 2;
    format.SetScale(divisor);
    format.SetMinimum(least / divisor);
    format.SetMaximum(largest / divisor);
    format.SetPrecision(divisor == 1 ? int16_t(0) : decimals);
}

bool is_taken(const std::wstring& path)
{
    std::error_code error;
    return std::filesystem::exists(to_path(path), error);
}

} // namespace

NewPageBookDialogData::NewPageBookDialogData(SketchbookSQLiteIO* book)
    : EventResponder("onSketchbookSaveLocation"),
      resolution_format("Dialog-New-Resolution-Format", &m_per_inch),
      resolution("Dialog-New-Resolution", to_fixed(default_page_resolution()), !book),
      resolution_unit("Dialog-New-ResUnit", 0, !book),
      size_format("Dialog-New-Dim-Format", &m_in_pixels),
      width("Dialog-New-Width", default_page_width() * 65536, !book),
      height("Dialog-New-Height", default_page_height() * 65536, !book),
      dimension_unit("Dialog-New-DimUnit", 0, !book),
      name("Dialog-New-Name", default_sketchbook_name(!book)),
      save_location("Dialog-New-SaveLocation", default_sketchbook_folder(), true),
      m_resolution_binding(this, &NewPageBookDialogData::ResolutionChanged),
      m_resolution_unit_binding(this, &NewPageBookDialogData::ResolutionUnitChanged),
      m_dimension_unit_binding(this, &NewPageBookDialogData::DimensionUnitChanged)
{
    if (book) {
        const BookParams& params = book->Params();
        resolution.SetValue(to_fixed(params.resolution));
        resolution_unit.SetValue(params.resolution_unit);
        width.SetValue(params.width * 65536);
        height.SetValue(params.height * 65536);
        dimension_unit.SetValue(params.dimension_unit);
    } else {
        ChooseFreeName();
    }
    set_limits(m_per_inch, 1, least_resolution, largest_resolution);
    set_limits(m_per_centimetre, centimetres_per_inch, least_resolution, largest_resolution);
    set_limits(m_in_pixels, 1, 1, largest_side);
    FollowResolution();
    ChooseFormats();
    resolution.AddListener(&m_resolution_binding, false);
    resolution_unit.AddListener(&m_resolution_unit_binding, false);
    dimension_unit.AddListener(&m_dimension_unit_binding, false);
}

BookParams NewPageBookDialogData::Params() const
{
    const auto side = [](const Fixed& length) { return std::max<int16_t>(whole(length.GetValue()), 1); };
    return {side(width), side(height), dimension_unit.GetValue(), std::max(resolution.GetValue() / one, 1.0),
            resolution_unit.GetValue()};
}

std::wstring NewPageBookDialogData::Path() const
{
    const std::wstring& extension = sketchbook_extension();
    std::wstring path = save_location.GetValue();
    if (!path.ends_with(L'/'))
        path += L'/';
    path += name.GetValue();
    return path.ends_with(extension) ? path : path + extension;
}

void NewPageBookDialogData::ChooseFreeName()
{
    constexpr int most_tests = 150;
    for (int test = 0; test < most_tests && is_taken(Path()); ++test)
        name.SetValue(default_sketchbook_name(true));
}

void NewPageBookDialogData::ChooseFormats()
{
    Framework::IDataFormatter* const sizes[] = {&m_in_pixels, &m_in_inches, &m_in_centimetres};
    Framework::IDataFormatter* const resolutions[] = {&m_per_inch, &m_per_centimetre};
    if (const int16_t unit = dimension_unit.GetValue(); unit >= 0 && unit < int(std::size(sizes)))
        size_format.SetValue(sizes[unit]);
    if (const int16_t unit = resolution_unit.GetValue(); unit >= 0 && unit < int(std::size(resolutions)))
        resolution_format.SetValue(resolutions[unit]);
}

void NewPageBookDialogData::FollowResolution()
{
    const auto per_inch = float(resolution.GetValue() / one);
    if (per_inch <= 0)
        return;
    set_limits(m_in_inches, per_inch, 1, largest_side);
    set_limits(m_in_centimetres, per_inch / centimetres_per_inch, 1, largest_side);
}

// Lengths stay as they are, and so the pixels change.
void NewPageBookDialogData::ResolutionChanged(DataBinding::IDataSource*)
{
    constexpr double least_difference = 0.0001;
    const double before = double(m_in_inches.GetScale()), now = resolution.GetValue() / one;
    FollowResolution();
    if (now > 0 && std::abs(now - before) > least_difference && size_format.GetValue() != &m_in_pixels)
        for (Fixed* const side : {&width, &height})
            side->SetValue(to_fixed(std::clamp(side->GetValue() / one * now / before, 1.0, double(largest_side))));
    size_format.NotifyChanged();
}

void NewPageBookDialogData::ResolutionUnitChanged(DataBinding::IDataSource*)
{
    ChooseFormats();
    size_format.NotifyChanged();
}

void NewPageBookDialogData::DimensionUnitChanged(DataBinding::IDataSource*)
{
    if (dimension_unit.GetValue() == 1 || dimension_unit.GetValue() == 2)
        resolution.NotifyChanged();
    ChooseFormats();
}

} // namespace Drafton
