// Reads model files in the background before they are needed. When one has arrived, a model of it is created and kept,
// so that the file stays loaded.
#pragma once

void ModelPreloadPump();  // called by ModelAdvanceTime
void MdlPreloadShutdown();
