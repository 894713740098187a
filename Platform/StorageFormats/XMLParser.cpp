/*
 * Reads an XML file with libxml2's pull reader and turns its nodes into events, one for each call
 * of Next, in a QORXMLEvent that the caller owns. Next fetches a node through Advance, which skips
 * what no event can carry, and then either gathers text with AppendText or fills in names and
 * attributes with ReadElement. The kind that the last call left in the event steers the next call,
 * so the event must outlive the parser and keep its kind between calls.
 */
#include <cstdio>
#include <libxml/xmlreader.h>

#include "StorageFormats/QORStorageFormats.h"
#include "System/QORFiles.h"

namespace {

std::string Value(const xmlChar* text) {
  return text ? reinterpret_cast<const char*>(text) : "";
}

class XMLParser final : public QORXMLParser {
 public:
  XMLParser(const QORUnicodeString& path, QORXMLEvent& event) : _event(event), _file(QOROpenFile(path, "r")) {
    // No entities are replaced, no document types loaded, and the parser's own limits stay on.
    constexpr int options = XML_PARSE_NONET | XML_PARSE_NOERROR | XML_PARSE_NOWARNING;
    if (_file) _reader = xmlReaderForFd(fileno(_file), nullptr, nullptr, options);
  }
  ~XMLParser() override {
    // The reader doesn't close the descriptor it was given, so the stream is closed separately,
    // once nothing reads from it any more.
    if (_reader) xmlFreeTextReader(_reader);
    if (_file) fclose(_file);
  }

  HRESULT Next() override;

 private:
  bool Advance();
  bool AppendText();
  void ReadElement();

  QORXMLEvent& _event;
  FILE* _file;
  xmlTextReaderPtr _reader = nullptr;
  bool _failed = false;
  bool _ahead = false;       // the parser stands on the event behind the current text
  bool _endFollows = false;  // of an empty element, which the parser reports once
};

// To the next node of the parser that can be part of an event. False at the end and at a failure.
bool XMLParser::Advance() {
  while (true) {
    const int result = _reader ? xmlTextReaderRead(_reader) : -1;
    if (result != 1) {
      _failed = result != 0;
      return false;
    }
    switch (xmlTextReaderNodeType(_reader)) {
      case XML_READER_TYPE_ELEMENT:
      case XML_READER_TYPE_END_ELEMENT:
      case XML_READER_TYPE_TEXT:
      case XML_READER_TYPE_CDATA:
      case XML_READER_TYPE_WHITESPACE:
      case XML_READER_TYPE_SIGNIFICANT_WHITESPACE:
        return true;
      case XML_READER_TYPE_ENTITY_REFERENCE:
        // Entities aren't replaced, so going on would silently drop a part of the text.
        _failed = true;
        return false;
      default:
        break;
    }
  }
}

bool XMLParser::AppendText() {
  const int type = xmlTextReaderNodeType(_reader);
  // Here the text is over, and the parser stays on the element for the next event.
  if (type == XML_READER_TYPE_ELEMENT || type == XML_READER_TYPE_END_ELEMENT) return false;
  if (const xmlChar* value = xmlTextReaderConstValue(_reader))
    _event.text += reinterpret_cast<const char*>(value);
  return true;
}

void XMLParser::ReadElement() {
  xmlTextReaderPtr reader = _reader;
  _event.localName = Value(xmlTextReaderConstLocalName(reader));
  _event.namespaceURI = Value(xmlTextReaderConstNamespaceUri(reader));
  if (_event.kind == QORXMLPullReader::endOfElement) return;
  // Has to be asked before the attributes are visited, while the parser still stands on the
  // element itself.
  _endFollows = xmlTextReaderIsEmptyElement(reader) == 1;
  while (xmlTextReaderMoveToNextAttribute(reader) == 1) {
    if (xmlTextReaderIsNamespaceDecl(reader) == 1) continue;
    _event.attributes.emplace_back(Value(xmlTextReaderConstLocalName(reader)),
                                   Value(xmlTextReaderConstValue(reader)));
  }
  xmlTextReaderMoveToElement(reader);
}

HRESULT XMLParser::Next() {
  _event.text.clear();
  _event.attributes.clear();
  // The names still stem from the start event, since they are cleared only further down.
  if (_endFollows) {
    _endFollows = false;
    _event.kind = QORXMLPullReader::endOfElement;
    return S_OK;
  }
  _event.localName.clear();
  _event.namespaceURI.clear();
  if (_failed || !_reader) return E_FAIL;
  // Kind 0 marks an event that was never filled. After the end, further calls repeat
  // endOfDocument.
  if (_event.kind == 0 || _event.kind == QORXMLPullReader::endOfDocument) {
    _event.kind = _event.kind == 0 ? QORXMLPullReader::startOfDocument : QORXMLPullReader::endOfDocument;
    return S_OK;
  }

  if (!_ahead && !Advance()) {
    _event.kind = QORXMLPullReader::endOfDocument;
    return _failed ? E_FAIL : S_OK;
  }
  _ahead = false;
  if (AppendText()) {
    // Advance skips comments, so "a", a comment and "b" arrive as the single text "ab".
    while (Advance() && AppendText()) {
    }
    if (_failed) return E_FAIL;
    _ahead = true;  // text never ends a document
    _event.kind = QORXMLPullReader::text;
    return S_OK;
  }
  _event.kind = xmlTextReaderNodeType(_reader) == XML_READER_TYPE_ELEMENT ? QORXMLPullReader::startOfElement
                                                                          : QORXMLPullReader::endOfElement;
  ReadElement();
  return S_OK;
}

}  // namespace

QORXMLParser* QORCreateXMLParser(const QORUnicodeString& path, QORXMLEvent& event) {
  return new XMLParser(path, event);
}
