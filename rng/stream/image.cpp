// Saved streams: a header, the generator's state and the stream's buffers, the same bytes in a file and in
// memory. Images with the shorter header of older versions load as well.
#include <bit>
#include <cstdio>
#include <cstring>
#include <random>

#include "common/memory.hpp"
#include "rng/stream/buffers.hpp"
#include "rng/stream/registry.hpp"

namespace rng {
namespace {

// The reserved fields are zero except in images that carry a seal, which is spread over them.
struct ImageHeader {
  std::uint8_t layout, reserved1[3];
  char signature[3];
  std::uint8_t reserved2;
  std::uint16_t headerSize, reserved3;
  std::int32_t stateBytes;
  std::uint16_t chunkCount, reserved4;
  std::int32_t id;
};
// The fields add up to 24 bytes, so there is no padding. Images depend on that, and so does
// Seal::matches, which compares whole headers.
static_assert(sizeof(ImageHeader) == 24);

// These 12 bytes make an older header 20 bytes long. The size of the state has only 16 bits here.
struct OlderHeaderEnd {  // what followed the first 8 bytes
  std::uint16_t ignored1, stateBytes, chunkCount, ignored2;
  std::int32_t id;
};

enum Layout { withoutIdentities = 0, withIdentities = 1, current = 2 };

// Key 4, identity 16 and size 4, as save writes them.
constexpr std::int32_t chunkRecordBytes = 24;  // before its data

// The state of a stream of the caller's own numbers holds addresses. Its image carries a seal in the
// header's reserved bytes that only this process can make for this state; no other image is followed.
bool holdsAddresses(std::int32_t id) { return id == BrngIntegers || id == BrngDoubles || id == BrngFloats; }

// SipHash-2-4: whoever has seals of some states can't make that of another one.
std::uint64_t keyedHash(const std::uint64_t (&key)[2], const std::uint64_t* words, std::int32_t count) {
  std::uint64_t a = key[0] ^ 0x736f6d6570736575, b = key[1] ^ 0x646f72616e646f6d;
  std::uint64_t c = key[0] ^ 0x6c7967656e657261, d = key[1] ^ 0x7465646279746573;
  // The order within a line matters: b is combined with a before a is rotated.
  const auto mix = [&](int rounds) {
    for (; rounds > 0; --rounds) {
      a += b, b = std::rotl(b, 13) ^ a, a = std::rotl(a, 32);
      c += d, d = std::rotl(d, 16) ^ c;
      a += d, d = std::rotl(d, 21) ^ a;
      c += b, b = std::rotl(b, 17) ^ c, c = std::rotl(c, 32);
    }
  };
  const auto take = [&](std::uint64_t word) {
    d ^= word;
    mix(2);
    a ^= word;
  };
  for (std::int32_t i = 0; i < count; ++i) take(words[i]);
  // The shift keeps the low 8 bits of the length in bytes: 3 words give 24, or 0x18 in the top
  // byte.
  take(std::uint64_t(count * 8) << 56);  // the last word holds the length
  c ^= 0xff;
  mix(4);
  return a ^ b ^ c ^ d;
}

struct Seal {
  std::uint8_t bytes[8];
  explicit Seal(const StreamHeader* stream, std::int32_t stateBytes) {
    // Drawn once, at the first seal, and never stored. A sealed image written to a file therefore
    // can't be loaded by a later run of the program.
    static const struct Secret {
      std::uint64_t key[2];
      Secret() {
        std::random_device random;
        for (std::uint64_t& word : key) word = random() | std::uint64_t{random()} << 32;
      }
    } secret;
    const std::uint64_t seal =
        keyedHash(secret.key, reinterpret_cast<const std::uint64_t*>(stream + 1), stateBytes / 8);
    std::memcpy(bytes, &seal, sizeof bytes);
  }
  void writeTo(ImageHeader& header) const {
    std::memcpy(header.reserved1, bytes, 3);
    header.reserved2 = bytes[3];
    std::memcpy(&header.reserved3, bytes + 4, 2);
    std::memcpy(&header.reserved4, bytes + 6, 2);
  }
  // Puts the expected seal into a copy. The copy stays equal to the header only if the reserved
  // bytes held that seal already.
  bool matches(const ImageHeader& header) const {
    ImageHeader sealed = header;
    writeTo(sealed);
    return std::memcmp(&sealed, &header, sizeof header) == 0;
  }
};

// --- Saving: write(from, size) answers whether it could ---

template <class Write>
std::int32_t save(const StreamHeader* stream, Write write) {
  ImageHeader header = {};
  header.layout = current;
  std::memcpy(header.signature, "RNG", 3);
  header.headerSize = sizeof header;
  header.stateBytes = Generator(stream->id).stateBytes();
  header.chunkCount = static_cast<std::uint16_t>(__eboGetNumChunks(stream));
  header.id = stream->id;
  if (holdsAddresses(stream->id)) Seal(stream, header.stateBytes).writeTo(header);
  if (!write(&header, sizeof header) || !write(stream + 1, header.stateBytes)) return RngStatusCannotWrite;
  const StreamChunk* chunk = stream->chunks;
  // Runs to the count in the header, not to the end of the list, so that the two agree. readChunk
  // takes the fields in this same order.
  for (int i = 0; i < header.chunkCount; ++i, chunk = chunk->next)
    if (!write(&chunk->key, 4) || !write(chunk->identity, 16) || !write(&chunk->size, 4) ||
        !write(chunk->data, chunk->size))
      return RngStatusCannotWrite;
  return 0;
}

// --- Loading: read(to, size) answers whether so much was there ---

template <class Read>
bool readHeader(Read read, ImageHeader& header) {
  // Both kinds of header begin with the same 8 bytes, up to reserved2, and the layout among them
  // tells how to go on.
  constexpr std::size_t common = 8;
  if (!read(&header, common)) return false;
  if (header.layout == current) return read(&header.headerSize, sizeof header - common);
  OlderHeaderEnd older;
  if (!read(&older, sizeof older)) return false;
  header.headerSize = sizeof header;
  header.stateBytes = older.stateBytes;
  header.chunkCount = older.chunkCount;
  header.id = older.id;
  return true;
}

// The signature may also stand in the first three bytes. The layout then reads as 'R', 82, and
// since readChunk refuses layouts above `current`, such an image loads only if it has no buffers.
// Equal state sizes ensure that the state read later fits the stream allocated for this generator.
bool isValid(const ImageHeader& header, const Generator& generator) {
  return (std::memcmp(header.signature, "RNG", 3) == 0 || std::memcmp(&header, "RNG", 3) == 0) &&
         generator.valid() && header.stateBytes == generator.stateBytes() &&
         header.headerSize >= sizeof header;
}

template <class Read>
std::int32_t readChunk(StreamHeader* stream, std::uint8_t layout, Read read, std::int32_t badImage) {
  std::uint32_t key, size;
  std::uint64_t identity[2] = {};
  if (layout > current || !read(&key, sizeof key) ||
      (layout != withoutIdentities && !read(identity, sizeof identity)) || !read(&size, sizeof size))
    return RngStatusCannotRead;
  // The size is compared before memory is taken for it, and the content after it is read. Keys
  // without a check are accepted with any size.
  const BufferCheck* const check = BufferCheck::of(key);  // of the library's own buffers
  if (check && !check->fits(stream, size)) return badImage;
  Buffer<char> data(size);
  if (!data) return RngStatusNoMemory;
  if (!read(data.data(), size)) return RngStatusCannotRead;
  if (check && check->isSound && !check->isSound(data.data(), size)) return badImage;
  // Buffers that streams write to lose their identity, or two streams could end up writing to the
  // same data. The direction numbers are only read and may be shared again.
  const bool isWritten = check && key != chunkSobolNumbers;
  return addChunk(stream, key, isWritten ? nullptr : identity, std::move(data), size, true);
}

// The order counts: the seal is computed from the state, and the size checks of buffers look at
// the state too, so it is read first.
template <class Read>
std::int32_t readStream(StreamHeader* stream, const ImageHeader& header, Read read, std::int32_t badImage) {
  if (!read(stream + 1, header.stateBytes)) return RngStatusCannotRead;
  if (holdsAddresses(header.id) && !Seal(stream, header.stateBytes).matches(header)) return badImage;
  if (header.id == BrngHardware && !__eboCPUisRDRAND()) return RngStatusNoRdrand;
  if (header.id == BrngARS5 && !__eboCPUisAES()) return RngStatusNoAes;
  // Each buffer is put at the front of the list, so the loaded stream has them in reverse order.
  for (int i = 0; i < header.chunkCount; ++i)
    if (const std::int32_t status = readChunk(stream, header.layout, read, badImage); status != 0)
      return status;
  // Comes last because a state's check may ask which buffers there are, as that of Sobol's
  // sequence does.
  return stateIsSound(stream) ? 0 : badImage;
}

template <class Read>
std::int32_t load(StreamHeader** stream, Read read, std::int32_t badImage) {
  *stream = nullptr;
  ImageHeader header = {};
  if (!readHeader(read, header)) return RngStatusCannotRead;
  const Generator generator(header.id);
  // Id and size come from the image, so they are checked before anything is allocated by them.
  if (!isValid(header, generator)) return badImage;
  std::int32_t status = generator.allocate(stream, header.id);
  if (status == 0) status = readStream(*stream, header, read, badImage);
  // Frees a stream that was only partly loaded, along with the buffers it already has.
  // __eboLoadStreamF tests *stream again, so it has to be null after a failure.
  if (status != 0 && *stream) __eboDeleteStream(stream);
  return status;
}

// --- Files ---

template <class Use>
std::int32_t withFile(const char* name, std::int32_t length, const char* mode, Use use) {
  // A length of 0 or more means that the name need not end in a zero, so a terminated copy is
  // made. With a negative length the name is used as it is. The sum is taken in 64 bits because
  // the largest length plus 1 would overflow.
  Buffer<char> terminated;
  if (length >= 0) {
    terminated = Buffer<char>(std::int64_t{length} + 1);
    if (!terminated) return RngStatusNoMemory;
    std::memcpy(terminated.data(), name, length);
    terminated[length] = 0;
    name = terminated.data();
  }
  std::FILE* const file = std::fopen(name, mode);
  if (!file) return RngStatusCannotOpen;
  const std::int32_t status = use(file);
  // Buffered output may fail only on closing, so a failed close counts even after successful
  // writes, and it replaces an earlier error.
  return std::fclose(file) == 0 ? status : RngStatusCannotClose;
}

}  // namespace
}  // namespace rng

