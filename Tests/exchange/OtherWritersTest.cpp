/*
 * Checks how QORStrovReader and the scenes opened from its streams handle node layouts that vary:
 * shared geometry, units, materials and visibility. Each test puts its own JSON sections around
 * one square, packs manifest and bytes into a stream, opens it, and then either inspects the
 * resulting reps or draws them on a Stage and reads pixels. The geometry is the same throughout,
 * so differences in outcome come from the nodes, materials, unit and repeat count that a test
 * supplies.
 */
#include <gmock/gmock.h>
#include <set>

#include "exchange/RoundTrip.h"
#include "mesh/QORVizVertexBuffer.h"
#include "reps/QOR3DLightSourceRep.h"
#include "support/Stage.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

// Manifest and bytes stay apart because the camera and light loaders take the manifest alone,
// while opening a scene needs both.
struct Package {
  Scene Open(std::string* printed = nullptr) const { return FromStream(StreamOf(manifest, bytes), printed); }

  std::string manifest, bytes;
};

// A unit square whose two triangles are repeated, in a scene of these records.
Package SquareIn(const std::string& sections, const char* unit = "mm", size_t repeats = 1) {
  // With normals.
  const float corners[] = {0, 0, 0, 0, 0, 1, 1, 0, 0, 0, 0, 1, 1, 1, 0, 0, 0, 1, 0, 1, 0, 0, 0, 1};
  // Four vertices of six floats make 96 bytes, the figure written into the manifest as the first
  // buffer's length and the second's offset; all three must change together.
  std::string bytes(reinterpret_cast<const char*>(corners), sizeof corners);
  // The explicit length is needed because the indices contain zero bytes, at which a plain C
  // string would end.
  for (size_t i = 0; i < repeats; ++i) bytes.append("\0\1\2\0\2\3", 6);
  // An index takes one byte, so count serves both as the index buffer's byteLength and as the
  // drawing group's count: 50000 repeats give 300000 for each.
  const std::string size = std::to_string(bytes.size()), count = std::to_string(6 * repeats);
  // The caller's sections follow a comma and precede the closing brace, so they must be non-empty
  // and carry no trailing comma.
  return {std::string(R"({"header": {"version": 3.2, "unit": ")") + unit + R"("}, "root": 0,
    "binaries": [{"uri": "b", "byteLength": )" +
              size + R"(}],
    "buffers": [{"binary": 0, "byteOffset": 0, "byteLength": 96},
                {"binary": 0, "byteOffset": 96, "byteLength": )" +
              count + R"(, "format": "UNSIGNED_BYTE"}],
    "vertexLayouts": [[[{"attribute": "POSITION", "format": "FLOAT", "dimension": 3},
                         {"attribute": "NORMAL", "format": "FLOAT", "dimension": 3}]]],
    "geometries": [{"vertexLayout": 0, "vertexBuffers": [0], "indexBuffer": 1, "drawingGroups":
      [{"start": 0, "count": )" +
              count + R"(, "mode": "TRIANGLES", "geometricType": "FACE", "graphicAttributes": 0}]}],)" +
              sections + "}",
          bytes};
}

TEST(StrovOfOthers, NodesShareTheGeometryThatTheyName) {
  constexpr int Count = 200;  // copies would take many times what may be allocated for the package
  std::string children, meshes;
  for (int i = 1; i <= Count; ++i) {
    children += (i > 1 ? "," : "") + std::to_string(i);
    // Materials alternate between 0 and 1 and each mesh is shifted by i along x, so the nodes
    // differ in everything except the geometry they name.
    meshes += R"(, {"type": "Mesh3D", "geometries": [0], "material": )" + std::to_string(i % 2) +
              R"(, "matrix": [1,0,0,0, 0,1,0,0, 0,0,1,0, )" + std::to_string(i) + ",0,0,1]}";
  }
  std::string printed;
  const Scene scene =
      SquareIn(
          R"("materials": [{"type": "Phong"}, {"type": "Phong"}], "nodes": [{"type": "Node3D", "children": [)" +
              children + "]}" + meshes + "]",
          "mm", 50000)
          .Open(&printed);
  EXPECT_THAT(printed, testing::Not(testing::HasSubstr("left out")));
  const auto bodies = Leaves<QORSurfacicRep>(*scene);
  // Must stop the test on a mismatch, since the lines below index bodies[0] and bodies[1].
  ASSERT_EQ(bodies.size(), Count);
  for (const QORSurfacicRep* const body : bodies) EXPECT_EQ(body->GeomFace(0), bodies[0]->GeomFace(0));
  EXPECT_EQ(std::set(bodies.begin(), bodies.end()).size(), Count);  // each can be hidden by itself

  // Each body is edited, and gets texture coordinates, by itself.
  EXPECT_EQ(bodies[1]->SetEditMode(1), S_OK);
  EXPECT_NE(bodies[1]->GeomFace(0), bodies[0]->GeomFace(0));
  // Editing must keep the square's four vertices as they were, not one per index, although the
  // triangles are repeated 50000 times.
  EXPECT_EQ(bodies[1]->GeomFace(0)->GetVertexBuffer()->GetNumberOfVertices(), 4u);
  EXPECT_EQ(bodies[1]->GeomFace(0)->GetNVert(), bodies[0]->GeomFace(0)->GetNVert());
}

TEST(StrovOfOthers, MetresAreMetresWhateverTheRootIs) {
  // A quarter turn about z: it changes neither area nor z coordinates, so the same expectations
  // hold for all three roots.
  const char turned[] = R"("matrix": [0,1,0,0, -1,0,0,0, 0,0,1,0, 0,0,0,1])";
  const std::string views = R"(, "activeRenderFrame": 0, "renderFrames": [{"camera": 1}],
    "cameras": [{"type": "perspective"},
                {"type": "perspective", "focusDistance": 8, "matrix": [1,0,0,0, 0,1,0,0, 0,0,1,0, 3,0.5,10,1]}],
    "lights": [{"type": "sphere", "radius": 2}],
    "lightInstances": [{"light": 0, "matrix": [1,0,0,0, 0,1,0,0, 0,0,1,0, 1,2,3,1]}])";
  // The root is in turn a plain group, a turned group and the turned mesh itself, so the scaling
  // to millimetres may not depend on the root being an untransformed group.
  for (const std::string& nodes :
       {std::string(R"({"type": "Node3D", "children": [1]}, {"type": "Mesh3D", "geometries": [0]})"),
        std::string(R"({"type": "Node3D", "children": [1], )") + turned +
            R"(}, {"type": "Mesh3D", "geometries": [0]})",
        std::string(R"({"type": "Mesh3D", "geometries": [0], )") + turned + "}"}) {
    const Package package = SquareIn(R"("nodes": [)" + nodes + "]" + views, "m");
    const std::string stream = StreamOf(package.manifest, package.bytes);
    QORRep* root = nullptr;
    QORVisAmbiance* ambiance = nullptr;
    QOR3DViewpoint* seen = nullptr;
    std::vector<QOR3DViewpoint*> cameras;
    std::vector<QOR3DLightSourceRep*> lights;
    {
      const Printed quiet;
      QORStrovReader().Open(stream.data(), stream.size(), root, ambiance, seen);
      QORStrovReader().LoadCamera(cameras, QORUnicodeString(package.manifest.c_str()));
      QORStrovReader().LoadLight(lights, QORUnicodeString(package.manifest.c_str()));
    }
    const Scene scene(root);
    // One square metre is 1000 x 1000 = 1e6 square millimetres.
    EXPECT_NEAR(Measure(scene).area, 1e6, 1);
    ASSERT_TRUE(seen && cameras.size() == 2 && lights.size() == 1);
    // The active render frame names camera 1, so the viewpoint from Open must agree with the
    // second one from LoadCamera: z 10 becomes 10000 and focus 8 becomes 8000.
    for (const QOR3DViewpoint* const camera : {seen, cameras[1]}) {
      EXPECT_EQ(camera->GetEyePosition().z, 10000);
      EXPECT_EQ(camera->GetFocusDistance(), 8000);
    }
    EXPECT_EQ(cameras[0]->GetFocusDistance(), 10000) << "the usual one";
    // The one in the scene lies below the root, which scales it.
    for (const auto& [light, unit] :
         {std::pair(lights[0], 1000.f), {Leaves<QOR3DLightSourceRep>(*scene).at(0), 1.f}}) {
      QORMathPointf place;
      QORMathDirectionf way;
      float radius;
      light->GetLocationParameters(place, way);
      light->GetSphereAreaSize(radius);
      EXPECT_EQ(place.z, 3 * unit);
      EXPECT_EQ(radius, 2 * unit);
    }
    // The viewpoints and the separately loaded light are not part of the scene, so they are given
    // up by hand here.
    seen->Release();
    for (QOR3DViewpoint* const camera : cameras) camera->Release();
    lights[0]->Destroy();
  }
}

TEST(StrovOfOthers, ASharedPartHasItsOwnMaterialWhereNoneIsAbove) {
  // Both orders are tried so that whichever parent comes first can't leave its material on the
  // part they share.
  for (const char* const order : {"1, 2", "2, 1"}) {
    Scene scene = SquareIn(std::string(R"("materials": [{"type": "Phong", "color": [1, 1, 1]},
        {"type": "Phong", "color": [1, 0, 0]}, {"type": "Phong", "color": [0, 1, 0]}],
      "nodes": [{"type": "Node3D", "children": [)") +
                           order + R"(]},
        {"type": "Node3D", "children": [3], "material": 1, "matrix": [1,0,0,0, 0,1,0,0, 0,0,1,0, -1.5,0,0,1]},
        {"type": "Node3D", "children": [3], "matrix": [1,0,0,0, 0,1,0,0, 0,0,1,0, 0.5,0,0,1]},
        {"type": "Mesh3D", "geometries": [0], "material": 2}])")
                      .Open();
    Stage stage;
    // release() detaches the root from scene before the stage receives it.
    stage.Add(static_cast<QOR3DRep*>(scene.release()));
    stage.GetSupport().SetViewMode(QORViewMaterials, 1);
    stage.Draw();
    const uint32_t left = stage.At(50, 50), right = stage.At(150, 50);
    // Red is the top byte and green the next. The left parent's red material must win over the
    // mesh's own green; on the right no parent has one, so green must show.
    EXPECT_GT(left >> 24, left >> 16 & 0xFF) << order;
    EXPECT_GT(right >> 16 & 0xFF, right >> 24) << order;
  }
}

TEST(StrovOfOthers, OnlyWhatIsSaidToBeInvisibleIsHidden) {
  // The first element is spelled as a std::pair to fix the list's type, which the bare braces
  // after it can't do.
  for (const auto& [visible, isSeen] :
       {std::pair(R"(, "visible": false)", false), {"", true}, {R"(, "visible": true)", true}})
    for (const char* const node : {"", R"(, "material": 0)"}) {
      Scene scene = SquareIn(std::string(R"("materials": [{"type": "MeshBasic", "color": [1, 0, 0])") +
                             visible + R"(}], "nodes": [{"type": "Mesh3D", "geometries": [0])" + node + "}]")
                        .Open();
      Stage stage;
      stage.Add(static_cast<QOR3DRep*>(scene.release()));
      stage.Draw();
      // 0xFF is opaque black, what the pixel holds when nothing is drawn there; the red square
      // would set the top byte.
      EXPECT_EQ(stage.At(125, 50) != 0xFF, isSeen) << visible << node;
    }
}

}  // namespace
