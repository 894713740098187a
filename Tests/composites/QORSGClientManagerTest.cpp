/*
 * Runs a manager that answers requests left as files in one directory with result files of the
 * same name in another. A request is a stream of a method name, two composites and parameters;
 * MakeRequest writes it and ReadResult reads the rings of the answer. The work is done by
 * Operators, which the fixture registers in the default context. The tests check the answers and
 * that requests which cannot be served stay untouched.
 */
#include <filesystem>
#include <gtest/gtest.h>

#include "Shapes.h"
#include "composites/QORCompMesh.h"
#include "composites/QORCompTransform.h"
#include "composites/QORSGClientManager.h"
#include "composites/QORSGCompositeRing.h"
#include "composites/QORSGOperatorManager.h"
#include "geometry/QOR4x4Matrix.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QOR3DCustomRep.h"
#include "serialization/CompositeStreams.h"
#include "serialization/QORSGSerializationSurrogateTemplate.h"
#include "support/TemporaryDirectory.h"

using namespace CompositeStreams;

namespace {

using Rings = std::vector<QORSGCompositeRing::Ptr>;
using Parameters = QORSGOperatorManager::ClashParameters;

// Answers as many triangles as the first value asks for, moved to where the first composite is and then
// doubled.
struct Operators : QORSGCompositeHost1<QORSGOperatorManager, QORSGComposite> {
  QORRep* Clash(CompositePtr first, CompositePtr, Parameters parameters) override {
    // Zero triangles means no rep at all, so the manager has to cope with null.
    if (parameters.values[0] == 0) return nullptr;
    QOR3DBagRep *const root = QOR3DBagRep::CreateRep(), *const inner = QOR3DBagRep::CreateRep();
    const auto x = static_cast<float>(static_cast<QORCompTransform&>(*first).GetPosition().x);
    const double doubling[16] = {2, 0, 0, 0, 0, 2, 0, 0, 0, 0, 2, 0, 0, 0, 0, 1};
    // The inner bag moves and the root then doubles: x at 3 puts the meshes at 6, while the other
    // order would leave them at 3.
    root->SetMatrix(QOR4x4Matrix(doubling));
    inner->SetMatrix(QOR4x4Matrix(QORMathVectorf(x, 0, 0)));
    root->AddChild(*inner);
    for (uint32_t i = 0; i < parameters.values[0]; ++i)
      inner->AddChild(*QOR3DCustomRep::CreateRep(Shapes::Make({}), {}));
    return root;
  }
};

class QORSGClientManagerTest : public testing::Test {
 protected:
  QORSGClientManagerTest() { QORSGContext::Get(QORSGContext::Default).AddExtraManager(new Operators); }
  // Ends the operators along with the contexts, so the next test starts with its own.
  ~QORSGClientManagerTest() override { QORSGContext::TerminateAllContexts(); }

  static std::string MakeRequest(double x, uint32_t count,
                                 const QORUnicodeString& method = "QORSGOperatorManager::Clash") {
    const QORCompositeTPtr<QORCompTransform> place = new QORCompTransformDefaultImpl;
    place->SetPosition({x, 0, 0});
    const QORCompStream::Ptr stream = MakeStream();
    const Context context = MakeContext(stream);
    const auto write = [&]<class T>(const T& value) {
      EXPECT_TRUE(SUCCEEDED(QORSGSerializationSurrogateTemplate<T>::Stream(context, stream, value)));
    };
    // The order is that of the reader: header, method, first and second composite, parameters. The
    // stream is flushed before its bytes are taken.
    context->StreamHeaderInfo();
    write(method);
    write(CompositePtr(place));
    write(CompositePtr());
    write(Parameters{.values = {count, 0}});
    context->FlushStream();
    const Bytes bytes = GetBytes(stream);
    return {bytes.begin(), bytes.end()};
  }

  // Where the meshes of a result lie.
  std::vector<double> ReadResult(const char* name) const {
    const std::string bytes = results.Read(name);
    const QORCompStream::Ptr stream = MakeStream({bytes.begin(), bytes.end()});
    const Context context = MakeContext(stream);
    Rings rings;
    QORCompSerializationContext::Composites all;
    // Stops at the first step that fails. The rings are looked at only after FlushUnStream has
    // ended the reading.
    EXPECT_TRUE(
        SUCCEEDED(context->UnStreamHeaderInfo()) &&
        SUCCEEDED(QORSGSerializationSurrogateTemplate<Rings>::UnStream(context, stream.Get(), rings)) &&
        SUCCEEDED(context->FlushUnStream(all)))
        << name;
    std::vector<double> places;
    for (const auto& ring : rings) {
      EXPECT_EQ(static_cast<QORCompMesh&>(*ring->GetView(QORCompMesh::Trait())).GetIndexCount(), 3);
      places.push_back(
          static_cast<QORCompTransform&>(*ring->GetView(QORCompTransform::Trait())).GetPosition().x);
    }
    return places;
  }

  // Declared before the manager, as members are initialised in this order and its constructor
  // needs both paths.
  const TemporaryDirectory requests, results;
  const QORCompositeTPtr<QORSGClientManager> manager = new QORSGClientManagerDefaultImpl(
      QORUnicodeString(requests.Path("")), QORUnicodeString(results.Path("")));
};

}  // namespace

TEST_F(QORSGClientManagerTest, AnswersEachRequestWithPlacedMeshes) {
  // An empty directory is no failure.
  EXPECT_EQ(manager->ProcessClientJobs(), S_OK);
  requests.Write("one", MakeRequest(3, 1));
  requests.Write("two", MakeRequest(5, 2));
  // A request without triangles still gets a result file, with no rings in it.
  requests.Write("none", MakeRequest(1, 0));
  results.Write("one", "an older result");
  EXPECT_EQ(manager->ProcessClientJobs(), S_OK);
  EXPECT_TRUE(std::filesystem::is_empty(requests.Path("")));
  EXPECT_EQ(ReadResult("one"), std::vector<double>{6});
  EXPECT_EQ(ReadResult("two"), (std::vector<double>{10, 10}));
  EXPECT_TRUE(ReadResult("none").empty());
  // Nothing is left under the name with two underscores, an ending that the next test shows to be
  // passed over among requests.
  EXPECT_FALSE(std::filesystem::exists(results.Path("one__")));
}

TEST_F(QORSGClientManagerTest, LeavesWhatItCannotServe) {
  const std::string sound = MakeRequest(1, 1);
  // Left alone are a name of one letter, one that ends in two underscores, one with a path in it,
  // and a well-formed request for another method.
  std::vector<std::pair<std::string, std::string>> files = {
      {"x", sound}, {"unfinished__", sound}, {"..\\outside", sound}, {"other", MakeRequest(1, 1, "Other")}};
  // Cuts the request at 0, 7, 14 and so on, short of its full size, so reading breaks off at many
  // places.
  for (size_t size = 0; size < sound.size(); size += 7)
    files.emplace_back("cut" + std::to_string(size), sound.substr(0, size));
  for (const auto& [name, content] : files) requests.Write(name, content);
  EXPECT_EQ(manager->ProcessClientJobs(), S_OK);
  // The requests stay byte for byte, and they do not make the pass itself fail.
  for (const auto& [name, content] : files) EXPECT_EQ(requests.Read(name), content) << name;
  EXPECT_TRUE(std::filesystem::is_empty(results.Path("")));

  std::filesystem::remove_all(requests.Path(""));
  // A missing directory, unlike an empty one, is an error.
  EXPECT_EQ(manager->ProcessClientJobs(), E_FAIL);
}
