#include "tavolin/brushes/creator/samples_palette.h"

#include "nxcore/strings/wide_string.h"
#include "platform/drawing/theme.h"
#include "platform/windows/messages.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/brushes/brush_images.h"
#include "tavolin/brushes/brush_selection.h"
#include "tavolin/brushes/captured_dab.h"
#include "tavolin/brushes/creator/sample_brushes.h"
#include "tavolin/brushes/variant_files.h"
#include "tavolin/engine/engine_state.h"
#include "tavolin/engine/stroke_state.h"
#include "tavolin/interface/button_item.h"
#include "tavolin/interface/choice_item.h"
#include "tavolin/interface/drop_down_list.h"
#include "tavolin/interface/slider_item.h"
#include "tavolin/upcalls/current_tool.h"

#include <algorithm>
#include <utility>

namespace
{

constexpr int margin = 10, gap = 8, page_height = 36, control_height = 36, cell_height = 46;
constexpr int columns = 2, rows = 5, sample_count = columns * rows;

std::wstring creator_text(const wchar_t* key)
{
    return StringTable::Instance().Lookup(L"Brush Creator", key);
}

class SampleItem : public PaletteItem
{
public:
    SampleItem(BrushSamplesPalette& samples, int place) : m_samples(samples), m_place(place) {}

    void Draw(Graphics& graphics) override
    {
        const RECT& cell = Place();
        const int edge = theme::scaled(1);
        const auto picture =
            m_samples.PictureOf(m_place, cell.right - cell.left - 2 * edge, cell.bottom - cell.top - 2 * edge);
        if (picture)
            graphics.DrawBitmap(*picture, float(cell.left + edge), float(cell.top + edge));
        const bool is_chosen = m_samples.IsChosen(m_place);
        graphics.FrameRect(cell, is_chosen ? theme::accent : theme::border, is_chosen ? 2 * edge : edge);
    }
    void Click(const EventRecord&) override { m_samples.Choose(m_place); }
    std::wstring HelpText() const override { return creator_text(m_place ? L"Sample" : L"First Sample"); }

private:
    BrushSamplesPalette& m_samples;
    const int m_place;
};

class StrengthSlider : public SliderItem
{
public:
    explicit StrengthSlider(BrushSamplesPalette& samples)
        : SliderItem(creator_text(L"Strength"), kNoObjectId), m_samples(samples)
    {
    }

protected:
    NumberScale Scale() const override { return {0.01f, 1}; }
    float Number() const override { return m_samples.Strength(); }
    void Change(float number) override { m_samples.SetStrength(number); }
    void Finish() override { m_samples.Vary(); }

private:
    BrushSamplesPalette& m_samples;
};

// One end of the steps: a brush of the category in use.
class EndField : public CDropDownListControl
{
public:
    EndField(BrushSamplesPalette& samples, bool second) : m_samples(samples), m_second(second) {}
    std::wstring HelpText() const override { return creator_text(m_second ? L"To" : L"From"); }

protected:
    CellInfo CurrentCell() const override
    {
        return m_current.name.empty() ? CellInfo{{}, HelpText(), nullptr, nullptr} : m_current;
    }
    std::vector<CellInfo> Cells() const override
    {
        std::vector<CellInfo> cells;
        for (const BrushListItem& item : current_brush_variants())
            cells.push_back({item.name, utf8_to_w(item.label),
                             brush_picture(variant_preview(BrushCalled(item.name), VariantFile::DabPreview)), nullptr});
        return cells;
    }
    void SelectionChanged(const CellInfo& chosen) override
    {
        if (!m_samples.SetEnd(m_second, BrushCalled(chosen.name)))
            return;
        m_current = chosen;
        Redraw(false);
    }

private:
    static BrushName BrushCalled(const std::string& name)
    {
        return {current_brush().library, current_brush().category, name};
    }

