// Saved streams: their layout, older layouts, and images that are damaged, foreign or cut short.
#include <algorithm>
#include <array>
#include <cstdio>
#include <cstring>
#include <fstream>
#include <random>
#include <string_view>

#include "common/core_library.hpp"
#include "rng/stream/buffers.hpp"
#include "rng/stream/registry.hpp"
#include "tests/support/stream.hpp"

using Words = std::vector<std::uint32_t>;
using Image = std::vector<char>;

namespace {

Image save(const StreamHeader* stream) {
  Image image(__eboGetStreamSize(stream));
  EXPECT_EQ(__eboSaveStreamM(stream, image.data()), 0);
  return image;
}

void addBuffer(StreamHeader* stream, std::uint32_t key, std::uint32_t size) {
  void* const data = std::memset(core::zyn_serv_allocate(size, 128), 'x', size);
  EXPECT_EQ(__eboAddChunk(stream, key, nullptr, data, size), 0);
}

const std::string path = testing::TempDir() + "zyn_rng_image_" + std::to_string(std::random_device()());

int loadFile(const Image& image, StreamHeader** stream) {
  std::ofstream(path, std::ios::binary).write(image.data(), image.size());
  const int status = __eboLoadStreamF(stream, path.c_str(), -1);
  std::remove(path.c_str());
  return status;
}

void expectRefused(const Image& image, int fromMemory, int fromFile, const char* what) {
  StreamHeader* stream = reinterpret_cast<StreamHeader*>(8);
  EXPECT_EQ(__eboLoadStreamM(&stream, image.data()), fromMemory) << what;
  EXPECT_EQ(stream, nullptr) << what;
  stream = reinterpret_cast<StreamHeader*>(8);
  EXPECT_EQ(loadFile(image, &stream), fromFile) << what;
  EXPECT_EQ(stream, nullptr) << what;
}

template <class T>
void put(Image& image, std::size_t offset, T value) {
  std::memcpy(&image[offset], &value, sizeof value);
}

// In the layout with a header of 20 bytes. Layout 0 has no identities in its records.
Image older(const Image& image, char layout) {
  Image r(20);
  r[0] = layout;
  std::memcpy(&r[4], "RNG", 3);
  std::memcpy(&r[10], &image[12], 2);
  std::memcpy(&r[12], &image[16], 2);
  std::memcpy(&r[16], &image[20], 4);
  std::int32_t stateBytes;
  std::memcpy(&stateBytes, &image[12], 4);
  r.insert(r.end(), image.begin() + 24, image.begin() + 24 + stateBytes);
  for (std::size_t at = 24 + stateBytes; at < image.size();) {
    std::uint32_t size;
    std::memcpy(&size, &image[at + 20], 4);
    r.insert(r.end(), image.begin() + at, image.begin() + at + 4);
    r.insert(r.end(), image.begin() + at + (layout == 0 ? 20 : 4), image.begin() + at + 24 + size);
    at += 24 + size;
  }
  return r;
}

}  // namespace

TEST(Images, Layout) {
  const Stream stream(BrngMCG31M1, {0x12345678});
  EXPECT_EQ(save(stream).size(), 32u);
  addBuffer(stream, 2, 16);
  const Image image = save(stream);
  const unsigned char expected[] = {2,    0,    0,    0,    'R',  'N',  'G',  0,    24, 0, 0,    0,
                                    8,    0,    0,    0,    1,    0,    0,    0,    0,  0, 0x10, 0,
                                    0x78, 0x56, 0x34, 0x12, 0x20, 0x6C, 0x80, 0x43, 2,  0, 0,    0};
  ASSERT_EQ(image.size(), 72u);
  EXPECT_EQ(std::memcmp(image.data(), expected, sizeof expected), 0);
  EXPECT_EQ(image[32 + 20], 16);
  EXPECT_EQ(Image(image.begin() + 56, image.end()), Image(16, 'x'));
}

