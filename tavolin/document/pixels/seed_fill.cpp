#include "tavolin/document/pixels/seed_fill.h"

#include <new>
#include <vector>

namespace
{

bool stopped = false;

// A run of a row that still has to be looked through, found from the row that `from` tells.
struct Span {
    int left, right; // both included
    int row, from;
};

class SeedFill
{
public:
    SeedFill(const FillInside& inside, const FillRun& consume) : m_inside(inside), m_consume(consume) {}

    void Run(int x, int y)
    {
        m_pending.push_back({x, x, y, y});
        while (!m_pending.empty() && !stopped) {
            const Span span = m_pending.back();
            m_pending.pop_back();
            LookThrough(span);
        }
    }

private:
    void LookThrough(const Span& span)
    {
        for (int x = span.left; x <= span.right; ++x) {
            if (!m_inside(x, span.row))
                continue;
            int left = x;
            while (x == span.left && m_inside(left - 1, span.row))
                --left;
            int right = x;
            while (m_inside(right + 1, span.row))
                ++right;
            if (m_consume)
                m_consume(left, right, span.row);
            LookAround(span, left, right);
            x = right + 1; // known to be outside
        }
    }

    // Onwards over the whole run; back only where it reaches beyond the span that it was found from.
    void LookAround(const Span& span, int left, int right)
    {
        if (span.from == span.row) {
            m_pending.push_back({left, right, span.row + 1, span.row});
            m_pending.push_back({left, right, span.row - 1, span.row});
            return;
        }
        const int onwards = 2 * span.row - span.from;
        m_pending.push_back({left, right, onwards, span.row});
        if (left < span.left - 1)
            m_pending.push_back({left, span.left - 2, span.from, span.row});
        if (right > span.right + 1)
            m_pending.push_back({span.right + 2, right, span.from, span.row});
    }

    const FillInside& m_inside;
    const FillRun& m_consume;
    std::vector<Span> m_pending;
};

} // namespace

bool seed_fill(int x, int y, const FillInside& inside, const FillRun& consume)
{
    stopped = false;
    try {
        SeedFill(inside, consume).Run(x, y);
    } catch (const std::bad_alloc&) {
        return false;
    }
    return !stopped;
}

void seed_fill_stop()
{
    stopped = true;
}
