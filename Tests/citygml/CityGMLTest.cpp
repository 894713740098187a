/*
 * Writes small CityGML files into a temporary folder, imports them into a scene graph and checks
 * the result: faces, areas, places, names, colors and pictures. Many cases start from one house
 * text, of which they keep the head, swap a part or cut off the end, and give it to Import of the
 * fixture; Find then looks a rep up by its gml:id. Measures walks the imported tree and sums it
 * up, so that a test compares totals and not single triangles. The imports of one test go into the
 * same graph, which is how a test sees what a refused file leaves in place.
 */
#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <sstream>
#include <thread>

#include "Image/QORPixelImage.h"
#include "geometry/QOR4x4Matrix.h"
#include "materials/QORGraphicMaterial.h"
#include "picking/PickSupport.h"
#include "primitives/QOR3DFaceGP.h"
#include "reps/QOR3DBagRep.h"
#include "scenegraph/QORSceneGraph.h"
#include "scenegraph/QORSceneGraphImpl.h"
#include "scenegraph/QORSceneGraphIndex.h"
#include "scenegraph/QORSceneGraphIndexImpl.h"
#include "scenegraph/QORSceneGraphMetaDataManager.h"
#include "scenegraph/QORSceneGraphMetaDataManagerImpl.h"
#include "support/ReportCapture.h"
#include "support/Stage.h"
#include "support/TemporaryDirectory.h"
#include "textures/QORTexturePixelImage.h"

namespace {

// Corners go through the matrices above them before they widen the box, so the box is in world
// coordinates. Areas are taken before that, in the coordinates of the face, and so are world areas
// only while no matrix scales.
struct Measures {
  // Goes down from a rep to its faces. The matrix is passed by value, so what a bag adds to it
  // reaches its own children but not the bags beside it.
  void Add(QORRep& rep, QOR4x4Matrix place = {}) {
    if (auto* const bag = dynamic_cast<QOR3DBagRep*>(&rep)) {
      // A bag without a matrix gives null and leaves the place as its parent had it.
      if (const QOR4x4Matrix* const matrix = bag->GetMatrix()) place = *matrix * place;
      for (QORRep* const child : *bag->GetChildren()) Add(*child, place);
      return;
    }
    // What is not a bag must be a QOR3DCustomRep that holds QOR3DFaceGP primitives: neither this
    // cast nor the one in the loop is checked at run time.
    auto& faces = static_cast<QOR3DCustomRep&>(rep);
    for (int i = 0; i < faces.GetGPSize(); ++i)
      Add(static_cast<QOR3DFaceGP&>(*faces.GetGP(i)), faces.GetBoundingElement(), place);
  }

  // Adds one face. Only its loose triangles and its first fan are summed; the strips are fetched
  // because the call returns them along with the rest.
  void Add(const QOR3DFaceGP& face, const QOR3DBoundingSphere& sphere, const QOR4x4Matrix& place) {
    int allocated, floats, normalFloats, triangleCount, stripCount, fanCount;
    const float *points, *normal;
    const int *triangles, *strips, *stripLengths, *fans, *fanLengths;
    face.GetReadOnly(&allocated, &points, &floats, &normal, &normalFloats, &triangles, &triangleCount,
                     &strips, &stripCount, &stripLengths, &fans, &fanCount, &fanLengths);
    // Indices count floats and not corners: the second corner starts at 3, the third at 6. That is
    // also why the loop over the points goes in steps of three.
    const auto at = [&](int i) { return QORMathPoint(points[i], points[i + 1], points[i + 2]); };
    // Signed, so that a triangle that is turned over counts against the others; unsigned, so that it counts
    // twice.
    const auto add = [&](int a, int b, int c) {
      // The cross product is twice as long as the triangle is large. For the corners 0 0 0, 4 0 0
      // and 4 0 3 it is 0 -12 0, so the area is 6; the signed area is 6 with the normal 0 -1 0,
      // and -6 with the opposite one.
      const QORMathVector twice = (at(b) - at(a)) ^ (at(c) - at(a));
      area += twice.Norm() / 2;
      signedArea += twice * QORMathVector(normal[0], normal[1], normal[2]) / 2;
    };
    for (int i = 0; i < triangleCount; ++i) add(triangles[3 * i], triangles[3 * i + 1], triangles[3 * i + 2]);
    // A fan of n corners gives n - 2 triangles around its first corner. The count is tested first,
    // so that no length is read where there is no fan.
    for (int i = 2; fanCount && i < fanLengths[0]; ++i) add(fans[0], fans[i - 1], fans[i]);
    for (int i = 0; i < floats; i += 3) {
      const QORMathPointf centre = sphere.GetCenter();
      // The sphere belongs to the rep, so it is compared with the corners before they are placed.
      // The thousandth allows for rounding.
      EXPECT_LE((at(i) - QORMathPoint(centre.x, centre.y, centre.z)).Norm(), sphere.GetRadius() + 1e-3);
      const QORMathPoint world = place * at(i);
      for (int k = 0; k < 3; ++k)
        box[k] = std::min(box[k], world[k]), box[3 + k] = std::max(box[3 + k], world[k]);
    }
    ++faceCount;
  }

