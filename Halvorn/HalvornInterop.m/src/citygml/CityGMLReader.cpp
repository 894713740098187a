/*
 * Turns the XML of a city model into the flat arrays of a CityGMLDocument in one forward pass.
 * ReadDocument walks the tree by ReadNode and ReadElement, which hand polygons, placements and
 * appearances to their own methods. Elements lie in document order, each with the index after its
 * last descendant; polygons form chains that lead from the last to the first. Attributes belong to
 * the start tag on which the pull reader stands, so they're fetched before any child or text is
 * read. A failure of the pull reader stays in _failed and ends every loop.
 */
#include "citygml/CityGMLReader.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <string_view>

#include "System/QORFiles.h"
#include "System/QORString.h"
#include "textures/QORTexturePixelImage.h"

namespace {

constexpr std::string_view BuildingNamespace = "http://www.opengis.net/citygml/building/2.0";
constexpr std::string_view GeometryNamespace = "http://www.opengis.net/gml";
// Surfaces that aren't read.
constexpr std::string_view OtherSurfaces[] = {"Triangle",        "Rectangle",       "PolygonPatch", "Tin",
                                              "MassPointRelief", "BreaklineRelief", "RasterRelief"};

bool IsSpace(char c) {
  return c == ' ' || c == '\n' || c == '\t' || c == '\r';
}

// What is no number counts as 0.
void ParseNumbers(std::string_view text, std::vector<double>& numbers) {
  numbers.clear();
  // from_chars takes no leading plus, so that is stepped over. It writes into the 0 just appended
  // and leaves that alone when it fails; the rest of the word is then skipped. So "+1.5 abc 2"
  // gives 1.5, 0 and 2, and later numbers keep their positions.
  for (const char *at = text.data(), *const end = at + text.size();
       (at = std::find_if_not(at, end, IsSpace)) != end;) {
    at = std::from_chars(at + (*at == '+'), end, numbers.emplace_back()).ptr;
    at = std::find_if(at, end, IsSpace);
  }
}

bool FitsFloat(double number) {
  return std::fabs(number) < 1e30;
}

// Which is then shown in place of that of the faces.
void SetColor(QORGraphicMaterial& material, QORColorType type, float red, float green, float blue) {
  material.SetColor(type, red, green, blue);
  material.SetMaterialPropertiesActivation(1);
}

}  // namespace

CityGMLReader::CityGMLReader(const QORUnicodeString& path, CityGMLDocument& document)
    : _xml(path), _document(document) {
  QORUnicodeString directory, file;
  QORSplitPathEx(path, directory, file);
  // Links are resolved here, as FindImage compares this with the resolved path of a picture.
  _directory = QORGetRealPath(directory.IsEmpty() ? "." : directory);
}

CityGMLReader::~CityGMLReader() {
  // Only what this reader has put into the list is taken out; pictures that were there before
  // stay.
  for (const auto& image : _loadedImages) QORTexturePixelImage::RemoveList(image.Get());
}

HRESULT CityGMLReader::ReadDocument() {
  bool isCity = false;
  while (Next()) {
    if (_event != QORXMLPullReader::startOfElement) continue;
    isCity = _xml.LocalName() == "CityModel";
    ReadNode(0, {});
  }
  Finish();
  // A city may be empty, or lie within another document.
  return _failed || (!isCity && _document.IsEmpty(0)) ? E_FAIL : S_OK;
}

void CityGMLReader::Finish() {
  _document.elements[0].end = _document.elements.size();
  for (size_t i = 0; i < _document.placements.size(); ++i) {
    const auto& [shape, matrix] = _document.placements[i];
    // A shape may be defined after the places that refer to it, so only now is it known which of
    // them have faces.
    if (_document.FindRings(i) == CityGMLDocument::None) {
      ++_leftOut["ImplicitGeometry"];
    } else if (!_origin) {
      // No polygon lies in the model itself, so the first place with faces gives the origin, in
      // coordinates of the model.
      const QORMathPoint place = matrix * QORMathPoint(_document.shapes[shape].origin.data());
      _origin = {place.x, place.y, place.z};
    }
  }
  if (_origin) _document.origin = *_origin;
  for (const auto& [kind, count] : _leftOut)
    _document.leftOut += (_document.leftOut.empty() ? "" : ", ") + std::to_string(count) + " " + kind;
}

bool CityGMLReader::Next() {
  _failed = _failed || FAILED(_xml.Next(_event));
  return !_failed && _event != QORXMLPullReader::endOfDocument;
}

