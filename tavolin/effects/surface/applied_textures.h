#pragma once

#include "tavolin/base/binding/data_source.h"
#include "tavolin/base/pictures/picture_promise.h"

// How each paper of the library looks as a surface texture, for lists of the interface: a named source. The pictures
// are made when somebody looks at them.
class AppliedTexturePreviews
{
public:
    AppliedTexturePreviews();

    const std::vector<NativePicturePromise>& All() const { return m_source.GetValue(); }
    void ListPapers(); // after the library has changed

private:
    const std::shared_ptr<NativePicturePromiseKeeper> m_keeper;
    DataBinding::DataSource<std::vector<NativePicturePromise>> m_source;
};

AppliedTexturePreviews& get_applied_texture_previews();
