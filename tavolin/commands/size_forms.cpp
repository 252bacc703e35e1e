#include "tavolin/commands/size_forms.h"

#include "bristlon/shared/fixed_math.h"
#include "tavolin/base/binding/source_registry.h"
#include "tavolin/base/content/application_defaults.h"
#include "tavolin/base/content/features.h"
#include "tavolin/base/dialogs/units.h"
#include "tavolin/colour/colour_sources.h"
#include "tavolin/commands/new_document_dialog.h"
#include "tavolin/commands/new_documents.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/documents.h"
#include "tavolin/framework/services/dialog.h"
#include "tavolin/layers/layer_margins.h"
#include "tavolin/transforms/canvas_size.h"
#include "tavolin/transforms/resize_dialog.h"

#include <algorithm>
#include <cmath>

using namespace Framework;
using DataBinding::DataSource;

namespace
{

constexpr double centimetres_per_inch = 2.54, usual_resolution = 72;
constexpr float least_resolution = 50, largest_resolution = 600; // pixels per inch

int32_t fixed(double value)
{
    return nearest_fixed(std::clamp(value, -32767.0, 32767.0));
}

double from_fixed(const DataSource<int32_t>& source)
{
    return source.GetValue() / 65536.0;
}

// Calls when one of the form's values changes, at first at once. Ends before the value.
class Follower : private DataBinding::IDataListener
{
public:
    Follower(DataBinding::IDataSource& source, std::function<void()> changed) : m_changed(std::move(changed))
    {
        source.AddListener(this, true);
    }

private:
    void OnDataChanged(DataBinding::IDataSource*) override { m_changed(); }

    const std::function<void()> m_changed;
};

void limit(FloatDataFormatter& formatter, float scale, float least, float most, int16_t decimals)
{
    formatter.SetScale(scale);
    formatter.SetMinimum(least / scale);
    formatter.SetMaximum(most / scale);
    formatter.SetPrecision(decimals);
}

// Pixels per inch or per centimetre (units 0 and 1).
struct ResolutionFormatters {
    explicit ResolutionFormatters(int16_t decimals)
    {
        limit(per_inch, 1, least_resolution, largest_resolution, decimals);
        limit(per_centimetre, float(centimetres_per_inch), least_resolution, largest_resolution, decimals);
    }
    IDataFormatter* For(int16_t unit) { return unit == 0 ? &per_inch : unit == 1 ? &per_centimetre : nullptr; }

    FloatDataFormatter per_inch, per_centimetre;
};

using FormatSource = DataSource<IDataFormatter*>;

void use(FormatSource& source, IDataFormatter* formatter)
{
    if (formatter)
        source.SetValue(formatter);
}

} // namespace

// --- Units

LengthFormatters::LengthFormatters(int16_t decimals)
{
    limit(m_pixels, 1, 1, longest, 0);
    m_inches.SetPrecision(decimals);
    m_centimetres.SetPrecision(decimals);
    SetResolution(usual_resolution);
}

void LengthFormatters::SetResolution(double pixels_per_inch)
{
    const double resolution = pixels_per_inch > 0 ? pixels_per_inch : usual_resolution;
    for (const auto& [formatter, scale] :
         {std::pair{&m_inches, resolution}, std::pair{&m_centimetres, resolution / centimetres_per_inch}}) {
        formatter->SetScale(float(scale));
        formatter->SetMinimum(float(1 / scale));
        formatter->SetMaximum(float(longest / scale));
    }
}

IDataFormatter* LengthFormatters::For(int16_t unit)
{
    IDataFormatter* const units[] = {&m_pixels, &m_inches, &m_centimetres};
    return unit >= 0 && unit < 3 ? units[unit] : nullptr;
}

// --- A new document

namespace
{

struct NewDocumentDialogData {
    explicit NewDocumentDialogData(const std::wstring& name) : name("Dialog-FileNew-Name", name) {}

    static float UsualResolution()
    {
        return ApplicationDefaults::Instance().GetFloat("Dialog-FileNew-Resolution-Default", 96);
    }

    ResolutionFormatters resolutions{1};
    LengthFormatters lengths{1};
    FormatSource resolution_format{"Dialog-FileNew-Resolution-Format", &resolutions.per_inch};
    DataSource<int16_t> resolution_unit{"Dialog-FileNew-ResUnit", 0, true};
    FormatSource length_format{"Dialog-FileNew-Dim-Format", lengths.For(0)};
    DataSource<float> width{"Dialog-FileNew-Width", 800, true};
    DataSource<float> height{"Dialog-FileNew-Height", 600, true};
    DataSource<int16_t> length_unit{"Dialog-FileNew-DimUnit", 0, true};
    DataSource<bool> landscape{"Dialog-FileNew-Orientation", true, true};
    DataSource<std::wstring> name;
    DataSource<float> resolution{"Dialog-FileNew-Resolution", UsualResolution(), true};

