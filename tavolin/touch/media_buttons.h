#pragma once

#include "tavolin/base/binding/data_source.h"

#include <cstdint>

// Eleven media at one press each: every medium stands for a brush of the category "Sketch_Pad".

enum class Medium : int16_t {
    Oil = 0,
    Acrylic = 1,
    Watercolor = 2,
    Pencil = 3,
    Chalk = 4,
    Pen = 5,
    Calligraphy = 6,
    Marker = 7,
    Airbrush = 8,
    Eraser = 9,
    Blender = 10,
    None = 999, // another brush is in use
};
inline constexpr int media_count = 11;

// "current-brush": the medium whose brush is in use; another value takes up that medium's brush.
class DataSourceCurrentSketchPadBrush : public DataBinding::DataSource<int16_t>, private DataBinding::IDataListener
{
public:
    DataSourceCurrentSketchPadBrush();

private:
    void OnDataChanged(DataBinding::IDataSource*) override;
};
DataSourceCurrentSketchPadBrush& get_current_sketch_pad_brush_source();

void take_up_medium(Medium medium);

// In the simplified interface the medium used last comes back, elsewhere the buttons follow the brush used last.
bool restore_medium(); // start-up step, when the brushes are there
