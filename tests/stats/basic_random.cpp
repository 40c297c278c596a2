// Moments, sums, matrices and extremes of random tasks against long doubles.
//
// A failure names the seed and the settings. The seeds are fixed; with --gtest_shuffle --gtest_repeat=100 the
// program takes others each time.
#include <algorithm>
#include <cmath>
#include <random>

#include "tests/support/stats_task.hpp"
#include "tests/support/threading.hpp"

namespace {

using Long = long double;
constexpr std::uint64_t matrices = SSEstimateCovariance | SSEstimateCorrelation | SSEstimateCrossProduct;

// All that a task is made of but its values
struct Setting {
  // The initializers run in the order of declaration and draw from one generator, so the seed
  // alone fixes the whole task. Moving a member changes every task, and n needs p before it as the
  // blocks need n.
  unsigned seed;
  std::mt19937 random{seed};
  std::int64_t p = pick({1, 2, 3, below(20) + 1, below(70) + 1});
  std::int64_t n = chooseSize();
  std::int64_t storage = pick({SSStorageRows, SSStorageColumns});
  std::int64_t method = pick({SSMethodOnePass, SSMethodRawMoments, SSMethodGivenMean});
  std::uint64_t estimates = chooseEstimates();
  // With none the weights stay empty; kinds only counts the others.
  enum Weights { none, ones, zerosFirst, zerosAmong, accuracies, huge, tiny, kinds };
  std::int64_t weights = below(kinds);
  std::int64_t start = pick({0, -1, 20});  // of the values, which spread by 1.2
  std::int64_t threads = pick({1, 1, 1, 2, 5}), integerWidth = below(2);
  bool leavesOut = below(4) == 0;  // some variables
  std::vector<std::int64_t> blocks = chooseBlocks();

  // From 0 to end - 1; end must be positive.
  std::int64_t below(std::int64_t end) { return random() % end; }
  // The caller's list is evaluated in full before one is taken, so its draws happen whichever
  // wins. A value listed twice is twice as likely.
  std::int64_t pick(std::initializer_list<std::int64_t> values) {
    return values.begin()[below(values.size())];
  }

  // Around the sizes where the way of summing changes, and a few more than are summed at a time
  std::int64_t chooseSize() {
    // The piece shrinks as p grows: 8192 for one variable, 1638 for 20 and 512 for 70.
    const std::int64_t piece = std::clamp<std::int64_t>(32768 / p, 512, 8192),
                       limit = pick({0, 0, 200, 400, 512, 1024, 4096, 8192, 16384, piece, 2 * piece});
    // May come out as 0 or -1, which the clamp lifts to 1. Its upper end bounds the values of a
    // task: 70 variables get at most 1428 observations.
    const std::int64_t n = limit + pick({-1, 0, 1, below(200), below(200)});
    return std::clamp<std::int64_t>(n, 1, 100000 / p);
  }
  std::uint64_t chooseEstimates() {
    // Bits 0 to 13 and 25 to 32, the ones that parameterOf can translate.
    constexpr std::int64_t all = 0x1'FE00'3FFF;
    const std::int64_t one = std::int64_t{1} << pick({below(14), 25 + below(8)}), some = random() << 1;
    return all & pick({all, one, some & std::int64_t(random())});
  }
  std::vector<std::int64_t> chooseBlocks() {
    std::vector<std::int64_t> lengths;
    std::int64_t left = n;
    // At least half of the tasks stay in one block, the others have up to six. Each length leaves
    // one observation or more for the last block: of n = 3, a pick of 50 is cut to 2 and 1
    // remains.
    for (int count = below(2) * below(6); count > 0 && left > 1; --count) {
      lengths.push_back(std::min<std::int64_t>(left - 1, pick({1, 2, 50, 200, 600, 5000})));
      left -= lengths.back();
    }
    lengths.push_back(left);
    return lengths;
  }
  friend std::ostream& operator<<(std::ostream& out, const Setting& s) {
    out << "seed " << s.seed << ": " << s.p << " x " << s.n << std::hex << ", storage " << s.storage
        << ", method " << s.method << ", estimates " << s.estimates << std::dec << ", weights " << s.weights
        << ", start " << s.start << ", threads " << s.threads << ", integers " << s.integerWidth
        << ", blocks";
    for (const std::int64_t length : s.blocks) out << ' ' << length;
    return out << (s.leavesOut ? ", some left out" : "");
  }
};

// A number known up to an error, and what follows from such numbers
struct Near {
  // The error is absolute and bounds both sides. The operators below widen it for the worst case,
  // as if the errors of their operands had nothing to do with each other.
  Long value = 0, error = 0;
};
Near operator-(Near a, Near b) { return {a.value - b.value, a.error + b.error}; }
Near operator*(Near a, Near b) {
  const Long x = std::fabs(a.value), y = std::fabs(b.value);
  return {a.value * b.value, x * b.error + y * a.error + a.error * b.error};
}
// The farthest quotient has the largest numerator over the smallest denominator: 6 +- 0.5 by 2 +-
// 0.5 gives 3 with 6.5 / 1.5 - 3 = 1.33. Where the denominator may be zero, the error is infinite
// and testTask accepts whatever it finds.
Near operator/(Near a, Near b) {
  const Long least = std::fabs(b.value) - b.error, value = a.value / b.value;
  return {value, least > 0 ? (std::fabs(a.value) + a.error) / least - std::fabs(value) : INFINITY};
}
// The root is steeper below than above, so the lower end sets the error: 4 +- 1 gives 2 - sqrt(3)
// = 0.27, while the upper end is off by 0.24 only.
Near sqrt(Near a) {
  const Long least = a.value - a.error, value = std::sqrt(a.value);
  return {value, least > 0 ? value - std::sqrt(least) : INFINITY};
}

template <class T>
struct Data {
  std::vector<std::vector<T>> x;  // variable after variable
  std::vector<T> weights;
  T given;  // mean, of all variables
  std::vector<std::int64_t> selected;

