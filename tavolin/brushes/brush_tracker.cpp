#include "tavolin/brushes/brush_tracker.h"

#include "nxcore/strings/wide_string.h"
#include "platform/toolbox/paths.h"
#include "platform/toolbox/replace_file.h"
#include "platform/toolbox/text.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/content/damaged_contents.h"
#include "tavolin/base/texts/xml_tree.h"
#include "tavolin/brushes/brush_selection.h"
#include "tavolin/brushes/captured_dab.h"
#include "tavolin/brushes/library_changes.h"
#include "tavolin/brushes/variant_fields.h"
#include "tavolin/brushes/variant_files.h"
#include "tavolin/brushes/variant_xml.h"
#include "tavolin/engine/engine_state.h"
#include "tavolin/engine/stroke_state.h"

#include <algorithm>
#include <cwchar>
#include <sstream>

namespace
{

constexpr char list_element[] = "daubery-tracker-list";
constexpr char item_element[] = "tracker-item";

// Definitions inside the list have the encoding of brush files, so everything beyond ASCII is written as a reference.
std::string attribute_text(const std::string& text)
{
    std::string written;
    for (const wchar_t character : utf8_to_w(text)) {
        const bool plain = character >= L' ' && character < 0x7F && !std::wcschr(L"\"&<>", character);
        written += plain ? std::string(1, char(character)) : "&#" + std::to_string(int(character)) + ";";
    }
    return written;
}

void write_item(std::ostream& out, const BLTrackerItem& item)
{
    out << '<' << item_element << " library=\"" << attribute_text(item.brush.library) << "\" category=\""
        << attribute_text(item.brush.category) << "\" variant=\"" << attribute_text(item.brush.variant) << "\" label=\""
        << attribute_text(item.label) << "\" locked=\"" << (item.locked ? "true" : "false") << "\">\n";
    write_brush_variant_xml(out, item.variant, true);
    out << "</" << item_element << ">\n";
}

// Follows the elements of a list; those inside an item belong to its definition.
class TrackerListReader
{
public:
    explicit TrackerListReader(std::vector<std::unique_ptr<BLTrackerItem>>& items) : m_items(items) {}

    bool Read(const std::wstring& path)
    {
        XmlHandlers handlers;
        handlers.elementStart = [this](const std::string& name, const XmlAttributes& values) { Start(name, values); };
        handlers.elementEnd = [this](const std::string& name) { End(name); };
        return XmlTreeReader::ParseFile(path, XmlEncoding::Latin1, handlers);
    }

private:
    void Start(const std::string& name, const XmlAttributes& values)
    {
        if (m_definition) {
            std::vector<const char*> pairs;
            for (const auto& [key, value] : values)
                pairs.insert(pairs.end(), {key.c_str(), value.c_str()});
            pairs.push_back(nullptr);
            m_definition->StartElement(name.c_str(), pairs.data());
        } else if (name == item_element) {
            const auto value = [&](const char* key) {
                const auto found = values.find(key);
                return found == values.end() ? std::string() : found->second;
            };
            m_item = std::make_unique<BLTrackerItem>();
            m_item->brush = {value("library"), value("category"), value("variant")};
            m_item->label = value("label");
            m_item->locked = value("locked") == "true";
            m_definition = std::make_unique<BrushVariantXmlReader>();
        }
    }

    void End(const std::string& name)
    {
        if (name != item_element) {
            if (m_definition)
                m_definition->EndElement();
            return;
        }
        if (m_definition && m_definition->Finish(m_item->variant) && m_items.size() < BLTrackerBuddy::most_items) {
            if (m_item->variant.dab_type == DabType::Captured)
                m_item->dab = captured_dab_of(m_item->brush);
            m_items.push_back(std::move(m_item));
        }
        m_definition.reset();
    }

    std::vector<std::unique_ptr<BLTrackerItem>>& m_items;
    std::unique_ptr<BLTrackerItem> m_item;
    std::unique_ptr<BrushVariantXmlReader> m_definition;
};

// Brushes that were put aside come back with the rounded numbers of their definition, and are still the same ones.
bool have_same_definition(const BrushVariant& one, const BrushVariant& other)
{
    return std::ranges::all_of(variant_fields(), [&](const VariantField& field) {
        return !field.write || field.write(one) == field.write(other);
    });
}

struct Trackers {
    BLTrackerBuddy main{"brush-tracker-source", L"BrushTracker.xml"};
    BLTrackerBuddy favorites{"brush-favorites-source", L"FavoriteBrushes.xml"};

    Trackers()
    {
        main.Load();
        favorites.Load();
    }
};

Trackers& trackers()
{
    static Trackers both;
    return both;
}

} // namespace

const BrushImage& BLTrackerItem::Picture(int width, int height)
{
    if ((m_picture.width == width && m_picture.height == height) || stroke_state().active) // which needs the engine
        return m_picture;
    const DabLoan loan = dab.pixels.empty() ? DabLoan(variant, brush) : DabLoan(variant, dab);
    m_picture = width > 2 * height ? render_sample(variant, width, height) : render_dab_sample(variant, width);
    return m_picture;
}

