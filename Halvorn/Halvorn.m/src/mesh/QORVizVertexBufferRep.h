#pragma once

#include <memory>
#include <vector>

#include "mesh/QORVizPrimitiveSet.h"
#include "reps/QOR3DRep.h"

class IVisSG3DBody;
class QORRepPath;
class QORVisGPUStorageManager;
class QORViz3DFace;
class QORVizUV3DFaceVBO;
class QORVizUV3DStdEdgeVBO;
class QORVizVertexBuffer;
enum QORZRWScaleCategory : int32_t;
namespace QORBodyLook {
struct EdgeLook;
}

// Takes the pieces of a rep that is read while it is drawn, for the rep to get them at once later. The arrays
// come from malloc; they and what they hold belong to the owner of this record.
struct _TemporarySwitchData {
  unsigned lodCount = 0;  // from the coarsest one on
  QORViz3DFace** lodFaces = nullptr;
  QORGraphicAttributeSet* lodAttributes = nullptr;
  unsigned setCount = 0;
  QORVizPrimitiveSet** sets = nullptr;
  int repPosition = -1;
  QORVizVertexBuffer* vertexBuffer = nullptr;
};

// The tessellation of a shape, ready to be drawn: one vertex buffer, and sets of faces, edges and points over
// it, one for each kind of geometry. Levels of detail are single coarser faces, ordered from fine to coarse.
//
// A drawing index names a primitive by the order in which a picking render draws them.
class QOR_EXPORT QORVizVertexBufferRep : public QOR3DRep {
  QORDeclareClass;

  static QORVizVertexBufferRep* CreateRep();
  // Takes over the array, from malloc, and its sets, of which there are 15 at most.
  static QORVizVertexBufferRep* CreateRep(QORVizVertexBuffer* buffer, unsigned count,
                                          QORVizPrimitiveSet** sets);
  QORVizVertexBufferRep(const QORVizVertexBufferRep&) = delete;
  QORVizVertexBufferRep& operator=(const QORVizVertexBufferRep&) = delete;
  static void* operator new(size_t size) noexcept;
  static void operator delete(void* rep);
  IVisSG3DBody* GetIVisSG3DBody() const;

  QORVizVertexBuffer* GetVertexBuffer() const { return _buffer; }
  // Holds a reference.
  void SetVertexBuffer(QORVizVertexBuffer* buffer);
  // Takes over the sets but not the array; only once.
  void SetSets(unsigned count, QORVizPrimitiveSet* const* sets);
  unsigned GetNbSets() const { return _setCount; }
  QORVizPrimitiveSet* GetSet(unsigned index) const { return _sets[index]; }
  // The first one of this type, or null.
  QORVizPrimitiveSet* GetSet(QORVizGeomType type) const;
  QORVizPrimitiveSet* SearchSet(QORVizGeomType type) const { return GetSet(type); }
  QORVizPrimitive* RetrievePrimitiveFromDrawingIndex(unsigned index) const;

  // Levels of detail. The rep has one reference on each face as long as it owns what it holds.
  void AddLOD(QORViz3DFace* face, float sag, const QORGraphicAttributeSet& attributes);
  unsigned NumberOfLODs() const { return _levels ? static_cast<unsigned>(_levels->faces.size()) : 0; }
  // Null while a level is not loaded.
  QORViz3DFace* LODFace(unsigned level) const;
  const QORGraphicAttributeSet* LODAttribute(unsigned level) const;
  float LODSag(unsigned level) const;
  HRESULT GetLODAttribute(unsigned level, QORGraphicAttributeSet& attributes) const;
  // The number of levels when there is none.
  unsigned GetFirstAvailableLOD() const;
  // How many are there, counted from the coarsest one up to the first gap.
  unsigned GetNbLODsUnStreamed() const;

