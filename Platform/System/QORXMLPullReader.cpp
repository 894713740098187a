/*
 * Forwards to a parser looked up by name in QORStorageFormats, which fills the shared _event that
 * the accessors read after each Next.
 */
#include "System/QORXMLPullReader.h"

#include "StorageFormats/QORStorageFormats.h"

QORXMLPullReader::QORXMLPullReader(const QORUnicodeString& path) {
  const auto create = QORStorageFormats.Find<decltype(QORCreateXMLParser)>("QORCreateXMLParser");
  if (create) _parser.reset(create(path, _event));
}

// Defined here because the header only declares QORXMLParser, and deleting it needs the full type.
QORXMLPullReader::~QORXMLPullReader() = default;

HRESULT QORXMLPullReader::Next(int& event) {
  const HRESULT result = _parser ? _parser->Next() : E_FAIL;
  // Failure also reports endOfDocument, so a loop that watches only the event still ends.
  event = FAILED(result) ? endOfDocument : _event.kind;
  return result;
}

// Reaching the end without a match is S_OK with `found` false, so callers must check both.
HRESULT QORXMLPullReader::SeekElement(const char* localName, const char* namespaceURI, bool& found) {
  found = false;
  for (int event = 0; event != endOfDocument;) {
    if (FAILED(Next(event))) return E_FAIL;
    found = event == startOfElement && _event.localName == localName && _event.namespaceURI == namespaceURI;
    if (found) break;
  }
  return S_OK;
}

const std::string& QORXMLPullReader::AttributeLocalName(int index) const {
  // Never destroyed, so the reference stays valid even during program exit.
  static const std::string& none = *new std::string;
  return index >= 0 && index < AttributeCount() ? _event.attributes[index].first : none;
}

const std::string& QORXMLPullReader::AttributeValue(int index) const {
  static const std::string& none = *new std::string;
  return index >= 0 && index < AttributeCount() ? _event.attributes[index].second : none;
}
