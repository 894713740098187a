#pragma once

#include <span>

#include "geometry/QORSphereAroundAll.h"
#include "graph/QORRep.h"

class IVisSG3DNode;
class QORGraphicPrimitive;
class QOROutlineBuilder;
class QORStreamer;
class QORRepGeometry;
enum class QORHostTextures : int;

// Base of the 3D nodes. To the base of all reps it adds a bounding sphere, computed when somebody needs it,
// material applications and a word of 3D settings.
//
// The applications are ordered by falling layer and rising inheritance; the last one, on top, is in force.
class QOR_EXPORT QOR3DRep : public QORRep {
  QORDeclareClass;

  static QOR3DRep* CreateRep();
  QOR3DRep(const QOR3DRep& source);
  QOR3DRep& operator=(const QOR3DRep& source);
  static void* operator new(size_t size) noexcept;
  static void operator delete(void* rep);

  using QORRep::QueryInterface;
  HRESULT QueryInterface(const IID& iid, void** out) override;
  IVisSG3DNode* GetIVisSG3DNode() const;
  int IsA3DRep() override;
  unsigned GetSizeInBytes(int mode) override;
  virtual void Stream(QORStreamer& streamer, int writeTag);
  virtual void UnStream(QORStreamer& streamer);

  // Bounds. The first form computes them when they are out of date, the second answers them as they are: of a
  // hidden rep those of the whole, else of what is shown, or as ComputeBoundingElement was last told.
  const QOR3DBoundingSphere& GetBoundingElement() {
    if (_sphere.IsInvalid()) ComputeIfInvalid();
    return _sphere;
  }
  const QOR3DBoundingSphere& GetBoundingElement() const { return _sphere; }
  // Of one content, and of what a render may draw.
  const QOR3DBoundingSphere& GetBoundsOf(QORContent content) {
    const QOR3DBoundingSphere& own = GetBoundingElement();
    return HasHiddenContent() ? GetKeptSphere(content) : own;
  }
  const QOR3DBoundingSphere& GetBoundsFor(const QORRender& render) {
    const QOR3DBoundingSphere& own = GetBoundingElement();
    return HasHiddenContent() ? GetKeptSphere(GetContentFor(render)) : own;
  }
  QORBoundingElement* GetBoundingCube() override;
  int IsInvalid() override;
  void SetInvalid() override;
  // Adds what the class holds; `show` 1 leaves hidden children out, 2 and 3 are 0 and 1 with the children's
  // bounds computed anew.
  void ComputeBoundingElement(int show) override;
  // Bags hear only of the first: the second is for a rep that nobody has looked at yet.
  virtual void SetBoundingElement(const QOR3DBoundingSphere& sphere);
  virtual void AddBoundingElement(const QOR3DBoundingSphere& sphere);
  void ResetBoundingElement();
  // After points of the rep were edited, 3 floats each: finite bounds that hold them no more follow. Here the
  // points are all that the rep holds.
  virtual void FollowPoints(const float* points, int count);
  // As SetBoundingElement, but what is hidden in it keeps its place in the bounds of the whole.
  void SetBoundsOfShown(const QOR3DBoundingSphere& sphere);
  // With and without hidden children. The flag becomes 1 when the rep or something in it is hidden, and is
  // left alone otherwise.
  virtual const QOR3DBoundingSphere& GetNoshowBoundingElement(int& hidden);
  virtual const QOR3DBoundingSphere& GetShowBoundingElement();

  // Materials, which are drawn with the view mode QORViewMaterials. One whose inheritance is 0, as it is at
  // first after SetGraphicMaterial, isn't drawn: set 1.
  void SetGraphicMaterial(QORGraphicMaterial* material) override;
  QORGraphicMaterial* GetGraphicMaterial() const override;
  void SetMaterialInheritance(int inheritance) override;
  int GetMaterialInheritance() override;
  // The rep stores a copy.
  void AddMaterialApplication(const QORMaterialApplication& application) override;
  QORMaterialApplication* GetMaterialApplication() const override;
  const list<QORMaterialApplication>& GetListOfMaterialApplication() const override;
  void RemoveMaterialApplication(const QORMaterialApplication& application);
  void RemoveMaterialApplication(QORMaterialApplication* application);
  void RemoveAllMaterialApplication() override;
  void SetTopMaterialLayer(unsigned layer) override;
  unsigned GetTopMaterialLayer() const override;
  // Of the application on top; without one nothing is written.
  void GetUVRotation(float& rotation) const;
  void GetUVScale(float& scale) const;
  void GetUVTranslation(float& u, float& v) const;
  void SetUVRotation(float rotation);
  void SetUVScale(float scale);
  void SetUVTranslation(float u, float v);
  // Texture coordinates are computed when a frame next needs them. Hosts need not ask for it: new primitives
  // and materials do, and changed mapping operators.
  void SetIsValidTC(int valid) override;
  int GetIsValidTC() override;
  void DropDerived(bool isOtherShape) override;
  void ForgetTextureCoordinates() { _modes &= Lasting | RenewsBelow; }
  // For frames, which call UpdateTextureCoordinatesWithLegacy by it: what they compute goes with the
  // operator, and what the host supplied comes back. Coordinates of the same operator stay untouched, since
  // other threads may be drawing them.
  void MapForFrame(QORMappingOperator* mapping, unsigned layer, unsigned inheritance,
                   const QORUnicodeString& set);
  // What they do for each rep below: the next frame looks whether it has another operator now.
  void CheckTextureCoordinatesOf(QOR3DRep& child) const;
  // When a mapping operator above comes, changes or goes: frames may not draw the place where it is, so they
  // look again wherever else the rep and those below stand.
  void CheckOtherPlaces();
  // Whether an operator, here or above, computes texture coordinates for what is below, or will yet do so.
  bool MapsBelow();
  // For the material applications that the rep holds.
  void TellMaterialChange();
  virtual int IsUVMeshToCompute() const;

