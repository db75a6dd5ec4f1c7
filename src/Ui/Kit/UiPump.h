// Keeps downloads, texts, connections and sounds going, whichever screen is shown. Call this in every update.
#pragma once

void UiPump(float seconds);
