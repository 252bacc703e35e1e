#include "tavolin/framework/widgets/image_list.h"

#include "platform/drawing/theme.h"
#include "tavolin/framework/core/attribute_numbers.h"
#include "tavolin/framework/core/item_factory.h"
#include "tavolin/framework/core/window_areas.h"
#include "tavolin/framework/widgets/badge.h"
#include "tavolin/framework/widgets/group_box.h"
#include "tavolin/framework/widgets/label.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace Framework
{

using Utility::Bounds;

namespace
{

constexpr int32_t usual_drag_id = 0x696C6464;

ImageListControl::BadgeSource& badge_source()
{
    static ImageListControl::BadgeSource source;
    return source;
}

// The key of an entry, as a run of bytes.
class ImageListDragDropData : public DragDrop::IData
{
public:
    explicit ImageListDragDropData(int32_t id, const std::wstring& key = {}) : m_id(id), m_key(key.substr(0, longest))
    {
    }

    size_t GetSize() const override { return sizeof(int32_t) + longest * sizeof(wchar_t); }
    void WriteTo(std::span<uint8_t> bytes) const override
    {
        std::ranges::fill(bytes, uint8_t(0));
        std::memcpy(bytes.data(), &m_id, sizeof m_id);
        std::memcpy(bytes.data() + sizeof m_id, m_key.data(), m_key.size() * sizeof(wchar_t));
    }
    void ReadFrom(std::span<const uint8_t> bytes) override
    {
        std::wstring key(longest, L'\0');
        std::memcpy(&m_id, bytes.data(), sizeof m_id);
        std::memcpy(key.data(), bytes.data() + sizeof m_id, longest * sizeof(wchar_t));
        m_key = key.substr(0, key.find(L'\0'));
    }

    int32_t GetDragDropId() const { return m_id; }
    const std::wstring& GetKey() const { return m_key; }

private:
    static constexpr size_t longest = 512;

    int32_t m_id;
    std::wstring m_key;
};

} // namespace

// The arrows scroll when they are clicked, and again and again while they are held; an entry that is pulled is dragged.
struct ImageListControl::Handlers {
    struct Scroll : DataBinding::EventResponder {
        Scroll(ImageListControl& list, int step) : EventResponder(""), list(list), step(step) {}
        void OnClick(intptr_t, intptr_t) override { list.ScrollBy(step); }
        void OnClickAndHold(intptr_t, intptr_t) override { list.ScrollBy(step); }

        ImageListControl& list;
        const int step;
    };
    struct Drag : DataBinding::EventResponder {
        explicit Drag(ImageListControl& list) : EventResponder(""), list(list) {}
        void OnDrag(intptr_t sender, intptr_t) override
        {
            if (auto* const button = DataBinding::event_sender<Button>(sender))
                list.DragButton(*button);
        }

        ImageListControl& list;
    };

    explicit Handlers(ImageListControl& list) : up(list, -1), down(list, 1), drag(list) {}

    Scroll up, down;
    Drag drag;
};

ImageListControl::ImageListControl(Object* parent) : PictureList(parent), m_handlers(std::make_unique<Handlers>(*this))
{
}

// The panel knows this as its target.
ImageListControl::~ImageListControl()
{
    DeleteChildren();
}

void ImageListControl::SetBadgeSource(BadgeSource source)
{
    badge_source() = std::move(source);
}

void ImageListControl::LoadAttributes(AttributeMap& attributes)
{
    PictureList::LoadAttributes(attributes);
    read_number(attributes["numCols"], m_columns);
    const auto length = [&](const char* name, Utility::UnitValue<int32_t>& value) {
        if (const std::string& text = attributes[name]; !text.empty())
            value = Utility::UnitValue<int32_t>::FromText(mb_to_w(text));
    };
    length("buttonSize", m_button_size);
    length("spacing", m_gap);
    const std::string& crop = attributes["cropThumbnails"];
    m_crops_to_centre = crop.find("toCenter") != crop.npos;
    m_crops_to_square = crop.find("largestSquare") != crop.npos;
    m_large_arrows = attributes["arrow-style"].find("large") != std::string::npos;
    m_drag_id = attributes["drag-drop"].empty() ? 0 : usual_drag_id;
    read_number(attributes["drag-drop"], m_drag_id);
    m_badge_click = attributes["badge-click"];
    m_badges = attributes["badge"] == "true" || !m_badge_click.empty();
    m_badge_position = attributes["badge-align"] == "top-left" ? ImageAlign::TopLeft : ImageAlign::TopRight;
    m_scrolls = !attributes["scrolling"].empty();
    if (!m_scrolls)
        return;
    m_arrows_at_top = attributes["scrolling"].find("top") != std::string::npos;
    m_count_given = !attributes["numInView"].empty();
    read_number(attributes["numInView"], m_in_view);
    read_number(attributes["hold-time"], m_hold_time);
    read_number(attributes["interval-time"], m_interval_time);
}

// --- Its parts

void ImageListControl::PrepareParts()
{
    if (m_drag_id)
        GetBox()->GetDropArea().SetTarget(this);
    m_first = std::clamp(m_first, 0, std::max(int(GetEntries().size()) - std::max(m_in_view, 1), 0));
    if (!m_scrolls || m_up)
        return;
    const auto arrow = [&](const char* picture, Handlers::Scroll& handler) {
        AttributeMap attributes = {{"image-button-type", "iconic; colorize"},
                                   {"flowable", "false"},
                                   {"image-align", "size-to-fit"},
                                   {"hold-time", std::to_string(m_hold_time)},
                                   {"interval-time", std::to_string(m_interval_time)},
                                   {"click-on-touch", "true"},
                                   {"image-file", std::string("ImageList/") + picture}};
        auto* const button =
            dynamic_cast<Button*>(ItemFactory::Instance().CreateChild("button", GetBox(), std::move(attributes)));
        if (button) {
            button->ClickEvent().AddResponder(&handler);
            button->ClickAndHoldEvent().AddResponder(&handler);
        }
        return button;
    };
    m_up = arrow(m_arrows_at_top ? "ArrowUp.png" : "ArrowDown.png", m_handlers->up);
    m_down = arrow(m_arrows_at_top ? "ArrowDown.png" : "ArrowUp.png", m_handlers->down);
}

void ImageListControl::PrepareButton(Button& button)
{
    using Crop = Button::Crop;
    button.SetFramed();
    button.SetCrop(m_crops_to_square ? Crop::LargestSquare : m_crops_to_centre ? Crop::ToCentre : Crop::None);
    button.SetImageAlign(ImageAlign::SizeToFit);
    button.SetDragDrop(m_drag_id != 0);
}

void ImageListControl::FinishButton(Button& button)
{
    button.DragEvent().AddResponder(&m_handlers->drag);
    if (!m_badges)
        return;
    BadgeSetup badge;
    badge.on_picture = L"LayersPalette/Visible.png";
    badge.off_picture = L"LayersPalette/Hidden.png";
    badge.position = m_badge_position;
    badge.offset = theme::scaled(3);
    badge.responder = m_badge_click;
    badge.item_value = button.GetItemValue();
    badge.shown = badge_source() ? badge_source()(button.GetItemValue()) : nullptr;
    button.AttachBadge(badge);
}

// --- Places

int ImageListControl::Rows() const
{
    const int count = m_scrolls ? m_in_view : int(GetEntries().size());
    return m_columns > 0 ? (count + m_columns - 1) / m_columns : 0;
}

ImageListControl::Sizes ImageListControl::GetSizes() const
{
    const auto columns = float(std::max(m_columns, 1)), width = float(std::max(m_width.GetOr(0), 0));
    const float gap = m_gap.IsSet() ? float(m_gap.Get()) : width * 0.1F / (columns + 1);
    const float cell = m_button_size.IsSet() ? float(m_button_size.Get()) : (width - (columns + 1) * gap) / columns;
    const int arrow = m_scrolls ? int(layout_unit()) * (m_large_arrows ? 2 : 1) : 0;
    return {gap, std::max(cell, 1.0F), m_extra, arrow};
}

// As many rows as there is room for; what is left over spreads them.
void ImageListControl::CountEntriesInView()
{
    m_extra = 0;
    if (!m_scrolls || m_count_given)
        return;
    const Sizes sizes = GetSizes();
    const float room = float(m_height.GetOr(0) - GetLabelHeight() - 2 * sizes.arrow) - 3 * sizes.gap;
    const float rows = std::max(room / sizes.Step(), 0.0F);
    m_in_view = std::max(int(rows), 1) * std::max(m_columns, 1);
    if (rows >= 1)
        m_extra = sizes.Step() * (rows - std::floor(rows)) / std::floor(rows);
}

void ImageListControl::PlaceParts()
{
    if (!GetBox() || m_columns < 1 || !m_width.IsSet() || !m_height.IsSet())
        return;
    CountEntriesInView();
    const int count = int(GetEntries().size());
    m_first = std::clamp(m_first, 0, m_scrolls ? std::max(count - m_in_view, 0) : 0);
    const Sizes sizes = GetSizes();
    const int width = m_width.Get(), label = GetLabelHeight();
    const int content = int(sizes.gap + sizes.Step() * float(Rows())) + 2 * sizes.arrow;
    const int height = std::max(m_height.Get() - label, content > 0 && !m_scrolls ? content : 1);
    if (GetLabel())
        GetLabel()->SetBounds(0, 0, width, label);
    GetBox()->SetBounds(0, label, width, height);
    if (m_scrolls) {
        PlaceArrows(sizes, height);
        PlaceStrip(sizes, height);
    } else {
        PlaceGrid(sizes);
    }
}

void ImageListControl::PlaceArrows(const Sizes& sizes, int height)
{
    if (!m_up || !m_down)
        return;
    const int inset = int(layout_unit()) / 5, width = m_width.Get() - 2 * inset;
    Button& upper = m_arrows_at_top ? *m_up : *m_down;
    Button& lower = m_arrows_at_top ? *m_down : *m_up;
    upper.SetBounds(inset, inset, width, sizes.arrow);
    lower.SetBounds(inset, height - sizes.arrow - inset, width, sizes.arrow);
    const auto enable = [](Button& button, bool on) { on ? button.Enable() : button.Disable(); };
    enable(*m_up, m_first > 0);
    enable(*m_down, m_first + m_in_view < int(GetEntries().size()));
}

// The entry that is dragged leaves a gap where it would land.
void ImageListControl::PlaceStrip(const Sizes& sizes, int height)
{
    const int last = std::min(m_first + m_in_view, int(Buttons().size()));
    const bool dragging = m_dragged >= 0 && m_hovered >= 0;
    for (int index = 0; index < int(Buttons().size()); ++index)
        if (index < m_first || index >= last || (dragging && index == m_dragged))
            Buttons()[size_t(index)]->Hide();
    int slot = 0;
    for (int index = m_first; index < last; ++index) {
        if (dragging && index == m_dragged)
            continue;
        if (dragging && slot == m_hovered - m_first)
            ++slot;
        const auto column = float(slot % m_columns), row = float(slot / m_columns);
        const float x = sizes.gap + column * (sizes.cell + sizes.gap);
        const float y = m_arrows_at_top
                            ? float(sizes.arrow) + 1.5F * sizes.gap + row * sizes.Step()
                            : float(height - sizes.arrow) - 1.5F * sizes.gap - sizes.cell - row * sizes.Step();
        PlaceButton(size_t(index), x, y, sizes.cell);
        ++slot;
    }
}

void ImageListControl::PlaceGrid(const Sizes& sizes)
{
    const bool dragging = m_dragged >= 0 && m_hovered >= 0;
    int slot = 0;
    for (int index = 0; index < int(Buttons().size()); ++index) {
        if (dragging && index == m_dragged) {
            Buttons()[size_t(index)]->Hide();
            continue;
        }
        if (dragging && slot == m_hovered)
            ++slot;
        const auto column = float(slot % m_columns), row = float(slot / m_columns);
        PlaceButton(size_t(index), sizes.gap + column * (sizes.cell + sizes.gap), sizes.gap + row * sizes.Step(),
                    sizes.cell);
        ++slot;
    }
}

// --- Scrolling

void ImageListControl::ScrollBy(int entries)
{
    m_first += entries * m_columns;
    PlaceParts();
}

void ImageListControl::ShowEntry(int index)
{
    if (!m_scrolls || index < 0 || m_dragged >= 0 || (index >= m_first && index < m_first + m_in_view))
        return;
    m_first = index < m_first ? index : index - m_in_view + 1;
    PlaceParts();
}

void ImageListControl::OnDataChanged(DataBinding::IDataSource* source)
{
    if (const auto* const key = dynamic_cast<DataBinding::TypedDataSource<TNxStringUTF8>*>(source))
        ShowEntry(IndexOfKey(key->GetValue()));
}

// --- Another order

int ImageListControl::IndexAt(POINT point) const
{
    if (point.x == DragDrop::nowhere.x || m_columns < 1 || !GetBox())
        return -1;
    const Sizes sizes = GetSizes();
    const int height = GetBox()->GetBounds().height;
    const float top = m_arrows_at_top || !m_scrolls
                          ? float(point.y) - float(sizes.arrow) - sizes.gap / 2
                          : float(height - sizes.arrow) - sizes.gap / 2 - float(point.y); // rows go up
    const int row = int(std::floor(top / sizes.Step()));
    if (row < 0 || row >= Rows())
        return -1;
    const int column = std::clamp(int((float(point.x) - sizes.gap / 2) / (sizes.cell + sizes.gap)), 0, m_columns - 1);
    return std::min(m_first + row * m_columns + column, int(GetEntries().size()) - 1);
}

void ImageListControl::DragButton(Button& button)
{
    ImageListDragDropData data(m_drag_id, button.GetItemValue());
    const int index = IndexOfKey(button.GetItemValue());
    BeginDrag(data, index < 0 ? nullptr : NativePicturePromise(GetEntries()[size_t(index)]).Get());
}

void ImageListControl::BeginDrag(DragDrop::IData& data, const NativePicture* picture)
{
    const auto* const dragged = dynamic_cast<const ImageListDragDropData*>(&data);
    m_dragged = m_hovered = dragged ? IndexOfKey(dragged->GetKey()) : -1;
    if (m_dragged < 0)
        return;
    std::unique_ptr<NativePicture> shown = picture ? std::make_unique<NativePicture>(*picture) : nullptr;
    const int size = int(GetSizes().cell);
    if (shown && !shown->Empty())
        if (std::unique_ptr<NativeBitmap> small =
                scaled_bitmap(*shown, size, std::max(size * shown->Height() / shown->Width(), 1)))
            shown = std::make_unique<NativePicture>(std::move(*small));
    PlaceParts();
    do_drag_drop(*this, data, shown.get());
    m_dragged = m_hovered = -1;
    PlaceParts();
}

void ImageListControl::DragCancelled(DragDrop::IData&)
{
    m_dragged = m_hovered = -1;
    PlaceParts();
}

bool ImageListControl::CanAccept(const DragDrop::IData& data)
{
    const auto* const dragged = dynamic_cast<const ImageListDragDropData*>(&data);
    return m_drag_id && dragged && dragged->GetDragDropId() == m_drag_id && IndexOfKey(dragged->GetKey()) >= 0;
}

bool ImageListControl::DragOver(POINT client_point)
{
    if (TrackScrollHover(client_point))
        return true;
    m_hovered = IndexAt(client_point);
    PlaceParts();
    return m_hovered >= 0;
}

// The strip scrolls while something is held over an arrow.
bool ImageListControl::TrackScrollHover(POINT point)
{
    bool over_any = false;
    const auto room = int(2 * GetSizes().gap);
    for (Button* const arrow : {m_up, m_down}) {
        if (!arrow)
            continue;
        const Bounds place = arrow->GetBounds();
        const bool over = point.x != DragDrop::nowhere.x && point.x >= place.x - room &&
                          point.x < place.x + place.width + room && point.y >= place.y - room &&
                          point.y < place.y + place.height + room;
        if (over && !arrow->IsHolding())
            arrow->MouseDown();
        else if (!over && arrow->IsHolding())
            arrow->MouseLeave();
        over_any |= over && arrow->IsEnabled();
    }
    return over_any;
}

void ImageListControl::Drop(POINT client_point, const DragDrop::IData& data)
{
    const int target = IndexAt(client_point);
    const auto* const dragged = dynamic_cast<const ImageListDragDropData*>(&data);
    const int from = dragged ? IndexOfKey(dragged->GetKey()) : -1;
    TrackScrollHover(DragDrop::nowhere);
    m_dragged = m_hovered = -1;
    if (target >= 0 && from >= 0 && GetEntriesSource()) {
        Entries entries = GetEntries();
        const NativePicturePromise moved = entries[size_t(from)];
        entries.erase(entries.begin() + from);
        entries.insert(entries.begin() + target, moved);
        GetEntriesSource()->SetValue(entries); // which brings new buttons
    }
    PlaceParts();
}

std::unique_ptr<DragDrop::IData> ImageListControl::CreateData()
{
    return std::make_unique<ImageListDragDropData>(m_drag_id);
}

} // namespace Framework
