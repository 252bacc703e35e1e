#pragma once

// Menu command: drops that push the picture aside and show a colour or another picture.
void blobs_command();
