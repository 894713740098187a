// The source text of environments, which the build has written and compiles here.

#include <gtest/gtest.h>

#include "ambiance/QORVisInfiniteEnvironment.h"
#include "environment/QORVisInfiniteEnvironmentFactory.h"
#include "support/Held.h"

namespace {

using Env = QORVisInfiniteEnvironment;

Env* MakeShiny() {
#include "Shiny.inc"
  return obj;
}

Env* MakeNeon() {
#include "Neon.inc"
  return obj;
}

Env* MakeOutdoor() {
#include "Outdoor.inc"
  return obj;
}

std::string Dump(const Env& environment) {
  QORUnicodeString code;
  environment.DumpCCode(code);
  return code.ConvertToChar();
}

TEST(DumpedCode, MakesTheSameEnvironment) {
  for (const auto& [name, make] :
       {std::pair{"Shiny", &MakeShiny}, {"Neon", &MakeNeon}, {"Outdoor", &MakeOutdoor}}) {
    SCOPED_TRACE(name);
    EXPECT_EQ(Dump(*Held<Env>(make())), Dump(*Held<Env>(QORVisInfiniteEnvironmentFactory::Create(name))));
  }
}

}  // namespace
