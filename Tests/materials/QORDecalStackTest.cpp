/*
 * Checks what a decal stack tells its visitor when operations are committed and popped. The
 * fixture is itself the visitor: a push or pop adds a sign and a letter to a log, which the tests
 * compare and empty after a step. Applying a decal has an effect once it has been instantiated,
 * and popping an operation tells the reverse of what its commit told.
 */
#include <algorithm>
#include <gtest/gtest.h>
#include <string>
#include <utility>

#include "materials/QORDecalProjector.h"
#include "materials/QORDecalStack.h"

namespace {

class DecalStack : public testing::Test, public QORDecalStack::Visitor {
 protected:
  ~DecalStack() override {
    for (const QORDecalProjector* projector : projectors) projector->Release();
  }

  void PushDecal(const QORDecalProjector* projector, VisMaterialApplication*, const QOR4x4Matrix&,
                 const float*, void*) override {
    log += '+' + Name(projector);
  }
  void PopDecal(const QORDecalProjector* projector) override { log += '-' + Name(projector); }
  std::string Name(const QORDecalProjector* projector) const {
    // The index in projectors becomes a letter, so index 1 gives 'b'; a projector that is not
    // among the three would give 'd'.
    return std::string(
        1, static_cast<char>('a' + (std::find(projectors, projectors + 3, projector) - projectors)));
  }

  void Instantiate(int i) {
    stack.InstantiateDecal(projectors[i], nullptr, QOR4x4Matrix(), placement, nullptr);
  }
  void Apply(int i, uint32_t layer) { stack.ApplyDecal(projectors[i], layer, placement); }

  const float placement[4] = {0, 0, 0, 1};
  const QORDecalProjector* const projectors[3] = {new QORDecalProjector, new QORDecalProjector,
                                                  new QORDecalProjector};
  QORDecalStack stack;
  std::string log;
};

TEST_F(DecalStack, TellsOnlyDifferences) {
  Apply(0, 1);  // placed nowhere
  EXPECT_FALSE(stack.CommitOperation(*this));

  for (int i : {0, 1, 2}) Instantiate(i);
  Apply(0, 3);
  Apply(1, 1);
  EXPECT_TRUE(stack.CommitOperation(*this));
  // Layers decide the order, not the calls: b on layer 1 comes before a on layer 3.
  EXPECT_EQ("+b+a", std::exchange(log, ""));
  // Between the two: the later one is told again, on top.
  Apply(2, 2);
  EXPECT_TRUE(stack.CommitOperation(*this));
  EXPECT_EQ("-a+c+a", std::exchange(log, ""));
  stack.PopOperation(*this);
  EXPECT_EQ("-a-c+a", std::exchange(log, ""));
  stack.PopOperation(*this);
  EXPECT_EQ("-a-b", std::exchange(log, ""));
  // The placements ended with the operation they were committed in, so a is placed nowhere again.
  Apply(0, 1);
  EXPECT_FALSE(stack.CommitOperation(*this));
}

TEST_F(DecalStack, MaterialsHideDecalsOfHigherLayers) {
  Instantiate(0);
  Instantiate(1);
  Apply(0, 1);
  Apply(1, 5);
  stack.CommitOperation(*this);
  EXPECT_EQ("+a+b", std::exchange(log, ""));
  // Layer 2 lies between a on 1 and b on 5, so b alone goes until this operation is popped.
  stack.ApplyMaterial(2);
  stack.CommitOperation(*this);
  EXPECT_EQ("-b", std::exchange(log, ""));
  stack.PopOperation(*this);
  EXPECT_EQ("+b", std::exchange(log, ""));
  stack.PopOperation(*this);
  EXPECT_EQ("-b-a", log);
}

}  // namespace
