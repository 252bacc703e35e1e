#pragma once

#include "platform/windows/fine_timer.h"
#include "tavolin/base/binding/data_source.h"
#include "tavolin/base/pictures/picture_promise.h"

#include <map>
#include <memory>
#include <string>
#include <vector>

struct cruiser;

// The layers of the current document for interfaces that are made of layouts: named sources with a picture for each row
// of the Layers list, the canvas first, and with the key of the one that is current. A closed group is one row.
class Layers
{
public:
    static Layers& Instance();

    void Rebuild();     // after layers came, went or changed places
    void RebuildSoon(); // the same once for many changes, when the command that makes them is over
    void SetLayerVisible(const cruiser& object); // its eye opened or closed, and with it those of its members
    void MarkDirty();       // the current layer looks different; its picture follows when no stroke is under way
    void RefreshPictures(); // at once

    // --- Clicks on a row, which is told by its key
    void SelectLayer(const std::wstring& key);
    void ToggleVisibility(const std::wstring& key);

    // The switch that the badge of a row shows; null: there is no such row.
    DataBinding::DataSource<bool>* GetVisibleSource(const std::wstring& key) const;

private:
    using Promises = std::vector<NativePicturePromise>;
    struct PictureSource : DataBinding::DataSource<Promises> {
        using DataSource::DataSource;
        void Replace(const Promises& promises); // by those of new pictures, which are equal
    };

    Layers();
    void AddRow(const cruiser& object, Promises& promises);

    const std::shared_ptr<NativePicturePromiseKeeper> m_keeper;
    PictureSource m_pictures;
    DataBinding::DataSource<TNxStringUTF8> m_current;
    std::map<std::wstring, std::unique_ptr<DataBinding::DataSource<bool>>> m_visible; // by key
    bool m_rebuilds = true;
    FineTimer m_soon;
    uintptr_t m_timer = 0; // 0: no picture is old
};
