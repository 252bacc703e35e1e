#include "tavolin/shapes/outline_joiner.h"

#include <algorithm>

void OutlineJoiner::Add(TNxPoint a, TNxPoint b)
{
    if (a == b)
        return;
    End end;
    if (TakeEndAt(b, end))
        std::swap(a, b);
    else if (!TakeEndAt(a, end)) {
        m_chains.push_back({a, b});
        KeepEnd({std::prev(m_chains.end()), true});
        KeepEnd({std::prev(m_chains.end()), false});
        return;
    }
    end.Append(b);
    End other;
    if (b == end.OtherPoint()) {
        ForgetEnd(end.chain, !end.front);
        Close(end.chain);
    } else if (TakeEndAt(b, other)) {
        Join(end, other);
    } else {
        KeepEnd(end);
    }
}

bool OutlineJoiner::TakeEndAt(TNxPoint point, End& end)
{
    const auto found = m_ends.find(point);
    if (found == m_ends.end())
        return false;
    end = found->second;
    m_ends.erase(found);
    return true;
}

void OutlineJoiner::ForgetEnd(ChainPlace chain, bool front)
{
    const auto [first, last] = m_ends.equal_range(End{chain, front}.Point());
    const auto found = std::find_if(
        first, last, [&](const auto& entry) { return entry.second.chain == chain && entry.second.front == front; });
    if (found != last)
        m_ends.erase(found);
}

void OutlineJoiner::Close(ChainPlace chain)
{
    std::vector<TNxPoint> outline(chain->begin(), chain->end());
    m_chains.erase(chain);
    m_take(std::move(outline));
}

// Both ends stand at the same point and are no longer among `m_ends`. The points of the shorter chain move.
void OutlineJoiner::Join(End extended, End other)
{
    if (other.chain->size() > extended.chain->size())
        std::swap(extended, other);
    ForgetEnd(other.chain, !other.front);
    if (other.front)
        std::for_each(std::next(other.chain->begin()), other.chain->end(), [&](TNxPoint p) { extended.Append(p); });
    else
        std::for_each(std::next(other.chain->rbegin()), other.chain->rend(), [&](TNxPoint p) { extended.Append(p); });
    m_chains.erase(other.chain);
    if (extended.Point() != extended.OtherPoint()) {
        KeepEnd(extended);
        return;
    }
    ForgetEnd(extended.chain, !extended.front);
    Close(extended.chain);
}
