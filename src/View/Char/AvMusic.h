// Battle music: it begins when the party fights foes that are a match for it, and ends when they are beaten or gone.
#pragma once

void AvMusicStartup();
void AvMusicShutdown();
void AvMusicUpdate(float seconds);
void AvMusicResetTimer();  // call it when the party deals or takes a blow
