#pragma once

#include "platform/windows/services.h"
#include "tavolin/base/pictures/native_picture.h"

#include <cstdint>
#include <span>

// Dragging between elements of the interface. What is dragged travels as a run of bytes; only an area whose target
// makes data of the same size reads it.
namespace Framework
{

namespace Win
{
class IWinObject;
}

namespace DragDrop
{

class IData
{
public:
    virtual ~IData() = default;
    virtual size_t GetSize() const = 0;
    virtual void WriteTo(std::span<uint8_t> bytes) const = 0;
    virtual void ReadFrom(std::span<const uint8_t> bytes) = 0;
};

class ISource
{
public:
    virtual ~ISource() = default;
    virtual void BeginDrag(IData& data, const NativePicture* picture) = 0; // through do_drag_drop
    virtual void DragCancelled(IData& data) = 0;
};

// A point without a place: the drag has left, or was refused.
constexpr POINT nowhere = {INT32_MIN, INT32_MIN};

class ITarget
{
public:
    virtual ~ITarget() = default;
    virtual bool CanAccept(const IData& data) = 0;
    virtual bool DragOver(POINT client_point) = 0;
    virtual void Drop(POINT client_point, const IData& data) = 0;
    virtual std::unique_ptr<IData> CreateData() = 0; // empty, of the target's kind
};

class IArea
{
public:
    virtual ~IArea() = default;
    virtual void SetTarget(ITarget* target) = 0; // null: refuses every drag
};

namespace Win
{

// The window of an element as a place for drops.
class DragArea : public IArea, private DropTarget
{
public:
    explicit DragArea(Framework::Win::IWinObject& owner) : m_owner(owner) {}
    ~DragArea() override { Revoke(); }
    DragArea(const DragArea&) = delete;
    DragArea& operator=(const DragArea&) = delete;

    void SetTarget(ITarget* target) override;
    void Revoke(); // before the window ends

private:
    void DragEnter(const DragPayload& payload, POINT screen_point, uint32_t* effect) override;
    void DragOver(POINT screen_point, uint32_t* effect) override;
    void DragLeave() override;
    void Drop(const DragPayload& payload, POINT screen_point, uint32_t* effect) override;

    std::unique_ptr<IData> Read(const DragPayload& payload) const; // null: of another kind
    POINT ClientPoint(POINT screen_point) const;

    Framework::Win::IWinObject& m_owner;
    HWND m_window = nullptr; // registered
    ITarget* m_target = nullptr;
    bool m_accepting = false;
};

} // namespace Win

} // namespace DragDrop

// Runs a whole drag; true when it ended with a drop. The picture hangs at the pointer; null: the usual cursors.
bool do_drag_drop(DragDrop::ISource& source, DragDrop::IData& data, const NativePicture* picture,
                  uint32_t allowed = DROPEFFECT_MOVE);

// The faint picture with the pointer's tip in its middle. Null for an empty picture.
HCURSOR make_drag_cursor(const NativePicture* picture);

} // namespace Framework
