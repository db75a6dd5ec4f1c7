#pragma once

#include <type_traits>
#include <utility>

// Sets `to`, and returns whether the value has changed.
template <class T>
bool Assign(T& to, const std::type_identity_t<T>& value) {
    return std::exchange(to, value) != value;
}
