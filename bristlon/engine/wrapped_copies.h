#pragma once

#include "bristlon/host/picture.h"

#include <array>

namespace bristlon
{

// Where a document that continues beyond its edges shows everything again: the steps to the eight copies around, the
// picture itself first. Another document has only itself.
class WrappedCopies
{
public:
    struct Step {
        int32_t h = 0, v = 0;
    };

    static constexpr size_t most = 9;

    explicit WrappedCopies(const PictureRecord* document)
    {
        if (!document || !document->wrap_on)
            return;
        constexpr int8_t around[][2] = {{1, 0}, {1, 1}, {0, 1}, {-1, 1}, {-1, 0}, {-1, -1}, {0, -1}, {1, -1}};
        const bool columns_shift = document->wrap_kind == WrapKind::ShiftedColumns;
        const int32_t shift = document->wrap_kind == WrapKind::Plain ? 0 : document->wrap_shift;
        for (const auto& [first, second] : around) {
            const int32_t across = columns_shift ? second : first, down = columns_shift ? first : second;
            m_steps[m_count++] = {across * document->width + (columns_shift ? 0 : down * shift),
                                  down * document->height + (columns_shift ? across * shift : 0)};
        }
    }

    size_t size() const { return m_count; }
    const Step* begin() const { return m_steps.data(); }
    const Step* end() const { return m_steps.data() + m_count; }

private:
    std::array<Step, most> m_steps{};
    size_t m_count = 1;
};

} // namespace bristlon
