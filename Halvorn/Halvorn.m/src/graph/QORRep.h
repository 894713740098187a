#pragma once

#include <atomic>

#include "System/QORBaseUnknown.h"
#include "System/list.h"
#include "graph/QORGraphicAttributeSet.h"
#include "graph/QORModelIdentificator.h"

class IVisSGNode;
class IVisSGObject;
class QORBoundingElement;
class QORGraphicMaterial;
class QORGraphicPrimitive;
class QORManipulator;
class QORMappingOperator;
class QORMaterialApplication;
class QOROutlineBuilder;
class QORPathElement;
class QORRender;
class QORRepPath;
class QORRepWeakRef;
class QORSGCompositeRing;
class QORUnicodeString;
class QOR4x4Matrix;
class VisSGObserver;
class VisSGOccurrenceHook;
struct VisSGOccurrenceUpdateData;
class vDrawInformation;

// Which of the reps in a rep count: those that the shown space has, or hidden ones as well.
enum class QORContent { Shown, Whole };

// Node of the scene graph. It holds what every node needs: attributes, links to its parents, the application
// object it stands for, and what observers and components attach. Children are kept by bags only; the base
// answers as a leaf.
//
// A rep is made by the creation function of its class, put under parents and visited by renders: Draw asks
// the render whether the rep takes part and then calls DrawShading, which derived classes override to draw or
// to pass the render on to their children. Every parent link holds a reference, and the reference of the
// creation belongs to the graph, which gives it back once: by Destroy or with the last bag. Whoever keeps a
// rep longer holds a reference of his own, for as many scenes and windows as he likes.
//
// Reps exist in millions. Whatever only few of them have lies in a record that is allocated on demand. The
// scene-graph interface of a rep lies right before it in the same block, hence the own operator new: reps
// never stand on the stack.
class QOR_EXPORT QORRep : public QORBaseUnknown {
  QORDeclareClass;

  static QORRep* CreateRep();
  // A copy looks the same, but starts without parents, observers and components.
  QORRep(const QORRep& other);
  QORRep& operator=(const QORRep& other);
  static void* operator new(size_t size) noexcept;
  static void operator delete(void* rep);

  using QORBaseUnknown::QueryInterface;
  HRESULT QueryInterface(const IID& iid, void** out) override;
  uint32_t AddRef() override;
  uint32_t Release() override;
  virtual IVisSGObject* GetInterface() const;
  IVisSGNode* GetIVisSGNode() const;
  uint32_t GetRefCount() const { return m_cRef.load(std::memory_order_relaxed); }
  // Always 1: parents hold real references.
  int GetRefNbr() const { return 1; }

  // Leaves every parent, tells observers and managers, and gives back the reference of the creation, unless
  // that was done before. Bags only take a rep out: whoever deletes it calls this.
  virtual void Destroy();
  // Whether that is still there, and the graph's. Where links hold no references: whether the last bag ends
  // the rep.
  bool BelongsToGraph() const;
  void SetBelongsToGraph(bool belongs);

  // Children: none here.
  virtual HRESULT AddChild(QORRep& child);
  virtual HRESULT AddChild(QORRep* child);
  virtual void RemoveChild(QORRep& child);
  virtual HRESULT RemoveChild(QORRep* child);
  virtual void Empty();
  virtual list<QORRep>* GetChildren();
  virtual HRESULT StartIterationOnChildren(void*& iterator);
  virtual HRESULT GetNextChild(void*& iterator, QORRep*& child);
  virtual HRESULT EndIterationOnChildren(void*& iterator);
  // Only tell the observers that an edge came or went.
  virtual HRESULT AddChildren(QORRep& child);
  virtual void RemoveChildren(QORRep& child);