template <class Read>
void CityGMLReader::ReadChildren(Read read) {
  while (Next() && _event != QORXMLPullReader::endOfElement) {
    if (_event == QORXMLPullReader::startOfElement) read(std::string_view(_xml.LocalName()));
  }
}

void CityGMLReader::Skip() {
  ReadChildren([this](std::string_view) { Skip(); });
}

const std::string& CityGMLReader::ReadText() {
  _text.clear();
  while (Next() && _event != QORXMLPullReader::endOfElement) {
    // Text may come in several pieces, for instance around a child element, whose own text isn't
    // added. The string is shared, so the result holds until the next call.
    if (_event == QORXMLPullReader::text) _text += _xml.Text();
    if (_event == QORXMLPullReader::startOfElement) Skip();
  }
  return _text;
}

const std::vector<double>& CityGMLReader::ReadNumbers() {
  ParseNumbers(ReadText(), _numbers);
  // One number that doesn't fit empties the whole list, since leaving out just that one would
  // shift the coordinates after it. Callers must copy what they need beyond the next call.
  if (!std::ranges::all_of(_numbers, FitsFloat)) _numbers.clear();
  return _numbers;
}

CityGMLDocument::Range CityGMLReader::Keep(const std::string& text) {
  _document.texts += text;
  return {_document.texts.size() - text.size(), text.size()};
}

// The last one of this name.
const std::string* CityGMLReader::FindAttribute(std::string_view name) const {
  for (int i = _xml.AttributeCount() - 1; i >= 0; --i) {
    if (_xml.AttributeLocalName(i) == name) return &_xml.AttributeValue(i);
  }
  return nullptr;
}

CityGMLDocument::Range CityGMLReader::KeepId() {
  const std::string* const id = FindAttribute("id");
  return id ? Keep(*id) : Range();
}

bool CityGMLReader::IsFlat(bool outside) const {
  const std::string* const dimension = FindAttribute("srsDimension");
  return dimension ? *dimension == "2" : outside;
}

// Geometry. The pull reader bounds the depth of these recursions.

void CityGMLReader::ReadNode(size_t parent, const Surroundings& around) {
  ReadChildren([&](std::string_view name) { ReadElement(parent, name, around); });
}

void CityGMLReader::ReadElement(size_t parent, std::string_view name, const Surroundings& around) {
  const bool isFlat = IsFlat(around.isFlat);
  if (name == "Polygon") {
    if (!ReadPolygon(parent, isFlat)) ++_leftOut["Polygon"];
  } else if (name == "ImplicitGeometry") {
    ReadPlacement(around);
  } else if (name == "Appearance") {
    ReadLook(parent);
  } else if (_xml.NamespaceURI() == BuildingNamespace) {
    const size_t child = _document.elements.size();
    _document.elements.push_back({Keep(_xml.LocalName()), KeepId(), {}});
    ReadNode(child, {{}, isFlat});
    // Reached by index, because the elements read in between may have moved the array.
    _document.elements[child].end = _document.elements.size();
  } else {
    if (std::ranges::find(OtherSurfaces, name) != std::end(OtherSurfaces)) ++_leftOut[std::string(name)];
    // Elements of other namespaces leave no trace but their identifier, which a placement below
    // takes if it has none of its own. The nearest one outside GML wins.
    const bool isObject = !_xml.NamespaceURI().starts_with(GeometryNamespace) && FindAttribute("id");
    ReadNode(parent, {isObject ? KeepId() : around.object, isFlat});
  }
}

// Whether it has a face.
bool CityGMLReader::ReadPolygon(size_t parent, bool isFlat) {
  const Range id = KeepId();
  _ring.clear();
  bool isRead = false;
  ReadRing(_ring, isRead, isFlat);
  // A face needs three points, hence nine numbers. A closed triangle has twelve, whose last three
  // repeat the first and are cut off; what has fewer than nine after that is no face.
  if (_ring.size() % 3 != 0 || _ring.size() < 9) return false;
  if (std::equal(_ring.begin(), _ring.begin() + 3, _ring.end() - 3)) _ring.resize(_ring.size() - 3);
  if (_ring.size() < 9) return false;

  if (!_origin) _origin = {_ring[0], _ring[1], _ring[2]};
  CityGMLDocument::Element& element = _document.elements[parent];
  // Each ring points to the one read before it in the same element, and None ends the chain.
  _document.rings.push_back({id, {_document.coordinates.size(), _ring.size()}, element.lastRing});
  element.lastRing = _document.rings.size() - 1;
  // Marks where the faces stand among the children: before the element that comes next, if any.
  element.afterLastRing = _document.elements.size();
  // Subtracting in double precision keeps the detail: near 5000000 a float moves in steps of 0.5,
  // so 5000000.25 would lose its fraction, while 0.25 from an origin of 5000000 is exact.
  for (size_t i = 0; i < _ring.size(); ++i)
    _document.coordinates.push_back(static_cast<float>(_ring[i] - (*_origin)[i % 3]));
  return true;
}