  // Draws go on from the generator of the setting, which is why it isn't const: the seed fixes the
  // values too.
  explicit Data(Setting& s) : x(s.p, std::vector<T>(s.n)), given(s.start + 1.25), selected(s.p) {
    const auto uniform = [&] { return s.random() * 0x1p-32; };
    for (auto& variable : x)
      for (T& value : variable) {
        // The square makes the values skewed, so that third moments don't vanish. They lie from
        // start + 0.25 to start + 4.25, with a mean near start + 1.58, close to the given one but
        // not equal to it.
        const double part = uniform();
        value = T(s.start + 0.25 + 4 * part * part);
      }
    const T large = sizeof(T) == sizeof(float) ? 0x1p50 : 0x1p480;  // squares still fit
    // Less than n, so the last weight is never zero; zerosAmong sets it to 1 for the same end. The
    // sum of the weights, by which the reference divides, stays positive.
    const std::int64_t zeros = s.below(s.n);
    for (std::int64_t i = 0; s.weights != Setting::none && i < s.n; ++i) {
      const T weight = T(0.5 + uniform());
      weights.push_back(s.weights == Setting::ones         ? 1
                        : s.weights == Setting::zerosFirst ? (i < zeros ? 0 : weight)
                        : s.weights == Setting::zerosAmong ? (i < s.n - 1 ? s.below(3) : 1)
                        : s.weights == Setting::accuracies ? T(std::pow(10, 4 * uniform()))
                        : s.weights == Setting::huge       ? weight * large
                                                           : weight / large);
    }
    for (std::int64_t& one : selected) one = !s.leavesOut || s.below(2);
  }
};

// All estimates by their parameters, with the errors that rounding may bring. Those of n terms mostly cancel
// and grow like the root of n; some more operations lead to each result.
template <class T>
class Reference {
 public:
  std::map<int, std::vector<Near>> estimates;

  // Without weights each observation counts 1 and the same formulas hold. The moments come first,
  // since the matrices use the means and norms that they leave behind.
  Reference(const Data<T>& data, const Setting& s)
      : data_(data),
        given_(s.method == SSMethodGivenMean),
        raw_(s.method == SSMethodRawMoments),
        unit_((8 + std::sqrt(Long(s.n))) * std::numeric_limits<T>::epsilon()),
        weights_(s.n, 1) {
    std::copy(data.weights.begin(), data.weights.end(), weights_.begin());
    Long sum = 0, squares = 0;
    for (const Long w : weights_) sum += w, squares += w * w;
    weight_ = {sum, unit_ * sum};
    // W less the sum of squares over W: for n weights of 1 that is n - n / n = n - 1. A single
    // observation gives 0, so its variance has an infinite error and is not judged.
    freedom_ = weight_ - Near{squares, unit_ * squares} / weight_;
    for (const std::vector<T>& x : data.x) addMoments(x);
    if (s.estimates & matrices) addMatrices(s.p);
  }

 private:
  const Data<T>& data_;
  const bool given_, raw_;
  const Long unit_;
  std::vector<Long> weights_;
  Near weight_, freedom_;            // what stands for n and n - 1
  std::vector<Near> means_, norms_;  // norms of what is multiplied for matrices

