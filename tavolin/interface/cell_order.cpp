#include "tavolin/interface/cell_order.h"

#include "nxcore/strings/wide_string.h"
#include "tavolin/base/binding/xml_document.h"
#include "tavolin/base/content/contents_manager.h"

#include <algorithm>
#include <map>

namespace
{

// <workspace version="1"><element kind="papers" key="Papers.papers"><item name="Rough" shown="1"/>...
std::string order_file()
{
    return w_to_utf8(GetContentsManager().GetFolderPath(FolderKind::User) + L"Workspace.xml");
}

pugi::xml_node element_of(const pugi::xml_document& file, const CellOrder& order)
{
    for (const pugi::xml_node element : file.child("workspace").children("element"))
        if (order.kind == element.attribute("kind").value() && order.key == element.attribute("key").value())
            return element;
    return {};
}

bool is_shown(const pugi::xml_node& item)
{
    return item.attribute("shown").as_bool(true);
}

} // namespace

void arrange_cells(std::vector<CellInfo>& cells, const CellOrder& order)
{
    pugi::xml_document file;
    if (order.kind.empty() || !DataBinding::read_xml_document(order_file(), file))
        return;
    std::map<std::string, size_t> places;
    for (const pugi::xml_node item : element_of(file, order).children("item")) {
        const std::string name = item.attribute("name").value();
        if (is_shown(item))
            places.try_emplace(name, places.size());
        else
            std::erase_if(cells, [&name](const CellInfo& cell) { return cell.name == name; });
    }
    std::ranges::stable_sort(cells, {}, [&places](const CellInfo& cell) {
        const auto place = places.find(cell.name);
        return place == places.end() ? places.size() : place->second;
    });
}

bool keep_cell_order(const std::vector<CellInfo>& cells, const CellOrder& order)
{
    pugi::xml_document file;
    DataBinding::read_xml_document(order_file(), file);
    pugi::xml_node workspace = file.child("workspace");
    if (!workspace) {
        workspace = file.append_child("workspace");
        workspace.append_attribute("version").set_value(1);
    }
    pugi::xml_node element = workspace.append_child("element");
    element.append_attribute("kind").set_value(order.kind.c_str());
    element.append_attribute("key").set_value(order.key.c_str());
    for (const CellInfo& cell : cells) {
        pugi::xml_node item = element.append_child("item");
        item.append_attribute("name").set_value(cell.name.c_str());
        item.append_attribute("shown").set_value(1);
    }
    if (const pugi::xml_node before = element_of(file, order); before != element) {
        for (const pugi::xml_node item : before.children("item"))
            if (!is_shown(item))
                element.append_copy(item);
        workspace.remove_child(before);
    }
    return DataBinding::write_xml_document(order_file(), file);
}
