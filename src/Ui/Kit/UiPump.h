// What has to go on with every frame, whichever screen is shown: downloads, texts, connections and sounds.
#pragma once

void UiPump(float seconds);