using namespace rng;

std::int32_t __eboSaveStreamF(const StreamHeader* stream, const char* name, std::int32_t length) {
  return withFile(name, length, "wb", [&](std::FILE* file) {
    return save(stream,
                [&](const void* from, std::size_t size) { return std::fwrite(from, 1, size, file) == size; });
  });
}

std::int32_t __eboLoadStreamF(StreamHeader** stream, const char* name, std::int32_t length) {
  *stream = nullptr;
  const std::int32_t status = withFile(name, length, "rb", [&](std::FILE* file) {
    const auto read = [&](void* to, std::size_t size) { return std::fread(to, 1, size, file) == size; };
    return load(stream, read, RngStatusBadFile);
  });
  if (status != 0 && *stream) __eboDeleteStream(stream);  // loaded, but the file did not close
  return status;
}

// The memory must have room for __eboGetStreamSize bytes.
std::int32_t __eboSaveStreamM(const StreamHeader* stream, char* memory) {
  return save(stream, [&](const void* from, std::size_t size) {
    if (size != 0) std::memcpy(memory, from, size);
    memory += size;
    return true;
  });
}

// No length is known, so the memory must hold a whole image. Reading never fails here, and
// RngStatusCannotRead can come only from a layout that readChunk refuses.
std::int32_t __eboLoadStreamM(StreamHeader** stream, const char* memory) {
  const auto read = [&](void* to, std::size_t size) {
    std::memcpy(to, memory, size);
    memory += size;
    return true;
  };
  return load(stream, read, RngStatusBadMemoryImage);
}

// Adds up exactly what save writes: two buffers of 100 bytes, for example, add 2 * (24 + 100) =
// 248 to header and state.
std::int32_t __eboGetStreamSize(const StreamHeader* stream) {
  std::int32_t size = sizeof(ImageHeader) + Generator(stream->id).stateBytes();
  for (const StreamChunk* chunk = stream->chunks; chunk; chunk = chunk->next)
    size += chunkRecordBytes + chunk->size;
  return size;
}