    BrushSamplesPalette& m_samples;
    const bool m_second;
    CellInfo m_current;
};

BrushSamplesPalette* the_palette = nullptr; // for its timer

bool shows_a_mark(const NativeBitmap& picture)
{
    const uint32_t* const pixels = picture.Row(0);
    const uint32_t* const end = pixels + picture.Width() * picture.Height();
    return std::any_of(pixels, end, [&](uint32_t pixel) { return pixel != *pixels; });
}

} // namespace

BrushSamplesPalette::BrushSamplesPalette() : m_listener(listen_to_brush_selection([this] { FollowBrush(); }))
{
    m_pages = Add(std::make_unique<ChoiceItem>(
        creator_text(L"Kind"),
        std::vector<ChoiceItem::Choice>{{Chance, creator_text(L"Chance")}, {Between, creator_text(L"Between")}},
        ChoiceItem::Source{[this] { return int16_t(m_page); }, [this](int16_t value) { ShowPage(Page(value)); }}));
    m_strength_slider = Add(std::make_unique<StrengthSlider>(*this));
    m_vary_button =
        Add(std::make_unique<ButtonItem>("Reset", creator_text(L"Vary"), [this](const EventRecord&) { Vary(); }));
    for (const bool second : {false, true})
        m_end_fields[second] = Add(std::make_unique<EndField>(*this, second));
    for (int place = 0; place < sample_count; ++place)
        m_cells.push_back(Add(std::make_unique<SampleItem>(*this, place)));
    m_ends[0] = m_ends[1] = BrushInUse();
    the_palette = this;
    FollowBrush();
}

BrushSamplesPalette::~BrushSamplesPalette()
{
    stop_listening_to_brush_selection(m_listener);
    the_palette = nullptr;
    if (m_timer)
        KillTimer(nullptr, m_timer);
}

BrushSamplesPalette::Brush BrushSamplesPalette::BrushInUse()
{
    return {current_brush(), current_variant()};
}

// Another brush was chosen; one of these samples is still the same brush.
void BrushSamplesPalette::FollowBrush()
{
    const std::string name = current_brush().category + "/" + current_brush().variant;
    if (std::exchange(m_brush_name, name) != name && m_page == Chance)
        Vary();
}

void BrushSamplesPalette::ShowPage(Page wanted)
{
    if (std::exchange(m_page, wanted) == wanted)
        return;
    wanted == Chance ? Vary() : MakeSteps();
    Rearrange();
}

void BrushSamplesPalette::Vary()
{
    m_samples.assign(1, {BrushInUse(), nullptr});
    while (int(m_samples.size()) < sample_count)
        m_samples.push_back({AnotherByChance(), nullptr});
    ShowSamples();
}

BrushSamplesPalette::Brush BrushSamplesPalette::AnotherByChance()
{
    const Brush& first = m_samples.front().brush;
    return {first.name, brush_by_chance(first.variant, m_strength, m_chance)};
}

bool BrushSamplesPalette::SetEnd(bool second, const BrushName& name)
{
    if (!read_variant_definition(name, m_ends[second].variant))
        return false;
    m_ends[second].name = name;
    MakeSteps();
    return true;
}

void BrushSamplesPalette::MakeSteps()
{
    m_samples.clear();
    for (int step = 0; step < sample_count; ++step) {
        const float part = float(step) / (sample_count - 1);
        m_samples.push_back(
            {{m_ends[is_nearer_to_second(part)].name, brush_between(m_ends[0].variant, m_ends[1].variant, part)},
             nullptr});
    }
    ShowSamples();
}

void BrushSamplesPalette::ShowSamples()
{
    m_chosen = m_page == Chance ? 0 : -1;
    for (PaletteItem* const cell : m_cells)
        cell->Redraw(false);
}