TEST(Images, OlderLayoutsLoad) {
  const Stream stream(BrngMT19937, {5});
  stream.words(100);
  addBuffer(stream, 2, 16);
  addBuffer(stream, 1, 8);
  const Words expected = Stream(stream).words(1000);
  for (const char layout : {0, 1, 2}) {
    const Image image = layout == 2 ? save(stream) : older(save(stream), layout);
    StreamHeader* loaded;
    ASSERT_EQ(__eboLoadStreamM(&loaded, image.data()), 0) << int(layout);
    const Stream owner(loaded);
    EXPECT_EQ(owner.words(1000), expected);
    EXPECT_EQ(loaded->chunks->key, 2u);
    EXPECT_EQ(std::memcmp(loaded->chunks->next->data, "xxxxxxxx", 8), 0);
  }
  // The mark in the first bytes makes an image an older one without buffers.
  Image image = older(save(Stream(BrngMT19937, {5})), 0);
  std::memcpy(image.data(), "RNG", 3);
  std::memset(&image[4], 0, 3);
  StreamHeader* loaded;
  ASSERT_EQ(loadFile(image, &loaded), 0);
  EXPECT_EQ(Stream(loaded).words(10), Stream(BrngMT19937, {5}).words(10));
  put<std::uint16_t>(image, 12, 1);
  image.resize(image.size() + 100);
  expectRefused(image, RngStatusCannotRead, RngStatusCannotRead, "buffers of an unknown layout");
}

TEST(Images, SharedDataIsUsedAgain) {
  Words seeds = {50, 1, 4};  // all direction numbers of 50 dimensions, which copies share
  for (int d = 0; d < 50; ++d)
    for (int k = 0; k < 32; ++k) seeds.push_back((0x80000000 >> k) | d << 5 >> k);
  const Stream stream(BrngSobol, seeds);
  stream.words(123);
  const Image image = save(stream);
  StreamHeader* loaded;
  ASSERT_EQ(__eboLoadStreamM(&loaded, image.data()), 0);
  const Stream owner(loaded);
  EXPECT_EQ(__eboSearchChunk(loaded, 9), __eboSearchChunk(stream, 9));
  EXPECT_NE(__eboSearchChunk(loaded, 13), __eboSearchChunk(stream, 13));
  // Behind the numbers of each dimension stand those of each bit, in rows of 64.
  const auto* const numbers = static_cast<const std::uint32_t*>(__eboSearchChunk(loaded, 9));
  EXPECT_EQ(numbers[32 * 50 + 64 * 3 + 49], numbers[32 * 49 + 3]);
  EXPECT_EQ(owner.words(1000), stream.words(1000));
}

// Where a buffer's identity stands in an image.
std::size_t identityPlace(const StreamHeader* stream, std::uint32_t key) {
  std::size_t at = 24 + rng::Generator(stream->id).stateBytes();
  const StreamChunk* chunk = stream->chunks;
  for (; chunk->key != key; chunk = chunk->next) at += 24 + chunk->size;
  return at + 4;
}

// An image may claim another stream's identity for any buffer of its own. It must neither take that data in
// the place of its own nor write to it.
TEST(Images, ForgedIdentitiesReachNoOtherStream) {
  const auto own = [](int id, std::uint32_t dimension) {
    Words seeds = {dimension, 1, 4};
    for (std::uint32_t i = 0; i < 32 * dimension; ++i) seeds.push_back(0x80000000 >> i % 32 | dimension);
    return Stream(id, seeds);
  };
  const Stream victim = own(BrngSobol, 41);
  const Words expected = Stream(victim).words(41 * 50);
  const Image image = save(victim);
  const auto identity = image.begin() + identityPlace(victim, 9);
  const struct {
    int id;
    std::uint32_t dimension, key;
  } cases[] = {{BrngSobol, 41, 13},
               {BrngSobol, 60, 9},
               {BrngSobol, 60, 13},
               {BrngSobol, 2000, 9},
               {BrngNiederreiter, 330, 10}};
  for (const auto& [id, dimension, key] : cases) {
    const Stream source = own(id, dimension);
    Image claiming = save(source);
    std::copy_n(identity, 16, claiming.begin() + identityPlace(source, key));
    StreamHeader* loaded;
    ASSERT_EQ(__eboLoadStreamM(&loaded, claiming.data()), 0);
    const Stream forged(loaded);
    EXPECT_NE(__eboSearchChunk(forged, key), __eboSearchChunk(victim, 9)) << dimension << " " << key;
    EXPECT_EQ(forged.words(dimension * 50), source.words(dimension * 50)) << dimension << " " << key;
  }
  EXPECT_EQ(victim.words(41 * 50), expected);
}