  void put(int id, Near value) { estimates[id].push_back(value); }

  // sums[k] of w (x - m)^k, where each deviation is off by its own rounding and by that of m
  void sumPowers(const std::vector<T>& x, Near m, Near (&sums)[5]) const {
    for (std::size_t i = 0; i < x.size(); ++i) {
      const Long d = x[i] - m.value, most = std::fabs(d) * (1 + unit_) + m.error;
      Long power = weights_[i], largest = power;
      for (int k = 1; k <= 4; ++k) {
        sums[k].value += power *= d;
        sums[k].error += (largest *= most) - std::fabs(power);
      }
    }
  }

  void addMoments(const std::vector<T>& x) {
    Near raw[5], central[5];
    sumPowers(x, {}, raw);
    const Near mean = given_ ? Near{data_.given} : raw[1] / Near{weight_.value};
    // With given means the first raw sum follows from them and not from the values.
    if (given_) raw[1] = mean * weight_;
    sumPowers(x, mean, central);
    // About zero for given means, as product() multiplies the plain values then; otherwise about
    // the mean. An error of the mean shifts all deviations alike, which moves the norm by no more
    // than that error times the root of W.
    const Long norm = std::sqrt((given_ ? raw : central)[2].value);
    means_.push_back(mean);
    norms_.push_back({norm, unit_ * norm + mean.error * std::sqrt(weight_.value)});
    // The binomial coefficients of (x - m)^k add up to 2^k, hence factors of 4, 8 and 16.
    for (int k = 2; raw_ && k <= 4; ++k) central[k].error = (1 << k) * raw[k].error;  // a difference of these

    // Only the variance is divided by what stands for n - 1.
    const Near variance = central[2] / freedom_, third = central[3] / weight_, fourth = central[4] / weight_;
    for (int k = 0; k < 4; ++k) put(SSParamRawSum1 + k, raw[k + 1]);
    for (int k = 0; k < 4; ++k) put(SSParamMean + k, k ? raw[k + 1] / weight_ : mean);
    for (int k = 0; k < 3; ++k) put(SSParamCentralSum2 + k, central[k + 2]);
    put(SSParamCentralMoment2, variance);
    put(SSParamCentralMoment3, third);
    put(SSParamCentralMoment4, fourth);
    put(SSParamKurtosis, fourth / (variance * variance) - Near{3, 3 * unit_});
    put(SSParamSkewness, third / (variance * sqrt(variance)));
    put(SSParamVariation, sqrt(variance) / mean);
    // Extremes have no error, so they must match exactly, and they include observations of weight
    // zero.
    put(SSParamMinimum, {*std::min_element(x.begin(), x.end())});
    put(SSParamMaximum, {*std::max_element(x.begin(), x.end())});
  }

