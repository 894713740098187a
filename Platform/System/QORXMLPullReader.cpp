#include "System/QORXMLPullReader.h"

#include <cstdio>
#include <libxml/xmlreader.h>

#include "System/QORFiles.h"

struct QORXMLPullReader::Source {
  explicit Source(const QORUnicodeString& path) : file(QOROpenFile(path, "r")) {
    // No entities are replaced, no document types loaded, and the parser's own limits stay on.
    constexpr int options = XML_PARSE_NONET | XML_PARSE_NOERROR | XML_PARSE_NOWARNING;
    static const bool initialised = (xmlInitParser(), true);
    if (!initialised) return;
    if (file) reader = xmlReaderForFd(fileno(file), nullptr, nullptr, options);
  }
  ~Source() {
    if (reader) xmlFreeTextReader(reader);
    if (file) fclose(file);
  }

  FILE* file;
  xmlTextReaderPtr reader = nullptr;
  bool failed = false;
  bool ahead = false;       // the parser stands on the event behind the current text
  bool endFollows = false;  // of an empty element, which the parser reports once
};

namespace {

std::string Value(const xmlChar* text) {
  return text ? reinterpret_cast<const char*>(text) : "";
}

}  // namespace

QORXMLPullReader::QORXMLPullReader(const QORUnicodeString& path) : _source(new Source(path)) {}

QORXMLPullReader::~QORXMLPullReader() {
  delete _source;
}

// To the next node of the parser that can be part of an event. False at the end and at a failure.
bool QORXMLPullReader::Advance() {
  while (true) {
    const int result = _source->reader ? xmlTextReaderRead(_source->reader) : -1;
    if (result != 1) {
      _source->failed = result != 0;
      return false;
    }
    switch (xmlTextReaderNodeType(_source->reader)) {
      case XML_READER_TYPE_ELEMENT:
      case XML_READER_TYPE_END_ELEMENT:
      case XML_READER_TYPE_TEXT:
      case XML_READER_TYPE_CDATA:
      case XML_READER_TYPE_WHITESPACE:
      case XML_READER_TYPE_SIGNIFICANT_WHITESPACE:
        return true;
      case XML_READER_TYPE_ENTITY_REFERENCE:
        _source->failed = true;
        return false;
      default:
        break;
    }
  }
}

bool QORXMLPullReader::AppendText() {
  const int type = xmlTextReaderNodeType(_source->reader);
  if (type == XML_READER_TYPE_ELEMENT || type == XML_READER_TYPE_END_ELEMENT) return false;
  if (const xmlChar* value = xmlTextReaderConstValue(_source->reader))
    _text += reinterpret_cast<const char*>(value);
  return true;
}

void QORXMLPullReader::ReadElement() {
  xmlTextReaderPtr reader = _source->reader;
  _localName = Value(xmlTextReaderConstLocalName(reader));
  _namespaceURI = Value(xmlTextReaderConstNamespaceUri(reader));
  if (_event == endOfElement) return;
  _source->endFollows = xmlTextReaderIsEmptyElement(reader) == 1;
  while (xmlTextReaderMoveToNextAttribute(reader) == 1) {
    if (xmlTextReaderIsNamespaceDecl(reader) == 1) continue;
    _attributes.emplace_back(Value(xmlTextReaderConstLocalName(reader)),
                             Value(xmlTextReaderConstValue(reader)));
  }
  xmlTextReaderMoveToElement(reader);
}

HRESULT QORXMLPullReader::Next(int& event) {
  Source& source = *_source;
  event = endOfDocument;
  _text.clear();
  _attributes.clear();
  if (source.endFollows) {
    source.endFollows = false;
    event = _event = endOfElement;
    return S_OK;
  }
  _localName.clear();
  _namespaceURI.clear();
  if (source.failed || !source.reader) return E_FAIL;
  if (_event == 0 || _event == endOfDocument) {
    event = _event = _event == 0 ? startOfDocument : endOfDocument;
    return S_OK;
  }

  if (!source.ahead && !Advance()) {
    _event = endOfDocument;
    return source.failed ? E_FAIL : S_OK;
  }
  source.ahead = false;
  if (AppendText()) {
    while (Advance() && AppendText()) {
    }
    if (source.failed) return E_FAIL;
    source.ahead = true;  // text never ends a document
    event = _event = text;
    return S_OK;
  }
  event = _event =
      xmlTextReaderNodeType(source.reader) == XML_READER_TYPE_ELEMENT ? startOfElement : endOfElement;
  ReadElement();
  return S_OK;
}

HRESULT QORXMLPullReader::SeekElement(const char* localName, const char* namespaceURI, bool& found) {
  found = false;
  for (int event = 0; event != endOfDocument;) {
    if (FAILED(Next(event))) return E_FAIL;
    found = event == startOfElement && _localName == localName && _namespaceURI == namespaceURI;
    if (found) break;
  }
  return S_OK;
}

const std::string& QORXMLPullReader::AttributeLocalName(int index) const {
  static const std::string& none = *new std::string;
  return index >= 0 && index < AttributeCount() ? _attributes[index].first : none;
}

const std::string& QORXMLPullReader::AttributeValue(int index) const {
  static const std::string& none = *new std::string;
  return index >= 0 && index < AttributeCount() ? _attributes[index].second : none;
}