// Only the first ring counts: the others are holes.
void CityGMLReader::ReadRing(std::vector<double>& points, bool& isRead, bool isFlat) {
  ReadChildren([&](std::string_view name) {
    const bool isPartFlat = IsFlat(isFlat);
    // One posList or the end of one LinearRing completes the points; what follows is passed over.
    if (isRead) {
      Skip();
    } else if (name == "posList") {
      points = ReadNumbers();
      // Pairs have no height, so the polygon comes out empty and is counted as left out. A pos
      // with two numbers is ignored below.
      if (isPartFlat) points.clear();
      isRead = true;
    } else if (name == "pos") {
      if (const std::vector<double>& point = ReadNumbers(); point.size() >= 3)
        points.insert(points.end(), point.begin(), point.begin() + 3);
    } else {
      const bool isRing = name == "LinearRing";
      ReadRing(points, isRead, isPartFlat);
      isRead |= isRing;
    }
  });
}

// A shape has coordinates of its own: a matrix, and then a point, put it into the model.
void CityGMLReader::ReadPlacement(const Surroundings& around) {
  const size_t at = _document.elements.size(), placement = _document.placements.size();
  const Range id = KeepId();
  _document.elements.push_back(
      {Keep(_xml.LocalName()), id.first == CityGMLDocument::None ? around.object : id, {}, placement});
  _document.placements.emplace_back();

  std::vector<double> matrix = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1}, point;
  size_t shape = CityGMLDocument::None;
  ReadChildren([&](std::string_view name) {
    if (name == "transformationMatrix") {
      matrix = ReadNumbers();
    } else if (name == "referencePoint") {
      bool isRead = false;
      ReadRing(point, isRead, false);
    } else if (name == "relativeGMLGeometry") {
      shape = ReadShape(at);
    } else {
      Skip();
    }
  });
  _document.elements[at].afterLastRing = _document.elements[at].end = at + 1;

  // Without its place a shape isn't shown.
  constexpr double LastRow[] = {0, 0, 0, 1};
  const bool isPlaced =
      matrix.size() == 16 && std::equal(LastRow, LastRow + 4, matrix.end() - 4) && point.size() == 3;
  // An empty shape has no rings, so Finish counts this place as left out.
  if (!isPlaced || shape == CityGMLDocument::None) {
    _document.placements[placement].shape = AddShape();
    return;
  }
  double rows[16];
  // The file lists the matrix by rows, whereas here a translation stands in the last four: number
  // 3, the shift along x, goes to 3 % 4 * 4 + 3 / 4 = 12.
  for (int i = 0; i < 16; ++i) rows[i % 4 * 4 + i / 4] = matrix[i];
  for (int axis = 0; axis < 3; ++axis) rows[12 + axis] += point[axis];
  _document.placements[placement] = {shape, QOR4x4Matrix(rows)};
}

// The geometry of a placement, or one that it refers to. A shape holds faces, but no other parts.
size_t CityGMLReader::ReadShape(size_t element) {
  if (const std::string* const link = FindAttribute("href")) {
    // The shape may still be unread: FindShape then reserves an empty one, which is filled when
    // its geometry comes. A link to elsewhere gets an empty shape for good.
    const size_t shape = link->starts_with('#') ? FindShape(link->substr(1)) : AddShape();
    Skip();
    return shape;
  }
  size_t shape = CityGMLDocument::None;
  // The shape gets an origin of its own, its first point; that of the model is put back at the
  // end.
  const auto outside = std::exchange(_origin, std::nullopt);
  ReadChildren([&](std::string_view name) {
    if (const std::string* const id = FindAttribute("id")) shape = FindShape(*id);
    ReadElement(element, name, {});
  });
  // Of two with one identifier, each shows its own.
  if (shape == CityGMLDocument::None || _document.shapes[shape].lastRing != CityGMLDocument::None)
    shape = AddShape();
  // Parts met inside the geometry are dropped, and the chain of rings moves from the element to
  // the shape, where every place can reach it.
  _document.elements.resize(element + 1);
  _document.shapes[shape] = {std::exchange(_document.elements[element].lastRing, CityGMLDocument::None),
                             _origin.value_or(CityGMLDocument::Point())};
  _origin = outside;
  return shape;
}