  int faceCount = 0;
  double area = 0, signedArea = 0;
  // The lowest x, y and z, then the highest. The start is inside out, so that the first corner
  // sets both ends.
  double box[6] = {1e30, 1e30, 1e30, -1e30, -1e30, -1e30};
};

// A floor of the shape of an L, whose first corner is next to the reflex one, which stands twice, with a
// hole; and two walls.
constexpr const char* House = R"(<?xml version="1.0"?>
<CityModel xmlns="http://www.opengis.net/citygml/2.0" xmlns:gml="http://www.opengis.net/gml"
 xmlns:b="http://www.opengis.net/citygml/building/2.0" xmlns:app="http://www.opengis.net/citygml/appearance/2.0">
<cityObjectMember><b:Building gml:id="house"><b:measuredHeight gml:id="height">3</b:measuredHeight>
 <b:GroundSurface gml:id="ground"><gml:Polygon/><gml:Polygon>
  <gml:exterior><gml:LinearRing><gml:posList>500004 5400001 0  500001 5400001 0	500001 5400001 0 500001 5400004 0
   500000 5400004 0 500000 5400000 0 +500004 5400000 0 500004 5400001 0</gml:posList></gml:LinearRing></gml:exterior>
  <gml:interior><gml:LinearRing><gml:posList>0 0 0 1 0 0 1 1 0 0 0 0</gml:posList></gml:LinearRing></gml:interior>
 </gml:Polygon></b:GroundSurface>
 <b:WallSurface gml:id="walls">
  <gml:Polygon gml:id="south"><gml:exterior><gml:LinearRing><gml:pos>500000 5400000 0</gml:pos>
   <gml:pos>500004 5400000 0</gml:pos><gml:pos>500004 5400000 3</gml:pos><gml:pos>500000 5400000 0</gml:pos>
  </gml:LinearRing></gml:exterior></gml:Polygon>
  <gml:Polygon gml:id="nan"><gml:posList>0 0 0 1 0 0 nan 1 0 0 0 0</gml:posList></gml:Polygon>
  <gml:Polygon gml:id="west"><gml:posList>500000 5400000 0 500000 5400000 3 500000 5400004 3 500000 5400004 0
   500000 5400000 0</gml:posList></gml:Polygon>
  <app:Appearance><app:X3DMaterial><app:diffuseColor>1 0.5 0.25</app:diffuseColor></app:X3DMaterial>
   <app:ParameterizedTexture><app:imageURI>PICTURE</app:imageURI>
    <app:target uri="#south"><app:textureCoordinates>0 0 1 0 1 0.75 0 0</app:textureCoordinates></app:target>
    <app:target uri="#west"><app:textureCoordinates>1 1</app:textureCoordinates></app:target>
   </app:ParameterizedTexture></app:Appearance>
 </b:WallSurface>
</b:Building></cityObjectMember></CityModel>)";

