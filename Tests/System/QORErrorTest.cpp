/*
 * Checks how errors build their texts, how they are thrown and caught, and who owns them.
 * ReadingError brings a message table of its own, and CatchReadingErrors plays a module that
 * handles this class and rethrows the rest. Errors are counted by reference: a handler with
 * QORError_var releases by itself, while one that catches the bare pointer has to call Release.
 */
#include <gtest/gtest.h>
#include <string>

#include "System/QORError.h"

namespace {

// Texts as the font messages have them: strings and integers between runs of
// characters.
class ReadingError : public QORResourceError {
  QORDeclareClass;

  explicit ReadingError(unsigned int number) : QORResourceError(number) {}
  QORError* CloneSelf() const override { return new ReadingError(*this); }
  void GetErrorTable(int& count, const QORErrDsc*& first) const override {
    static constexpr QORErrDsc kMessages[] = {
        {0x2001F,
         "UnknownCommand",
         {"In the  font,  Char,  command unknown", 6, {0x87, 0x31, 0x87, 0x32, 0x87, 0x11}},
         {"Bad code: ", 4, {0xFF, 0x11, 0x12, 0x33}}},
    };
    count = 1;
    first = kMessages;
  }
};
QORImplementClass(ReadingError, QORResourceError);

// What the font module does: its own errors stop here, others pass.
std::string CatchReadingErrors(QORError* error) {
  try {
    error->Throw("/x/Halvorn/Halvorn.m/src/font/Reader.cpp", 42);
  } catch (const QORError_var& caught) {
    // A bare throw passes on the same exception, so the outer handler still sees the original
    // class, file and line.
    if (!caught->IsAKindOf("ReadingError")) throw;
    return caught->GetMsgId();
  }
}

}  // namespace

TEST(QORError, InsertsParametersByKind) {
  ReadingError error(0x2001F);
  // Strings and integers are counted separately: 12 is the second argument but the first integer,
  // and "A" is the second string. The %s must come out as it is, since values are not format
  // strings.
  error.SetParameters(3, "Times%s", 12, QORUnicodeString("A"));
  EXPECT_EQ(error.GetMessageText(0), "In the Times%s font, A Char, 12");
  // More characters than there are and parameters that were not given.
  EXPECT_EQ(error.GetMessageText(1), "Bad code: 12");
  // The count of 1 rules: 12 is passed but not used, and the "A" from the earlier call is gone.
  error.SetParameters(1, "Courier", 12);
  EXPECT_EQ(error.GetMessageText(0), "In the Courier font,  Char, ");
  // A number that the table doesn't have gives empty texts, not a failure.
  EXPECT_STREQ(ReadingError(1).GetMsgId(), "");
  EXPECT_TRUE(ReadingError(1).GetMessageText(0).IsEmpty());
}

TEST(QORError, HandlersCatchTheirClassAndLetOthersPass) {
  EXPECT_EQ(CatchReadingErrors(new ReadingError(0x2001F)), "UnknownCommand");
  try {
    CatchReadingErrors(new QORResourceError(0x20001));
    FAIL();
  } catch (const QORError_var& error) {
    EXPECT_STREQ(error->IsA(), "QORResourceError");
    EXPECT_EQ(error->GetMessageText(), "Out of memory");
    // The beginning of the path and the extension are cut off.
    EXPECT_STREQ(error->GetSourceFileName(), "Halvorn/Halvorn.m/src/font/Reader");
    EXPECT_EQ(error->GetSourceLineNumber(), 42);
  }
}

TEST(QORError, ThrowingGivesTheCreationReferenceAway) {
  // Static because a local struct can't use the automatic variables of the function around it.
  static int alive = 0;
  struct Counted : QORInternalError {
    Counted() : QORInternalError(1) { ++alive; }
    ~Counted() override { --alive; }
  };
  try {
    (new Counted)->Throw(__FILE__, __LINE__);
  } catch (const QORError_var&) {
    EXPECT_EQ(alive, 1);
  }
  // Nobody called Release here, so the handler's variable must have held the one reference left.
  EXPECT_EQ(alive, 0);
  try {
    (new Counted)->raise_ptr();
  } catch (QORError* error) {
    EXPECT_EQ(error->Release(), 0u);
  }
  EXPECT_EQ(alive, 0);
}

TEST(QORError, ClonesKeepClassAndParameters) {
  ReadingError error(0x2001F);
  error.SetParameters(1, "Times");
  QORError* clone = error.CloneSelf();
  EXPECT_STREQ(clone->IsA(), "ReadingError");
  EXPECT_EQ(clone->GetMessageText(), error.GetMessageText());
  // The clone starts with one reference, which belongs to the caller.
  EXPECT_EQ(clone->Release(), 0u);
}
