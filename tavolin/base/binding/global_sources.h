#pragma once

// Makes the named sources through which the interface and the painting code talk to each other. Once, before anybody
// looks for one and before the stored values are loaded. They last as long as the program.
void create_global_sources();