// The graph is a reference into the scene and members are built in the order of their declaration,
// so the scene has to stay above it.
class CityGML : public testing::Test {
 protected:
  // Puts a picture's name where the text says PICTURE, if it does, and imports the text. Folder
  // and file are the same on each call: creating a folder that exists is no error, and the new
  // text replaces the former.
  HRESULT Import(std::string text, const std::string& picture = "wall.png") {
    if (const size_t at = text.find("PICTURE"); at != text.npos) text.replace(at, 7, picture);
    std::filesystem::create_directory(folder.Path("city"));
    // The ending is in capitals here and in small letters in other tests, so both spellings have
    // to be accepted.
    folder.Write("city/house.GML", text);
    return graph.ImportFromFile(folder.Path("city/house.GML").c_str());
  }
  // Gives null for an id that the index doesn't have, which the tests use to check that something
  // is absent. The cast is unchecked, so the id has to belong to a 3D rep.
  QOR3DRep* Find(const char* id) { return static_cast<QOR3DRep*>(graph.GetIndex()->GetImpl()->GetRep(id)); }

  TemporaryDirectory folder;
  QORSceneGraph scene;
  QORSceneGraphImpl& graph = *scene.GetImpl();
};

TEST_F(CityGML, AHouseHasItsFacesNamesAndLooks) {
  ASSERT_EQ(Import(House), S_OK);
  Measures measures;
  measures.Add(*graph.GetRootRep());
  // The floor, the south wall and the west wall. The empty polygon and the one with "nan" among
  // its numbers give no face, and don't make the import fail.
  EXPECT_EQ(measures.faceCount, 3);
  // The L is 4 x 1 and 1 x 3, the south wall is half of 4 x 3, and the west wall is 4 x 3. The
  // hole lies near the origin, far outside the floor, and so takes nothing away.
  EXPECT_DOUBLE_EQ(measures.area, 7 + 6 + 12);
  // A plain fan from the first corner of the L would have triangles of -4.5, 1.5, 8 and 2. Their
  // signed sum is still 7, but the unsigned one is 16, so it takes both checks to notice it.
  EXPECT_DOUBLE_EQ(measures.signedArea, measures.area);
  EXPECT_EQ(std::vector(measures.box, measures.box + 6),
            (std::vector<double>{500000, 5400000, 0, 500004, 5400004, 3}));

  QORUnicodeString tag;
  // The tag is the element's name without its prefix: b:Building gives "Building".
  graph.GetMetadataManager()->GetImpl()->GetData(Find("house"), "CityGmlTag", tag);
  EXPECT_TRUE(tag == "Building");
  // An id alone doesn't make an entry in the index: the measured height has no shape, and the
  // south wall shares a rep that goes by another id.
  EXPECT_FALSE(Find("height") || Find("south"));
  float red, green, blue;
  Find("walls")->GetGraphicMaterial()->GetColor(QORDiffuseColor, red, green, blue);
  EXPECT_EQ(green, 0.5f);
  EXPECT_TRUE(Find("walls")->GetGraphicMaterial()->GetMaterialPropertiesActivation());

  // This rep holds the faces of both walls, with west at 0 and south at 1, the reverse of their
  // order in the file.
  const auto& walls = static_cast<QOR3DCustomRep&>(*Find("west"));
  const float* coordinates;
  int dimension;
  static_cast<QOR3DFaceGP*>(walls.GetGP(1))->GetTextureCoordinatesReadOnly(&coordinates, &dimension);
  // The second coordinate of the third corner, from the pair "1 0.75" in the list for the south
  // wall.
  EXPECT_EQ(coordinates[2 * dimension + 1], 0.75f);
  static_cast<QOR3DFaceGP*>(walls.GetGP(0))->GetTextureCoordinatesReadOnly(&coordinates, &dimension);
  // Four corners need four pairs and the list has one, so the face gets NaN as its coordinates.
  EXPECT_TRUE(std::isnan(coordinates[0])) << "a list that is too short is not applied";
}

