#pragma once

#include "tavolin/document/pixels/quad_resampling.h"

#include <vector>

struct ListLink;
struct canvas;
struct cruiser;
struct layer;
struct layer_mask_channel;

// Giving pictures another shape with everything that belongs to them: relief, wet paint, masks, channels and outlines.

// Turned or scaled about a point; the corners lie on whole pixels.
transform_quad turned_quad(const Rect& rect, double angle, quad_point centre);
transform_quad scaled_quad(const Rect& rect, double horizontal, double vertical, quad_point centre);
transform_quad mirrored_quad(const Rect& rect, bool horizontal);

// A copy of an image layer whose content, which the quad starts from, has the quad's shape, with room for `bounds`. It
// is in no list yet; null: no memory, or stopped.
layer* reshaped_layer(canvas& document, layer& source, const transform_quad& quad, const Rect& bounds,
                      const QuadResamplingOptions& options = {});
layer* reshaped_layer(canvas& document, layer& source, const transform_quad& quad,
                      const QuadResamplingOptions& options = {});

// The shape that a picture with these bounds gets.
using QuadOfBounds = std::function<transform_quad(const Rect& bounds)>;

// Puts reshaped copies in the place of image layers, also of those inside of groups, within the newest undo step.
// False: no memory, or stopped; the caller undoes the step.
bool reshape_layers(canvas& document, const std::vector<cruiser*>& layers, const QuadOfBounds& shape,
                    const QuadResamplingOptions& options = {});

// Shapes without a mask: their outlines are reshaped, and they stay what they are.
bool is_reshaped_as_it_is(const cruiser& item);

// Layers that can still be edited as texts and the like become pixels before their document changes; the
// painter is asked once, and may refuse: false.
bool commit_dynamic_layers(canvas& document);
bool commit_selected_dynamic_layers(canvas& document); // without locked ones, which stay as they are
bool commit_placed_layers(canvas& document);           // placed pictures and the like, no shapes and texts

// True: the painter was told that the command would leave everything as it is, and it ends there. Scripts go on, with
// the steps that they were recorded with.
bool tell_unchanged(bool is_so);

// The document's own pixels, from all of them to a canvas that covers `area`, in places of the old one. The newest undo
// step keeps the old ones. False: no memory, or stopped; the caller undoes it.
bool reshape_canvas(canvas& document, const transform_quad& quad, const Rect& area,
                    const QuadResamplingOptions& options = {});

// As a new layer has around its paint: in all of the picture.
bool has_room_all_over(const canvas& document, layer& object);

// Layers have more or less room around their paint. Whatever turns, mirrors or scales the selected ones goes by the
// paint, so that it does the same with all of them. Where there was room all over the picture, there is again for what
// took their places. The newest undo step gives the room back.
class FittedToPaint
{
public:
    explicit FittedToPaint(canvas& document);
    void Finish();

private:
    canvas& m_document;
    std::vector<bool> m_have_room_all_over;
};

// The selected layers, as one step of Undo. `plan` is asked once they fit their paint; an empty answer ends it. False:
// ended, stopped, or no memory.
bool reshape_selected_layers(canvas& document, int16_t name, int16_t progress_title,
                             const std::function<QuadOfBounds()>& plan);

// A progress dialog for a few pictures, one after the other. The painter may stop the work.
class ReshapingProgress
{
public:
    ReshapingProgress(int16_t title_item, int pictures);
    ~ReshapingProgress();
    ReshapingProgress(const ReshapingProgress&) = delete;

    QuadResamplingOptions Options(); // for all of them

private:
    const int m_pictures;
    float m_last = 1;
    int m_begun = -1;
    bool m_stopped = false;
};
