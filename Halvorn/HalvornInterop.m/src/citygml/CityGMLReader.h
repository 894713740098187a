#pragma once

#include <map>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "System/QORHandler.h"
#include "System/QORUnicodeString.h"
#include "System/QORXMLPullReader.h"
#include "citygml/CityGMLDocument.h"

class QORTexturePixelImage;

// Walks a CityGML 2.0 file once. Each Read… operation is called on the start of an element and ends on its
// end.
class CityGMLReader {
 public:
  CityGMLReader(const QORUnicodeString& path, CityGMLDocument& document);
  ~CityGMLReader();

  // E_FAIL for a file that can't be opened, is malformed or is cut short.
  HRESULT ReadDocument();

 private:
  using Range = CityGMLDocument::Range;
  // What holds for all that an element has in it.
  struct Surroundings {
    Range object;         // the identifier of the city object, unless that one is an element of the document
    bool isFlat = false;  // coordinates come in pairs
  };

  bool Next();
  // Calls read(name) on the start of each child, which it must read to its end.
  template <class Read>
  void ReadChildren(Read read);
  void Skip();
  const std::string& ReadText();
  const std::vector<double>& ReadNumbers();
  Range Keep(const std::string& text);
  const std::string* FindAttribute(std::string_view name) const;
  Range KeepId();
  bool IsFlat(bool outside) const;

  void ReadNode(size_t parent, const Surroundings& around);
  void ReadElement(size_t parent, std::string_view name, const Surroundings& around);
  bool ReadPolygon(size_t parent, bool isFlat);
  void ReadRing(std::vector<double>& points, bool& isRead, bool isFlat);
  void ReadPlacement(const Surroundings& around);
  size_t ReadShape(size_t element);
  size_t AddShape();
  size_t FindShape(const std::string& id);
  void Finish();

  void ReadLook(size_t parent);
  void ReadAppearance(QORGraphicMaterial& material, bool isInTexture, std::string& target);
  void ReadColor(QORGraphicMaterial& material, QORColorType type);
  QORHandler<QORTexturePixelImage> FindImage(const std::string& uri);

  QORXMLPullReader _xml;
  CityGMLDocument& _document;
  QORUnicodeString _directory;
  int _event = QORXMLPullReader::startOfDocument;
  bool _failed = false;
  std::optional<CityGMLDocument::Point> _origin;    // of the model, or of the shape that is being read
  std::unordered_map<std::string, size_t> _shapes;  // by identifier
  std::map<std::string, size_t, std::less<>> _leftOut;
  bool _hasAmbientColor = false;  // the appearance that is being read
  std::string _text;
  std::vector<double> _numbers, _ring;
  // In the process's list until the file has been read.
  std::vector<QORHandler<QORTexturePixelImage>> _loadedImages;
};
