// Passwords go from memory as soon as they have served.
#pragma once

// The compiler may leave out what is written for nobody to read; it can't with these.
template <class Text>
void SecretErase(Text& secret) {
    for (volatile auto& letter : secret) letter = 0;
}
