#include "tavolin/document/pixels/resampling.h"

#include "platform/toolbox/fixed.h"
#include "riplib/picture_database.h"
#include "tavolin/base/toolbox/progress.h"
#include "tavolin/base/toolbox/user_abort.h"
#include "tavolin/document/pixels/resampling_rows.h"

#include <new>

namespace
{

ResampleResult copy_rows(const resample_job& job, const RowReader& read, const RowWriter& write)
{
    DestinationRows rows(job, write);
    ResampleResult result = ResampleResult::Done;
    for (int v = 0; v < job.height && result == ResampleResult::Done; ++v) {
        read(rows.Row());
        result = rows.Put();
    }
    return result;
}

bool is_known(RowFormat format)
{
    return format == RowFormat::Colour || (format >= RowFormat::Integers && format <= RowFormat::PackedColour);
}

template <class Filter>
ResampleResult run(Filter&& filter, const resample_job& job, const RowReader& read, const RowWriter& write)
{
    if (job.width < 1 || job.height < 1 || job.source_width < 1 || job.source_height < 1)
        return ResampleResult::OutOfMemory;
    try {
        return filter(job, read, write);
    } catch (const std::bad_alloc&) {
        return ResampleResult::OutOfMemory;
    }
}

} // namespace

int64_t step_between(int source, int destination)
{
    return destination > 1 ? FixRatio(int16_t(source - 1), int16_t(destination - 1)) : 0;
}

DestinationRows::DestinationRows(const resample_job& job, const RowWriter& write)
    : write_(write), cancellable_(job.cancellable), row_(job.width)
{
}

ResampleResult DestinationRows::Put()
{
    if (!write_(row_.data()))
        return ResampleResult::Stopped;
    return cancellable_ && user_abort_pressed() ? ResampleResult::Cancelled : ResampleResult::Done;
}

ResampleResult resample_rows(const resample_job& job, const RowReader& read, const RowWriter& write)
{
    if (job.source_height == job.height && job.source_width == job.width)
        return run(copy_rows, job, read, write);
    if (!is_known(job.format))
        return ResampleResult::OutOfMemory;
    if (job.source_height > job.height && job.source_width >= job.width)
        return run(shrink_rows, job, read, write);
    return run(job.cubic ? cubic_rows : linear_rows, job, read, write);
}

ResampleResult shrink_rows_mask8(const resample_job& job, const RowReader& read, const RowWriter& write)
{
    return run(shrink_rows, job, read, write);
}

ResampleResult cubic_rows_mask8(const resample_job& job, const RowReader& read, const RowWriter& write)
{
    return run(cubic_rows, job, read, write);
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