  // Parents, called by bags. The forms by reference also carry the attribute type up to the parent.
  virtual void AddParent(QORRep& parent);
  virtual HRESULT AddParent(QORRep* parent);
  // `count` receives the reference count that is left.
  virtual HRESULT RemoveParent(QORRep& parent, uint32_t* count);
  virtual void RemoveParent(QORRep& parent);
  virtual HRESULT RemoveParent(QORRep* parent);
  // From the last parent to the first; parents may be removed meanwhile.
  virtual HRESULT StartIterationOnParents(void*& iterator);
  virtual HRESULT GetNextParent(void*& iterator, QORRep*& parent);
  virtual HRESULT EndIterationOnParents(void*& iterator);
  virtual int GetNbParents() const;
  // Null beyond the last parent.
  virtual QORRep* GetRepParents(int index) const;
  // Whatever draws the rep: its parents, and then the holder of a level of detail. Null beyond the last.
  QORRep* GetRepAbove(int index) const;
  // The rep's own list, which it keeps from then on, and a copy for the caller; the copy is null without
  // parents.
  virtual list<QORRep>* GetParents();
  virtual list<QORRep>* GetParentListCopy() const;

  // Attributes. Setters notify the observers when something changed. What lies below a bag, and faces and
  // primitives with attributes of their own, take the rep's colour only with the inheritance mode
  // QORInheritColor.
  const QORGraphicAttributeSet& GetRepGAS() const { return _attributes; }
  void GetGraphicAttributeSet(QORGraphicAttributeSet& attributes) const { attributes = _attributes; }
  void SetGraphicAttributeSet(const QORGraphicAttributeSet& attributes);
  virtual HRESULT GetAttribute(_VisAttributeID id, _VisDataType type, void* data);
  virtual HRESULT SetAttribute(_VisAttributeID id, _VisDataType type, void* data);
  // Only then the alpha of the colour counts; below a bag, and for what has a look of its own, with
  // QORInheritAlpha.
  virtual void SetTransparentMode(unsigned on);
  virtual void SetHighlightMode(int on, int unused);
  // 1 hides.
  virtual void SetShowMode(int hidden, int unused);
  virtual void SetColor(unsigned index);
  virtual void SetColorRGBA(unsigned r, unsigned g, unsigned b, unsigned a);
  virtual void SetLineType(unsigned type);
  virtual void SetThickness(unsigned thickness);
  virtual void SetFixedThickness(unsigned thickness);
  virtual void SetLowlightMode(unsigned on);
  // 1 makes the rep unpickable.
  virtual void SetPickMode(unsigned unpickable);
  virtual void SetShowFreeMode(unsigned on);
  virtual int IsHidden();
  int IsShowFree() const { return _attributes.GetShowFreeMode(); }
  virtual void SortGraphicAttributeSet();

  // QORInheritanceBit values add up; QOREndInheritance of one clears it, QORInheritNothing all.
  unsigned GetInheritanceMode() const { return GetFlags() & InheritanceMask; }
  void SetInheritanceMode(unsigned mode);
  int GetDefaultLookIdx() const { return GetFlags() >> LookShift & 3; }
  void SetDefaultLookIdx(int index);
  // A filtered rep is not drawn.
  int IsFiltered() const { return Has(Filtered); }
  void SetFiltered(unsigned filtered);
  int IsASprite() const { return Has(Sprite); }
  void SetAsSprite(int on);
  int IsCompiledHierarchy() const { return Has(CompiledHierarchy); }
  void SetCompiledHierarchy(int on);
  int IsIn3DBackground() const { return Has(In3DBackground); }
  void SetIn3DBackground(int on);
  int IsWorldScalable() const { return Has(WorldScalable); }
  void SetWorldScalable(int on);

