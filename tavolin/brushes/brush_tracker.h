#pragma once

#include "bristlon/host/brush_variant.h"
#include "tavolin/base/binding/data_source.h"
#include "tavolin/brushes/brush_folders.h"
#include "tavolin/brushes/brush_images.h"
#include "tavolin/engine/engine_state.h"

#include <filesystem>
#include <memory>
#include <string>
#include <vector>

// Brushes as they were used, to come back to: the newest first, those that the painter locked before them.

struct BLTrackerItem {
    BrushName brush;
    std::string label;
    BrushVariant variant;
    CapturedDab dab; // that it paints with, if any. The file of a list leaves it to that of the brush.
    bool locked = false;

    // What it paints, in its own size where that fits: a dab in a square, else a stroke. Made when it is first asked
    // for.
    const BrushImage& Picture(int width, int height);

private:
    BrushImage m_picture;
};

// A list of them. Its source counts the changes.
class BLTrackerBuddy
{
public:
    static constexpr size_t most_items = 25;

    BLTrackerBuddy(const std::string& source_name, std::wstring file); // whole, or in the folder of the workspace

    bool Load(); // a missing file leaves it empty; one that breaks off gives what it has, and is kept as FILE.damaged
    bool WriteTrackerList(); // when it has changed: the file may be another program's by now

    size_t Count() const { return m_items.size(); }
    BLTrackerItem* Item(int index); // from 1; null: none

    void Insert(BLTrackerItem item, int position); // before the position, else at the end
    void Remove(int index);
    void RemoveUnlocked();
    void Lock(int index, bool locked); // locked ones stand in front
    bool Contains(const BLTrackerItem& brush) const;

    void AddCurrent();      // the brush in use, unless it is there
    bool Select(int index); // makes it the brush in use

private:
    void Changed();
    int FirstUnlocked() const;
    std::wstring FilePath() const; // empty: there is no such folder

    std::vector<std::unique_ptr<BLTrackerItem>> m_items;
    DataBinding::DataSource<int32_t> m_changes;
    static constexpr int32_t no_file = -1;
    int32_t m_kept_changes = no_file; // that the file has
    const std::wstring m_file;
};

// "main" keeps what painted, "favorites" what the painter put there. Null for other names.
BLTrackerBuddy* get_tracker_buddy(const std::string& name);

void write_brush_tracker_lists(); // when the program ends, or another workspace follows
void read_brush_tracker_lists();

// The painter has painted with the brush in use: it goes into the main list.
void notify_brush_tracker();
