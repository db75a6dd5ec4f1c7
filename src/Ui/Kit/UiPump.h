// Keeps downloads, texts, connections and sounds going. Every screen calls this once per frame.
#pragma once

void UiPump(float seconds);