  // Materials and texture coordinates: none here.
  virtual void SetGraphicMaterial(QORGraphicMaterial* material);
  virtual QORGraphicMaterial* GetGraphicMaterial() const;
  virtual void SetMaterialInheritance(int inheritance);
  virtual int GetMaterialInheritance();
  virtual void AddMaterialApplication(const QORMaterialApplication& application);
  virtual QORMaterialApplication* GetMaterialApplication() const;
  virtual const list<QORMaterialApplication>& GetListOfMaterialApplication() const;
  virtual void RemoveAllMaterialApplication();
  virtual void SetTopMaterialLayer(unsigned layer);
  virtual unsigned GetTopMaterialLayer() const;
  virtual void UpdateTextureCoordinates(QORMappingOperator* mapping);
  virtual void UpdateTextureCoordinatesWithLegacy(QORMappingOperator* mapping, unsigned, unsigned,
                                                  const QORUnicodeString& set);
  virtual void SetIsValidTC(int valid);
  virtual int GetIsValidTC();

  // Drawing. `inside` is non-zero when the rep is known to lie whole in the view. Windows look at their
  // scenes one after the other: a class of a host's own must not wait here for a thread that works with
  // scenes.
  virtual void Draw(QORRender& render, int inside);
  virtual void DrawShading(QORRender& render, int inside);
  virtual void DrawPath(QORRender& render, int inside, QORRepPath& path);
  virtual int IsOkToDraw(QORRender& render, int inside);
  virtual HRESULT BuildRepPath(const QORPathElement& element, QORRepPath& path);
  virtual HRESULT BuildHightlightLook(const QORPathElement& element, QORRepPath& path);

  // Bounds are recomputed when somebody asks for those of an invalid rep. Others may wait for them: a class
  // of a host's own must not wait meanwhile for a thread that works with scenes. Nor may it go through its
  // parts by iterators, visitors or renders: these wait for frames once there has been a mapping operator.
  virtual int IsInvalid();
  virtual void SetInvalid();
  virtual void ComputeBoundingElement(int show);
  // The same when they are out of date, and for any number of threads at once.
  void ComputeIfInvalid() {
    if (IsInvalid()) ComputeInvalid();
  }
  // Whether something in the rep is hidden. Only then it has other bounds for each content.
  bool HasHiddenContent() const { return Has(HiddenContent) != 0; }
  // Who draws the rep without being its parent. Its bounds change with those of the rep.
  void SetHolder(QORRep* holder);
  // Null for a rep that is neither 2D nor 3D.
  virtual QORBoundingElement* GetBoundingCube();

  // What 2D and 3D reps and their kinds answer.
  virtual int IsA3DRep();
  // The matrix that places the children in space, null without one. Display lists refer to it.
  virtual const QOR4x4Matrix* GetPlacement() const;
  // Starts to fetch from memory what a traversal reads of the rep's content.
  virtual void FetchContent() const;
  // A view mode of its own, at once; with the flag only while the support's has QORViewRepModes.
  virtual void SetViewMode(int mode, int add, int flag);
  virtual int ViewMode(int mask, int* flag) const;
  virtual unsigned GetPLMRenderingStyle(unsigned);
  virtual void SetRepPickMode(int mode, int on);
  virtual int GetRepPickMode(int mask) const;
  virtual void SetLayerNumber(int layer);
  // -1 for none. Reps of sheets have none.
  virtual int GetLayerNumber();
  virtual int IsAScissorRep() const;
  virtual float* GetScissorPolygon() const;
  virtual QORGraphicPrimitive* GetGeomElement(int index);
  virtual int GetGeomIndex(const QORGraphicPrimitive* primitive);
  virtual void NotifyGeomElementModification(int index);

  // Identity. The modeller's identifier has two names.
  virtual QORModelIdentificator* GetIdentificator();
  void SetNewId(QORModelIdentificator& identificator);
  void UnreferenceRepFromManager(int mode);
  virtual void SetZRWId(unsigned id);
  virtual unsigned GetZRWId();
  void SetDIZId(unsigned id) { SetZRWId(id); }
  unsigned GetDIZId() { return GetZRWId(); }
  virtual void SetNamingContext(int context);
  virtual int GetNamingContext();
  QORManipulator* GetManipulator() const;
  void SetManipulator(QORManipulator* manipulator);

