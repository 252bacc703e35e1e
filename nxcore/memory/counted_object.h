#pragma once

#include <cstdint>
#include <utility>

class INxUnknown
{
public:
    virtual ~INxUnknown() = default;

    virtual int32_t QueryInterface(const void* interface_id, void** object) = 0;
    virtual int32_t AddRef() = 0;
    virtual int32_t Release() = 0;
};

// An object that is born with one reference and destroys itself when the last one is released.
// It offers no other interfaces. References are counted on one thread at a time.
class TNxCountedObject : public INxUnknown
{
public:
    TNxCountedObject() = default;
    TNxCountedObject(const TNxCountedObject&) = delete;
    TNxCountedObject& operator=(const TNxCountedObject&) = delete;

    int32_t QueryInterface(const void* interface_id, void** object) override;
    int32_t AddRef() override;
    int32_t Release() override;

private:
    int32_t references_ = 1;
};

// Holds one reference and releases it.
template <class T>
class NxRef
{
public:
    NxRef() = default;
    explicit NxRef(T* owned) : object_(owned) {} // takes over the caller's reference
    NxRef(const NxRef& other) : object_(other.object_)
    {
        if (object_)
            object_->AddRef();
    }
    NxRef(NxRef&& other) noexcept : object_(std::exchange(other.object_, nullptr)) {}
    NxRef& operator=(NxRef other) noexcept
    {
        std::swap(object_, other.object_);
        return *this;
    }
    ~NxRef()
    {
        if (object_)
            object_->Release();
    }

    T* get() const { return object_; }
    T* operator->() const { return object_; }
    T& operator*() const { return *object_; }
    explicit operator bool() const { return object_ != nullptr; }

    // For functions that release what they find in a slot and store a new reference there.
    T** Slot() { return &object_; }

private:
    T* object_ = nullptr;
};
