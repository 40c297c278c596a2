// Modes, error status, callbacks and reports, as an application sees them.
#include <gtest/gtest.h>
#include <pthread.h>

#include <atomic>
#include <cerrno>
#include <cfenv>
#include <cmath>
#include <csignal>
#include <cstdlib>
#include <thread>
#include <vector>

#include "zyn_vecmath.h"

namespace {

// The mode a thread starts with when the environment names nothing usable. The low digit 2 is the
// accuracy; 0x1A00 joins three reactions to an error: 0x200 sets errno, 0x800 raises the x87 flag
// and 0x1000 calls the callback.
constexpr unsigned standardMode = 0x1A02;

// A thread's mode is made when it first asks for it.
template <class F>
void onNewThread(F f) {
  // Joining at once keeps the locals that f refers to alive and lets the caller read what f wrote.
  std::thread(f).join();
}

TEST(Mode, FromTheEnvironment) {
  // The bits of all names are joined, so ARQ_LA,ARQ_HA gives 1 | 2 = 3, the same as ARQ_EP. A
  // field that is named replaces the standard one: ARQ_ERRMODE_IGNORE turns 0x1A00 into 0x100. One
  // unknown, empty or padded item voids the whole string.
  const struct {
    const char* value;
    unsigned mode;
  } cases[] = {
      {"", standardMode},
      {"ARQ_EP", 0x1A03},
      {"ARQ_LA,ARQ_HA", 0x1A03},
      {"ARQ_HA,ARQ_ERRMODE_IGNORE", 0x102},
      {"ARQ_DEFAULT_PRECISION", standardMode},
      {"ARQ_FLOAT_CONSISTENT", 0x1A12},
      {"ARQ_DOUBLE_CONSISTEN,ARQ_TRAP_UNDERFLOW", 0x8001A22},
      {"ARQ_ERRMODE_STDERR,ARQ_TRAP_INVALID", 0x1000402},
      {"ARQ_DOUBLE_CONSISTENT", standardMode},
      {"ARQ_EP,", standardMode},
      {",ARQ_EP", standardMode},
      {"ARQ_EP,,ARQ_LA", standardMode},
      {"ARQ_EP ", standardMode},
      {"arq_ep", standardMode},
      {"EP", standardMode},
  };
  for (const auto& c : cases) {
    setenv("ZYN_ARQ_MODE", c.value, 1);
    onNewThread([&] { EXPECT_EQ(_arqGetMode(), c.mode) << c.value; });
  }
  unsetenv("ZYN_ARQ_MODE");
  onNewThread([] { EXPECT_EQ(zyn_arq_kernel_GetTTableIndex(), 1); });
}

TEST(Mode, SetsWholeFieldsOnly) {
  // Each step starts from the mode that the one before it left. 0x30 and 9 fit no choice of their
  // fields and change nothing. 0x100 replaces all of 0x1A00, and 0x280000 replaces 0x140000, while
  // the other fields stay as they were.
  const struct {
    unsigned set, mode;
  } steps[] = {
      {0, standardMode}, {0x30, standardMode}, {0x140000, 0x141A02},   {3, 0x141A03},
      {9, 0x141A03},     {0x100, 0x140103},    {0x2000002, 0x2140102}, {0x280000, 0x2280102},
  };
  onNewThread([&] {
    unsigned before = standardMode;
    for (const auto& s : steps) {
      // The setter returns the mode that held before the call.
      EXPECT_EQ(_arqSetMode(s.set), before) << std::hex << s.set;
      EXPECT_EQ(zyn_arq_kernel_GetMode(), s.mode) << std::hex << s.set;
      before = s.mode;
    }
    EXPECT_EQ(zyn_arq_kernel_GetTTableIndexM(7, 0x1A03), 2);
  });
}

TEST(Mode, StatusCallbackAndPointerBelongToTheThread) {
  onNewThread([] {
    const VectorMathErrorCallback callback = [](VectorMathErrorContext*) { return 1; };
    EXPECT_EQ(_arqSetErrorCallBack(callback), nullptr);
    EXPECT_EQ(_arqGetMode(), standardMode);
    EXPECT_EQ(zyn_arq_kernel_GetErrorCallBack(), callback);
    EXPECT_EQ(_arqClearErrorCallBack(), callback);
    EXPECT_EQ(_arqGetErrorCallBack(), nullptr);
    // Taking the callback away also takes 0x1000 out of the mode, as other reactions remain:
    // 0x1A02 becomes 0x0A02.
    EXPECT_EQ(_arqGetMode(), 0x0A02u);
    _arqSetMode(0x1000);
    _arqClearErrorCallBack();
    EXPECT_EQ(_arqGetMode(), 0x1002u);  // the last bit of a field stays

    EXPECT_EQ(_arqSetErrStatus(3), 0);
    // This thread still holds status 3 here, so a status shared between threads would show.
    onNewThread([] { EXPECT_EQ(_arqGetErrStatus(), 0); });
    EXPECT_EQ(_arqClearErrStatus(), 3);
    EXPECT_EQ(_arqGetErrStatus(), 0);
    EXPECT_EQ(_arqSetInterfInputVectorPointer(&callback), &callback);
  });
  EXPECT_EQ(dll_cpu_version(), 5);
}

// Other libraries may still compute as they clean up.
TEST(Mode, HoldsUntilTheThreadHasEnded) {
  // Static, because a key's destructor is a plain function pointer, so the lambda can't capture.
  static unsigned mode;
  pthread_key_t key;
  ASSERT_EQ(pthread_key_create(&key, [](void*) { mode = _arqGetMode(); }), 0);
  onNewThread([&] {
    _arqSetMode(3);
    // The destructor runs only for a value that isn't null; the address serves merely as one.
    // glibc calls it after destroying the thread's C++ thread_local objects, so the mode has to
    // outlast those.
    pthread_setspecific(key, &mode);
  });
  pthread_key_delete(key);
  EXPECT_EQ(mode, 0x1A03u);
}

// One call with an element that overflows, the second of three.
struct Outcome {
  float result;
  int error, status;
  bool flag;
  std::string text;
};
Outcome overflow(unsigned mode, VectorMathErrorCallback callback = nullptr) {
  Outcome outcome;
  onNewThread([&] {
    _arqSetErrorCallBack(callback);
    _arqSetMode(mode);
    // A call that succeeds or only ignores errors leaves errno alone, so an old value would pass
    // for a new one.
    errno = 0;
    const float x[] = {0, 1000, 0};
    float y[3];
    unsigned short x87Status;
    testing::internal::CaptureStderr();
    _arqsExp(3, x, y);
    asm volatile("fnstsw %0" : "=m"(x87Status));
    // The braces evaluate from left to right: errno is read before the captured text is fetched,
    // since that works on files and might change it. Bit 8 of the x87 status word is the overflow
    // flag.
    outcome = {y[1], errno, _arqGetErrStatus(), (x87Status & 8) != 0, testing::internal::GetCapturedStderr()};
  });
  return outcome;
}

TEST(Report, DoesWhatTheModeSays) {
  // 0x2000 suppresses even the status, and 0x100 keeps nothing but the status. In 0x1A00 the
  // callback bit has no effect, as none is set, which leaves errno and the flag.
  const struct {
    unsigned mode;
    int status, error;
    bool flag, text;
  } cases[] = {
      {0x2000, 0, 0, false, false}, {0x100, 3, 0, false, false}, {0x200, 3, ERANGE, false, false},
      {0x400, 3, 0, false, true},   {0x800, 3, 0, true, false},  {0x1A00, 3, ERANGE, true, false},
  };
  for (const auto& c : cases) {
    const Outcome o = overflow(c.mode);
    EXPECT_EQ(o.result, INFINITY);
    EXPECT_EQ(o.status, c.status) << std::hex << c.mode;
    EXPECT_EQ(o.error, c.error) << std::hex << c.mode;
    EXPECT_EQ(o.flag, c.flag) << std::hex << c.mode;
    EXPECT_EQ(o.text, c.text ? "vsExp: overflow\n  element 1: argument 1000\n  element 1: result inf\n" : "");
  }
}

// Of several errors the last one stays, and each is printed, repeated ones too.
TEST(Report, SeveralErrors) {
  // For the logarithm, a negative argument is status 1 with EDOM and zero is status 2 with ERANGE.
  // So {-1, 0, -1, 0} ends with 2, whatever came before.
  const struct {
    std::vector<double> x;
    int status, error;
  } cases[] = {
      {{0, 0, -1, -1}, 1, EDOM}, {{-1, 0, -1, 0}, 2, ERANGE}, {{0, -1, 1, 0, 0, 0, 1, 1, 1, -1}, 1, EDOM}};
  for (const auto& c : cases)
    onNewThread([&] {
      std::vector<double> y(c.x.size());
      _arqSetMode(ARQ_ERRMODE_DEFAULT);
      errno = 0;
      _arqdLn(y.size(), c.x.data(), y.data());
      EXPECT_EQ(_arqGetErrStatus(), c.status);
      EXPECT_EQ(errno, c.error);
      _arqSetMode(ARQ_ERRMODE_STDERR);
      testing::internal::CaptureStderr();
      _arqdLn(y.size(), c.x.data(), y.data());
      const std::string text = testing::internal::GetCapturedStderr();
      for (std::size_t i = 0; i < y.size(); ++i)
        EXPECT_EQ(text.find("element " + std::to_string(i) + ": result") != text.npos, c.x[i] <= 0) << text;
    });
}

TEST(Report, CallbackDecides) {
  Outcome o = overflow(0x1A00, [](VectorMathErrorContext* context) {
    EXPECT_EQ(context->status, 3);
    EXPECT_EQ(context->index, 1);
    EXPECT_EQ(context->argument1, 1000);
    // A function of one argument shows it in both argument fields.
    EXPECT_EQ(context->argument2, 1000);
    EXPECT_EQ(context->result1, INFINITY);
    EXPECT_EQ(context->result1Imaginary, 0);
    EXPECT_STREQ(context->name, "vsExp");
    EXPECT_EQ(context->nameLength, 5);
    // Since the callback returns 1, this change is dropped, and neither errno nor the flag is set.
    context->result1 = 7;
    return 1;
  });
  EXPECT_EQ(o.result, INFINITY);
  EXPECT_EQ(o.error, 0);
  EXPECT_FALSE(o.flag);

  // Returning 0 lets the report go on with the context as the callback left it; the comma
  // expressions set the status and then return 0. Status 0 ends the report quietly. Once the
  // second argument or result differs from the first, both are printed.
  const struct {
    VectorMathErrorCallback callback;
    int error;
    const char* text;
  } cases[] = {
      {[](VectorMathErrorContext* c) { return c->status = 0; }, 0, ""},
      {[](VectorMathErrorContext* c) { return c->status = -1, 0; }, EINVAL,
       "vsExp: the error callback calls element 1 invalid\n"},
      {[](VectorMathErrorContext* c) { return c->status = -2, 0; }, EACCES,
       "vsExp: the error callback denies access\n"},
      {[](VectorMathErrorContext* c) {
         c->status = 9;
         c->argument2 = 5;
         c->result1 = 7;
         c->result2 = 6;
         return 0;
       },
       EFAULT,
       "vsExp: unknown error\n  element 1: first argument 1000\n  element 1: second argument 5\n"
       "  element 1: first result 7\n  element 1: second result 6\n"},
  };
  for (const auto& c : cases) {
    // 0x1600 is the callback, the printed text and errno together.
    o = overflow(0x1600, c.callback);
    EXPECT_EQ(o.error, c.error);
    EXPECT_EQ(o.text, c.text);
  }
  // From the last case: a changed result1 reaches the caller's vector when the callback returns 0.
  EXPECT_EQ(o.result, 7);
}

// Indices count from the start of the caller's whole vector when that is known.
TEST(Report, CountsFromTheInterfacePointer) {
  onNewThread([] {
    static int index;
    _arqSetErrorCallBack([](VectorMathErrorContext* context) { return index = context->index, 0; });
    std::vector<double> x(20), y(20);
    x[13] = 1e6;
    _arqSetInterfInputVectorPointer(x.data());
    _arqdExp(10, &x[10], &y[10]);
    // The call starts at x[10] and fails at its own element 3, so the index is 10 + 3.
    EXPECT_EQ(index, 13);
    EXPECT_EQ(y[13], INFINITY);
  });
}

// Here they begin with it just then.
TEST(EndDeathTest, ThreadsMayComputeWhileTheProcessEnds) {
  const auto compute = [] {
    const float x[] = {0, 1000};
    float y[2];
    _arqsExp(2, x, y);
  };
  const auto end = [&] {
    // Each round runs in a child process of its own, so the count starts at 0 every time.
    static std::atomic<int> ready = 0;
    for (int i = 0; i < 3; ++i)
      std::thread([&] {
        // The threads wait for the main thread to make it 4, so that their first calls fall
        // together with the exit.
        for (++ready; ready < 4;) continue;
        for (;;) compute();
      }).detach();
    while (ready != 3) std::this_thread::yield();
    ++ready;
    // This doesn't unwind the stack, so the lambdas that the detached threads refer to stay alive.
    std::exit(0);
  };
  for (int i = 0; i < 100; ++i) EXPECT_EXIT(end(), testing::ExitedWithCode(0), "");
}

TEST(ReportDeathTest, TrapsWhereAsked) {
  const auto overflowIn = [](unsigned mode) {
    std::signal(SIGFPE, SIG_DFL);  // sanitizers catch it otherwise
    const float negative = -1, x = 1000;
    float y;
    _arqsLn(1, &negative, &y);  // leaves another flag, which is not to trap later
    _arqSetMode(mode);
    _arqsExp(1, &x, &y);
  };
  // 0x4000000 asks for a trap on overflow, 0x800 raises the flag that sets it off.
  EXPECT_EXIT(overflowIn(0x4000800), testing::KilledBySignal(SIGFPE), "");
  // 0x1000000 traps invalid operations only. The overflow must pass, and so must the flag left by
  // the logarithm; then _Exit ends the child with 0.
  EXPECT_EXIT((overflowIn(0x1000800), std::_Exit(0)), testing::ExitedWithCode(0), "");  // another's trap
}

}  // namespace
