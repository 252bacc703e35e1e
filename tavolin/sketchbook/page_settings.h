#pragma once

#include "tavolin/base/binding/data_formatters.h"
#include "tavolin/base/binding/data_source.h"
#include "tavolin/base/binding/events.h"
#include "tavolin/sketchbook/book_file.h"

#include <cstdint>
#include <string>

namespace Drafton
{

// What the dialogs for new pages and new sketchbooks show, as named values that their fields bind to: sizes in pixels
// and pixels per inch whatever the units shown, and how the fields read them. It lasts as long as the dialog.
class NewPageBookDialogData : private DataBinding::EventResponder
{
public:
    explicit NewPageBookDialogData(SketchbookSQLiteIO* book); // null: for a new one, with a name that is free

    BookParams Params() const;
    std::wstring Path() const; // of the new sketchbook

    using Fixed = DataBinding::DataSource<int32_t>; // 16.16
    using Unit = DataBinding::DataSource<int16_t>;
    using Format = DataBinding::DataSource<Framework::IDataFormatter*>;

private:
    void ChooseFreeName();
    void ChooseFormats();
    void FollowResolution();
    void ResolutionChanged(DataBinding::IDataSource*);
    void ResolutionUnitChanged(DataBinding::IDataSource*);
    void DimensionUnitChanged(DataBinding::IDataSource*);

    Framework::FloatDataFormatter m_per_inch, m_per_centimetre;
    Framework::UnsignedIntegerDataFormatter m_in_pixels;
    Framework::FloatDataFormatter m_in_inches, m_in_centimetres;

public:
    Format resolution_format;
    Fixed resolution;
    Unit resolution_unit;
    Format size_format;
    Fixed width, height;
    Unit dimension_unit;
    DataBinding::DataSource<std::wstring> name;
    DataBinding::DataSource<std::wstring> save_location; // ends with "/"

private:
    using Binding = DataBinding::ReflectBinding<NewPageBookDialogData>;
    Binding m_resolution_binding, m_resolution_unit_binding, m_dimension_unit_binding;
};

} // namespace Drafton