  // How far the tessellation is from the shape.
  float GetSag() const { return _sag; }
  void SetSag(float sag);
  QORZRWScaleCategory GetScale() const { return _scale; }
  void SetScale(QORZRWScaleCategory scale) { _scale = scale; }
  int GetAllocMode() const { return _ownsPrimitives; }
  // Also of all sets.
  void SetAllocMode(int mode);
  // Whether its sets may be merged for drawing.
  bool IsVBODrawable() const { return _isVBODrawable; }
  void SetVBODrawable(bool on) { _isVBODrawable = on; }
  // Whether the storage of a merged primitive, or of its buffer, must be filled again.
  static bool DoUpdateVBOEdges(QORVisGPUStorageManager* manager, QORVizUV3DStdEdgeVBO* edge);
  static bool DoUpdateVBOFaces(QORVisGPUStorageManager* manager, QORVizUV3DFaceVBO* face);
  static bool DoUpdateVBOVertexBuffers(QORVisGPUStorageManager* manager, QORVizVertexBuffer* buffer);

  // The attributes that cover most of the faces, from which edges take their colour. The face is kept from
  // the first call on; null without faces.
  const QORGraphicAttributeSet* DominantAttribute();
  // Gives each face vertices of its own, once: for flat shading, and to be textured.
  virtual HRESULT Explode();
  void UpdateTextureCoordinates(QORMappingOperator* mapping) override;
  void UpdateTextureCoordinatesWithLegacy(QORMappingOperator* mapping, unsigned layer, unsigned inheritance,
                                          const QORUnicodeString& set) override;
  void SetIsValidTC(int valid) override;
  int GetIsValidTC() override;
  unsigned GetSizeInBytes(int mode) override;

  // Made when it is first asked for.
  QOROutlineBuilder* GetOutlineBuilder() override;
  void DropDerived(bool isOtherShape) override;
  void DrawShading(QORRender& render, int inside) override;
  void ListGeometry(QORRepGeometry& geometry) override;
  void FollowPoints(const float* points, int count) override;
  void DrawPath(QORRender& render, int inside, QORRepPath& path) override;
  // What outlines look like.
  virtual void OutlinesAttribute(QORRender& render, QORGraphicAttributeSet& attributes);

  // The rep in a stream comes in pieces: the part of all 3D reps, levels by bands of their sags, faces, and
  // all other sets. Each brings the vertices that it needs and that no piece before it brought, from `first`
  // on; readers pass the offsets of vertices and normals on and have read the counts of the piece. With
  // switch data they leave the rep as it is.
  void Stream(QORStreamer& streamer, int writeTag) override;
  void UnStream(QORStreamer& streamer) override;
  // Band 0 has the coarsest level and those with a sag above the first threshold, which fall; band b those up
  // to threshold b - 1. Both answer the number of levels.
  virtual int StreamLODLevel(QORStreamer& streamer, int band, const float* thresholds, float& maxSag,
                             unsigned& first);
  virtual int UnStreamLODLevel(QORStreamer& streamer, int band, unsigned& vertexOffset,
                               unsigned& normalOffset, unsigned vertexCount, unsigned normalCount,
                               _TemporarySwitchData* data = nullptr);
  virtual void StreamFaces(QORStreamer& streamer, unsigned first);
  virtual void UnStreamFaces(QORStreamer& streamer, unsigned& vertexOffset, unsigned& normalOffset,
                             unsigned vertexCount, unsigned normalCount,
                             _TemporarySwitchData* data = nullptr);
  virtual void StreamOtherSets(QORStreamer& streamer, bool withPoints, bool withEdges, bool withIsopars);
  virtual void UnStreamOtherSets(QORStreamer& streamer, _TemporarySwitchData* data = nullptr);

  // For those that stand in for a rep which is still in its file; -1 is no position.
  virtual int IsAProxy() const { return 0; }
  virtual int GetRepPosInStreamer() const { return -1; }
  virtual void SetRepPosInStreamer(int) {}
  // For those that tessellate anew as the view changes; answers an HRESULT.
  virtual int ActivateRefinement(QORRender&, int) { return 0; }

