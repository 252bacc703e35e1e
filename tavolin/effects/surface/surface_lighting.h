#pragma once

// The lights on the relief of the current document, and how it takes them. The picture follows every change.
void surface_lighting_dialog();
