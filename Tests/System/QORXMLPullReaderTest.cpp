/*
 * Checks the pull reader on small documents written to a temporary directory. Events turns the
 * whole event stream into one string, so a test can compare order, names, attributes and failures
 * in a single line. Other tests drive the reader by hand, where SeekElement and Next continue from
 * the same position.
 */
#include <gtest/gtest.h>

#include "System/QORUnicodeString.h"
#include "System/QORXMLPullReader.h"
#include "support/TemporaryDirectory.h"

namespace {

class QORXMLPullReaderTest : public testing::Test {
 protected:
  // Each call overwrites the same file and returns its path.
  QORUnicodeString Write(const std::string& text) {
    directory.Write("file.xml", text);
    return QORUnicodeString(directory.Path("file.xml"));
  }

  // Every event as one text; "!" for a failure.
  std::string Events(const std::string& text) {
    QORXMLPullReader reader(Write(text));
    std::string events;
    for (int event = 0; event != QORXMLPullReader::endOfDocument;) {
      // The events read before a failure are kept, so a test also sees how far the reader came.
      if (FAILED(reader.Next(event))) return events + "!";
      if (event == QORXMLPullReader::startOfDocument) events += "?";
      if (event == QORXMLPullReader::text) events += "'" + reader.Text() + "'";
      if (event == QORXMLPullReader::endOfElement) events += "</" + reader.LocalName() + ">";
      if (event != QORXMLPullReader::startOfElement) continue;
      events += "<" + reader.NamespaceURI() + "|" + reader.LocalName();
      for (int i = 0; i < reader.AttributeCount(); ++i)
        events += " " + reader.AttributeLocalName(i) + "=" + reader.AttributeValue(i);
      events += ">";
    }
    return events;
  }

  TemporaryDirectory directory;
};

}  // namespace

TEST_F(QORXMLPullReaderTest, EventsOfADocument) {
  // Comments, the document type and the processing instruction give no events, and the text around
  // them arrives in one piece: "1 ", "2", "<3>" and the 4 from &#52; become '1 2<3>4'. Namespace
  // declarations are not listed as attributes, and <g:e/> gives both a start and an end.
  EXPECT_EQ(
      Events("<?xml version='1.0'?><!DOCTYPE a><!-- c --><a xmlns='urn:x' xmlns:g='urn:g' g:id='1' b='&lt;2'>"
             "<g:e/>1 <!-- c -->2<![CDATA[<3>]]><?p i?>&#52;</a><!-- c -->"),
      "?<urn:x|a id=1 b=<2><urn:g|e></e>'1 2<3>4'</a>");
}

TEST_F(QORXMLPullReaderTest, SeeksElementsByNamespace) {
  QORXMLPullReader reader(Write("<a xmlns:g='urn:g'><c/><g:c>x</g:c><d/></a>"));
  bool found = false;
  int event = 0;
  // The first c has no namespace and is passed over.
  EXPECT_EQ(reader.SeekElement("c", "urn:g", found), S_OK);
  EXPECT_TRUE(found);
  EXPECT_EQ(reader.Next(event), S_OK);
  EXPECT_EQ(reader.Text(), "x");
  // A search without a match is no failure, but it uses up the rest of the document.
  EXPECT_EQ(reader.SeekElement("c", "urn:g", found), S_OK);
  EXPECT_FALSE(found);
  EXPECT_EQ(reader.Next(event), S_OK);
  EXPECT_EQ(event, QORXMLPullReader::endOfDocument);
  EXPECT_EQ(reader.AttributeValue(0), "");
}

TEST_F(QORXMLPullReaderTest, RefusesMalformedDeepAndReachingDocuments) {
  const auto nested = [](int levels) {
    std::string text;
    for (int i = 0; i < levels; ++i) text += "<a>";
    for (int i = 0; i < levels; ++i) text += "</a>";
    return text;
  };
  // The permitted depth lies between these two numbers; without a limit, nesting could exhaust the
  // memory or stack of a consumer.
  EXPECT_TRUE(Events(nested(250)).ends_with("</a>"));
  EXPECT_TRUE(Events(nested(300)).ends_with("!"));
  // No element at all, bare text, a wrong end tag, a missing one, two roots, and an attribute
  // given twice.
  for (const char* text : {"", "text", "<a>text</b>", "<a>text", "<a/><a/>", "<a b='1' b='2'/>"})
    EXPECT_TRUE(Events(text).ends_with("!")) << text;

  directory.Write("secret", "password");
  const std::string entity = "<!DOCTYPE a [<!ENTITY e SYSTEM 'file://" + directory.Path("secret") + "'>]>";
  // The declaration alone is accepted; reading fails at the reference, after the start of a. For
  // the attribute below, it matters merely that the file's content does not appear.
  EXPECT_EQ(Events(entity + "<a>&e;</a>"), "?<|a>!");
  EXPECT_TRUE(Events(entity + "<a b='&e;'/>").find("password") == std::string::npos);

  int event = 0;
  QORXMLPullReader missing(QORUnicodeString(directory.Path("missing")));
  // The constructor has no way to return an error, so a missing file shows in Next, and again when
  // asked a second time.
  EXPECT_TRUE(FAILED(missing.Next(event)) && FAILED(missing.Next(event)));
}