// A shape that the file has once: three corners of a tree, from 2 to 4 along x, and 6 high.
TEST_F(CityGML, TreesStandAtTheirPlaces) {
  // The matrix is written row by row; a caller gives the first two rows and the last two are
  // fixed. The geometry is put inside a start tag that is still open, so it has to close that tag
  // itself, as a link or with the shape as content.
  const auto tree = [](const std::string& id, const std::string& matrix, const std::string& geometry,
                       const std::string& place) {
    return "<v:Tree xmlns:v=\"v\" gml:id=\"" + id + "\"><ImplicitGeometry><transformationMatrix>" + matrix +
           " 0 0 1 0 0 0 0 1</transformationMatrix><relativeGMLGeometry " + geometry +
           "<referencePoint><gml:Point><gml:pos>" + place +
           "</gml:pos></gml:Point></referencePoint></ImplicitGeometry></v:Tree>";
  };
  const auto linkTo = [](const std::string& shape) {
    return "xmlns:x=\"http://www.w3.org/1999/xlink\" x:href=\"#" + shape + "\"/>";
  };
  const std::string corners = "<gml:posList>2 0 0 4 0 0 4 0 6 2 0 0</gml:posList>",
                    straight = "1 0 0 0 0 1 0 0", turned = "0 -1 0 0 1 0 0 0", house = House;
  const size_t start = house.find("<cityObjectMember>"), end = house.find("</CityModel>");
  // Builds a file from the head of the house and the given members, and returns the result with
  // the reports made during that one import.
  const auto import = [&](const std::string& before, const std::string& after) {
    ReportCapture reports;
    const HRESULT result = Import(house.substr(0, start) + before + after + "</CityModel>");
    return std::pair(result, reports.Take());
  };
  // The turned tree comes first and links to a shape that only the later, straight tree contains,
  // so links have to be resolved after the whole file is read.
  const auto [result, reports] =
      import(tree("turned", turned, linkTo("shape"), "500010 5400020 1") + house.substr(start, end - start),
             tree("straight", straight,
                  "><gml:MultiSurface gml:id=\"shape\"><gml:Polygon>" + corners +
                      "</gml:Polygon></gml:MultiSurface></relativeGMLGeometry>",
                  "500030 5400000 0") +
                 tree("lost", straight, linkTo("nothing"), "0 0 0") + "<gml:Triangle>" + corners +
                 "</gml:Triangle><gml:MultiSurface srsDimension=\"2\"><gml:Polygon>" + corners +
                 "</gml:Polygon></gml:MultiSurface>");
  ASSERT_EQ(result, S_OK);
  Measures measures;
  measures.Add(*graph.GetRootRep());
  // The turned tree maps x to y, so its corner 4 0 6 becomes 0 4 6 and, from 500010 5400020 1,
  // reaches y 5400024 and z 7. The straight one reaches x 500030 + 4. The low ends come from the
  // house.
  EXPECT_EQ(std::vector(measures.box, measures.box + 6),
            (std::vector<double>{500000, 5400000, 0, 500034, 5400024, 7}));
  ASSERT_TRUE(Find("turned") && Find("straight"));
  // Both trees hold the same rep and not two equal ones, so a shape used many times is kept once.
  EXPECT_EQ((*Find("turned")->GetChildren())[0], (*Find("straight")->GetChildren())[0]);
  EXPECT_FALSE(Find("lost"));
  ASSERT_FALSE(reports.empty());
  // The counts are of what was left out: the tree with the dead link, the lone triangle, and three
  // polygons, namely the empty one and the "nan" one of the house and the one with two dimensions.
  EXPECT_EQ(reports.back().detail.substr(0, reports.back().detail.find(':')),
            "1 ImplicitGeometry, 3 Polygon, 1 Triangle");

  QORRep* const former = Find("house");
  // The triangle gives no face, so this file has geometry but nothing to show for it. That is a
  // failure, unlike a file that has no geometry at all.
  EXPECT_EQ(import("<gml:Triangle>" + corners + "</gml:Triangle>", "").first, E_FAIL);
  EXPECT_EQ(Find("house"), former) << "a file without a face takes no place";
  EXPECT_EQ(import("", "").first, S_OK) << "but a city may be empty";
}

