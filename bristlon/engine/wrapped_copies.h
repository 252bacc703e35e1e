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

    explicit WrappedCopies(const picture_record* document)
    {
        if (!document || !document->wrap_on)
            return;
        constexpr int8_t around[][2] = {{1, 0}, {1, 1}, {0, 1}, {-1, 1}, {-1, 0}, {-1, -1}, {0, -1}, {1, -1}};
        const bool columns_shift = document->wrap_kind == WrapKind::ShiftedColumns;
        const int32_t shift = document->wrap_kind == WrapKind::Plain ? 0 : document->wrap_shift;
        for (const auto& [first, second] : around) {
            const int32_t across = columns_shift ? second : first, down = columns_shift ? first : second;
            steps_[count_++] = {across * document->width + (columns_shift ? 0 : down * shift),
                                down * document->height + (columns_shift ? across * shift : 0)};
        }
    }

    size_t size() const { return count_; }
    const Step* begin() const { return steps_.data(); }
    const Step* end() const { return steps_.data() + count_; }

private:
    std::array<Step, most> steps_{};
    size_t count_ = 1;
};

} // namespace bristlon
