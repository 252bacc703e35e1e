#pragma once

#include "tavolin/framework/core/object.h"

#include <string>
#include <vector>

// Layouts: XML files whose elements become the elements of the interface, one inside the other below "daubery-ui". What
// is wrong in a file is told with its line; the rest of it counts.

namespace Framework
{

// What one file brought. `top` holds the last element of the file, and is null when that one was left out.
struct LoadedLayout {
    Object* top = nullptr;
    std::vector<Object*> elements; // directly below the parent, or without one
    bool complete = false;         // false: unreadable or damaged
};
LoadedLayout load_layout(const std::wstring& path, Object* parent);

// The part of the interface that stands for another layout: its elements stand in front of it, with its weight.
class ExternObject : public Object
{
public:
    explicit ExternObject(Object* parent) : Object(parent) {}
    ~ExternObject() override;

    void LoadAttributes(AttributeMap& attributes) override;
    void BindDataSource() override;

    using IDataListener::SetSource;

    // Another layout takes the place of the one that is shown, at once. The same one changes nothing.
    void SetSource(const std::string& source);
    void LoadContent(bool relayout);
    void UnloadContent();

private:
    std::string m_extern_id;
    std::string m_source;
    std::vector<Object*> m_content; // the parent's, like this
    float m_saved_weight = 0;
};

ExternObject* find_extern_by_id(const std::string& id);

// While an element is made: where in a layout it stands. To stderr.
void report_layout_problem(const std::string& problem);

} // namespace Framework

// The element of a layout, which belongs to the caller when it has no parent; null when the file cannot be read.
Framework::Object* load_layout_file(const std::wstring& path, Framework::Object* parent);

void load_all_layouts(); // once at start, when the sources have their values
void reload_layouts();
void destroy_top_level_elements();

// Files that layouts name, below the folder of the layouts; empty when there is none.
std::wstring framework_resource_path(const std::wstring& relative);
std::wstring resolve_ui_image_path(const std::wstring& name);
std::wstring resolve_ui_image_path(const std::string& name);
