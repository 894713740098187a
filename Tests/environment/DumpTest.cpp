// The source text of environments, which the build has written and compiles here.

#include <cstdlib>
#include <fstream>
#include <gtest/gtest.h>
#include <iterator>

#include "ambiance/QORVisAmbiance.h"
#include "ambiance/QORVisInfiniteEnvironment.h"
#include "ambiance/QORVisPostEffects.h"
#include "environment/QORVisInfiniteEnvironmentFactory.h"
#include "support/Held.h"

namespace {

using Env = QORVisInfiniteEnvironment;

// The included text is the whole body up to the return, so it must declare obj and leave the
// finished environment in it.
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

// An ambiance with its effects.
Env* MakeOwn() {
#include "Own.inc"
  return obj;
}

std::string Dump(const Env& environment) {
  QORUnicodeString code;
  environment.DumpCCode(code);
  return code.ConvertToChar();
}

TEST(DumpedCode, MakesTheSameEnvironment) {
  // The comparison is between texts: the environment compiled from a dump must write the same code
  // as the one the factory makes by that name.
  for (const auto& [name, make] :
       {std::pair{"Shiny", &MakeShiny}, {"Neon", &MakeNeon}, {"Outdoor", &MakeOutdoor}}) {
    SCOPED_TRACE(name);
    EXPECT_EQ(Dump(*Held<Env>(make())), Dump(*Held<Env>(QORVisInfiniteEnvironmentFactory::Create(name))));
  }
}

TEST(DumpedCode, OfAnAmbianceWritesItselfAgain) {
  std::ifstream source(std::string(std::getenv("HALVORN_TEST_DATA")) + "/environment/Own.inc");
  // Own.inc is compiled above and read here as text, so its bytes, line ends included, must be
  // just what the dump writes.
  EXPECT_EQ(Dump(*Held<Env>(MakeOwn())), std::string(std::istreambuf_iterator(source), {}));
}

}  // namespace
