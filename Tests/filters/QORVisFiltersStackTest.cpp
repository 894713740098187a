/*
 * Checks a stack of filters: the order in which they are asked, the reason that comes out, the
 * references held and the merging of layer masks. Letters log their name when asked and "~" when
 * destroyed. Ask passes the fixture's reason in and out, so a test can preset it.
 */
#include <gtest/gtest.h>
#include <string>

#include "filters/QORVisFilter.h"
#include "filters/QORVisFiltersStack.h"

namespace {

// Answers what it is told to, and writes down that it was asked.
class Letter : public l_QORVisFilter {
 public:
  Letter(std::string& log, char name, int reason = 0, int filtered = 0)
      : _log(log), _name(name), _reason(reason), _filtered(filtered) {}
  ~Letter() override { _log += '~'; }

  using l_QORVisFilter::IsFiltered;
  int IsFiltered(QORRep&, QORRender&, VisFilteringEnums& reason) override {
    _log += _name;
    reason = VisFilteringEnums(_reason);
    return _filtered;
  }

 private:
  std::string& _log;
  char _name;
  int _reason, _filtered;
};

class FiltersStack : public testing::Test {
 protected:
  // The release may destroy letters still on the stack. They write to log, which is a member and
  // so still exists while this body runs.
  ~FiltersStack() override { stack->Release(); }

  void Push(l_QORVisFilter* letter) {
    stack->PushFilter(letter);
    letter->Release();
  }
  int Ask() {
    // The stack only passes the rep and the render on.
    return stack->IsFiltered(*reinterpret_cast<QORRep*>(this), *reinterpret_cast<QORRender*>(this), reason);
  }

  std::string log;
  VisFilteringEnums reason{};
  QORVisFiltersStack* stack = QORVisFiltersStack::Create();
};

TEST_F(FiltersStack, AsksFromTheTopUntilOneFilters) {
  Push(new Letter(log, 'a'));
  Push(new Letter(log, 'b', 0, 1));
  Push(new Letter(log, 'c'));
  EXPECT_EQ(1, Ask());
  EXPECT_EQ("cb", log);
}

TEST_F(FiltersStack, KeepsTheStrongestReason) {
  // The answers come in the order 20, 26, 17, so the strongest is neither the first nor the last.
  Push(new Letter(log, 'a', 17));
  Push(new Letter(log, 'b', 26));
  Push(new Letter(log, 'c', 20));
  EXPECT_EQ(0, Ask());
  EXPECT_EQ(26, reason);
}

TEST_F(FiltersStack, IgnoresOtherReasons) {
  // Neither 12 nor 30 may overwrite the 5 set beforehand.
  Push(new Letter(log, 'a', 12));
  Push(new Letter(log, 'b', 30));
  reason = VisFilteringEnums(5);
  Ask();
  EXPECT_EQ(5, reason);
}

TEST_F(FiltersStack, HoldsAReferenceForEachPush) {
  Letter* const letter = new Letter(log, 'a');
  stack->PushFilter(letter);
  Push(letter);
  stack->PopFilter();
  EXPECT_EQ("", log);
  stack->PopFilter();
  EXPECT_EQ("~", log);
  // One pop more than there were pushes must do no harm.
  stack->PopFilter();
}

TEST_F(FiltersStack, CombinesLayerMasks) {
  unsigned char first[1024] = {5}, second[1024] = {0, 7}, top[1024];
  const auto layers = [&] {
    stack->GetLayerMask(top);
    return std::make_pair<int, int>(top[0], top[1]);
  };
  EXPECT_EQ(std::make_pair(0, 0), layers());
  stack->PushLayerMask(first, 1);
  EXPECT_EQ(std::make_pair(5, 0), layers());
  stack->PushLayerMask(second, 1);
  // The flag 1 merges by truth, not by bits: 5 or 0 gives 1, and 0 or 7 gives 1. With the flag 0
  // the new mask hides those below it, hence 0 and 7 next.
  EXPECT_EQ(std::make_pair(1, 1), layers());
  stack->PushLayerMask(second, 0);
  EXPECT_EQ(std::make_pair(0, 7), layers());
  for (int i = 0; i < 4; ++i) stack->PopLayerMask();
  EXPECT_EQ(std::make_pair(0, 0), layers());
}

}  // namespace
