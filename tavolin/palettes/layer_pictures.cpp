#include "tavolin/palettes/layer_pictures.h"

#include "nxcore/strings/wide_string.h"
#include "platform/drawing/graphics.h"
#include "platform/windows/messages.h"
#include "tavolin/base/binding/click_responder.h"
#include "tavolin/base/content/features.h"
#include "tavolin/base/pictures/native_picture.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/thumbnails.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/interface/icons.h"
#include "tavolin/layers/layer_attributes.h"
#include "tavolin/layers/layer_changes.h"
#include "tavolin/layers/layer_script.h"
#include "tavolin/upcalls/scripted_work.h"
#include "tavolin/views/document_input.h"

#include <set>
#include <string>
#include <utility>

namespace
{

constexpr int16_t picture_side = 256;
constexpr uint32_t refresh_delay = 1000; // milliseconds

std::wstring key_of(const cruiser& object)
{
    return object.key.GetWide();
}

void draw_lock(NativeBitmap& picture)
{
    constexpr int side = 32;
    const int left = (picture.Width() - side) / 2, top = (picture.Height() - side) / 2;
    Graphics graphics(picture);
    draw_icon(graphics, "Locked", {left, top, left + side, top + side});
}

// In the document, which is one itself.
cruiser* find_by_key(canvas* document, const std::wstring& key)
{
    if (!document || key_of(*document) == key)
        return document;
    cruiser* found = nullptr;
    for_each_layer_and_group_in(*document, [&](cruiser& object) {
        if (key_of(object) == key)
            found = &object;
    });
    return found;
}

const DataBinding::ClickResponder layer_click("onSelectLayer",
                                              [](const std::wstring& key) { Layers::Instance().SelectLayer(key); });
const DataBinding::ClickResponder eye_click("visibility-badge-click",
                                            [](const std::wstring& key) { Layers::Instance().ToggleVisibility(key); });

class LayerPictures : public NativePicturePromiseKeeper
{
public:
    std::wstring GetDisplayName(const std::wstring& key) const override
    {
        return feature_enabled("Drafton-UI") ? std::wstring() : StringTable::Instance().LookupPath(key, L'_');
    }

protected:
    std::shared_ptr<NativePicture> Produce(const std::wstring& key) override
    {
        canvas* const document = current_document();
        const cruiser* const object = find_by_key(document, key);
        const NativeBitmap* const small = object ? get_layer_thumbnail(*document, *object, picture_side) : nullptr;
        if (!small)
            return nullptr;
        auto picture = std::make_shared<NativePicture>(*small);
        if (!object->is_canvas && object->flags & cruiser_flag::locked)
            draw_lock(*picture);
        return picture;
    }
};

} // namespace

void Layers::PictureSource::Replace(const Promises& promises)
{
    m_value = promises;
    NotifyChanged();
}

Layers& Layers::Instance()
{
    // Like all named sources it ends with the program, after everybody who could still ask.
    static auto* const layers = new Layers;
    return *layers;
}

Layers::Layers()
    : m_keeper(std::make_shared<LayerPictures>()),
      m_pictures("layers-thumbnail-source", {}),
      m_current("current-layer", {})
{
}

void Layers::AddRow(const cruiser& object, Promises& promises)
{
    const std::wstring key = key_of(object);
    const bool visible = !(object.flags & cruiser_flag::hidden);
    auto& eye = m_visible[key];
    if (eye)
        eye->SetValue(visible);
    else
        eye = std::make_unique<DataBinding::DataSource<bool>>("", visible);
    m_keeper->Forget(key);
    promises.emplace_back(key, m_keeper);
}

void Layers::Rebuild()
{
    if (!m_rebuilds)
        return;
    Promises promises;
    const cruiser* current = current_document();
    if (current) {
        AddRow(*current, promises);
        for_each_listed_layer([&](cruiser& object) { AddRow(object, promises); });
        for_each_selected_layer([&](cruiser& object) { current = &object; });
    }
    m_pictures.Replace(promises);
    m_current.SetValue(current ? current->key : TNxStringUTF8());
    std::set<std::wstring> listed; // there may be thousands
    for (const NativePicturePromise& promise : promises)
        listed.insert(promise.GetKey());
    std::erase_if(m_visible, [&](const auto& eye) { return !listed.contains(eye.first); }); // now that no list shows it
}

void Layers::RebuildSoon()
{
    if (!m_rebuilds || m_soon.Running())
        return;
    m_soon.Start(1, [this] {
        m_soon.Stop();
        Rebuild();
    });
}

void Layers::SetLayerVisible(const cruiser& object)
{
    if (auto* const source = GetVisibleSource(key_of(object)))
        source->SetValue(!(object.flags & cruiser_flag::hidden));
    if (object.type == CruiserType::Group)
        for (const cruiser& member : list_members<cruiser>(static_cast<const cruiser_group&>(object).members))
            SetLayerVisible(member);
}

void Layers::MarkDirty()
{
    if (m_timer || m_visible.empty())
        return;
    m_timer = SetTimer(nullptr, 0, refresh_delay, [](HWND, UINT, uintptr_t, uint32_t) {
        if (!is_document_busy())
            Instance().RefreshPictures();
    });
}

void Layers::RefreshPictures()
{
    if (const uintptr_t timer = std::exchange(m_timer, 0))
        KillTimer(nullptr, timer);
    Promises promises = m_pictures.GetValue();
    for (NativePicturePromise& promise : promises)
        if (&promise == &promises.front() || promise.GetKey() == m_current.GetValue().GetWide()) {
            m_keeper->Forget(promise.GetKey());
            promise = {promise.GetKey(), m_keeper};
        }
    m_pictures.Replace(promises);
}

void Layers::SelectLayer(const std::wstring& key)
{
    canvas* const document = current_document();
    if (!document)
        return;
    if (cruiser* const object = find_by_key(document, key)) {
        m_rebuilds = false; // the list that was clicked stays as it is
        if (object->is_canvas) {
            unselect_all_layers(document);
            clear_current_layer(document, true);
        } else {
            choose_layer(document, object);
            record_chosen_layers(*document);
        }
        m_rebuilds = true;
    }
    m_current.SetValue(TNxStringUTF8(key));
}

void Layers::ToggleVisibility(const std::wstring& key)
{
    canvas* const document = current_document();
    cruiser* const object = find_by_key(document, key);
    if (!object)
        return;
    show_layer(*document, *object, object->flags & cruiser_flag::hidden);
    record_layer_list_attributes(*document, *object);
}

DataBinding::DataSource<bool>* Layers::GetVisibleSource(const std::wstring& key) const
{
    const auto source = m_visible.find(key);
    return source == m_visible.end() ? nullptr : source->second.get();
}
