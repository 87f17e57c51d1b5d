// Converts numbers between little-endian and big-endian byte order.
#pragma once

#include <algorithm>
#include <cstddef>

// Reverses the bytes of each item.
inline void flipByteOrder(void *items, size_t itemBytes, size_t count) {
  auto *item = static_cast<unsigned char *>(items);
  for (size_t i = 0; i < count; i++, item += itemBytes) std::reverse(item, item + itemBytes);
}

template <class... Number>
void reverseBytes(Number &...numbers) {
  (flipByteOrder(&numbers, sizeof numbers, 1), ...);
}
