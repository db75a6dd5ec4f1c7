// Keeps downloads, texts, connections and sounds going, whichever screen is shown. Called once per frame.
#pragma once

void UiPumpServices(float seconds);
