#pragma once

#include "tests/end_to_end/files/contents_of.h"

#include <map>
#include <string>
#include <vector>

// A picture as it stands, to be compared.
struct Standing {
    explicit Standing(canvas& document);

    Contents contents;
    std::string look;
};

// What was before and after, by name.
using Differences = std::map<std::string, std::string>;
Differences differences(const Standing& before, const Standing& after);

// What nobody misses, in files of all types or of a certain one, such as "png".
void leave_out_trifles(Differences& found);
void leave_out_trifles_of(const std::string& type, Differences& found);

std::string joined(const std::vector<std::string>& texts);
std::string joined(const Differences& differences);
