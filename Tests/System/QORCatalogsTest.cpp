/*
 * Writes small catalogs into temporary directories, names these in QORGraphicPath and looks texts
 * up. The first directory that has a catalog of the wanted name supplies it alone, and the
 * variable is cleared at the end because the whole process shares it.
 */
#include <cstdlib>
#include <gtest/gtest.h>
#include <string>

#include "System/QORCatalogs.h"
#include "support/TemporaryDirectory.h"

namespace {

std::string Find(const char* catalog, const char* key) {
  // The preset text shows whether a failed search leaves the value alone.
  QORUnicodeString value("unchanged");
  const int found = QORRscCatalog::BuildResource(catalog, key, value, nullptr, 0, "");
  return std::to_string(found) + " " + value.CastToCharPtr();
}

}  // namespace

TEST(QORCatalogs, FirstCatalogOnThePathGivesTheTexts) {
  const TemporaryDirectory first;
  const TemporaryDirectory second;
  // Covers an empty text before a carriage return, a second equals sign that belongs to the text,
  // a line without one, and a last line without a line break.
  first.Write("Glass_WEQ.rsc", "roughness.DefaultValue=0.5\nempty=\r\nformula=a=b\nno text\nlast=1");
  second.Write("Glass_WEQ.rsc", "only.second=1\n");
  second.Write("Metal.rsc", "Title=Métal\r\n");
  setenv("QORGraphicPath", (first.Path() + ";" + second.Path()).c_str(), 1);
  EXPECT_EQ(Find("Glass_WEQ", "roughness.DefaultValue"), "1 0.5");
  EXPECT_EQ(Find("Glass_WEQ", "empty"), "1 ");
  EXPECT_EQ(Find("Glass_WEQ", "formula"), "1 a=b");
  EXPECT_EQ(Find("Glass_WEQ", "last"), "1 1");
  EXPECT_EQ(Find("Glass_WEQ", "only.second"), "0 unchanged");
  EXPECT_EQ(Find("Glass_WEQ", "no text"), "0 unchanged");
  EXPECT_EQ(Find("Absent", "last"), "0 unchanged");
  EXPECT_EQ(QORMsgCatalog::BuildMessage("Metal", "Title", "default"), "Métal");
  EXPECT_EQ(QORMsgCatalog::BuildMessage("Metal", "Other", "default"), "default");

  first.Write("secret.rsc", "key=value\n");
  std::filesystem::create_directory(first.Path("sub"));
  setenv("QORGraphicPath", first.Path("sub").c_str(), 1);
  // secret.rsc does exist one level above sub, so the 0 shows that this name does not lead out of
  // the directory.
  EXPECT_EQ(Find("../secret", "key"), "0 unchanged");
  unsetenv("QORGraphicPath");
}