TEST_F(CityGML, DegreesKeepTheirDigits) {
  const std::string house = House;
  ASSERT_EQ(Import(house.substr(0, house.find("<cityObjectMember>")) +
                   "<gml:Polygon><gml:posList>35.681236 139.767125 3 35.681308 139.767125 3 "
                   "35.681308 139.767235 3 35.681236 139.767125 3</gml:posList></gml:Polygon></CityModel>"),
            S_OK);
  Measures measures;
  measures.Add(*graph.GetRootRep());
  EXPECT_NEAR(measures.box[3], 35.681308, 1e-10);
  EXPECT_NEAR(measures.box[4], 139.767235, 1e-10);
}

TEST_F(CityGML, EachPartWearsItsOwnLook) {
  std::filesystem::create_directory(folder.Path("city"));
  // The picture is plain blue and has to exist before the import that looks for it, hence the
  // folder is made here and not left to Import.
  const QORHolder<QORPixelImage> picture(new QORPixelImage(4, 4, RGB));
  for (int i = 0; i < 48; ++i) picture->GetPixelsToModify()[i] = i % 3 == 2 ? 255 : 0;
  picture->WriteToFile("PNG", folder.Path("city/wall.png").c_str());
  // The stage shows 50 pixels to a unit with x = 0 at pixel 100: place 0 spans -1.8 to -1.2, which
  // is pixels 10 to 40, and each further place is 50 pixels to the right.
  const auto square = [](const char* id, int place) {  // pixels 10 to 40 of so many
    const std::string left = std::to_string(place - 1.8), right = std::to_string(place - 1.2);
    return std::string("<gml:Polygon gml:id=\"") + id + "\"><gml:posList>" + left + " -0.5 0 " + right +
           " -0.5 0 " + right + " 0.5 0 " + left + " 0.5 0 " + left + " -0.5 0</gml:posList></gml:Polygon>";
  };
  const std::string house = House, head = house.substr(0, house.find("<cityObjectMember>"));
  const auto paint = [](const char* color) {
    return std::string("<app:Appearance><app:X3DMaterial><app:diffuseColor>") + color +
           "</app:diffuseColor></app:X3DMaterial></app:Appearance>";
  };
  // The roof has its own color inside a building that has another, and the second building has a
  // picture that targets only one of its two squares.
  ASSERT_EQ(Import(head + "<b:Building>" + paint("0 1 0") + square("a", 0) + "<b:RoofSurface>" +
                   paint("1 0 0") + square("b", 1) + "</b:RoofSurface></b:Building><b:Building>" +
                   "<app:Appearance><app:ParameterizedTexture><app:imageURI>wall.png</app:imageURI>" +
                   "<app:target uri=\"#d\"><app:textureCoordinates>0 0 1 0 1 1 0 1</app:textureCoordinates>" +
                   "</app:target></app:ParameterizedTexture></app:Appearance>" + square("c", 2) +
                   square("d", 3) + "</b:Building></CityModel>"),
            S_OK);
  QORRep* const root = graph.GetRootRep();
  Stage stage;
  stage.Add(static_cast<QOR3DRep*>(root));
  stage.GetSupport().SetViewMode(QORViewMaterials, 1);
  stage.Draw();
  // A pixel is red, green, blue and alpha from the highest byte down, so the shifts are 24, 16 and
  // 8. The color has to lead both others by more than 30, which leaves room for shading.
  const auto isMostly = [&](int x, int shift) {
    const uint32_t pixel = stage.At(x, 75);
    int others = 0;
    for (const int other : {8, 16, 24})
      if (other != shift) others = std::max<int>(others, pixel >> other & 0xFF);
    return static_cast<int>(pixel >> shift & 0xFF) > others + 30;
  };
  EXPECT_TRUE(isMostly(25, 16)) << std::hex << stage.At(25, 75);
  EXPECT_TRUE(isMostly(75, 24)) << std::hex << stage.At(75, 75);
  EXPECT_FALSE(isMostly(125, 8)) << "it has no place in the picture";
  // The square without coordinates is still drawn, only not in the blue of the picture: 0xFF is
  // the empty, black background.
  EXPECT_NE(stage.At(125, 75), 0xFFu);
  EXPECT_TRUE(isMostly(175, 8)) << std::hex << stage.At(175, 75);
  // The root belongs to the graph of the fixture, which outlives this stage, so it is taken out
  // before the stage ends.
  stage.GetViewpoint().RemoveRep(static_cast<QOR3DRep*>(root));
}

