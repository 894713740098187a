#include "filters/QORVisGASInheritFilter.h"

#include "filters/QORVisFiltersStack.h"
#include "filters/QORVisPublisher.h"
#include "filters/l_QORVisFilter.h"
#include "render/QORRepRender.h"

namespace {

// What the filter does to one kind of imposition.
struct Rule {
  // What was imposed, and by how many reps.
  struct Found {
    QORGraphicAttributeSet attributes;
    int count;
  };

  void Apply(QORRender& render, QORVisFiltersStack& stack, const Found& found) const {
    stack.Save(found);
    for (int i = Repetitions(found); i > 0; --i) render.InheritAttributes(&attributes, mode);
  }
  void Undo(QORRender& render, QORVisFiltersStack& stack) const {
    const Found found = stack.Restore<Found>();
    for (int i = Repetitions(found); i > 0; --i)
      render.InheritAttributes(&found.attributes, mode == end ? impose : end);
  }
  int Repetitions(const Found& found) const {
    return mode == end ? found.count : mode != 0 && found.count != 0;
  }

  const int impose;
  const int end = QOREndInheritance(impose);
  int mode = 0;
  QORGraphicAttributeSet attributes{};
};

struct Letter : l_QORVisFilter {
  using l_QORVisFilter::Pop;
  using l_QORVisFilter::Push;
  void Push(QORRepRender& render, QORVisFiltersStack& stack) override {
    l_QORVisFilter::Push(render, stack);
    color.Apply(render, stack, {render.GetInheritedColor(), render.ColorInheritance()});
    assembly.Apply(render, stack, {render.GetInheritedASMColor(), render.ASMColorInheritance()});
  }
  void Pop(QORRepRender& render, QORVisFiltersStack& stack) override {
    assembly.Undo(render, stack);
    color.Undo(render, stack);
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