    Follower follow_resolution{resolution, [this] {
                                   lengths.SetResolution(resolution.GetValue());
                                   length_format.NotifyChanged(); // the same lengths read otherwise
                               }};
    Follower follow_resolution_unit{resolution_unit,
                                    [this] { use(resolution_format, resolutions.For(resolution_unit.GetValue())); }};
    Follower follow_length_unit{length_unit, [this] { use(length_format, lengths.For(length_unit.GetValue())); }};
};

} // namespace

bool run_file_new_dialog(NewDocumentSettings& settings, NewDocumentChoice& choice)
{
    NewDocumentDialogData data(choice.name);
    if (!run_dialog_layout(L"File New Dialog"))
        return false;
    const auto side = [](const DataSource<float>& source) {
        return int16_t(std::clamp(source.GetValue(), 1.0F, LengthFormatters::longest));
    };
    const bool landscape = data.landscape.GetValue();
    settings.width = side(landscape ? data.width : data.height);
    settings.height = side(landscape ? data.height : data.width);
    settings.resolution = std::clamp(data.resolution.GetValue(), least_resolution, largest_resolution);
    settings.width_unit = settings.height_unit = int16_t(std::clamp<int>(data.length_unit.GetValue(), 0, 2) + 1);
    settings.resolution_unit = int16_t(std::clamp<int>(data.resolution_unit.GetValue(), 0, 1) + 1);
    settings.movie = false;
    choice.paper = get_current_paper_color();
    choice.name = data.name.GetValue();
    return true;
}

// --- A canvas

namespace
{

struct CanvasSizeDialogData {
    explicit CanvasSizeDialogData(const canvas& document)
        : present_width("Dialog-CanvasSize-OriginalWidth", fixed(document.width)),
          present_height("Dialog-CanvasSize-OriginalHeight", fixed(document.height)),
          width("Dialog-CanvasSize-NewWidth", fixed(document.width)),
          height("Dialog-CanvasSize-NewHeight", fixed(document.height))
    {
        lengths.SetResolution(document.resolution);
    }

    PixelDataFormatter present;
    LengthFormatters lengths{2};
    FormatSource present_format{"Dialog-CanvasSize-Dim-Format-Original", &present};
    FormatSource format{"Dialog-CanvasSize-Dim-Format", lengths.For(0)};
    DataSource<int32_t> present_width, present_height;
    DataSource<int32_t> size{"Dialog-CanvasSize-NewSize", fixed(1)};
    DataSource<int32_t> width, height;
    DataSource<int16_t> unit{"Dialog-CanvasSize-DimUnit", 0};
    Follower follow_unit{unit, [this] { use(format, lengths.For(unit.GetValue())); }};
};

} // namespace

// What is new lies around the picture; an odd pixel at the right and at the bottom.
bool canvas_size_dialog(const canvas& document, CanvasMargins& margins)
{
    CanvasSizeDialogData data(document);
    if (!run_dialog_layout(L"Canvas Size"))
        return false;
    const int added_height = int(std::lround(from_fixed(data.height))) - document.height;
    const int added_width = int(std::lround(from_fixed(data.width))) - document.width;
    margins.top = added_height / 2;
    margins.bottom = added_height - margins.top;
    margins.left = added_width / 2;
    margins.right = added_width - margins.left;
    return true;
}

void ask_canvas_size()
{
    canvas* const document = current_document();
    CanvasMargins margins;
    if (!feature_enabled("SimpleCanvasSize"))
        canvas_size_command();
    else if (document && canvas_size_dialog(*document, margins) && margins != CanvasMargins{})
        apply_canvas_size(*document, margins);
}

// --- A picture

namespace
{

// The sides keep their proportion. While the pixels are kept, other lengths mean another resolution.
class ResampleDialogData
{
public:
    explicit ResampleDialogData(const canvas& document)
        : m_document(document),
          m_present_width("Dialog-Resample-OriginalWidth", fixed(document.width)),
          m_present_height("Dialog-Resample-OriginalHeight", fixed(document.height)),
          m_present_resolution("Dialog-Resample-OriginalResolution", fixed(Resolution()))
    {
        const float longest_side = float(std::max(document.width, document.height));
        const float most = 100 * LengthFormatters::longest / longest_side;
        for (const auto& [formatter, side] :
             {std::pair{&m_width_percent, document.width}, std::pair{&m_height_percent, document.height}}) {
            formatter->SetScale(float(side) / 100);
            formatter->SetMinimum(1);
            formatter->SetMaximum(most);
            formatter->SetPrecision(2);
        }
        const bool same_unit = document.width_unit == document.height_unit;
        const int16_t code = same_unit ? document.width_unit : default_document_unit();
        m_length_unit.SetValue(code == kPercent ? percent : code >= 1 && code <= 3 ? int16_t(code - 1) : int16_t(0));
        m_resolution_unit.SetValue(int16_t(std::clamp<int>(document.resolution_unit - 1, 0, 1)));
        StartAgain();
        m_ready = true;
    }

