#include "tavolin/framework/core/item_factory.h"

#include "platform/windows/fine_timer.h"
#include "platform/windows/input.h"
#include "platform/windows/window.h"
#include "tavolin/base/toolbox/registry_flags.h"
#include "tavolin/base/windows/program_windows.h"
#include "tavolin/framework/core/element_table.h"
#include "tavolin/upcalls/layout_buttons.h"

#include <algorithm>
#include <map>
#include <memory>
#include <utility>

namespace Framework
{

namespace
{

std::map<std::string, IObjectCreator*>& creators()
{
    static std::map<std::string, IObjectCreator*> table;
    return table;
}

std::unique_ptr<ItemFactory>& instance()
{
    static std::unique_ptr<ItemFactory> factory;
    return factory;
}

bool is_for_this_program(const AttributeMap& attributes)
{
    const std::string system = attribute_text(attributes, "os");
    const std::string key = attribute_text(attributes, "enable-key");
    return (system.empty() || system == "win") && (key.empty() || registry_flag_enabled(mb_to_w(key)));
}

} // namespace

void RegisterObjectCreator(const std::string& element, IObjectCreator* creator)
{
    creators()[element] = creator;
}

ItemFactory& ItemFactory::Instance()
{
    if (!instance())
        instance() = std::make_unique<ItemFactory>();
    return *instance();
}

void ItemFactory::Release()
{
    if (instance())
        instance()->DestroyTopLevelElements();
    instance().reset();
}

ItemFactory::ItemFactory()
{
    register_elements();
}

ItemFactory::~ItemFactory() = default;

bool ItemFactory::Knows(const std::string& element) const
{
    return creators().contains(element);
}

Object* ItemFactory::CreateByName(const std::string& element, Object* parent)
{
    const auto found = creators().find(element);
    return found == creators().end() ? nullptr : found->second->Create(parent);
}

Object* ItemFactory::CreateFilteredElement(const std::string& element, Object* parent, AttributeMap& attributes)
{
    if (!is_for_this_program(attributes))
        return nullptr;
    Object* created = CreateByName(element, parent);
    if (created)
        created->LoadAttributes(attributes);
    return created;
}

Object* ItemFactory::CreateChild(const std::string& element, Object* parent, AttributeMap attributes)
{
    Object* created = CreateFilteredElement(element, parent, attributes);
    if (!created)
        return nullptr;
    if (!parent)
        AddTopLevelElement(created);
    created->ApplyDefaults();
    created->BindDataSource();
    created->FinishLoading();
    return created;
}

NotificationMap ItemFactory::BroadcastNotification(const std::string& name, NotificationMap arguments)
{
    const std::vector<Object*> elements = m_top_level;
    const std::vector<Object*> palettes(m_palettes.begin(), m_palettes.end());
    for (Object* element : elements)
        if (std::ranges::find(m_top_level, element) != m_top_level.end())
            element->HandleNotification(name, arguments);
    for (Object* palette : palettes)
        if (m_palettes.contains(palette) && std::ranges::find(elements, palette) == elements.end())
            palette->HandleNotification(name, arguments);
    if (name == "application-loaded" && program_windows().main)
        SetFocus(program_windows().main);
    return arguments;
}

void ItemFactory::DestroyTopLevelElements()
{
    while (!m_top_level.empty()) {
        Object* element = m_top_level.front();
        m_top_level.erase(m_top_level.begin());
        delete element;
    }
}

void ItemFactory::Forget(Object* element)
{
    std::erase(m_top_level, element);
    m_palettes.erase(element);
}

void delete_element_later(Object* element)
{
    if (Object* parent = element->GetParent())
        parent->RemoveChild(element);
    element->SetParent(nullptr);
    element->Hide();
    ItemFactory::Instance().Forget(element);
    run_after_event([element] { delete element; });
}

} // namespace Framework

namespace
{

// A timer is due when the event that set it has been handled, also in modal loops.
class WaitingWork
{
public:
    void Add(std::function<void()> work)
    {
        m_work.push_back(std::move(work));
        if (!m_timer.Running())
            m_timer.Start(1, [this] { Run(); });
    }

private:
    void Run()
    {
        m_timer.Stop();
        for (const std::function<void()>& work : std::exchange(m_work, {}))
            work();
    }

    std::vector<std::function<void()>> m_work;
    FineTimer m_timer;
};

} // namespace

std::optional<RECT> find_layout_button(const std::wstring& tip)
{
    for (Framework::Object* const element : Framework::ItemFactory::Instance().TopLevelElements())
        if (Framework::Object* const button = element->FindDescendantByToolTip(tip);
            button && IsWindowVisible(button->GetWindow())) {
            RECT place;
            GetWindowRect(button->GetWindow(), &place);
            return place;
        }
    return std::nullopt;
}

void run_after_event(std::function<void()> work)
{
    static auto* const waiting = new WaitingWork; // work may still be added at exit
    waiting->Add(std::move(work));
}
