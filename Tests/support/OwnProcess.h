#pragma once

#include <cstdlib>
#include <gtest/gtest.h>

// For what a process reads only once: the check runs in a new one, and must answer true there.
template <class Check>
void ExpectInOwnProcess(Check check) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  EXPECT_EXIT(std::_Exit(check() ? 0 : 1), testing::ExitedWithCode(0), "");
}

template <class Check>
void ExpectWith(const char* variable, const char* value, Check check) {
  SCOPED_TRACE(variable);
  setenv(variable, value, 1);
  ExpectInOwnProcess(check);
  unsetenv(variable);
}

// The same for a check that makes assertions.
template <class Check>
void ExpectNoFailureWith(const char* variable, const char* value, Check check) {
  ExpectWith(variable, value, [&] {
    check();
    return !testing::Test::HasFailure();
  });
}
