#include "tavolin/document/pixels/resampling.h"

#include "nxcore/memory/thread_errors.h"
#include "platform/toolbox/fixed.h"
#include "riplib/picture_database.h"
#include "tavolin/base/toolbox/progress.h"
#include "tavolin/base/toolbox/user_abort.h"
#include "tavolin/document/pixels/resampling_rows.h"

#include <algorithm>
#include <new>
#include <omp.h>

namespace
{

ResampleResult copy_rows(const ResampleJob& job, const ResultRows& band, const RowSource& read, const RowSink& write)
{
    DestinationRows rows(job, write, band.first);
    ResampleResult result = ResampleResult::Done;
    for (int v = band.first; v < band.end && result == ResampleResult::Done; ++v) {
        read(v, rows.Row());
        result = rows.Put();
    }
    return result;
}

bool is_known(RowFormat format)
{
    return format == RowFormat::Colour || (format >= RowFormat::Integers && format <= RowFormat::Paint);
}

// Null: there is none for the format.
RowFilter* filter_for(const ResampleJob& job)
{
    if (job.source_height == job.height && job.source_width == job.width)
        return copy_rows;
    if (!is_known(job.format))
        return nullptr;
    if (job.source_height > job.height && job.source_width >= job.width)
        return shrink_rows;
    return job.cubic ? cubic_rows : linear_rows;
}

template <class Work>
ResampleResult run(RowFilter* filter, const ResampleJob& job, const Work& work)
{
    if (!filter || job.width < 1 || job.height < 1 || job.source_width < 1 || job.source_height < 1)
        return ResampleResult::OutOfMemory;
    try {
        return work();
    } catch (const std::bad_alloc&) {
        return ResampleResult::OutOfMemory;
    }
}

ResampleResult stream(RowFilter* filter, const ResampleJob& job, const RowReader& read, const RowWriter& write)
{
    return run(filter, job, [&] {
        return filter(
            job, {0, job.height}, [&](int, uint32_t* row) { read(row); },
            [&](int, const uint32_t* row) { return write(row); });
    });
}

} // namespace

int64_t step_between(int source, int destination)
{
    return FixRatio(int16_t(source), int16_t(destination));
}

DestinationRows::DestinationRows(const ResampleJob& job, const RowSink& write, int first)
    : m_write(write), m_cancellable(job.cancellable), m_next(first), m_row(job.width)
{
}

ResampleResult DestinationRows::Put()
{
    if (!m_write(m_next++, m_row.data()))
        return ResampleResult::Stopped;
    return m_cancellable && user_abort_pressed() ? ResampleResult::Cancelled : ResampleResult::Done;
}

ResampleResult resample_rows(const ResampleJob& job, const RowReader& read, const RowWriter& write)
{
    return stream(filter_for(job), job, read, write);
}

ResampleResult resample_picture(const ResampleJob& job, const PlacedRowReader& read, const PlacedRowWriter& write,
                                const std::function<void(int rows)>& after_some)
{
    constexpr int rows_in_band = 64; // each looks at a few rows of the next one, too
    RowFilter* const filter = filter_for(job);
    const RowSink take = [&](int row, const uint32_t* pixels) {
        write(row, pixels);
        return true;
    };
    return run(filter, job, [&] {
        if (job.format == RowFormat::Integers || job.format == RowFormat::Floats) {
            const ResampleResult result = filter(job, {0, job.height}, read, take);
            after_some(job.height);
            return result;
        }
        const int rows_at_once = rows_in_band * std::max(omp_get_max_threads(), 1);
        const int all_end = std::min(job.height, job.end_needed);
        for (int start = std::max(job.first_needed, 0); start < all_end; start += rows_at_once) {
            const int end = std::min(start + rows_at_once, all_end);
            ThreadErrors errors;
#pragma omp parallel for schedule(dynamic)
            for (int first = start; first < end; first += rows_in_band)
                errors.Try([&] { filter(job, {first, std::min(first + rows_in_band, end)}, read, take); });
            errors.Rethrow();
            after_some(end - start);
        }
        return ResampleResult::Done;
    });
}

ResampleResult shrink_rows_mask8(const ResampleJob& job, const RowReader& read, const RowWriter& write)
{
    return stream(shrink_rows, job, read, write);
}

ResampleResult cubic_rows_mask8(const ResampleJob& job, const RowReader& read, const RowWriter& write)
{
    return stream(cubic_rows, job, read, write);
}

void read_database_row(database_row_cursor& cursor, uint32_t* row)
{
    const int v = std::min(cursor.rows_done++, cursor.height - 1);
    cursor.database->pb_get(cursor.top + v, cursor.left, cursor.width, row);
}

void write_database_row(database_row_cursor& cursor, const uint32_t* row)
{
    cursor.database->pb_put(cursor.top + cursor.rows_done++, cursor.left, cursor.width, row);
    progress_update(cursor.progress_base + cursor.progress_step * float(cursor.rows_done), false);
}

void read_mask_row(database_row_cursor& cursor, uint32_t* row)
{
    cursor.database->pb_get_mask(cursor.top + cursor.rows_done++, cursor.left, cursor.width, row, 3, false);
}

void write_mask_row(database_row_cursor& cursor, const uint32_t* row)
{
    cursor.database->pb_put_mask(cursor.top + cursor.rows_done++, cursor.left, cursor.width, row, 3, false);
    progress_update(cursor.progress_base + cursor.progress_step * float(cursor.rows_done), false);
}
