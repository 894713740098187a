#pragma once

#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "System/QORSysTypes.h"

class QORUnicodeString;
class QORXMLParser;

struct QORXMLEvent {
  int kind = 0;  // of QORXMLPullReader::Event; 0 before the first
  std::string localName;
  std::string namespaceURI;
  std::string text;
  std::vector<std::pair<std::string, std::string>> attributes;
};

// Walks an XML file event by event, without holding it in memory. Comments, processing instructions and the
// document type never appear; character data that touches is one text. Nothing but the file itself is read.
class QOR_EXPORT QORXMLPullReader {
 public:
  enum Event { startOfDocument = 1, startOfElement = 2, endOfElement = 3, text = 4, endOfDocument = 7 };

  explicit QORXMLPullReader(const QORUnicodeString& path);
  ~QORXMLPullReader();
  QORXMLPullReader(const QORXMLPullReader&) = delete;
  QORXMLPullReader& operator=(const QORXMLPullReader&) = delete;

  // Advances. Fails, and does so from then on, when the file can't be read, is malformed, names entities of
  // its own or nests deeper than 256 levels.
  HRESULT Next(int& event);
  // Advances to the next start of this element, or to the end of the document.
  HRESULT SeekElement(const char* localName, const char* namespaceURI, bool& found);

  // Of the current event: an element's names, empty for text.
  const std::string& LocalName() const { return _event.localName; }
  const std::string& NamespaceURI() const { return _event.namespaceURI; }
  const std::string& Text() const { return _event.text; }
  // Of the start of an element, without namespace declarations. An index outside gives an empty text.
  int AttributeCount() const { return static_cast<int>(_event.attributes.size()); }
  const std::string& AttributeLocalName(int index) const;
  const std::string& AttributeValue(int index) const;

 private:
  std::unique_ptr<QORXMLParser> _parser;  // null when its library is missing: all fails then
  QORXMLEvent _event;
};