TEST(Images, FileNames) {
  const Stream stream(BrngMCG59, {5});
  const std::string longer = path + "xyz";
  const int length = static_cast<int>(path.size());
  EXPECT_EQ(__eboSaveStreamF(stream, longer.c_str(), length), 0);
  StreamHeader* loaded = nullptr;
  EXPECT_EQ(__eboLoadStreamF(&loaded, longer.c_str(), -1), RngStatusCannotOpen);
  EXPECT_EQ(loaded, nullptr);
  ASSERT_EQ(__eboLoadStreamF(&loaded, path.c_str(), -1), 0);
  EXPECT_EQ(Stream(loaded).words(5), stream.words(5));
  EXPECT_EQ(std::remove(path.c_str()), 0);
  EXPECT_EQ(__eboSaveStreamF(stream, "/no/such/folder/x", -1), RngStatusCannotOpen);
  // A device that is always full.
  EXPECT_LT(__eboSaveStreamF(Stream(BrngNiederreiter), "/dev/full", -1), 0);
}

TEST(Images, ForeignOnesAreRefused) {
  const Image good = save(Stream(BrngMCG59, {5}));
  const struct {
    const char* what;
    void (*change)(Image& image);
  } cases[] = {
      {"mark", [](Image& i) { i[5] = 'X'; }},
      {"generator", [](Image& i) { put(i, 20, 0x1FF00000); }},
      {"older generator", [](Image& i) { put(i, 20, 279); }},
      {"another generator's state", [](Image& i) { put(i, 12, 8); }},
      {"short header", [](Image& i) { put<std::uint16_t>(i, 8, 23); }},
      {"element 0", [](Image& i) { put<std::uint64_t>(i, 24, 0); }},
      {"element too large", [](Image& i) { put<std::uint64_t>(i, 24, std::uint64_t{1} << 59); }},
  };
  for (const auto& [what, change] : cases) {
    Image image = good;
    change(image);
    expectRefused(image, RngStatusBadMemoryImage, RngStatusBadFile, what);
  }
  Image reserved = good;
  for (const int i : {1, 2, 3, 7, 10, 11, 18, 19}) reserved[i] = '?';
  put<std::uint16_t>(reserved, 8, 30);
  StreamHeader* stream;
  EXPECT_EQ(__eboLoadStreamM(&stream, reserved.data()), 0);
  EXPECT_EQ(Stream(stream).words(5), Stream(BrngMCG59, {5}).words(5));
}

TEST(Images, ShortenedFilesAreRefused) {
  const Stream stream(BrngR250, {5});
  addBuffer(stream, 2, 16);
  addBuffer(stream, 77, 100);
  const Image image = save(stream);
  for (std::size_t length = 0; length < image.size(); length += length < 1030 ? 7 : 1) {
    StreamHeader* loaded = nullptr;
    EXPECT_EQ(loadFile(Image(image.begin(), image.begin() + length), &loaded), RngStatusCannotRead) << length;
    EXPECT_EQ(loaded, nullptr);
  }
}