    double Resolution() const { return m_document.resolution > 0 ? double(m_document.resolution) : usual_resolution; }
    double Factor() const
    {
        const double area = double(m_document.width) * m_document.height;
        return m_keeps_pixels.GetValue() ? 1 : std::sqrt(Pixels(m_width) * Pixels(m_height) / area);
    }
    double NewResolution() const { return from_fixed(m_resolution); }
    void StoreUnits(canvas& document) const
    {
        if (m_length_unit.GetValue() != percent)
            document.width_unit = document.height_unit = int16_t(m_length_unit.GetValue() + 1);
        document.resolution_unit = int16_t(m_resolution_unit.GetValue() + 1);
    }

private:
    static constexpr int16_t percent = 3;

    static double Pixels(const DataSource<int32_t>& side) { return std::round(from_fixed(side)); }

    void StartAgain()
    {
        m_width.SetValue(fixed(m_document.width));
        m_height.SetValue(fixed(m_document.height));
        m_resolution.SetValue(fixed(Resolution()));
    }

    void ChooseUnit()
    {
        const int16_t unit = m_length_unit.GetValue();
        use(m_width_format, unit == percent ? &m_width_percent : m_lengths.For(unit));
        use(m_height_format, unit == percent ? &m_height_percent : m_lengths.For(unit));
    }

    void ChangeSide(const DataSource<int32_t>& side, int present, DataSource<int32_t>& other, int other_present)
    {
        const double typed = Pixels(side);
        if (!m_ready || typed <= 0 || (m_keeps_pixels.GetValue() && typed == present))
            return;
        m_ready = false;
        const int16_t unit = m_length_unit.GetValue();
        if (unit == 0 || unit == percent)
            m_keeps_pixels.SetValue(false);
        if (m_keeps_pixels.GetValue()) {
            const double changed = NewResolution() * present / typed;
            m_width.SetValue(fixed(m_document.width));
            m_height.SetValue(fixed(m_document.height));
            m_resolution.SetValue(fixed(std::clamp<double>(changed, least_resolution, largest_resolution)));
        } else {
            other.SetValue(fixed(std::round(typed * other_present / present)));
        }
        m_ready = true;
    }

    void KeepPixels()
    {
        if (!m_ready || !m_keeps_pixels.GetValue())
            return;
        m_ready = false;
        StartAgain();
        m_ready = true;
    }

    const canvas& m_document;
    bool m_ready = false; // changes are the painter's
    ResolutionFormatters m_resolutions{2};
    LengthFormatters m_lengths{2};
    FloatDataFormatter m_width_percent, m_height_percent;
    PixelDataFormatter m_present_size;
    DPIDataFormatter m_present_per_inch;

    FormatSource m_resolution_format{"Dialog-Resample-Resolution-Format", &m_resolutions.per_inch};
    DataSource<int32_t> m_resolution{"Dialog-Resample-Resolution", fixed(96), true};
    DataSource<int16_t> m_resolution_unit{"Dialog-Resample-ResUnit", 0, true};
    FormatSource m_width_format{"Dialog-Resample-Width-Format", m_lengths.For(0)};
    FormatSource m_height_format{"Dialog-Resample-Height-Format", m_lengths.For(0)};
    FormatSource m_present_size_format{"Dialog-Resample-OriginalSize-Format", &m_present_size};
    FormatSource m_present_resolution_format{"Dialog-Resample-OriginalResolution-Format", &m_present_per_inch};
    DataSource<int32_t> m_width{"Dialog-Resample-Width", fixed(800), true};
    DataSource<int32_t> m_height{"Dialog-Resample-Height", fixed(600), true};
    DataSource<int16_t> m_length_unit{"Dialog-Resample-DimUnit", 0, true};
    DataSource<bool> m_keeps_pixels{"Dialog-Resample-Constrain", false};
    DataSource<int32_t> m_present_width, m_present_height, m_present_resolution;

    Follower m_follow_resolution{m_resolution, [this] {
                                     m_lengths.SetResolution(NewResolution());
                                     m_width_format.NotifyChanged();
                                     m_height_format.NotifyChanged();
                                 }};
    Follower m_follow_resolution_unit{
        m_resolution_unit, [this] { use(m_resolution_format, m_resolutions.For(m_resolution_unit.GetValue())); }};
    Follower m_follow_unit{m_length_unit, [this] { ChooseUnit(); }};
    Follower m_follow_width{m_width, [this] { ChangeSide(m_width, m_document.width, m_height, m_document.height); }};
    Follower m_follow_height{m_height, [this] { ChangeSide(m_height, m_document.height, m_width, m_document.width); }};
    Follower m_follow_keeping{m_keeps_pixels, [this] { KeepPixels(); }};
};

} // namespace

void ask_image_size()
{
    if (!feature_enabled("ResampleDialog"))
        return resize_image_command();
    canvas* const document = current_document();
    if (!document || document->frame_of)
        return;
    double factor = 1, resolution = 0;
    {
        ResampleDialogData data(*document);
        if (!run_dialog_layout(L"Resample Dialog"))
            return;
        data.StoreUnits(*document);
        factor = data.Factor();
        resolution = data.NewResolution();
    }
    apply_image_size(*document, factor, float(resolution));
}
