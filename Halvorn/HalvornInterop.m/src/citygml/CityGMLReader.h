#pragma once

#include <string>
#include <vector>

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

  bool Next();
  // Calls read(name) on the start of each child, which it must read to its end.
  template <class Read>
  void ReadChildren(Read read);
  void Skip();
  const std::string& ReadText();
  const std::vector<double>& ReadNumbers();
  Range Keep(const std::string& text);
  Range KeepId();

  void ReadNode(size_t parent);
  void ReadEnvelope();
  void ReadPolygon(size_t parent);
  void ReadRing(std::vector<double>& points, bool& isRead);
  void ChooseOrigin(const double* corner, const double* other);

  void ReadAppearance(QORGraphicMaterial& material, bool isInTexture, std::string& target);
  void ReadColor(QORGraphicMaterial& material, QORColorType type);
  QORTexturePixelImage* FindImage(const std::string& uri);

  QORXMLPullReader _xml;
  CityGMLDocument& _document;
  QORUnicodeString _directory;
  int _event = QORXMLPullReader::startOfDocument;
  bool _failed = false;
  bool _hasOrigin = false;
  bool _hasAmbientColor = false;  // the appearance that is being read
  std::string _text;
  std::vector<double> _numbers, _ring;
  std::vector<QORTexturePixelImage*> _loadedImages;  // in the process's list until the file has been read
};
