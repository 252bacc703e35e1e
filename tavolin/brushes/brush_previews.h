#pragma once

#include "tavolin/base/binding/data_source.h"
#include "tavolin/base/pictures/picture_promise.h"

// Small pictures to choose brushes, sizes and opacities by. The texts of a category name them; a named source lists
// them for the interface, and each is read when somebody looks at it.
enum class BrushPreviewKind { Brushes, Sizes, Opacities };

class BrushPreviews
{
public:
    explicit BrushPreviews(BrushPreviewKind kind);

    bool HasKey(const std::wstring& key) const;

private:
    DataBinding::DataSource<std::vector<NativePicturePromise>> m_source;
};

BrushPreviews& brush_previews(BrushPreviewKind kind);
