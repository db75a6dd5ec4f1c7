// Models that will be wanted soon are read in the background, and then made and kept, so that their files stay loaded.
#pragma once

void ModelPreloadPump();  // with every step of the models' time
void MdlPreloadShutdown();