BLTrackerBuddy::BLTrackerBuddy(const std::string& source_name, std::wstring list_file)
    : m_changes(source_name, 0), m_file(std::move(list_file))
{
}

std::wstring BLTrackerBuddy::FilePath() const
{
    const std::wstring folder = GetContentsManager().GetFolderPath(FolderKind::User);
    return folder.empty() ? folder : to_wide(to_path(folder) / to_path(m_file));
}

bool BLTrackerBuddy::Load()
{
    m_items.clear();
    const std::wstring path = FilePath();
    const bool read = !path.empty() && TrackerListReader(m_items).Read(path);
    const bool set_aside = !read && !path.empty() && set_damaged_aside(path); // nothing is written over it
    Changed();
    m_kept_changes = set_aside ? no_file : m_changes.GetValue();
    return read;
}

bool BLTrackerBuddy::WriteTrackerList()
{
    if (m_changes.GetValue() == m_kept_changes)
        return true;
    std::ostringstream out;
    out << "<?xml version=\"1.0\" encoding=\"ISO-8859-1\"?>\n<" << list_element << ">\n";
    for (const auto& item : m_items)
        write_item(out, *item);
    out << "</" << list_element << ">\n";
    const std::wstring path = FilePath();
    if (path.empty())
        return false;
    const std::string bytes = out.str();
    FileReplacement replacement(wide_to_utf8(path));
    replacement.Write({reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()});
    if (!replacement.Finish())
        return false;
    m_kept_changes = m_changes.GetValue();
    return true;
}

BLTrackerItem* BLTrackerBuddy::Item(int index)
{
    return index >= 1 && size_t(index) <= m_items.size() ? m_items[size_t(index - 1)].get() : nullptr;
}

void BLTrackerBuddy::Insert(BLTrackerItem item, int position)
{
    const bool inside = position >= 1 && size_t(position) <= m_items.size();
    m_items.insert(inside ? m_items.begin() + position - 1 : m_items.end(),
                   std::make_unique<BLTrackerItem>(std::move(item)));
    if (m_items.size() > most_items)
        m_items.resize(most_items);
    Changed();
}

void BLTrackerBuddy::Remove(int index)
{
    if (!Item(index))
        return;
    m_items.erase(m_items.begin() + index - 1);
    Changed();
}

void BLTrackerBuddy::RemoveUnlocked()
{
    std::erase_if(m_items, [](const auto& item) { return !item->locked; });
    Changed();
}

void BLTrackerBuddy::Lock(int index, bool locked)
{
    BLTrackerItem* const item = Item(index);
    if (!item || item->locked == locked)
        return;
    item->locked = locked;
    std::ranges::stable_partition(m_items, [](const auto& each) { return each->locked; });
    Changed();
}

bool BLTrackerBuddy::Contains(const BLTrackerItem& brush) const
{
    return std::ranges::any_of(m_items, [&](const auto& item) {
        return have_same_definition(item->variant, brush.variant) &&
               (item->dab.pixels.empty() || brush.dab.pixels.empty() || is_same_dab(item->dab, brush.dab));
    });
}

int BLTrackerBuddy::FirstUnlocked() const
{
    const auto found = std::ranges::find_if(m_items, [](const auto& item) { return !item->locked; });
    return int(found - m_items.begin()) + 1;
}

void BLTrackerBuddy::AddCurrent()
{
    BLTrackerItem item;
    item.brush = current_brush();
    item.label = current_brush_label();
    item.variant = current_variant();
    if (captured_dab_in_use())
        item.dab = engine_state().captured_dab;
    const int position = FirstUnlocked();
    if (size_t(position) <= most_items && !Contains(item))
        Insert(std::move(item), position);
}

bool BLTrackerBuddy::Select(int index)
{
    BLTrackerItem* const item = Item(index);
    if (!item)
        return false;
    const BrushVariant variant = item->variant; // selecting may change the list
    CapturedDab dab = item->dab;
    if (!variant_definition_exists(item->brush)) {
        const std::optional<BrushName> saved = save_lost_variant(item->brush, variant);
        if (!saved)
            return false;
        item->brush = *saved;
        Changed();
    }
    if (!select_library_category_variant(item->brush, true))
        return false;
    if (!dab.pixels.empty() && !is_same_dab(dab, engine_state().captured_dab)) {
        engine_state().captured_dab = std::move(dab);
        engine_state().applied_variant.radius = 0; // its dabs show the image before
    }
    change_current_variant(variant);
    return true;
}

void BLTrackerBuddy::Changed()
{
    m_changes.SetValue(m_changes.GetValue() + 1);
}

BLTrackerBuddy* get_tracker_buddy(const std::string& name)
{
    return name == "main" ? &trackers().main : name == "favorites" ? &trackers().favorites : nullptr;
}

void write_brush_tracker_lists()
{
    trackers().main.WriteTrackerList();
    trackers().favorites.WriteTrackerList();
}

void read_brush_tracker_lists()
{
    trackers().main.Load();
    trackers().favorites.Load();
}

void notify_brush_tracker()
{
    trackers().main.AddCurrent();
}