// A generator counts on the size of its own buffers.
TEST(Images, ShortenedBuffersAreRefused) {
  for (const auto& [id, dimension] : {std::pair(BrngSobol, 41u), std::pair(BrngNiederreiter, 330u)}) {
    Words own = {dimension, 1, 4};
    own.resize(3 + 32 * dimension, 0x12345678);
    const Stream stream(id, own);
    const Image image = save(stream);
    std::size_t at = 24 + rng::Generator(id).stateBytes();
    for (const StreamChunk* chunk = static_cast<StreamHeader*>(stream)->chunks; chunk; chunk = chunk->next) {
      Image shorter = image;
      put(shorter, at + 20, chunk->size - 4);
      shorter.erase(shorter.begin() + at + 24, shorter.begin() + at + 28);
      expectRefused(shorter, RngStatusBadMemoryImage, RngStatusBadFile, "a shortened buffer");
      at += 24 + chunk->size;
    }
  }
}

struct Record {
  static constexpr auto key = rng::StreamChunkKey{1000};  // far from the library's own
  std::int32_t place = -1, unused;
  bool isSound() const { return place < 10; }
};

// A distribution's record brings its own check, which nobody has to list.
TEST(Images, RecordsAreChecked) {
  const Stream stream(BrngMCG59, {5});
  Record* const record = rng::keptRecord<Record>(stream);
  ASSERT_NE(record, nullptr);
  EXPECT_EQ(record->place, -1);
  EXPECT_EQ(record->unused, 0);
  EXPECT_EQ(rng::keptRecord<Record>(stream), record);
  record->place = 9;
  StreamHeader* loaded;
  ASSERT_EQ(__eboLoadStreamM(&loaded, save(stream).data()), 0);
  EXPECT_EQ(rng::keptRecord<Record>(Stream(loaded))->place, 9);
  record->place = 10;
  expectRefused(save(stream), RngStatusBadMemoryImage, RngStatusBadFile, "a place outside the record");
}

// So does a generator, which needs nothing outside of its file.
struct Counter {
  std::uint32_t next;
  bool isSound() const { return next < 1000; }

  static std::int32_t seed(std::int32_t, StreamHeader* stream, std::int32_t, const std::uint32_t* seeds) {
    rng::state<Counter>(stream).next = *seeds;
    return 0;
  }
  static std::int32_t draw(StreamHeader* stream, std::int32_t n, void* r) {
    for (int i = 0; i < n; ++i) static_cast<std::uint32_t*>(r)[i] = rng::state<Counter>(stream).next++;
    return 0;
  }
};
constexpr auto counterId = BrngId(0x1300000);
const rng::Registration<Counter> registration(counterId, {Counter::seed, nullptr, nullptr, Counter::draw},
                                              {.seedCount = 1});

TEST(Images, GeneratorsAreChecked) {
  const Stream stream(counterId, {990});
  EXPECT_EQ(stream.words(2), (Words{990, 991}));
  StreamHeader* loaded;
  ASSERT_EQ(__eboLoadStreamM(&loaded, save(stream).data()), 0);
  EXPECT_EQ(Stream(loaded).words(1), Words{992});
  stream.words(8);
  expectRefused(save(stream), RngStatusBadMemoryImage, RngStatusBadFile, "a state that can't be");
}

