// Composites of all kinds as streams, and what damaged streams do.
#include <cstring>
#include <gtest/gtest.h>

#include "System/QORSysCRC32.h"
#include "composites/QORSGCompositeRingDefaultImpl.h"
#include "composites/QORSGCompositeRingOVL.h"
#include "reps/QOR3DCustomRep.h"
#include "serialization/CompositeStreams.h"
#include "serialization/QORSGSerializationSurrogates.h"

using namespace CompositeStreams;

namespace {

using RingPtr = QORSGCompositeRing::Ptr;

template <class Kind>
QORCompositeTPtr<Kind> Find(const RingPtr& ring) {
  return static_cast<Kind*>(ring->GetView(Kind::Trait()).Get());
}

// A ring of one of each kind.
struct FullRing {
  // Position, bounds and flags take different numbers, so a field that came back in another's
  // place would show. Mesh sizes count floats, 9 for three vertices, and the three corners share
  // one normal. The hierarchy stays without links until AddChild.
  FullRing() {
    const float vertices[] = {0, 0, 0, 1, 0, 0, 0, 1, 0}, normals[] = {0, 0, 1};
    const unsigned indices[] = {0, 1, 2}, normalIndices[] = {0, 0, 0};
    mesh->SetPrimitiveType(QORSGMeshTriangles);
    mesh->SetVerticesFromFloats(vertices, 9);
    mesh->SetNormalsFromFloats(normals, 3);
    mesh->SetIndicesFromUInt32(indices, 3);
    mesh->SetNormalsIndicesFromUInt32(normalIndices, 3);
    transform->SetPosition({1, 2, 3});
    shading->SetDiffuseColor({0.25f, 0.5f, 0.75f});
    bounds->SetBoundingElement({4, 5, 6}, 7);
    flags->SetRepOriginFlag(8);
    flags->SetTopologyFlag(9);
    for (const CompositePtr& composite : {CompositePtr(mesh), CompositePtr(transform), CompositePtr(shading),
                                          CompositePtr(bounds), CompositePtr(flags), CompositePtr(hierarchy)})
      ring->AddComposite(composite, QORRingAnnounce);
  }
  // The link is kept on both sides, and each hierarchy holds the other's ring, not its hierarchy.
  void AddChild(const FullRing& child) {
    hierarchy->AddChild(child.ring);
    child.hierarchy->AddParent(ring.Get());
  }

  QORCompositeTPtr<QORCompMesh> mesh{new QORCompMeshDefaultImpl};
  QORCompositeTPtr<QORCompTransform> transform{new QORCompTransformDefaultImpl};
  QORCompositeTPtr<QORCompShading> shading{new QORCompShadingDefaultImpl};
  QORCompositeTPtr<QORCompBoundingElement> bounds{new QORCompBoundingElementDefaultImpl};
  QORCompositeTPtr<QORCompPolyhedralFlags> flags{new QORCompPolyhedralFlagsDefaultImpl};
  QORCompositeTPtr<QORCompHierarchy> hierarchy{new QORCompHierarchyDefaultImpl};
  RingPtr ring{new QORSGCompositeRingDefaultImpl};
};

// Where the blocks' lengths lie. The header and the table of further numbers of a context of ten channels
// take 230 and 42 bytes, and the root 6 between them.
std::vector<size_t> FindBlocks(const Bytes& bytes) {
  std::vector<size_t> blocks;
  // The first length lies at 230 + 6 + 42 + 2 = 280. From there to the next it is the 4 bytes of
  // the length, the bytes it counts and 2 more that stand before the next length; a length of 18
  // at 280 puts the next at 304.
  for (size_t place = 230 + 6 + 42 + 2; place < bytes.size();) {
    uint32_t length;
    std::memcpy(&length, &bytes[place], 4);
    blocks.push_back(place);
    place += 4 + length + 2;
  }
  return blocks;
}

}  // namespace