size_t CityGMLReader::AddShape() {
  _document.shapes.emplace_back();
  return _document.shapes.size() - 1;
}

size_t CityGMLReader::FindShape(const std::string& id) {
  // The size is the index that AddShape gives next.
  const auto [place, isNew] = _shapes.try_emplace(id, _document.shapes.size());
  if (isNew) AddShape();
  return place->second;
}

// Appearances. All materials and textures of one write into the same material.

void CityGMLReader::ReadLook(size_t parent) {
  // The reference holds, as nothing below adds elements. A second appearance of an element
  // replaces the first.
  auto& material = _document.elements[parent].material;
  material = QORHandler<QORGraphicMaterial>::Adopt(new QORGraphicMaterial);
  std::string target;
  _hasAmbientColor = false;
  ReadAppearance(*material, false, target);
  // A texture takes the place of a colour, and isn't tinted.
  if (!material->GetTextureImage()) return;
  for (const QORColorType type : {QORAmbientColor, QORDiffuseColor}) SetColor(*material, type, 1, 1, 1);
}

void CityGMLReader::ReadAppearance(QORGraphicMaterial& material, bool isInTexture, std::string& target) {
  ReadChildren([&](std::string_view name) {
    if (name == "diffuseColor") {
      ReadColor(material, QORDiffuseColor);
      // A grey ambient colour would dull it.
      if (float r, g, b; !_hasAmbientColor) {
        // Read back from the material, since ReadColor changes nothing for fewer than three
        // numbers.
        material.GetColor(QORDiffuseColor, r, g, b);
        material.SetColor(QORAmbientColor, r, g, b);
      }
    } else if (name == "specularColor") {
      ReadColor(material, QORSpecularColor);
    } else if (name == "ambientColor") {
      ReadColor(material, QORAmbientColor);
      _hasAmbientColor = true;
    } else if (name == "shininess") {
      const std::vector<double>& numbers = ReadNumbers();
      material.SetCoefficient(QORShininess, numbers.empty() ? 0 : static_cast<float>(numbers[0]));
    } else if (name == "imageURI") {
      _document.hasTextures = true;
      material.SetTextureImage(FindImage(ReadText()).Get());
    } else if (name == "textureCoordinates") {
      const std::vector<double>& numbers = ReadNumbers();
      // The first list for a target is kept. It's held under the identifier of the polygon, by
      // which it is looked up when faces are made.
      _document.textureCoordinates.try_emplace(target, numbers.begin(), numbers.end());
    } else {
      // A target is a reference: "#" and an identifier.
      if (const std::string& uri = _xml.AttributeValue(0); name == "target" && isInTexture)
        target = uri.substr(!uri.empty());
      ReadAppearance(material, isInTexture || name == "ParameterizedTexture", target);
    }
  });
}

void CityGMLReader::ReadColor(QORGraphicMaterial& material, QORColorType type) {
  const std::vector<double>& numbers = ReadNumbers();
  if (numbers.size() >= 3)
    SetColor(material, type, static_cast<float>(numbers[0]), static_cast<float>(numbers[1]),
             static_cast<float>(numbers[2]));
}

// A file names only pictures below its own directory.
QORHandler<QORTexturePixelImage> CityGMLReader::FindImage(const std::string& uri) {
  QORUnicodeString relative(std::string_view{uri}), joined;
  relative.Strip();
  if (!QORIsInnerPath(relative) || uri.find(':') != uri.npos) return nullptr;
  QORMakePath(_directory, relative, joined);
  const QORUnicodeString real = QORGetRealPath(joined);
  // The slash matters: without it "/data/city" would also admit "/data/city2/roof.png". Comparing
  // resolved paths also catches links that lead out.
  if (real.FindPosition(_directory == "/" ? _directory : _directory + "/") != 0) return nullptr;

  const QORString path(real);
  if (const auto known = QORTexturePixelImage::HoldImageFromList(path)) return known;
  const auto image = QORTexturePixelImage::HoldImage(path, QORReadOnlyState{});
  if (image) _loadedImages.push_back(image);
  return image;
}
