#pragma once

#include "platform/toolbox/types.h"

#include <cstdint>
#include <string>

constexpr int16_t kNoObjectId = -1;

// Something of the interface that shows a value or changes it: a slider, a button, a check box, a text. What it does
// not hold it ignores. Callers ask the `Has…` test before they read.
class palette_obj
{
public:
    palette_obj() = default;
    virtual ~palette_obj() = default;
    palette_obj(const palette_obj&) = delete;
    palette_obj& operator=(const palette_obj&) = delete;

    virtual int16_t ObjectId() const { return kNoObjectId; } // of what it shows

    virtual bool HasFixedValue() const { return false; }
    virtual bool HasShortValue() const { return false; }
    virtual bool HasStateValue() const { return false; }
    virtual bool HasTextValue() const { return false; }

    virtual Fixed GetFixedValue() const { return 0; }
    virtual int16_t GetShortValue() const { return -1; }
    virtual bool GetState() const { return false; }
    virtual void GetText(PascalBuffer text) const { text[0] = 0; }

    virtual void SetValue(Fixed /*value*/) {}
    virtual void SetShortValue(int16_t /*value*/) {}
    virtual void SetState(bool /*on*/) {}
    virtual void SetLongValue(uint32_t /*colour*/) {}
    virtual void SetText(ConstPascal /*text*/) {}
    // The objects of palettes ask for what they show, and change it as the painter would there. Those of layouts know
    // what they were told.
    virtual bool AsksForValue() const { return false; }
    virtual bool Take(const palette_obj& /*sender*/) { return false; } // false: the sender holds nothing of use

    virtual void SetTitle(const std::wstring& /*title*/) {}
    virtual void SetEnabled(bool /*on*/) {}
    virtual void SetShown(bool /*shown*/) {}
    virtual void Redraw(bool /*now*/) {} // or with the window's next update
};
