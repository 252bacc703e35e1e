#pragma once

#include <cstddef>
#include <cstdint>
#include <iterator>
#include <random>

// The same course of things for the same seed.
class Chance
{
public:
    explicit Chance(uint32_t seed) : random(seed) {}

    int Below(int limit) { return int(random() % uint32_t(limit)); }

    std::mt19937 random;
};

template <class Items>
auto& any_of(Items&& items, int index)
{
    return items[size_t(index) % std::size(items)];
}
