#pragma once

#include "composites/QORSGCompositeHost.h"
#include "composites/QORSGCompositeRing.h"

// Links rings into a graph of their own. A ring knows its parents and keeps its children, which hear of the
// events of its rep. When the ring goes, its children forget it.
class QOR_EXPORT QORCompHierarchy : public QORSGComposite {
 public:
  using Parent = QORCompositeTWeakPtr<QORSGCompositeRing>;
  using Child = QORCompositeTPtr<QORSGCompositeRing>;

  static constexpr QORTraitRawInfo Trait() {
    return {"598F2CED-CEFC-4F4E-8A7A-535D5624EE5A", 6, QORTraitRawInfo::Single};
  }

  // The main parent: the first one added, unless it is set. Setting it doesn't add it to the others.
  virtual HRESULT SetParent(const Parent& ring) = 0;
  virtual const Parent& GetParent() const = 0;
  virtual HRESULT AddParent(const Parent& ring) = 0;
  virtual HRESULT RemoveParent(const Parent& ring) = 0;
  virtual HRESULT RemoveAllParents() = 0;
  virtual const std::vector<Parent>& GetParents() const = 0;

  // Only this end of the link: the child's is set with AddParent.
  virtual HRESULT AddChild(const Child& ring) = 0;
  // E_FAIL for a ring that is no child.
  virtual HRESULT RemoveChild(const Child& ring) = 0;
  virtual const std::vector<Child>& GetChildren() const = 0;
};

class QOR_EXPORT QORCompHierarchyDefaultImpl : public QORSGCompositeHost1<QORCompHierarchy, QORSGComposite> {
 public:
  HRESULT OnRingEvt(const QORRingEvt& event) override;
  HRESULT OnRepEvt(const QORRepEvt& event) override;

  HRESULT SetParent(const Parent& ring) override;
  const Parent& GetParent() const override { return _parent; }
  HRESULT AddParent(const Parent& ring) override;
  HRESULT RemoveParent(const Parent& ring) override;
  HRESULT RemoveAllParents() override;
  const std::vector<Parent>& GetParents() const override { return _parents; }

  HRESULT AddChild(const Child& ring) override;
  HRESULT RemoveChild(const Child& ring) override;
  const std::vector<Child>& GetChildren() const override { return _children; }
  HRESULT RemoveAllChildren();

 protected:
  ~QORCompHierarchyDefaultImpl() override;

 private:
  Parent _parent = nullptr;
  std::vector<Parent> _parents;
  std::vector<Child> _children;
};
