// Battle music: it begins when the party fights foes that are a match for it, and ends when they are beaten or gone.
#pragma once

void AvMusicStartup();
void AvMusicShutdown();
void AvMusicUpdate(float seconds);
void AvMusicResetTimer();  // the party has given or taken a blow