  // What others attach to the rep.
  VisSGOccurrenceHook*& GetObserverHook() { return _hook; }
  int IsObservable() const { return Has(Observable); }
  bool IsObservable(const VisSGObserver& observer) const;
  bool IsObserved();
  // One reference belongs to the rep.
  QORSGCompositeRing* GetCompositeRing() const;
  // Adds the ring to those of the rep; null takes all off.
  void SetCompositeRing(QORSGCompositeRing* ring);
  virtual vDrawInformation* GetDrawInformation();
  void ClearDrawInformation(unsigned unused = 0);
  // Lets go of what the rep has worked out from its content: for a change of looks what depends on them, for
  // one of the shape everything, also bounds. Only QORTellChange calls it.
  virtual void DropDerived(bool isOtherShape);
  // With one holder more, which is the caller.
  virtual QORRepWeakRef* GetRepWeakRef();

  // 3 the object, 2 its lists, 0 what it owns, other modes everything.
  virtual unsigned GetSizeInBytes(int mode);

  // How much of a partly loaded scene is visited. Callers save it, change it and put it back.
  static int GetSemanticLevel();
  static void SetSemanticLevel(int level);

  // Kept for older callers; they do nothing.
  void* GetControllerId() const { return nullptr; }
  void SetControllerId(void*) {}
  void* GetMPRenderingFlags(short) const { return nullptr; }
  void ReleaseMPRenderingFlags() {}
  void SetRepWeakRef(QORRepWeakRef*) {}

 protected:
  QORRep();
  QORRep(QORModelIdentificator& identificator, void* unused);
  ~QORRep() override;

  // Hidden reps are looked at to highlight them, and where annotation filters may show them.
  static bool HighlightsHidden(const QORRender& render);
  static bool ShowsHiddenByAnnotation(const QORRender& render);
  // The Draw of bags: their children may be hidden where they are not, and the other way round.
  void DrawBag(QORRender& render, int inside);
  // What a highlighted or lowlighted rep imposes on what is drawn below it along a path.
  int GetPathInheritance() const;

  // What a render may draw of the rep.
  static QORContent GetContentFor(const QORRender& render);
  void InvalidateHolders();
  // For ComputeBoundingElement of reps that hold others. `measure` sets the rep's own bounds to those of a
  // content, and tells whether something in it is hidden.
  template <class Bounds>
  void ComputeForEachContent(Bounds& own, bool withHidden, auto&& measure) {
    KeepBounds(nullptr, nullptr);
    if (!measure(QORContent::Whole)) return;
    const Bounds whole = own;
    measure(QORContent::Shown);
    KeepBounds(new Bounds(own), new Bounds(whole));
    if (withHidden) own = whole;
  }
  // Of a rep with hidden content.
  QORBoundingElement& GetKeptBounds(QORContent content) const {
    return *GetAttachments()->bounds[static_cast<int>(content)];
  }
  // None where all content has the rep's own bounds.
  void KeepBounds(QORBoundingElement* shown, QORBoundingElement* whole) {
    if (shown || HasHiddenContent()) StoreBounds(shown, whole);
  }
  // What a frame last computed texture coordinates by: 0, or the state of a mapping operator.
  uint32_t GetMappedAs() const;
  void SetMappedAs(uint32_t state);

  // For a class that has none of its own. One thread at a time asks for it.
  QOROutlineBuilder& KeepOutlineBuilder();
  void DropOutlineBuilder();

  virtual void NotifyAttribChange();
  void NotifyMatrixChange(bool matrixSet);
  void NotifyObservers(unsigned change);
  // Only for VisSGObservableStatus, which keeps the observers up to date.
  void SetObservable(int on);
  void ClearDrawInformation(unsigned unused, bool touched);
  void CheckMultiFather(QORRep&) {}
  void CheckMultiFather() {}

 private:
  friend class VisSGObservableStatus;
  friend class QORRepWeakRef;