TEST_F(CityGML, PicturesComeOnlyFromBelowTheFile) {
  // The picture doesn't exist yet at this point; a missing one doesn't make the import fail.
  ASSERT_EQ(Import(House), S_OK);
  QORPixelImage* const picture = new QORPixelImage(4, 4, RGB);
  std::fill_n(picture->GetPixelsToModify(), 48, 200);
  for (const char* name : {"city/wall.png", "secret.png"})
    picture->WriteToFile("PNG", folder.Path(name).c_str());
  picture->Release();
  // The target of a link is resolved from the folder of the link, so this one lies inside the city
  // but leads out of it.
  std::filesystem::create_symlink("../secret.png", folder.Path("city/link.png"));
  for (const std::string& uri : {std::string("wall.png"), std::string("../secret.png"),
                                 std::string("link.png"), folder.Path("secret.png")}) {
    // A picture that is refused costs the walls their texture, not the city its import. The
    // absolute path, the way up and the link all name an existing file, so it's the place that
    // decides.
    ASSERT_EQ(Import(House, uri), S_OK);
    EXPECT_EQ(Find("walls")->GetGraphicMaterial()->GetTextureImage() != nullptr, uri == "wall.png") << uri;
  }
  // The imported picture isn't to be found under its path in the list that the process shares.
  EXPECT_FALSE(QORTexturePixelImage::GetImageFromList(folder.Path("city/wall.png").c_str()));
}

// For the data-race checks: the pictures of the process are one list, from which each reader takes its own.
TEST_F(CityGML, ManyMayOpenTheSameFileAtOnce) {
  folder.Write("wall.gml", R"(<CityModel xmlns:gml="gml" xmlns:b="building" xmlns:app="appearance">
    <b:WallSurface><gml:posList>0 0 0 1 0 0 1 1 0 0 0 0</gml:posList><app:Appearance>
    <app:ParameterizedTexture><app:imageURI>wall.png</app:imageURI></app:ParameterizedTexture>
    </app:Appearance></b:WallSurface></CityModel>)");
  const QORHolder<QORPixelImage> picture(new QORPixelImage(4, 4, RGB));
  picture->WriteToFile("PNG", folder.Path("wall.png").c_str());
  const auto open = [&] {
    for (int i = 0; i < 300; ++i) {
      const QORSceneGraph own;
      EXPECT_EQ(own.GetImpl()->ImportFromFile(folder.Path("wall.gml").c_str()), S_OK);
    }
  };
  // Each thread makes 300 graphs of its own, so they share the file and what belongs to the
  // process. The threads are joined at the end of the scope, before the folder goes.
  const std::jthread one(open), other(open);
}

TEST_F(CityGML, ADamagedFileChangesNothing) {
  ASSERT_EQ(Import(House), S_OK);
  QORRep* const house = Find("house");
  // The prefixes are 0, 37, 74 and so on bytes long and never the whole text, so each lacks at
  // least its last end tag. The first is an empty file.
  for (size_t size = 0; size < std::strlen(House); size += 37)
    EXPECT_EQ(Import(std::string(House, size)), E_FAIL) << size;
  folder.Write("house.xml", House);
  // The content is good, but the ending isn't one that is imported; below, the ending is good but
  // it is a folder.
  EXPECT_EQ(graph.ImportFromFile(folder.Path("house.xml").c_str()), E_FAIL);
  std::filesystem::create_directory(folder.Path("folder.gml"));
  EXPECT_EQ(graph.ImportFromFile(folder.Path("folder.gml").c_str()), E_FAIL);
  // The pointer is compared and not just the id, so the old city has to be kept and not built
  // again.
  EXPECT_EQ(Find("house"), house);
}