 protected:
  // Whether a clipping box takes away every primitive.
  bool IsClippedAway(QORRender& render) const;
  QORVizVertexBufferRep();
  ~QORVizVertexBufferRep() override;

  bool IsExploded() const { return _isExploded; }
  void SetExploded() { _isExploded = true; }
  // Takes it over, also when there is no room for it.
  void AddSet(QORVizPrimitiveSet* set);
  // In place of the face that the level had.
  void SetLevel(unsigned level, QORViz3DFace* face, const QORGraphicAttributeSet& attributes);
  bool HasEdges() const;
  // After a change of the geometry.
  void DropGroups() const;
  // For a render that finds outlines: it gets the faces, and draws what it found.
  bool DrawsOutlines(const QORRender& render) const;
  void DrawOutlines(QORRender& render);
  // Not for picks. Here they are not drawn.
  virtual void DrawIsopars(QORRender&) const {}

 private:
  friend class VertexBufferRepForm;
  static constexpr unsigned MaxSets = 15, MaxLevels = 255;

  struct Levels {
    std::vector<QORViz3DFace*> faces;
    std::vector<QORGraphicAttributeSet> attributes;
    std::vector<float> sags;  // the rep's own comes first
  };

  // Levels without faces, which UnStreamLODLevel brings.
  void SetLevels(const std::vector<float>& sags);
  void UnStreamSet(QORStreamer& streamer, bool withTag, _TemporarySwitchData* data);
  // Without a tag it is one with attributes for each primitive. Null, and a corrupted streamer, for a tag
  // that stands for nothing.
  static void WriteSet(QORStreamer& streamer, QORVizPrimitiveSet& set, bool withTag);
  static std::unique_ptr<QORVizPrimitiveSet> ReadSet(QORStreamer& streamer, bool withTag = true);

  bool MayDrawGroups(QORRender& render) const;
  // Whether the render gets the merged primitives of the set, which are built when they are missing.
  bool PrepareGroups(QORRender& render, QORVizPrimitiveSet& set) const;
  void DrawGroup(QORRender& render, QORVizPrimitive& merged) const;
  void DrawEdgeGroups(QORRender& render, QORVizPrimitiveSet& set);

  unsigned FindLevel(QORRender& render) const;
  void DrawLevel(QORRender& render, unsigned level, int number) const;
  void DrawFaceSet(QORRender& render, QORVizPrimitiveSet& set, int first) const;
  void DrawFaces(QORRender& render, unsigned& index) const;
  void DrawEdges(QORRender& render, unsigned& index, bool withHidden);
  void DrawHiddenEdges(QORRender& render, QORVizPrimitiveSet& set, int first);
  void DrawPoints(QORRender& render, unsigned& index) const;
  void DrawWireEdges(QORRender& render, unsigned& index);
  void DrawOther(QORRender& render, unsigned& index) const;
  void DrawOnPath(QORRender& render, const QORRepPath& path);
  void DrawSubElement(QORRender& render, const QORRepPath& path, unsigned index);
  bool DrawFaceOnPath(QORRender& render, unsigned& index, bool asBorder) const;
  void StartDynamicInstance(QORRender& render);
  void LookForOutlines(QORRender& render);
  QORBodyLook::EdgeLook GetEdgeLook(const QORGraphicAttributeSet* attributes, QORVizGeomType type,
                                    QORRender& render);

  // When a frame has no operator any more; answers whether coordinates have changed.
  bool TakeHostTexturesBack();

  QORVizVertexBuffer* _buffer = nullptr;
  QORVizPrimitiveSet** _sets = nullptr;  // from malloc
  std::unique_ptr<Levels> _levels;
  int _dominantFace = -1;  // not its attributes: merging moves them
  std::unique_ptr<QOROutlineBuilder> _outlineBuilder;
  float _sag = 0;
  QORZRWScaleCategory _scale{};
  uint8_t _setCount = 0;
  bool _ownsPrimitives = true;
  bool _isExploded = false;
  bool _isVBODrawable = false;
};
