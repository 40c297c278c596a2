// What the library exports against what the header declares.
#include <gtest/gtest.h>

#include <cstdio>
#include <map>
#include <memory>
#include <regex>
#include <set>
#include <string>

namespace {

std::set<std::string> names(const char* command) {
  const std::unique_ptr<FILE, int (*)(FILE*)> pipe(popen(command, "r"), pclose);
  std::string text;
  for (int c; (c = std::fgetc(pipe.get())) != EOF;) text += static_cast<char>(c);
  static const std::regex name(R"(\b(_arq|zyn_arq_kernel_)\w+|\bdll_cpu_version\b)");
  std::set<std::string> found;
  for (std::sregex_iterator i(text.begin(), text.end(), name), end; i != end; ++i) found.insert(i->str());
  return found;
}

// A function appears with all of its entries and tables or not at all: `_arqsExpI_21` and
// `zyn_arq_kernel_sExp_ttab` both belong to sExp. The services belong together.
std::string functionOf(const std::string& name) {
  static const std::regex parts(
      "(?:_arq|zyn_arq_kernel_)([sdcz][A-Z]\\w*?)I?(?:_ttab|_ctab|_HA|_21|_11|_50|_26)?");
  std::smatch match;
  return std::regex_match(name, match, parts) ? match[1].str() : "services";
}

TEST(ExportedNames, AreThoseOfTheHeader) {
  const std::set<std::string> declared = names(ZYN_PREPROCESSED_HEADER);
  const std::set<std::string> exported = names("nm -D --defined-only " ZYN_LIBRARY);
  EXPECT_EQ(declared.size(), 1760u + 880 + 21);  // entries, tables, services
  for (const std::string& name : exported) EXPECT_TRUE(declared.contains(name)) << name << " is not declared";
  std::map<std::string, std::set<std::string>> missing;
  std::set<std::string> present;
  for (const std::string& name : declared)
    if (exported.contains(name))
      present.insert(functionOf(name));
    else
      missing[functionOf(name)].insert(name);
  EXPECT_TRUE(present.contains("services"));
  for (const std::string& function : present)
    EXPECT_TRUE(missing[function].empty()) << function << " lacks " << *missing[function].begin();
}

}  // namespace
