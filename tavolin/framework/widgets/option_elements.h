#pragma once

#include "tavolin/framework/core/object.h"

// Elements that show nothing and set how the program behaves.
namespace Framework
{

// Its "enabled", as it is when the layout is loaded, says whether documents that were open are opened again.
class ReopenDocuments : public Object
{
public:
    using Object::Object;
    void FinishLoading() override;
};

// Accepted, and without effect.
class WindowDebugLines : public Object
{
    using Object::Object;
};
class ButtonDebugLines : public Object
{
    using Object::Object;
};
class GhostDebug : public Object
{
    using Object::Object;
};
class ThumbnailDebug : public Object
{
    using Object::Object;
};
class DontSaveDirtyDocuments : public Object
{
    using Object::Object;
};
class ClipboardWithAlphaTransparency : public Object
{
    using Object::Object;
};

// The ground of all windows of the toolbox: "color" is RRGGBB.
class PaletteBackground : public Object
{
public:
    using Object::Object;
    void LoadAttributes(AttributeMap& attributes) override;
};

} // namespace Framework
