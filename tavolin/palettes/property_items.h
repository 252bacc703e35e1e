#pragma once

#include "tavolin/interface/property_item.h"

std::vector<PropertyItem> make_property_items();
