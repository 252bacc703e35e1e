#pragma once

#include "nxcore/geometry/rect.h"

#include <deque>
#include <functional>
#include <list>
#include <unordered_map>
#include <vector>

// Joins segments, which may come in any order and direction, to closed outlines. Ends meet where their coordinates are
// equal.
class OutlineJoiner
{
public:
    // Each closed outline, whose last point repeats the first.
    using TakeOutline = std::function<void(std::vector<TNxPoint>)>;

    explicit OutlineJoiner(TakeOutline receiver) : m_take(std::move(receiver)) {}

    void Add(TNxPoint a, TNxPoint b);

private:
    using Chain = std::deque<TNxPoint>;
    using ChainPlace = std::list<Chain>::iterator;

    struct End {
        ChainPlace chain;
        bool front;

        const TNxPoint& Point() const { return front ? chain->front() : chain->back(); }
        const TNxPoint& OtherPoint() const { return front ? chain->back() : chain->front(); }
        void Append(TNxPoint point) { front ? chain->push_front(point) : chain->push_back(point); }
    };
    struct PointHash {
        size_t operator()(const TNxPoint& point) const
        {
            return std::hash<uint64_t>()(uint64_t(uint32_t(point.x)) << 32 | uint32_t(point.y));
        }
    };

    bool TakeEndAt(TNxPoint point, End& end);
    void KeepEnd(const End& end) { m_ends.emplace(end.Point(), end); }
    void ForgetEnd(ChainPlace chain, bool front);
    void Close(ChainPlace chain);
    void Join(End extended, End other);

    const TakeOutline m_take;
    std::list<Chain> m_chains;                                // the open ones
    std::unordered_multimap<TNxPoint, End, PointHash> m_ends; // of all of them
};
