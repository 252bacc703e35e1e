#include "tavolin/framework/core/layout_loader.h"

#include "nxcore/strings/byte_string.h"
#include "nxcore/strings/wide_string.h"
#include "platform/toolbox/paths.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/content/features.h"
#include "tavolin/base/content/resource_folders.h"
#include "tavolin/base/texts/xml_tree.h"
#include "tavolin/framework/core/item_factory.h"
#include "tavolin/touch/tactiva.h"

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <map>
#include <utility>

namespace Framework
{

namespace
{

// Reads one file. Loads nest: an element may bring another file.
class Loader
{
public:
    Loader(const std::wstring& path, Object* parent) : m_path(path), m_parent(parent), m_outer(current)
    {
        current = this;
    }
    ~Loader() { current = m_outer; }
    Loader(const Loader&) = delete;

    LoadedLayout Load();
    void Report(const std::string& problem) const
    {
        std::fprintf(stderr, "%s:%llu: %s\n", w_to_utf8(m_path).c_str(), static_cast<unsigned long long>(m_line),
                     problem.c_str());
    }

    static inline Loader* current = nullptr; // the innermost

private:
    bool IsLoadedAlready() const;
    Object* CurrentParent() const { return m_open.empty() ? m_parent : m_open.back(); }
    void ElementStarts(const std::string& name, const XmlAttributes& attributes);
    void ElementEnds(const std::string& name);
    Object* TopOf(Object* element) const;

    const std::wstring m_path;
    Object* const m_parent;
    Loader* const m_outer;
    uint64_t m_line = 0;
    bool m_root_seen = false;
    int m_skipped = 0;           // open elements that are left out, and what is inside them
    std::vector<Object*> m_open; // innermost last
    Object* m_last = nullptr;    // of the last tag that started; null when it was left out
    LoadedLayout m_loaded;
};

bool Loader::IsLoadedAlready() const
{
    for (const Loader* outer = m_outer; outer; outer = outer->m_outer)
        if (outer->m_path == m_path)
            return true;
    return false;
}

void Loader::ElementStarts(const std::string& name, const XmlAttributes& attributes)
{
    if (!m_root_seen) {
        m_root_seen = name == "daubery-ui";
        return;
    }
    m_last = nullptr;
    if (m_skipped) {
        ++m_skipped;
        return;
    }
    AttributeMap values = attributes;
    Object* const element = ItemFactory::Instance().CreateFilteredElement(name, CurrentParent(), values);
    if (!element) {
        if (!ItemFactory::Instance().Knows(name))
            Report("there is no element \"" + name + "\"");
        m_skipped = 1;
        return;
    }
    m_last = element;
    if (m_open.empty())
        m_loaded.elements.push_back(element);
    m_open.push_back(element);
    element->ApplyDefaults();
    element->BindDataSource();
}

void Loader::ElementEnds(const std::string& /*name*/)
{
    if (m_skipped) {
        --m_skipped;
    } else if (!m_open.empty()) {
        m_open.back()->FinishLoading();
        m_open.pop_back();
    } else if (m_root_seen && m_last && m_parent) {
        m_parent->FinishLoading(); // the file's end: it has more children now
    }
}

Object* Loader::TopOf(Object* element) const
{
    while (element && element->GetParent() != m_parent)
        element = element->GetParent();
    return element;
}

LoadedLayout Loader::Load()
{
    if (IsLoadedAlready()) {
        Report("this layout contains itself");
        return {};
    }
    XmlHandlers handlers;
    handlers.elementStart = [this](const auto& name, const auto& attributes) { ElementStarts(name, attributes); };
    handlers.elementEnd = [this](const auto& name) { ElementEnds(name); };
    handlers.line = &m_line;
    m_loaded.complete = XmlTreeReader::ParseFile(m_path, XmlEncoding::Latin1, handlers);
    if (m_loaded.complete)
        m_loaded.top = TopOf(m_last);
    for (; !m_open.empty(); m_open.pop_back()) // the file is damaged behind them
        m_open.back()->FinishLoading();
    return std::move(m_loaded);
}

std::map<std::string, ExternObject*>& externs()
{
    static std::map<std::string, ExternObject*> registered;
    return registered;
}

} // namespace

LoadedLayout load_layout(const std::wstring& path, Object* parent)
{
    return Loader(path, parent).Load();
}

void report_layout_problem(const std::string& problem)
{
    if (Loader::current)
        Loader::current->Report(problem);
    else
        std::fprintf(stderr, "%s\n", problem.c_str());
}

ExternObject* find_extern_by_id(const std::string& id)
{
    const auto found = externs().find(id);
    return found == externs().end() ? nullptr : found->second;
}

ExternObject::~ExternObject()
{
    if (find_extern_by_id(m_extern_id) == this)
        externs().erase(m_extern_id);
}

void ExternObject::LoadAttributes(AttributeMap& attributes)
{
    Object::LoadAttributes(attributes);
    m_extern_id = attributes["id"];
    m_source = attributes["src"];
    if (!m_extern_id.empty())
        externs()[m_extern_id] = this;
    m_saved_weight = GetWeight();
}

void ExternObject::BindDataSource()
{
    Object::BindDataSource();
    if (!m_source.empty())
        LoadContent(false);
}

void ExternObject::LoadContent(bool relayout)
{
    TNxStringUTF8 path;
    if (!find_resource_folder(L"Framework/" + mb_to_w(m_source), path)) {
        report_layout_problem("there is no layout \"" + m_source + "\"");
        return;
    }
    Object* const parent = GetParent();
    const LoadedLayout loaded = load_layout(path, parent);
    m_content = loaded.elements;
    if (loaded.top)
        loaded.top->SetWeight(m_saved_weight);
    if (!m_content.empty())
        SetWeight(0);
    if (!parent) {
        for (Object* element : m_content)
            ItemFactory::Instance().AddTopLevelElement(element);
        return;
    }
    std::vector<Object*>& siblings = parent->GetChildren();
    for (Object* element : m_content) {
        parent->RemoveChild(element);
        siblings.insert(std::ranges::find(siblings, this), element);
    }
    for (Object* around = relayout ? parent : nullptr; around; around = around->GetParent())
        around->ArrangeChildren();
}

// The widget that asks for another layout may be in it.
void ExternObject::UnloadContent()
{
    for (Object* element : std::exchange(m_content, {})) {
        const std::vector<Object*>& siblings =
            GetParent() ? GetParent()->GetChildren() : ItemFactory::Instance().TopLevelElements();
        if (std::ranges::find(siblings, element) != siblings.end())
            delete_element_later(element);
    }
}

void ExternObject::SetSource(const std::string& source)
{
    if (source == m_source)
        return;
    UnloadContent();
    m_source = source;
    LoadContent(true);
}

} // namespace Framework

