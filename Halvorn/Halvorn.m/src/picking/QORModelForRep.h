#pragma once

#include <vector>

#include "System/QORBaseUnknown.h"
#include "System/list.h"
#include "graph/QORRepWeakRef.h"

// The application object that stands for a rep, which names it by its identificator.
// "QORModelForRepLifecycle" in the environment says how the model holds the rep: 3, the default, by a weak
// reference; 2 by a bag of its own, which keeps the rep alive; else by a plain pointer.
class QOR_EXPORT QORModelForRep : public QORBaseUnknown {
  QORDeclareClass;

  QORModelForRep() = default;
  // The identificator of the rep goes on naming the source.
  QORModelForRep(const QORModelForRep& source);
  QORModelForRep& operator=(const QORModelForRep& source);
  ~QORModelForRep() override;

  virtual void SetRep(QORRep* rep);
  // Null when there is none, or none any more.
  virtual QORRep* GiveRep();

  void SetSubElementList(const list<int>& subElements);
  const list<int>& GetSubElementList() const { return _subElements; }

 protected:
  void UnreferenceRep();

 private:
  void Hold(QORRep* rep);
  void SetIdOf(QORRep& rep, bool toThis);

  QORRep* _rep = nullptr;  // or the bag around it
  QORRep_WR _weakRep;
  std::vector<int> _numbers;
  list<int> _subElements;  // points to them
};

// Also has the application object make its representation.
class QOR_EXPORT QORModelForRep3D : public QORModelForRep {
  QORDeclareClass;

  void SetRep(QORRep* rep) override;
};