// Lines that cross take a point each: without a limit the last ring would take hours, and all memory.
TEST_F(CityGML, RingsThatCrossThemselvesAreRead) {
  // Replaces the numbers of the west wall, from the end of its start tag up to the next tag, and
  // leaves the rest of the house as it is.
  const auto import = [&](const std::string& points) {
    const std::string house(House), start = R"(<gml:Polygon gml:id="west"><gml:posList>)";
    const size_t begin = house.find(start) + start.size();
    return Import(std::string(house).replace(begin, house.find('<', begin) - begin, points));
  };
  EXPECT_EQ(import("0 0 0 4 4 0 4 0 0 0 3 0 1 9 0 0 0 0"), S_OK);
  std::string zigzag;
  // 7919 has no factor in common with 20000, so each x from 0 to 19999 comes once, in scattered
  // order, while y jumps between 1000 and 0. The 20000 long edges make about 200 million pairs, of
  // which a great many cross.
  for (int i = 0; i < 20000; ++i) zigzag += std::to_string(i * 7919 % 20000) + (i % 2 ? " 0 0 " : " 1000 0 ");
  EXPECT_EQ(import(zigzag + "0 1000 0"), S_OK);
  // S_OK alone could come from the other faces of the house, so the rep is looked up too.
  ASSERT_TRUE(Find("west"));
}

// Near 5400000 floats are 0.5 apart, while each eye stands 0.1 inside two edges of the floor.
// Placing the corners in floats would move those edges by more than that.
TEST_F(CityGML, FarFromTheOriginACornerIsDrawnAndPickedCloseUp) {
  ASSERT_EQ(Import(House), S_OK);
  QORRep* const root = graph.GetRootRep();
  Stage stage;
  stage.Add(static_cast<QOR3DRep*>(root));
  stage.GetViewpoint().SetFocus(0.1f);
  for (const QORMathPoint& eye :
       {QORMathPoint(500003.9, 5400000.1, 8), QORMathPoint(500000.1, 5400003.9, 8)}) {
    stage.GetViewpoint().SetEyePosition(eye);
    stage.Draw();
    EXPECT_NE(stage.At(100, 75), 0x000000FFu);
    // Only the floor is under the eye, so picking has to find exactly one thing.
    EXPECT_EQ(Pick(stage.GetSupport(), 100, 75, 0.5f).Count(), 1);
  }
  stage.GetViewpoint().RemoveRep(static_cast<QOR3DRep*>(root));
}

TEST_F(CityGML, PublicFilesHaveTheirAreasAndBoxes) {
  // Without the variable the path starts from "Tests", relative to the working directory.
  const char* const tests = std::getenv("HALVORN_TEST_DATA");
  const std::string samples = std::string(tests ? tests : "Tests") + "/../../shared/data/citygml/";
  std::ifstream table(samples + "expected.tsv");
  std::string line;
  // This also consumes the first line of the table, which holds no sample. Without a table the
  // test is skipped and doesn't fail.
  if (!std::getline(table, line)) GTEST_SKIP() << "no sample files in " << samples;
  while (std::getline(table, line)) {
    std::istringstream row(line);
    std::string file;
    double buildings, polygons, area, unused;
    // The fields are taken by position, and the unused ones are read only to get past them. The
    // six bounds stay in the row for the loop below, in the order of the box.
    row >> file >> buildings >> polygons >> unused >> area >> unused >> unused;
    SCOPED_TRACE(file);
    // One graph takes the files in turn, so each import has to replace the one before, or its
    // faces and buildings would be counted again.
    ASSERT_EQ(graph.ImportFromFile((samples + file).c_str()), S_OK);
    Measures measures;
    measures.Add(*graph.GetRootRep());
    EXPECT_EQ(measures.faceCount, polygons);
    EXPECT_NEAR(measures.area, area, area / 1000);
    // The signed area has to reach the same value, so hardly any triangle may be turned against
    // the normal of its face.
    EXPECT_NEAR(measures.signedArea, area, area / 1000);
    for (double expected; const double bound : measures.box) {
      row >> expected;
      EXPECT_NEAR(bound, expected, 0.01);
    }
    std::vector<QORRep*> found;
    graph.GetMetadataManager()->GetImpl()->SimpleSelect(found, "CityGmlTag", "Building");
    EXPECT_EQ(found.size(), buildings);
  }
}

}  // namespace
