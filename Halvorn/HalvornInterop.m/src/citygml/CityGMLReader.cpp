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
constexpr double LargestPlainCoordinate = 100000;

bool IsSpace(char c) {
  return c == ' ' || c == '\n' || c == '\t' || c == '\r';
}

// What is no number counts as 0.
void ParseNumbers(std::string_view text, std::vector<double>& numbers) {
  numbers.clear();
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
  _directory = QORGetRealPath(directory.IsEmpty() ? "." : directory);
}

CityGMLReader::~CityGMLReader() {
  for (QORTexturePixelImage* const image : _loadedImages) QORTexturePixelImage::RemoveList(image);
}

HRESULT CityGMLReader::ReadDocument() {
  bool isCity = false;
  while (Next()) {
    if (_event != QORXMLPullReader::startOfElement) continue;
    isCity = _xml.LocalName() == "CityModel";
    ReadNode(0);
  }
  _document.elements[0].end = _document.elements.size();
  // A city may be empty, or lie within another document.
  return _failed || (!isCity && _document.IsEmpty(0)) ? E_FAIL : S_OK;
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
    if (_event == QORXMLPullReader::text) _text += _xml.Text();
    if (_event == QORXMLPullReader::startOfElement) Skip();
  }
  return _text;
}

const std::vector<double>& CityGMLReader::ReadNumbers() {
  ParseNumbers(ReadText(), _numbers);
  if (!std::ranges::all_of(_numbers, FitsFloat)) _numbers.clear();
  return _numbers;
}

CityGMLDocument::Range CityGMLReader::Keep(const std::string& text) {
  _document.texts += text;
  return {_document.texts.size() - text.size(), text.size()};
}

CityGMLDocument::Range CityGMLReader::KeepId() {
  for (int i = _xml.AttributeCount() - 1; i >= 0; --i) {
    if (_xml.AttributeLocalName(i) == "id") return Keep(_xml.AttributeValue(i));
  }
  return {};
}

// Geometry. The pull reader bounds the depth of these recursions.

void CityGMLReader::ReadNode(size_t parent) {
  ReadChildren([&](std::string_view name) {
    if (name == "Polygon") {
      ReadPolygon(parent);
    } else if (name == "Envelope") {
      ReadEnvelope();
    } else if (name == "Appearance") {
      auto& material = _document.elements[parent].material;
      material = QORHandler<QORGraphicMaterial>::Adopt(new QORGraphicMaterial);
      std::string target;
      _hasAmbientColor = false;
      ReadAppearance(*material, false, target);
      // A texture takes the place of a colour, and isn't tinted.
      if (material->GetTextureImage())
        for (const QORColorType type : {QORAmbientColor, QORDiffuseColor}) SetColor(*material, type, 1, 1, 1);
    } else if (_xml.NamespaceURI() == BuildingNamespace) {
      const size_t child = _document.elements.size();
      _document.elements.push_back({Keep(_xml.LocalName()), KeepId(), {}});
      ReadNode(child);
      _document.elements[child].end = _document.elements.size();
    } else {
      ReadNode(parent);
    }
  });
}

void CityGMLReader::ReadEnvelope() {
  std::vector<double> lower, upper;
  ReadChildren([&](std::string_view name) {
    if (name == "lowerCorner")
      lower = ReadNumbers();
    else if (name == "upperCorner")
      upper = ReadNumbers();
    else
      Skip();
  });
  if (lower.size() >= 3 && upper.size() >= 3) ChooseOrigin(lower.data(), upper.data());
}

void CityGMLReader::ChooseOrigin(const double* corner, const double* other) {
  if (std::exchange(_hasOrigin, true)) return;
  const auto isFar = [](double coordinate) { return std::fabs(coordinate) > LargestPlainCoordinate; };
  if (std::any_of(corner, corner + 3, isFar) || std::any_of(other, other + 3, isFar))
    std::copy_n(corner, 3, _document.origin.begin());
}

void CityGMLReader::ReadPolygon(size_t parent) {
  const Range id = KeepId();
  _ring.clear();
  bool isRead = false;
  ReadRing(_ring, isRead);
  if (_ring.size() % 3 != 0 || _ring.size() < 9) return;
  if (std::equal(_ring.begin(), _ring.begin() + 3, _ring.end() - 3)) _ring.resize(_ring.size() - 3);
  if (_ring.size() < 9) return;

  ChooseOrigin(_ring.data(), _ring.data());
  CityGMLDocument::Element& element = _document.elements[parent];
  _document.rings.push_back({id, {_document.coordinates.size(), _ring.size()}, element.lastRing});
  element.lastRing = _document.rings.size() - 1;
  element.afterLastRing = _document.elements.size();
  for (size_t i = 0; i < _ring.size(); ++i)
    _document.coordinates.push_back(static_cast<float>(_ring[i] - _document.origin[i % 3]));
}

// Only the first ring counts: the others are holes.
void CityGMLReader::ReadRing(std::vector<double>& points, bool& isRead) {
  ReadChildren([&](std::string_view name) {
    if (isRead) {
      Skip();
    } else if (name == "posList") {
      points = ReadNumbers();
      isRead = true;
    } else if (name == "pos") {
      if (const std::vector<double>& point = ReadNumbers(); point.size() >= 3)
        points.insert(points.end(), point.begin(), point.begin() + 3);
    } else {
      const bool isRing = name == "LinearRing";
      ReadRing(points, isRead);
      isRead |= isRing;
    }
  });
}

// Appearances. All materials and textures of one write into the same material.

void CityGMLReader::ReadAppearance(QORGraphicMaterial& material, bool isInTexture, std::string& target) {
  ReadChildren([&](std::string_view name) {
    if (name == "diffuseColor") {
      ReadColor(material, QORDiffuseColor);
      // A grey ambient colour would dull it.
      if (float r, g, b; !_hasAmbientColor) {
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
      material.SetTextureImage(FindImage(ReadText()));
    } else if (name == "textureCoordinates") {
      const std::vector<double>& numbers = ReadNumbers();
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
QORTexturePixelImage* CityGMLReader::FindImage(const std::string& uri) {
  QORUnicodeString relative(std::string_view{uri}), joined;
  relative.Strip();
  if (!QORIsInnerPath(relative) || uri.find(':') != uri.npos) return nullptr;
  QORMakePath(_directory, relative, joined);
  const QORUnicodeString real = QORGetRealPath(joined);
  if (real.FindPosition(_directory == "/" ? _directory : _directory + "/") != 0) return nullptr;

  const QORString path(real);
  if (QORTexturePixelImage* const known = QORTexturePixelImage::GetImageFromList(path)) return known;
  QORTexturePixelImage* const image = QORTexturePixelImage::GetImage(path, QORReadOnlyState{});
  if (image) _loadedImages.push_back(image);
  return image;
}
