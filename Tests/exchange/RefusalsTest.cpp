/*
 * Makes calls that the libraries must refuse and checks that each one fails and leaves exactly one
 * report. A table pairs the wanted words with a closure that makes the call, and the loop at the
 * end runs the rows in order, each under a capture of its own. The rows share the model, reps,
 * image, material and support built before the table, and some rows change them, so a row may meet
 * what an earlier one left behind.
 */
#include <functional>
#include <gmock/gmock.h>

#include "Image/QORPixelImage.h"
#include "System/QORHolder.h"
#include "System/QORString.h"
#include "ambiance/QORVisAmbiance.h"
#include "exchange/QORStrovReader.h"
#include "materials/VisMaterial.h"
#include "materials/VisMaterialFactory.h"
#include "primitives/QOR3DFaceGP.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QOR3DCustomRep.h"
#include "reps/VisPrimitiveGroupBuilder.h"
#include "scenegraph/QORSGReadWriteTransaction.h"
#include "scenegraph/QORSceneGraph.h"
#include "scenegraph/QORSceneGraphIndex.h"
#include "support/QORSupport.h"
#include "support/ReportCapture.h"
#include "support/TemporaryDirectory.h"
#include "support/l_QORSupport.h"
#include "textures/VisTextureFactory.h"

namespace {

// Whoever is refused hears why, once, with the name of what was refused.
TEST(Refusals, AreTold) {
  // These files exist and bear fitting extensions, so their rows are refused for what is inside
  // them. The names with "none" or the folder "no" are never written and stand for missing files
  // and folders.
  const TemporaryDirectory folder;
  folder.Write("text.gml", "no XML");
  folder.Write("other.gml", "<html><body/></html>");
  folder.Write("text.png", "no picture");
  folder.Write("text.zip", "no package");
  const auto path = [&](const char* name) { return folder.Path(name); };

  QORSceneGraph model;
  const QORHolder<QOR3DBagRep> root(QOR3DBagRep::CreateRep());
  QOR3DBagRep* const child = QOR3DBagRep::CreateRep();
  model.AttachTo(root.get());
  root->AddChild(child);
  const auto import = [&](const char* name) { return FAILED(model.ImportFromFile(path(name).c_str())); };
  const auto picture = [&](const char* name) { return !QORPixelImage::CreateFromFile(path(name).c_str()); };
  // Runs one call in a transaction of its own. The result is kept before the transaction is
  // closed, so closing happens after a failure too and can't hide it.
  const auto edit = [&](auto call) {
    QORSGReadWriteTransaction* transaction = nullptr;
    model.CreateReadWriteTransaction(transaction);
    const bool fails = FAILED(call(*transaction));
    model.CloseTransaction(transaction);
    return fails;
  };
  const QORHolder<QORPixelImage> image(new QORPixelImage(2, 2, RGB));
  QOR3DCustomRep* const leaf = QOR3DCustomRep::CreateRep();
  const VisMaterialFactory materials;
  const QORHolder<VisMaterial> material(materials.CreateMaterial(materials.GetKVPBRModel_Latest()));
  const QORHolder<QORSupport> support(new QORSupport(10, 10, nullptr));

  // Both texts are sought as parts of the report's text and detail, joined by a space. An empty
  // name is part of every string, so those rows check the reason alone. The closure returns true
  // when the call was refused.
  const struct {
    const char* reason;
    const char* name;
    std::function<bool()> fails;
  } cases[] = {
      {"missing or not a file", "none.gml", [&] { return import("none.gml"); }},
      {"no city model", "text.gml", [&] { return import("text.gml"); }},
      {"no city model", "other.gml", [&] { return import("other.gml"); }},
      {"unsupported extension", "text.zip", [&] { return import("text.zip"); }},
      {"no format to export to", "a.stl", [&] { return FAILED(model.ExportToFile("a.stl")); }},
      {"can't be read", "\"\"", [&] { return FAILED(model.LoadFromQMV("")); }},
      {"can't be read", "none.png", [&] { return picture("none.png"); }},
      {"no picture", "text.png", [&] { return picture("text.png"); }},
      {"no picture", "text.png",
       [&] { return !VisTextureFactory::CreateTextureFromFile(path("text.png").c_str(), true, true); }},
      {"in this format", "a.gif", [&] { return image->WriteToFile("GIF", path("a.gif").c_str()) != 0; }},
      {"can't be written", "no/a.png",
       [&] { return image->WriteToFile("PNG", path("no/a.png").c_str()) != 0; }},
      {"no exchange package", "text.zip",
       [&] {
         QORRep* rep = nullptr;
         return !QORStrovReader().Open(path("text.zip").c_str(), rep);
       }},
      {"no exchange package", "in memory",
       [&] {
         QORRep* rep = nullptr;
         return !QORStrovReader().Open("text", 4, rep);
       }},
      {"can't be read", "none.zip",
       [&] {
         std::vector<QOR3DViewpoint*> cameras;
         return !QORStrovReader().LoadCamera(path("none.zip").c_str(), cameras);
       }},
      {"only once", "QOR3DBagRep", [&] { return FAILED(root->AddChild(child)); }},
      {"below itself", "QOR3DBagRep", [&] { return FAILED(child->AddChild(root.get())); }},
      {"under itself", "",
       [&] { return edit([&](auto& e) { return e.AppendChildRep(root.get(), child); }); }},
      {"no 3D bag", "QOR3DCustomRep",
       [&] {
         // The leaf has to be in the scene before it is named as a parent. The comma passes on the
         // result of Commit alone, so the refusal must show there, whatever AppendChildRep
         // returned.
         root->AddChild(leaf);
         QOR3DBagRep* const refused = QOR3DBagRep::CreateRep();
         const bool fails = edit([&](auto& e) { return e.AppendChildRep(refused, leaf), e.Commit(); });
         // No parent took the bag, so the row that made it destroys it.
         refused->Destroy();
         return fails;
       }},
      {"stays with the part", "bolt",
       [&] {
         // The second entry under the same name must not displace the first: the name still leads
         // to the child.
         model.GetIndex()->AddRepToIndex(child, "bolt");
         model.GetIndex()->AddRepToIndex(root.get(), "bolt");
         return model.GetIndex()->GetRep("bolt") == child;
       }},
      {"no primitive", "", [&] { return FAILED(leaf->AddGP(nullptr, {})); }},
      {"no parameter", "",
       [&] { return FAILED(material->SetParameterValue1f(material->GetParameterIndex("colour"), 1)); }},
      {"another type or number", "albedo",
       [&] { return FAILED(material->SetParameterValue1f(material->GetParameterIndex("albedo"), 1)); }},
      {"another type than floats", "",
       [&] {
         VisPrimitiveGroupBuilder builder;
         const double points[9] = {};
         builder.AddComponent(VisVertexComponent_Position, builder.MakeBuffer(points), 3, 3,
                              VisDataType_Double);
         return !builder.CreateRep(VisDrawType_Triangles);
       }},
      {"offsets into the floats", "",
       [&] {
         const float corners[9] = {0, 0, 0, 1, 0, 0, 0, 1, 0}, normal[3] = {0, 0, 1};
         // Strips count in floats, so these three corners would be 0, 3 and 6. The plain vertex
         // numbers 0, 1 and 2 are what is refused.
         const int strip[] = {0, 1, 2}, length = 3;
         // A constructor returns nothing, so the row says true and leaves the check to the report.
         QORHolder<QOR3DFaceGP>(new QOR3DFaceGP(corners, 9, normal, 3, {}, 0, strip, 1, &length, {}, 0, {},
                                                {}, 0, QORCopyArrays, {}, {}));
         return true;
       }},
      {"six planes", "",
       [&] {
         float planes[21] = {};
         support->AddClippingPlane(7, planes, planes, 0);
         return true;
       }},
      {"can't be read", "no/sky.hdr",
       [&] {
         // This image hides the pixel image of the same name outside the closure.
         QORVisAmbiance::Image image;
         image = QORString(path("no/sky.hdr"));
         image.LoadIVisTexture();
         return !image.GetTexture();
       }},
      {"No environment", "whitereview",
       [&] {
         support->SetInfiniteEnvironment("whitereview");
         return true;
       }},
      {"No style", "pencil",
       [&] {
         support->GetLetter().SetStyle("pencil");
         return true;
       }},
  };
  for (const auto& [reason, name, fails] : cases) {
    SCOPED_TRACE(std::string(reason) + " " + name);
    // A new capture for each row keeps the reports of one call from being counted for the next.
    ReportCapture capture;
    EXPECT_TRUE(fails());
    const std::vector<ReportCapture::Entry> reports = capture.Take();
    // An assertion, since the next line reads the first report. If it fails, the rows that follow
    // are not run.
    ASSERT_EQ(reports.size(), 1u);
    const std::string report = reports[0].text + " " + reports[0].detail;
    EXPECT_THAT(report, testing::HasSubstr(reason));
    EXPECT_THAT(report, testing::HasSubstr(name));
  }
}

}  // namespace