std::shared_ptr<const NativeBitmap> BrushSamplesPalette::PictureOf(int place, int width, int height)
{
    if (place >= int(m_samples.size()) || width <= 0 || height <= 0)
        return nullptr;
    const Sample& sample = m_samples[size_t(place)];
    if (sample.picture && sample.picture->Width() == width)
        return sample.picture;
    m_cell_size = {width, height};
    if (!m_timer)
        m_timer = SetTimer(nullptr, 0, 1, [](HWND, UINT, uintptr_t, uint32_t) {
            if (the_palette)
                the_palette->MakeNextPicture();
        });
    return nullptr;
}

std::shared_ptr<const NativeBitmap> BrushSamplesPalette::PaintedBy(const Brush& brush) const
{
    const DabLoan dab(brush.variant, brush.name);
    const BrushImage sample = render_sample(brush.variant, m_cell_size.cx, m_cell_size.cy);
    if (sample.pixels.empty())
        return nullptr;
    auto picture = std::make_shared<NativeBitmap>(sample.width, sample.height);
    std::ranges::transform(sample.pixels, picture->Row(0), [](uint32_t pixel) { return 0xFF000000 | pixel; });
    return picture;
}

void BrushSamplesPalette::MakePicture(int place)
{
    constexpr int most_tries = 6;
    Sample& sample = m_samples[size_t(place)];
    for (int tries = 0; tries < most_tries; ++tries) {
        sample.picture = PaintedBy(sample.brush);
        if (!sample.picture || place == 0 || m_page == Between || shows_a_mark(*sample.picture))
            break;
        sample = {AnotherByChance(), nullptr};
    }
    sample.was_tried = true;
}

void BrushSamplesPalette::MakeNextPicture()
{
    const auto is_missing = [this](const Sample& sample) {
        return !sample.was_tried || (sample.picture && sample.picture->Width() != m_cell_size.cx);
    };
    const auto missing = std::ranges::find_if(m_samples, is_missing);
    if (missing == m_samples.end() || !IsShown()) {
        KillTimer(nullptr, std::exchange(m_timer, 0));
        return;
    }
    if (stroke_state().active)
        return; // its engine is the same
    const auto place = size_t(missing - m_samples.begin());
    MakePicture(int(place));
    m_cells[place]->Redraw(false);
}

void BrushSamplesPalette::Choose(int place)
{
    if (place >= int(m_samples.size()))
        return;
    const Brush brush = m_samples[size_t(place)].brush; // listeners may make others
    if (!(brush.name == current_brush()) && !select_library_category_variant(brush.name, true))
        return;
    m_chosen = place;
    change_current_variant(brush.variant);
    take_up_brush();
    for (PaletteItem* const cell : m_cells)
        cell->Redraw(false);
}

int BrushSamplesPalette::HeightFor(int) const
{
    return theme::scaled(2 * margin + page_height + control_height + gap + rows * (cell_height + gap));
}

void BrushSamplesPalette::Layout(int width, int)
{
    const int edge = theme::scaled(margin), between = theme::scaled(gap), right = width - edge, middle = width / 2;
    int top = edge, bottom = top + theme::scaled(page_height);
    m_pages->SetPlace({edge, top, right, bottom});
    top = bottom + between;
    bottom = top + theme::scaled(control_height);
    const int button = bottom - top;
    m_strength_slider->SetPlace({edge, top, right - button - between, bottom});
    m_vary_button->SetPlace({right - button, top, right, bottom});
    m_end_fields[0]->SetPlace({edge, top, middle - between / 2, bottom});
    m_end_fields[1]->SetPlace({middle + between / 2, top, right, bottom});
    for (PaletteItem* const item : {m_strength_slider, m_vary_button})
        item->SetShown(m_page == Chance);
    for (PaletteItem* const item : m_end_fields)
        item->SetShown(m_page == Between);
    const int cell_width = middle - between / 2 - edge; // of all: their pictures have one size
    for (int place = 0; place < sample_count; ++place) {
        const int row_top = bottom + between + place / columns * theme::scaled(cell_height + gap);
        const int left = place % columns ? right - cell_width : edge;
        m_cells[size_t(place)]->SetPlace({left, row_top, left + cell_width, row_top + theme::scaled(cell_height)});
    }
}
