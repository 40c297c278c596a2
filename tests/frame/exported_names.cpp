// What the library exports against what the headers declare.
#include <gtest/gtest.h>

#include <cctype>
#include <cstdio>
#include <map>
#include <memory>
#include <regex>
#include <set>
#include <string>
#include <utility>

namespace {

std::set<std::string> wordsOf(const char* command) {
  const std::unique_ptr<FILE, int (*)(FILE*)> pipe(popen(command, "r"), pclose);
  std::set<std::string> words;
  std::string word;
  for (int c; (c = std::fgetc(pipe.get())) != EOF;)
    if (std::isalnum(c) || c == '_')
      word += static_cast<char>(c);
    else
      words.insert(std::exchange(word, ""));
  words.erase("");
  return words;
}

bool isVectorMath(const std::string& name) {
  return name.starts_with("_arq") || name.starts_with("zyn_arq_kernel_") || name == "dll_cpu_version";
}

// A function appears with all of its entries and tables or not at all: `_arqsExpI_21` and
// `zyn_arq_kernel_sExp_ttab` both belong to sExp. The services belong together.
std::string functionOf(const std::string& name) {
  static const std::regex parts(
      "(?:_arq|zyn_arq_kernel_)([sdcz][A-Z]\\w*?)I?(?:_ttab|_ctab|_HA|_21|_11|_50|_26)?");
  std::smatch match;
  return std::regex_match(name, match, parts) ? match[1].str() : "services";
}

TEST(ExportedNames, AreThoseOfTheHeaders) {
  const std::set<std::string> declared = wordsOf(ZYN_PREPROCESSED_HEADERS);
  const std::set<std::string> exported = wordsOf("nm -D --defined-only --just-symbols " ZYN_LIBRARY);
  for (const std::string& name : exported) EXPECT_TRUE(declared.contains(name)) << name << " is not declared";

  std::map<std::string, std::set<std::string>> missing;
  std::set<std::string> present;
  int count = 0;
  for (const std::string& name : declared) {
    if (!isVectorMath(name)) continue;
    ++count;
    if (exported.contains(name))
      present.insert(functionOf(name));
    else
      missing[functionOf(name)].insert(name);
  }
  EXPECT_EQ(count, 1760 + 880 + 21);  // entries, tables, services
  EXPECT_TRUE(present.contains("services"));
  for (const std::string& function : present)
    EXPECT_TRUE(missing[function].empty()) << function << " lacks " << *missing[function].begin();
}

}  // namespace