// A parent and a child ring go through bytes, and the composites are asked for their values again.
// The links have to lead to the newly read rings: the child's parent is the very ring that was
// read as root.
TEST(CompositeStream, HoldsAllKindsAndTheirLinks) {
  FullRing parent, child;
  parent.AddChild(child);
  parent.ring->AddComposite(new QORSGCompositeRingDefaultImpl, QORRingAnnounce);

  // Any of them brings the others along.
  const auto hierarchy = ReadAs<QORCompHierarchy>(Write(child.hierarchy));
  EXPECT_TRUE(hierarchy);
  const auto ring = ReadAs<QORSGCompositeRing>(Write(parent.ring));
  ASSERT_TRUE(ring);
  EXPECT_EQ(ring->Count(), 6u);
  const auto children = Find<QORCompHierarchy>(ring)->GetChildren();
  ASSERT_EQ(children.size(), 1u);
  const auto below = Find<QORCompHierarchy>(children[0]);
  EXPECT_EQ(below->GetParent(), ring.Get());
  EXPECT_EQ(below->GetParents().size(), 1u);
  EXPECT_EQ(below->GetOwner(), children[0].Get());

  const auto mesh = Find<QORCompMesh>(ring);
  EXPECT_EQ(mesh->GetPrimitiveType(), QORSGMeshTriangles);
  EXPECT_EQ(mesh->GetNormalsIndicesCount(), 3);
  float vertices[9], *out = vertices;
  EXPECT_EQ(mesh->GetVerticesAsFloats(out, 9), S_OK);
  EXPECT_EQ(vertices[7], 1);
  EXPECT_EQ(Find<QORCompTransform>(ring)->GetPosition().z, 3);
  QORMathVectorf color;
  Find<QORCompShading>(ring)->GetDiffuseColor(color);
  EXPECT_EQ(color.z, 0.75f);
  EXPECT_TRUE(
      Find<QORCompBoundingElement>(ring)->GetBoundingBox().IsSimilar(parent.bounds->GetBoundingBox()));
  unsigned char flag;
  Find<QORCompPolyhedralFlags>(ring)->GetTopologyFlag(flag);
  EXPECT_EQ(flag, 9);
}

// Compares the whole stream byte for byte, so that a change of the layout shows. The flags get
// values that stand out among the bytes.
TEST(CompositeStream, LaysOutBytesAsItAlwaysDid) {
  const QORCompositeTPtr<QORCompPolyhedralFlags> flags(new QORCompPolyhedralFlagsDefaultImpl);
  flags->SetRepOriginFlag(0xAA);
  flags->SetTopologyFlag(0xBB);
  Context context;
  ASSERT_EQ(Factory()->GetSerializationContextForQMV(nullptr, context), S_OK);
  const Bytes bytes = Write(context, flags);
  Bytes expected = {
      0,    0,    0,    0,    0,    0,    0,    0,    4,    0,    0,    0,    3,    0,           //
      0,    0,    0xA1, 0x71, 0xF2, 0xBC, 0xA6, 0x0C, 0x67, 0x4D, 0xB3, 0x6B, 0x67, 0x10, 0xC5,  //
      0x64, 0x32, 0xC3, 1,    0,                                                                 //
      1,    0,    0x57, 0x23, 0x09, 0x33, 0x6C, 0x26, 0xCC, 0x47, 0xA8, 0xBB, 0x86, 0xCB, 0xFD,  //
      0xB8, 0x0E, 0xB1, 1,    0,                                                                 //
      2,    0,    0xAE, 0x77, 0x10, 0x94, 0xAE, 0x8F, 0x4B, 0x4D, 0xB4, 0xBC, 0x1D, 0xBB, 0x1E,  //
      0x95, 0x53, 0xDC, 1,    0,                                                                 //
      2,    0,    1,    0,    0,    0,                                                           //
      3,    0,    0,    0,    0,    0,    1,    0,    0,    0,    2,    0,    0,    0,           //
      0,    0,    0,    0,    0,    0,    1,    0,    0,    0,    0,    0,                       //
      2,    0,    18,   0,    0,    0};
  // Kept apart because the checksum is taken over the record alone; it is computed here rather
  // than written out.
  const Bytes record = {2, 0, 1, 0, 0, 0, 0, 0, 0xFF, 0xFF, 0xFF, 0xFF, 0xAA, 0xBB};
  const uint32_t checksum = QORSysCRC32(record.data(), record.size());
  expected.insert(expected.end(), record.begin(), record.end());
  // Low byte first: 0x11223344 would become 44, 33, 22, 11.
  for (int i = 0; i < 4; ++i) expected.push_back(static_cast<uint8_t>(checksum >> 8 * i));
  EXPECT_EQ(bytes, expected);
}