  // Settings.
  void SetZRWId(unsigned id) override;
  unsigned GetZRWId() override;
  void SetNamingContext(int context) override;
  int GetNamingContext() override;
  void SetLayerNumber(int layer) override;
  int GetLayerNumber() override;
  void SetViewMode(int mode, int add, int flag) override;
  int ViewMode(int mask, int* flag) const override;
  // Whether it brings along materials or a view mode.
  bool HasOwnLook() const { return _materials || _viewModeIndex != 0; }
  void SetRepPickMode(int mode, int on) override;
  int GetRepPickMode(int mask) const override;

  // Null for classes without one of their own; the second one serves any class.
  virtual QOROutlineBuilder* GetOutlineBuilder();
  QOROutlineBuilder& FindOutlineBuilder();
  // For readers of geometry: adds what the rep itself shows. Here that is what GetGeomElement answers, up to
  // the first null.
  virtual void ListGeometry(QORRepGeometry& geometry);

 protected:
  QOR3DRep();
  QOR3DRep(QORModelIdentificator& identificator, void* unused);
  ~QOR3DRep() override;

  // Whether the render wants the rep: drawable, in view, and not too small. `inside` tells that the parent
  // lies whole in the view, and becomes 1 when the rep does.
  int OkToDraw(QORRender& render, int* inside);
  // For those who have computed them: tells everybody.
  void TextureCoordinatesChanged();
  // What each UpdateTextureCoordinates owes the host's coordinates before it computes.
  QORHostTextures GetStepBeforeMapping() const;
  bool IsMappedForFrame() const;
  // All that an UpdateTextureCoordinates has to do, where one operator is for all. Some may be null.
  void MapPrimitives(const QORMappingOperator* mapping, std::span<QORGraphicPrimitive* const> primitives);
  // The bounds as they are, to be changed.
  QOR3DBoundingSphere& GetSphere() { return _sphere; }
  // Whether points have left the sphere. Most that move stay within it: then only its box grows, and soon
  // needs to no more.
  bool LeaveBounds(const float* points, int count);
  // Without the decals that have widened them.
  const QOR3DBoundingSphere& GetOwnBounds() const;
  // Whether they are those of the content, in place of those of the host, who may have left room for more.
  bool IsMeasured() const { return _modes & Measured; }
  void SetMeasured(bool on) { on ? _modes |= Measured : _modes &= ~Measured; }
  // For reps that hold others: adds what the child has of a content, and tells whether something is hidden
  // there.
  static bool AddBoundsOf(QOR3DRep& child, QORContent content, QORSphereAroundAll& all) {
    child.ComputeIfInvalid();
    const bool hidden = child.IsHidden(), hasHidden = child.HasHiddenContent();
    if (!hidden || content == QORContent::Whole)
      all.Add(hasHidden ? child.GetKeptSphere(content) : child._sphere);
    return hidden || hasHidden;
  }

 private:
  static constexpr uint32_t NoLayer = 0xFFFF;

  QOR3DBoundingSphere& GetKeptSphere(QORContent content) const {
    return static_cast<QOR3DBoundingSphere&>(GetKeptBounds(content));
  }
  // Below the first application of a higher priority.
  void StoreApplication(const QORMaterialApplication& application);
  // Deletes those that the predicate accepts and brings the best one of the others to the top.
  bool RemoveApplications(auto&& isWanted);
  void SendMaterialChange();

  uint32_t _zrwId = 0;
  QOR3DBoundingSphere _sphere;
  list<QORMaterialApplication>* _materials = nullptr;  // owned, null for none
  uint16_t _layer = NoLayer;
  uint8_t _viewModeIndex : 5 = 0;  // into a table of masks
  uint8_t _viewModeFlag : 1 = 0;
  uint8_t _namingContext : 2 = 0;
  // Renders on several threads read and set ValidTC.
  std::atomic<uint8_t> _modes{0};
  // RenewsBelow: all below gets new coordinates, too. Mapped: GetMappedAs still holds.
  static constexpr uint8_t PickModes = 0x07, Measured = 0x08, Lasting = PickModes | Measured,
                           RenewsBelow = 0x20, Mapped = 0x40, ValidTC = 0x80;
};