  enum Flag : uint32_t {
    InheritanceMask = (1u << 23) - 1,
    LookShift = 23,
    Observable = 1u << 25,
    CompiledHierarchy = 1u << 26,
    In3DBackground = 1u << 27,
    Sprite = 1u << 28,
    HiddenContent = 1u << 29,
    Filtered = 1u << 30,
    WorldScalable = 1u << 31,
  };

  // What most reps don't have.
  struct Attachments {
    QORManipulator* manipulator = nullptr;
    QORSGCompositeRing* ring = nullptr;
    QORRepWeakRef* weakRef = nullptr;
    QORRep* holder = nullptr;
    QORBoundingElement* bounds[2] = {};  // for each content, when something in the rep is hidden
    QOROutlineBuilder* outlineBuilder = nullptr;
    uint32_t mappedAs = 0;
    std::atomic<bool> isOnlyHeld = false;  // the graph has no reference on it but those of the links
  };

  uint32_t GetFlags() const { return _flags.load(std::memory_order_relaxed); }
  int Has(Flag flag) const { return (GetFlags() & flag) != 0; }
  bool SetFlag(Flag flag, bool on);
  void ComputeInvalid();
  void NotifyIf(bool attributesChanged);
  void VisibilityChanged();
  void StoreBounds(QORBoundingElement* shown, QORBoundingElement* whole);
  bool TakesPart(const QORRender& render) const;

  // Most reps that have anything attached have only a ring, or only a weak reference: then its address, with
  // one of these bits, takes the place of the record.
  static constexpr uintptr_t OnlyRing = 1, OnlyWeakRef = 2;

  template <class T>
  static T* GetOnly(uintptr_t kind, uintptr_t attached) {
    return attached & kind ? reinterpret_cast<T*>(attached - kind) : nullptr;
  }
  Attachments* GetAttachments() const {
    const uintptr_t attached = _attached.load(std::memory_order_acquire);
    return attached & (OnlyRing | OnlyWeakRef) ? nullptr : reinterpret_cast<Attachments*>(attached);
  }
  Attachments& MakeAttachments();
  QORRepWeakRef* FindWeakRef() const;
  QORRepWeakRef* AttachWeakRef(QORRepWeakRef* weakRef);
  void AttachRing(QORSGCompositeRing* ring);
  void SetWeakRef(QORRepWeakRef* weakRef);
  void UnreferenceWeakRef();
  bool AddRefIfAlive();

  // Most reps have one parent, which is read and set without a lock. With this bit the address is that of an
  // own list of them, which the rep keeps from then on.
  static constexpr uintptr_t ParentList = 1;

  list<QORRep>* GetParentList() const;
  list<QORRep>& ParentsAsList();
  bool IsAmong(const list<QORRep>& parents, QORRep& parent) const;
  bool LinkParent(QORRep* parent);
  bool UnlinkParent(QORRep& parent);
  uint32_t ReleaseParentLink();
  bool TakeParent(QORRep& parent);
  void TellNewParent(QORRep& parent);
  void PassTypeTo(QORRep& parent);
  void DestroyInternal();

  QORGraphicAttributeSet _attributes;
  QORModelIdentificator _identificator;
  VisSGOccurrenceHook* _hook = nullptr;
  std::atomic<uintptr_t> _parents{0};
  std::atomic<uintptr_t> _attached{0};
  // Last: a derived class starts in the four bytes behind it. Frames set some while others read.
  std::atomic<uint32_t> _flags{WorldScalable | In3DBackground};
};

inline QORSGCompositeRing* QORRep::GetCompositeRing() const {
  const uintptr_t attached = _attached.load(std::memory_order_acquire);
  if (!attached || attached & OnlyWeakRef) return nullptr;
  if (attached & OnlyRing) return GetOnly<QORSGCompositeRing>(OnlyRing, attached);
  return std::atomic_ref(reinterpret_cast<Attachments*>(attached)->ring).load(std::memory_order_acquire);
}
