// Erases passwords from memory when they are no longer needed.
#pragma once

// The compiler may drop writes that nothing reads. `volatile` prevents this.
template <class Text>
void SecretErase(Text& secret) {
    for (volatile auto& letter : secret) letter = 0;
}
