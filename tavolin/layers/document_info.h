#pragma once

void document_info_dialog(); // where the current document lies, and where its image map leads beside the layers
