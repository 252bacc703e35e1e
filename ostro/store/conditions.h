#pragma once

#include <cstddef>
#include <cstdint>
#include <pugixml.hpp>
#include <string>

// Conditions of messages and policies are paths that a server writes, and a short one can keep a computer busy for
// ever. So each has a number of steps to take, and one that would take more selects nothing.
class ConditionSteps
{
public:
    explicit ConditionSteps(uint64_t all = 100'000) : m_left(all) {} // real conditions take some dozens

    uint64_t Left() const { return m_left; }
    bool Take(uint64_t count); // false when that many aren't left: then there are none

private:
    uint64_t m_left;
};

inline constexpr size_t kLongestCondition = 4096; // characters

bool selects_anything(const pugi::xml_document& document, const std::string& path, ConditionSteps& steps);
