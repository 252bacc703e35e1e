#pragma once

#include "tavolin/base/binding/events.h"
#include "tavolin/base/pictures/picture_promise.h"
#include "tavolin/framework/core/object.h"

#include <string>
#include <vector>

namespace Framework
{

class Button;
class GroupBox;
class Label;

// What lists of pictures share: a caption, a panel, and in it one button for each picture that the "content-source"
// holds. The buttons tell the responder of "onClick"; the one whose key the "data-source" holds is the chosen one.
// Without either of them there are no buttons.
class PictureList : public Object
{
public:
    using Object::Object;

    void LoadAttributes(AttributeMap& attributes) override;
    void BindDataSource() override;
    void SetBounds(int32_t x, int32_t y, int32_t width, int32_t height) override;
    Utility::Size GetClientOrigin() override { return GetPositionIn(GetParent()); }
    bool HasCaption() const override { return false; } // a label of its own shows it
    void Show() override;
    void Hide() override;

    const std::vector<Button*>& Buttons() const { return m_buttons; }

protected:
    using Entries = std::vector<NativePicturePromise>;
    using EntriesSource = DataBinding::TypedDataSource<Entries>;

    virtual void PrepareButton(Button& button) = 0; // before its window is made
    virtual void FinishButton(Button& button) = 0;
    virtual void PlaceParts() = 0; // whenever the entries or the sizes have changed
    virtual void PrepareParts() {} // before the buttons

    const Entries& GetEntries() const { return m_entries; }
    EntriesSource* GetEntriesSource() const { return m_content.GetTypedSource(); }
    int GetLabelHeight() const { return m_label ? m_label_height : 0; }
    Label* GetLabel() const { return m_label; }
    GroupBox* GetBox() const { return m_box; }
    int IndexOfKey(const std::wstring& key) const; // -1: none

    // Shows it there, with its picture when there is one.
    void PlaceButton(size_t index, float x, float y, float size);

private:
    void TakeEntries();
    void MakeButton(const NativePicturePromise& entry, DataBinding::EventResponder& responder);
    void RemoveButtons();

    std::string m_on_click;
    Entries m_entries;
    DataBinding::SourceBinding<Entries> m_content;
    Label* m_label = nullptr; // a child, like the panel
    GroupBox* m_box = nullptr;
    int m_label_height = 0;
    std::vector<Button*> m_buttons; // the panel's, by entry
};

} // namespace Framework
