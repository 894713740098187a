/*
 * Frees the reps below the filter from a colour imposed above it, that of a rep or that of its
 * assembly. The setters store a mode and attributes for either kind in the letter and notify. At a
 * push the letter turns the modes into a set of impositions to lift, and overrules the render's
 * look with one that lacks them until the pop.
 */
#include "filters/QORVisGASInheritFilter.h"

#include "filters/QORVisFiltersStack.h"
#include "filters/QORVisPublisher.h"
#include "filters/l_QORVisFilter.h"
#include "render/QORRepRender.h"

namespace {

// What the filter does to one kind of imposition. It only frees its reps: a colour that it imposes itself
// would lie below the one that it acts on, and so never show.
struct Rule {
  int GetFreed() const { return mode & end ? impose : QORInheritNothing; }

  const int impose;
  // Computed from the member above, which must therefore stay declared first.
  const int end = QOREndInheritance(impose);
  int mode = 0;
  QORGraphicAttributeSet attributes{};
};

struct Letter : l_QORVisFilter {
  using l_QORVisFilter::Pop;
  using l_QORVisFilter::Push;
  void Push(QORRepRender& render, QORVisFiltersStack& stack) override {
    l_QORVisFilter::Push(render, stack);
    // Here only the ending bits count. If the colour's mode is the end of QORInheritColor and the
    // assembly's is 0, freed is QORInheritColor and the look is decided for colours; with both
    // modes 0 nothing is decided.
    const int freed = color.GetFreed() | assembly.GetFreed();
    const int decided = freed ? QORImposedLook::Colors : QORInheritNothing;
    // Made even when nothing is freed, so that Pop can end it without a test, also when a mode has
    // changed since the push.
    render.OverruleAttributes(this, decided, render.GetImpositions().GetLookWithout(freed));
  }
  void Pop(QORRepRender& render, QORVisFiltersStack& stack) override {
    // Pop undoes the two steps of Push in reverse order.
    render.EndOverruling(this);
    l_QORVisFilter::Pop(render, stack);
  }
  using l_QORVisFilter::IsFiltered;
  int IsFiltered(QORRep&, QORRender&) override { return 0; }
  HRESULT Publish(QORVisPublisher& publisher) override {
    return publisher.PublishSection("QORVisGASInheritFilter");
  }

  Rule color{QORInheritColor};
  Rule assembly{QORInheritASMColor};
};

void Set(Rule& rule, const QORGraphicAttributeSet& attributes, int mode) {
  rule.attributes = attributes;
  rule.mode = mode;
}

}  // namespace

QORVisGASInheritFilter* QORVisGASInheritFilter::Create() {
  return new QORVisGASInheritFilter;
}

QORVisGASInheritFilter::QORVisGASInheritFilter() : QORVisFilter(new Letter) {}
QORVisGASInheritFilter::~QORVisGASInheritFilter() = default;

int QORVisGASInheritFilter::IsATypeOfFilter(unsigned type) const {
  return type == GetFilterType() || QORVisFilter::IsATypeOfFilter(type);
}

void QORVisGASInheritFilter::SetColoInheritance(const QORGraphicAttributeSet& attributes, int mode) {
  Set(GetLetterAs<Letter>().color, attributes, mode);
  NotifyChange();
}

void QORVisGASInheritFilter::SetASMInheritance(const QORGraphicAttributeSet& attributes, int mode) {
  Set(GetLetterAs<Letter>().assembly, attributes, mode);
  NotifyChange();
}

void QORVisGASInheritFilter::GetColoInheritance(int& mode) const {
  mode = GetLetterAs<Letter>().color.mode;
}

void QORVisGASInheritFilter::GetASMInheritance(int& mode) const {
  mode = GetLetterAs<Letter>().assembly.mode;
}

// The attributes that were set are used here alone; Push reads just the modes. In the failing case
// the caller's set stays untouched, as when the assembly imposes but the colour is not ended.
HRESULT QORVisGASInheritFilter::GetGASFilterAttribute(QORGraphicAttributeSet& attributes) const {
  const Letter& letter = GetLetterAs<Letter>();
  if (letter.color.mode & QORInheritColor)
    attributes = letter.color.attributes;
  else if (letter.color.mode & letter.color.end && letter.assembly.mode & QORInheritASMColor)
    attributes = letter.assembly.attributes;
  else
    return E_FAIL;
  return S_OK;
}