// The values are compared exactly. 1234567.875 takes all 24 bits of a float's mantissa, and 1e-20
// would vanish if written with a few fixed decimals, so a lossy form would fail.
TEST(CompositeStream, KeepsOptionsAndStatistics) {
  QORSGContext* const context = QORSGContext::Create();
  const auto options = context->GetSGOptionManager();
  options->SetOptionValue("LDH_QMVMT", 2);
  options->SetOptionValue("name with blanks", 1234567.875f);
  context->GetSGProfiler()->SetStatValue("frames", 1e-20f);
  const auto read = ReadAs<QORSGOptionManager>(Write(options));
  const auto profiler = ReadAs<QORSGProfiler>(Write(context->GetSGProfiler()));
  // Released before the checks, so what was read has to stand without the context it came from.
  context->Release();
  ASSERT_TRUE(read && profiler);
  float value;
  EXPECT_EQ(read->GetOptionValue("name with blanks", value), S_OK);
  EXPECT_EQ(value, 1234567.875f);
  EXPECT_EQ(read->GetOptionValue("LDH_QMVMT", value), S_OK);
  EXPECT_EQ(value, 2);
  EXPECT_EQ(profiler->GetStatValue("frames", value), S_OK);
  EXPECT_EQ(value, 1e-20f);
}

// The drawn ring belongs to the render engine's context, so what is written depends on the rep it
// is associated with. Until the rep gets flags the call succeeds with a null reference; after that
// the same call gives a real one.
TEST(CompositeStream, WritesTheRingOfItsOwnContextOnly) {
  QOR3DCustomRep* const rep = QOR3DCustomRep::CreateRep();
  const RingPtr drawn(new QORSGCompositeRingOVL(QORSGContext::Get(QORSGContext::RenderEngine)));
  drawn->SetAssociation(rep, QORAssociateChain);
  Context context;
  Factory()->GetSerializationContextForQMV(MakeStream(), context);
  QORSGRef ref;
  EXPECT_TRUE(SUCCEEDED(context->Stream(CompositePtr(drawn), ref)) && context->IsANullRef(ref));

  QORCompositeTPtr<QORCompPolyhedralFlags> flags;
  GetPolyhedralFlagsFromRep(rep, flags, true);
  EXPECT_TRUE(SUCCEEDED(context->Stream(CompositePtr(drawn), ref)) && !context->IsANullRef(ref));
  QORSGRef again;
  // A second time gives S_FALSE, which still counts as success, and the same reference.
  EXPECT_EQ(context->Stream(CompositePtr(drawn), again), S_FALSE);
  EXPECT_EQ(ref, again);
  rep->Destroy();
}

// Damage.

TEST(DamagedCompositeStream, IsRefusedWhereverItIsCut) {
  FullRing parent, child;
  parent.AddChild(child);
  const Bytes whole = Write(parent.ring);
  // Each proper prefix, the empty one included. ASSERT stops at the first that is read, or that
  // fails but still hands out a root.
  for (size_t size = 0; size < whole.size(); ++size) {
    CompositePtr root;
    ASSERT_TRUE(FAILED(Read(Bytes(whole.begin(), whole.begin() + static_cast<ptrdiff_t>(size)), root)))
        << size;
    ASSERT_FALSE(root);
  }
}

TEST(DamagedCompositeStream, IsRefusedWithImpossibleLengthsAndWrongBytes) {
  FullRing parent, child;
  parent.AddChild(child);
  const Bytes whole = Write(parent.ring);
  const std::vector<size_t> blocks = FindBlocks(whole);
  ASSERT_EQ(blocks.size(), 10u);
  CompositePtr root;
  for (const size_t block : blocks) {
    // 1 and 3 can't hold the 4 bytes of a checksum, 4 leaves no room for data, and 0xFFFFFFFF
    // reaches past the end and wraps round when 4 is added in 32 bits.
    for (const uint32_t length : {1u, 3u, 4u, 5u, 0xFFFFFFFFu}) {
      Bytes damaged = whole;
      std::memcpy(&damaged[block], &length, 4);
      EXPECT_TRUE(FAILED(Read(damaged, root))) << block << " " << length;
    }
  }
  for (const size_t block : blocks) {
    // Covers the length itself and what follows it. whole[block] is the low byte of the length,
    // which is all of it below 256. The exclusive or with a nonzero value is certain to change the
    // byte.
    for (size_t i = block; i < block + 4 + whole[block]; ++i) {
      Bytes damaged = whole;
      damaged[i] ^= 0x41;
      ASSERT_TRUE(FAILED(Read(damaged, root))) << i;
    }
  }
}

