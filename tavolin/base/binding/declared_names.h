#pragma once

#include <string>
#include <string_view>

namespace DataBinding
{

// Layouts may declare what a name stands for within the name itself. This finds one part of it: the text behind the
// first `key`, up to `end` and without blanks around it; empty when something is missing.
std::string delimited_value(const std::string& name, std::string_view key, char end);

} // namespace DataBinding
