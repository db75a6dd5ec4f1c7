// Erases passwords from memory when they are no longer needed.
#pragma once

// Writes through `volatile`, because the compiler may drop other writes that nothing reads.
template <class Text>
void SecretOverwrite(Text& secret) {
    for (volatile auto& letter : secret) letter = 0;
}
