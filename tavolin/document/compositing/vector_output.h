#pragma once

struct canvas;
struct cruiser;

// Sending a document out as pixels with shapes and texts drawn on top. A shape or text may go out as vectors only when
// nothing of pixels lies over it, and its look does not depend on what is below.

bool layer_blends_with_below(const cruiser& object);

// Marks what has to go out as pixels, and forgets the pictures of shapes. Answers how many layers do not.
int plan_vector_output(canvas& document);

// Draws shapes ahead, so that rows of the document are composed quickly. Tells the painter when there is no memory.
enum class ShapesToRender { Marked, Visible, All };
int render_shapes_for_output(canvas& document, ShapesToRender which);

// Shapes are rendered while a document is written.
class RenderedShapes
{
public:
    explicit RenderedShapes(canvas& document);
    ~RenderedShapes();
    RenderedShapes(const RenderedShapes&) = delete;
    RenderedShapes& operator=(const RenderedShapes&) = delete;

private:
    canvas& m_document;
    const int m_rendered;
};