// As somebody would make them who knows the format: each record is changed, and the checksum with it.
TEST(DamagedCompositeStream, DoesNoHarmWithValidChecksums) {
  FullRing parent, child;
  parent.AddChild(child);
  const Bytes whole = Write(parent.ring);
  for (const size_t block : FindBlocks(whole)) {
    uint32_t length;
    std::memcpy(&length, &whole[block], 4);
    // length counts data and checksum: with 18, the 14 data bytes start at block + 4 and the
    // checksum at block + 18. Empty blocks are skipped, where length - 4 would wrap round.
    for (size_t i = block + 4; length && i < block + length; ++i) {
      for (const uint8_t value : {0x00, 0x01, 0x02, 0x05, 0x7F, 0xFF}) {
        Bytes damaged = whole;
        damaged[i] = value;
        const uint32_t checksum = QORSysCRC32(&damaged[block + 4], length - 4);
        std::memcpy(&damaged[block + length], &checksum, 4);
        CompositePtr root;
        const bool isRead = SUCCEEDED(Read(damaged, root));
        // Either outcome will do, as a changed byte can still be valid data, but success and a
        // root have to go together.
        ASSERT_EQ(isRead, static_cast<bool>(root));
        // Puts the composite to use, as a bad value may only show after reading.
        if (root) root->OnRepEvt(QORRepEvt());
      }
    }
  }
}

TEST(DamagedCompositeStream, CannotLinkRingsInCirclesOrChainsWithoutEnd) {
  // Says yes to whatever links there are, so that the writer puts out what it otherwise refuses
  // and the reader can be tested with it.
  struct Forger : QORSGSerializationSurrogateHierarchy {
    bool AreLinksReadable(const ContextPtr&, const std::vector<CompositePtr>&) override { return true; }
  };
  const auto forge = [](const RingPtr& root) {
    const Context context = MakeContext(nullptr);
    QOROnStackBorrowPtr<QORCompChannel> channel;
    EXPECT_EQ(context->BorrowChannel(QORCompHierarchy::Trait(), channel), S_OK);
    channel->SetSurrogate(new Forger);
    return Write(context, root);
  };
  {
    // Each is the other's child. Without the Forger nothing is written; with it the bytes exist
    // and reading them has to fail.
    FullRing a, b;
    a.AddChild(b);
    b.AddChild(a);
    CompositePtr root;
    EXPECT_TRUE(Write(a.ring).empty());
    EXPECT_TRUE(FAILED(Read(forge(a.ring), root)));
    // Removes just one direction: a still names b among its parents. That can be written and read,
    // S_FALSE being a success code.
    b.hierarchy->RemoveChild(a.ring);
    EXPECT_EQ(Read(Write(a.ring), root), S_FALSE);
  }
  // 1100 rings, each the child of the one before: no circle, but too deep for both writing and
  // reading.
  std::vector<std::unique_ptr<FullRing>> chain;
  for (int i = 0; i < 1100; ++i) {
    chain.push_back(std::make_unique<FullRing>());
    if (i) chain[static_cast<size_t>(i) - 1]->AddChild(*chain.back());
  }
  CompositePtr root;
  EXPECT_TRUE(Write(chain[0]->ring).empty());
  EXPECT_TRUE(FAILED(Read(forge(chain[0]->ring), root)));
}

TEST(DamagedCompositeStream, LeavesWhatWasThere) {
  // A context knows what it wrote, and reads it back into the same composites.
  FullRing scene;
  QOR3DCustomRep* const rep = QOR3DCustomRep::CreateRep();
  scene.ring->SetAssociation(rep, QORAssociateChain);
  const Context context = MakeContext(nullptr);
  Bytes bytes = Write(context, scene.ring);
  const float other[] = {5, 5, 5};
  // Changed after writing: 3 floats now against the 9 in the bytes, which tells whether a read has
  // touched the mesh.
  scene.mesh->SetVerticesFromFloats(other, 3);
  CompositePtr root;

  // Whichever block is damaged, the intact ones before it aren't taken either.
  for (const size_t block : FindBlocks(bytes)) {
    if (!bytes[block]) continue;
    Bytes damaged = bytes;
    // The checksum stays as it was, so the changed first data byte no longer agrees with it.
    damaged[block + 4] ^= 0xFF;
    EXPECT_TRUE(FAILED(Read(context, damaged, root)));
    EXPECT_EQ(scene.mesh->GetVerticesSize(), 3);
    EXPECT_EQ(scene.ring->GetAssociation(), rep);
    EXPECT_EQ(scene.ring->Count(), 6u);
  }

  EXPECT_TRUE(SUCCEEDED(Read(context, bytes, root)));
  // The same objects and not copies, and the mesh has its 9 floats back.
  EXPECT_EQ(root.Get(), scene.ring.Get());
  EXPECT_EQ(scene.mesh->GetVerticesSize(), 9);
  EXPECT_EQ(scene.ring->GetAssociation(), rep);
  EXPECT_EQ(scene.ring->Count(), 6u);
  rep->Destroy();
}
