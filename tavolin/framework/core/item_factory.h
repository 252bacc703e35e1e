#pragma once

#include "tavolin/framework/core/object.h"

#include <functional>
#include <set>
#include <string>
#include <vector>

// Makes the elements that layouts name, keeps those at the top of the interface, and sends them the program's
// notifications.
namespace Framework
{

class IObjectCreator
{
public:
    virtual ~IObjectCreator() = default;
    virtual Object* Create(Object* parent) = 0; // null: none
};

template <class T>
class ObjectCreator : public IObjectCreator
{
public:
    Object* Create(Object* parent) override { return new T(parent); }
};

// A later creator takes the place of the first. Creators last as long as the program.
void RegisterObjectCreator(const std::string& element, IObjectCreator* creator);

class ItemFactory
{
public:
    static ItemFactory& Instance();
    static void Release(); // at the program's end, before the sources store their values

    ItemFactory();
    ~ItemFactory(); // and every element at the top
    ItemFactory(const ItemFactory&) = delete;
    ItemFactory& operator=(const ItemFactory&) = delete;

    bool Knows(const std::string& element) const;

    // The element alone, for elements that build their own parts. Null for a name that nobody registered.
    Object* CreateByName(const std::string& element, Object* parent);

    // The same by its class: null when the name makes another one.
    template <class T>
    T* Create(const std::string& element, Object* parent)
    {
        return dynamic_cast<T*>(CreateByName(element, parent));
    }

    // With its attributes loaded, unless they say that it is not for this program.
    Object* CreateFilteredElement(const std::string& element, Object* parent, AttributeMap& attributes);

    // Whole: bound to its sources and finished, as if a layout had brought it.
    Object* CreateChild(const std::string& element, Object* parent, AttributeMap attributes);

    // To every element at the top and every palette, and on to what is inside them. Answers what they entered.
    NotificationMap BroadcastNotification(const std::string& name, NotificationMap arguments = {});

    void RegisterPalette(Object* palette) { m_palettes.insert(palette); }
    void UnregisterPalette(Object* palette) { m_palettes.erase(palette); }

    // Elements without a parent that belong to the factory.
    void AddTopLevelElement(Object* element) { m_top_level.push_back(element); }
    const std::vector<Object*>& TopLevelElements() const { return m_top_level; }
    void DestroyTopLevelElements();
    void Forget(Object* element); // it ends, or somebody else owns it from now on

private:
    std::vector<Object*> m_top_level;
    std::set<Object*> m_palettes;
};

// Deletes the element when the event that is being handled is over; until then it is hidden and belongs to nobody.
void delete_element_later(Object* element);

} // namespace Framework

// Runs a piece of work with the next turn of the event loop: for what an element's own event does to its tree.
void run_after_event(std::function<void()> work);
