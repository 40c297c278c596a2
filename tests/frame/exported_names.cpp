// What the library exports against what the headers declare.
#include <gtest/gtest.h>

#include <cctype>
#include <cstdio>
#include <memory>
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

TEST(ExportedNames, AreThoseOfTheHeaders) {
  const std::set<std::string> declared = wordsOf(ZYN_PREPROCESSED_HEADERS);
  const std::set<std::string> exported = wordsOf("nm -D --defined-only --just-symbols '" ZYN_LIBRARY "'");
  for (const std::string& name : exported) EXPECT_TRUE(declared.contains(name)) << name << " is not declared";

  int count = 0;
  for (const std::string& name : declared) {
    if (!isVectorMath(name)) continue;
    ++count;
    EXPECT_TRUE(exported.contains(name)) << name << " is missing";
  }
  EXPECT_GE(count, 1760 + 880 + 21);  // entries, tables, services: none may go
}

}  // namespace