using Framework::ItemFactory;
using Framework::Object;

Object* load_layout_file(const std::wstring& path, Object* parent)
{
    const Framework::LoadedLayout loaded = Framework::load_layout(path, parent);
    if (!parent)
        for (Object* element : loaded.elements)
            if (element != loaded.top)
                delete element;
    return loaded.top;
}

namespace
{

// The simplified edition has layouts of its own.
std::filesystem::path layout_folder()
{
    std::filesystem::path folder = to_path(GetContentsManager().GetFolderPath(FolderKind::Framework));
    if (touch_mode_is_on())
        return folder / to_path(get_tactiva().GetLayoutFolder());
    return feature_enabled("Drafton-UI") ? folder / "Simplified" : folder;
}

bool is_layout(const std::filesystem::path& path)
{
    std::string extension = path.extension().string();
    std::ranges::transform(extension, extension.begin(), [](char c) { return char(std::tolower(c)); });
    return extension == ".xml";
}

} // namespace

void load_all_layouts()
{
    std::error_code error;
    std::vector<std::filesystem::path> layouts;
    for (const auto& entry : std::filesystem::directory_iterator(layout_folder(), error))
        if (!entry.is_directory(error) && is_layout(entry.path()))
            layouts.push_back(entry.path());
    std::ranges::sort(layouts);
    for (const std::filesystem::path& path : layouts)
        for (Object* element : Framework::load_layout(to_wide(path), nullptr).elements)
            ItemFactory::Instance().AddTopLevelElement(element);
}

void destroy_top_level_elements()
{
    ItemFactory::Instance().DestroyTopLevelElements();
}

void reload_layouts()
{
    load_all_layouts();
    if (touch_mode_is_on())
        get_tactiva().OnLayoutsReloaded();
    ItemFactory::Instance().BroadcastNotification("application-loaded");
}

std::wstring framework_resource_path(const std::wstring& relative)
{
    const std::wstring path = GetContentsManager().GetFolderPath(FolderKind::Framework) + relative;
    std::error_code error;
    return std::filesystem::exists(to_path(path), error) ? path : std::wstring();
}

std::wstring resolve_ui_image_path(const std::wstring& name)
{
    return framework_resource_path(L"Images/" + name);
}

std::wstring resolve_ui_image_path(const std::string& name)
{
    return resolve_ui_image_path(mb_to_w(name));
}
