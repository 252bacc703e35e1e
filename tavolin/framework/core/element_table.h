#pragma once

namespace Framework
{

// Every element that a layout may name.
void register_elements();

} // namespace Framework
