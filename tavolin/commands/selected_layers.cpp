#include "tavolin/commands/selected_layers.h"

#include "tavolin/document/canvas.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/shape.h"

namespace
{

bool is_closed_shape(const cruiser& item)
{
    return item.type == CruiserType::Shape && !(item.flags & shape_flag::open_path);
}

struct GroupContents {
    int members = 0; // without groups and texts
    int texts = 0;
    int shapes = 0;
    int closed_shapes = 0;
    int images = 0;
    int plugins = 0;
    bool locked = false;
};

void look_into(const cruiser_group& group, GroupContents& found)
{
    for (const cruiser& member : list_members<cruiser>(group.members)) {
        found.locked |= (member.flags & cruiser_flag::locked) != 0;
        if (member.type == CruiserType::Group) {
            look_into(static_cast<const cruiser_group&>(member), found);
            continue;
        }
        if (member.type == CruiserType::Text) {
            ++found.texts;
            continue;
        }
        ++found.members;
        found.shapes += member.type == CruiserType::Shape;
        found.closed_shapes += is_closed_shape(member);
        found.images += is_painted_layer(member);
        found.plugins += member.type == CruiserType::PlugIn;
    }
}

void add_group(const cruiser_group& group, SelectedLayers& selected)
{
    GroupContents contents;
    look_into(group, contents);
    const bool is_empty = contents.members + contents.texts == 0;
    ++selected.groups;
    selected.closed_shapes += contents.closed_shapes;
    selected.has_shape |= contents.shapes > 0;
    selected.has_image |= contents.images > 0;
    selected.has_plugin |= contents.plugins > 0;
    selected.only_shapes &= !is_empty && contents.shapes == contents.members;
    selected.only_images &= !is_empty && contents.images == contents.members;
    selected.only_plugins &= !is_empty && contents.plugins == contents.members;
    selected.none_locked &= !contents.locked;
    selected.has_open_group |= group.open;
}

void add_layer(const cruiser& item, SelectedLayers& selected)
{
    ++selected.total;
    selected.none_locked &= !(item.flags & cruiser_flag::locked);
    switch (item.type) {
    case CruiserType::Image:
    case CruiserType::WaterColor:
    case CruiserType::LiquidInk:
        ++selected.image_layers;
        selected.has_image = true;
        selected.only_shapes = selected.only_plugins = false;
        break;
    case CruiserType::Group:
        add_group(static_cast<const cruiser_group&>(item), selected);
        break;
    case CruiserType::Shape:
        ++selected.shapes;
        selected.closed_shapes += is_closed_shape(item);
        selected.compound_shapes += !list_is_empty(&static_cast<const shape&>(item).children);
        selected.has_shape = true;
        selected.only_images = selected.only_plugins = false;
        break;
    case CruiserType::PlugIn:
        selected.has_plugin = true;
        selected.only_shapes = selected.only_images = false;
        break;
    case CruiserType::Text:
        ++selected.texts;
        break;
    }
}

} // namespace

SelectedLayers selected_layers_of(canvas& document)
{
    SelectedLayers selected;
    for_each_layer_and_group_in(document, [&](cruiser& item) {
        if (item.selected)
            add_layer(item, selected);
    });
    return selected;
}
