// Reads model files in the background before they are needed. When a file has arrived, a model is created from it and
// kept, so that the file stays loaded.
#pragma once

void ModelPreloadPump();  // called by ModelAdvanceTime
void MdlPreloadShutdown();
