// Few keys in order, by a list of exchanges that is the same for all of them: Batcher's merge sort. Nothing
// depends on how a comparison ends, so the processor has nothing to mispredict, which is most of the time
// that std::sort takes for them.
#pragma once
#include <algorithm>
#include <array>
#include <cstdint>
#include <utility>

namespace stats {

inline constexpr int few = 32;

template <int n>
struct Exchanges {
  int low[n * n / 2 + 1] = {}, high[n * n / 2 + 1] = {}, count = 0;  // no array may have 0 places

  constexpr Exchanges() {
    for (int merged = 1; merged < n; merged *= 2)
      for (int apart = merged; apart > 0; apart /= 2)
        for (int i = apart % merged; i + apart < n; ++i)
          if ((i - apart % merged) / apart % 2 == 0 && i / (2 * merged) == (i + apart) / (2 * merged))
            low[count] = i, high[count++] = i + apart;
  }
};

template <int n, class K>
[[gnu::noinline]] void sortNetwork(K* keys) {
  static constexpr Exchanges<n> exchanges;
  const auto exchange = [=](K& low, K& high) {
    const K a = low, b = high;
    low = a < b ? a : b;
    high = a < b ? b : a;
  };
  [&]<std::size_t... k>(std::index_sequence<k...>) {
    (exchange(keys[exchanges.low[k]], keys[exchanges.high[k]]), ...);
  }
  (std::make_index_sequence<exchanges.count>{});
}

// keys[0] .. keys[n-1], n <= few, by the exchanges for just as many
template <class K>
void sortFew(K* keys, std::int64_t n) {
  static constexpr auto networks = []<std::size_t... size>(std::index_sequence<size...>) {
    return std::array{sortNetwork<size, K>...};
  }
  (std::make_index_sequence<few + 1>());
  networks[n](keys);
}

}  // namespace stats