// The state holds addresses, which mean nothing elsewhere or after damage.
TEST(Images, StreamsOfTheCallersNumbersLoadWhereTheyWereSaved) {
  double buffer[4];
  StreamHeader* stream;
  const dAbstractCallback refill = [](StreamHeader*, std::int32_t*, double* r, std::int32_t*,
                                      std::int32_t* space, std::int32_t* start) {
    for (int i = 0; i < *space; ++i) r[(*start + i) % 4] = i;
    return *space;
  };
  ASSERT_EQ(__ebodNewAbstractStream(&stream, 4, buffer, 0, 4, refill), 0);
  const Stream owner(stream);
  owner.doubles(1);
  const Image image = save(stream);
  StreamHeader* loaded;
  ASSERT_EQ(__eboLoadStreamM(&loaded, image.data()), 0);
  EXPECT_EQ(Stream(loaded).doubles(3, 0, 4), (std::vector<double>{1, 2, 3}));
  for (const int at : {1, 7, 19, 24, 28, 55, 71}) {
    Image damaged = image;
    ++damaged[at];
    expectRefused(damaged, RngStatusBadMemoryImage, RngStatusBadFile, "damaged");
  }
  // One image must not tell the seal of another, as it does when a seal is a known hash and a secret.
  const auto seal = [](Image& i) {
    return std::array{&i[1], &i[2], &i[3], &i[7], &i[10], &i[11], &i[18], &i[19]};
  };
  Image first = image, target = image;  // with another callback
  put<std::uint64_t>(target, 24 + 40, 0x1234);
  const auto hash = [](const Image& i) {
    return std::hash<std::string_view>()({i.data() + 24, i.size() - 24});
  };
  const std::uint64_t difference = hash(first) ^ hash(target);
  for (int i = 0; i < 8; ++i) *seal(target)[i] = static_cast<char>(*seal(first)[i] ^ difference >> 8 * i);
  expectRefused(target, RngStatusBadMemoryImage, RngStatusBadFile, "forged");
}

// Whatever a damaged image holds, its stream stays within its own memory. The sanitizers watch.
TEST(Images, DamagedOnesDoNoHarm) {
  std::vector<Image> images;
  for (int id = BrngMCG31M1; id < counterId; id += BrngMCG31M1) {
    const std::uint32_t seed = 3;
    StreamHeader* made = nullptr;
    if (__eboNewStreamEx(&made, id, 1, &seed) != 0) {  // no such one, or not on this processor
      __eboDeleteStream(&made);
      continue;
    }
    const Stream stream(made);
    stream.words(5);
    rng::keptRecord<Record>(stream);
    images.push_back(save(stream));
  }
  EXPECT_GE(images.size(), 11u);
  for (const bool sobol : {false, true}) {
    const std::uint32_t dimensions = sobol ? 41 : 330;
    Words own = {dimensions, 1, 4};
    own.resize(3 + 32 * dimensions, 0x12345678);
    images.push_back(save(Stream(sobol ? BrngSobol : BrngNiederreiter, own)));
  }

  std::mt19937 random;
  int refused = 0, loaded = 0;
  for (int round = 0; round < 400; ++round)
    for (const Image& image : images) {
      Image damaged = image;
      // Half of the damages go where the indexes and sizes are.
      const auto place = [&] {
        const std::size_t length = damaged.size(), edge = std::min<std::size_t>(length, 64);
        return random() % 2   ? random() % edge
               : random() % 2 ? length - 1 - random() % edge
                              : random() % length;
      };
      for (int i = random() % 4; i >= 0; --i)
        damaged[place()] = static_cast<char>(random() % 3 ? random() : -1);
      StreamHeader* stream;
      if (loadFile(damaged, &stream) != 0) {
        ++refused;
        EXPECT_EQ(stream, nullptr);
        continue;
      }
      ++loaded;
      const Stream owner(stream);
      const Stream copy(owner);
      std::vector<double> r(4 * 2000);
      _ebodRngUniform(0, stream, 7, r.data(), 0, 1);
      __eboSkipAheadStream(stream, 1000);
      _ebosRngUniform(0, stream, 2000, reinterpret_cast<float*>(r.data()), 0, 1);
      rng::Generator(stream->id).row().integers(stream, 2000, r.data());
      __eboLeapfrogStream(copy, 1, 0x7FFFFFFF);
      _ebodRngUniform(0, copy, 1000, r.data(), 0, 1);
      save(copy);
    }
  EXPECT_GT(refused, 1000);
  EXPECT_GT(loaded, 1000);
}