  // Of the deviations; about given means m the sum of w x x' less W m m'
  Near product(std::int64_t j, std::int64_t k) const {
    const std::vector<T>&x = data_.x[j], &y = data_.x[k];
    const Long a = given_ ? 0 : means_[j].value, b = given_ ? 0 : means_[k].value;
    Long sum = 0;
    for (std::size_t i = 0; i < x.size(); ++i) sum += weights_[i] * (x[i] - a) * (y[i] - b);
    const Near result = {sum, (norms_[j] * norms_[k]).error};
    return given_ ? result - weight_ * means_[j] * means_[k] : result;
  }
  void addMatrices(std::int64_t p) {
    std::vector<Near> products(p * p);
    for (std::int64_t j = 0; j < p; ++j)
      for (std::int64_t k = 0; k <= j; ++k) products[j * p + k] = products[k * p + j] = product(j, k);
    for (std::int64_t j = 0; j < p; ++j)
      for (std::int64_t k = 0; k < p; ++k) {
        const Near both = products[j * p + k], covariance = both / freedom_,
                   scale = sqrt(products[j * p + j]) * sqrt(products[k * p + k]);
        put(SSParamCrossProduct, both);
        put(SSParamCovariance, covariance);
        // The diagonal of the correlations holds the variances, not ones.
        put(SSParamCorrelation, j == k ? covariance : both / scale);
      }
  }
};

// The parameter that an estimate goes to, by the number of its bit
int parameterOf(int bit) {
  constexpr int others[] = {SSParamVariation, SSParamMinimum, SSParamMaximum, SSParamCovariance,
                            SSParamCorrelation};
  return bit < 9 ? SSParamMean + bit : bit < 14 ? others[bit - 9] : SSParamRawSum1 + bit - 25;
}

// Arrays for what is asked for, and for the moments and ratios that it may need. Returns what they hold at
// first, by the bits of the estimates.
template <class T>
std::map<int, std::vector<T>> makeArrays(StatsTask<T>& t, const Setting& s, const Data<T>& data) {
  std::map<int, std::vector<T>> before;
  for (int bit = 0; bit < 33; ++bit) {
    // Bits below 12 get an array even if not asked for; sums and matrices only on request.
    if (bit >= 12 && !(s.estimates >> bit & 1)) continue;
    const int id = parameterOf(bit);
    const bool matrix = matrices >> bit & 1;
    std::vector<T>& values = t.array(id, matrix ? s.p * s.p : s.p);
    if (matrix) t.integer(id + 1) = SSMatrixFull;
    if (id == SSParamMean && s.method == SSMethodGivenMean) values.assign(s.p, data.given);
    // Extremes carry on from what the array holds, so they start where the first value replaces
    // them.
    if (id == SSParamMinimum) values.assign(s.p, INFINITY);
    if (id == SSParamMaximum) values.assign(s.p, -INFINITY);
    before[bit] = values;
  }
  // The sums of weights carry the count from block to block, so they start at zero. One block does
  // without them.
  if (s.blocks.size() > 1) t.array(SSParamWeightSums, 2).assign(2, 0);
  return before;
}

template <class T>
void testTask(unsigned seed) {
  Setting s{seed};
  SCOPED_TRACE(testing::Message() << s);
  const Data<T> data(s);
  // Room for the longest block; each one is copied to the front in turn, with t.n as its length.
  StatsTask<T> t(s.p, *std::max_element(s.blocks.begin(), s.blocks.end()), s.storage,
                 [](auto, auto) { return 0; });
  t.integerWidth = s.integerWidth;
  if (s.leavesOut) t.indices = data.selected;
  if (s.weights != Setting::none) t.weights.resize(t.n);
  const std::map<int, std::vector<T>> before = makeArrays(t, s, data);

  services::threads = s.threads;
  std::int64_t first = 0;
  for (const std::int64_t length : s.blocks) {
    t.n = length;
    for (std::int64_t j = 0; j < s.p; ++j)
      for (std::int64_t i = 0; i < length; ++i) t(j, i) = data.x[j][first + i];
    if (!t.weights.empty()) std::copy_n(data.weights.begin() + first, length, t.weights.begin());
    first += length;
    ASSERT_EQ(t.basic(s.estimates, s.method, s.threads > 1 ? &services::parallel : nullptr), 0);
    ASSERT_EQ(t.call(_ebodSSMinmax, _ebosSSMinmax, s.estimates, SSMethodOnePass), 0);
  }

  Reference<T> reference(data, s);
  for (const auto& [bit, old] : before)
    for (std::size_t k = 0; k < old.size(); ++k) {
      const int id = parameterOf(bit);
      const T value = t[id][k];
      const auto [exact, error] = reference.estimates[id][k];
      // For a matrix both row and column must be selected: k = 5 with p = 3 is row 1, column 2.
      // For a vector the divisor is 1 and both tests look at variable k.
      const bool selected = data.selected[k % s.p] && data.selected[k / (old.size() / s.p)];
      const bool asIs = value == old[k], wanted = s.estimates >> bit & 1,  // others may be needed for these
          right = std::fabs(value - exact) <= error || !std::isfinite(error);
      // What is selected and wanted must be right; what is selected but not asked for may also be
      // untouched. What is left out must be untouched. A NaN fails as right unless the error is
      // not finite.
      if (selected ? right || (asIs && !wanted) : asIs) continue;
      ADD_FAILURE() << "parameter " << id << "[" << k << "]: " << value << " for " << exact << " +- "
                    << error;
      // One report for each parameter is enough; the others are still checked.
      break;
    }
}

template <class T>
void testTasks() {
  // Steps of 1000 keep the 400 seeds of one repetition apart from those of the next. The loop ends
  // after the first seed that fails.
  const unsigned first = GTEST_FLAG_GET(shuffle) ? 1000 * testing::UnitTest::GetInstance()->random_seed() : 0;
  for (unsigned seed = first; seed < first + 400 && !testing::Test::HasFailure(); ++seed) testTask<T>(seed);
}
TEST(StatsBasicRandom, Doubles) { testTasks<double>(); }
TEST(StatsBasicRandom, Floats) { testTasks<float>(); }

}  // namespace
