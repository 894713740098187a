/*
 * Puts the draw informations of a rep behind one interface, so that callers can loop over
 * GetNumSubGeom geometries whether there is one or many. The single form keeps its geometry in
 * fields; the assembly form keeps parallel lists that share an index. AddVDrawInformation fills
 * them and ClearVDrawInformations ends the draw informations. The drawable data is one object for
 * the whole composite and can outlast a clear.
 */
#pragma once

#include "base/QORVizAllocator.h"
#include "composites/QORSGCompositeHost.h"
#include "geometry/QOR3DBoundingSphere.h"
#include "geometry/QOR4x4Matrix.h"

// Only pointers are needed here; the source file includes the full types, since it calls Destroy.
class vDrawInformation;
class vDrawableData;

// What the render engine draws of a rep, with bounds and, for assemblies, placements. The composite owns what
// it is given.
class QOR_EXPORT QORCompDrawInformations : public QORSGComposite {
 public:
  // How an assembly is put together into few draws.
  struct BatchingParameters {
    int32_t m_LODCount = 1;
    int32_t m_MaxBufferSize = 0x2000000;
    bool m_BakeOccurrenceMatrices = true;
    bool m_ClusterDrawLODs = false;
  };

  static constexpr QORTraitRawInfo Trait() {
    return {"6CF6CCE2-AAB7-4C8D-8303-CE63A09B5663", 10, QORTraitRawInfo::Single};
  }

  // The single form replaces its geometry and ends the old draw information, while the assembly
  // form appends.
  virtual HRESULT AddVDrawInformation(vDrawInformation* info, const QOR4x4Matrix& matrix,
                                      const QOR3DBoundingSphere& sphere) = 0;
  // The caller keeps what was there before.
  virtual HRESULT SetVDrawInformation(unsigned i, vDrawInformation* info) = 0;
  // With E_FAIL, `info` is left as it was. Success can still give null, as in a single form that
  // has nothing yet.
  virtual HRESULT GetVDrawInformation(unsigned i, vDrawInformation*& info) const = 0;
  // The data of the drawable stays when it says so itself.
  virtual void ClearVDrawInformations() = 0;
  virtual unsigned GetNumSubGeom() const = 0;
  // The pointer stays the composite's, and a later clear or SetIDrawableData may destroy what it
  // points to.
  virtual vDrawableData* GetIDrawableData() const = 0;
  // Ends the previous data unless it is the same object; null just removes it.
  virtual void SetIDrawableData(vDrawableData* data) = 0;
  // Null where there is only one geometry.
  virtual const BatchingParameters* GetBatchingParameters() const = 0;
  // One for each geometry; null without any.
  virtual const QOR4x4Matrix* GetMatrixList() const = 0;
  virtual const QOR3DBoundingSphere* GetBoundingElementsList() const = 0;
};

// Puts all parameters back to the defaults above.
QOR_EXPORT void InitDrawInformationDescriptor(QORCompDrawInformations::BatchingParameters& parameters);

// One geometry, in place: what nearly every rep has.
class QOR_EXPORT QORCompDrawInformationSingle
    : public QORSGCompositeHost1NoListeners<QORCompDrawInformations, QORSGComposite> {
 public:
  // This operator and the next belong together: memory from PermanentNew has to go back through
  // PermanentDeallocate.
  static void* operator new(size_t size) { return QORVizAllocator::PermanentNew(size); }
  static void operator delete(void* composite) { QORVizAllocator::PermanentDeallocate(composite); }

  uint32_t GetSizeInBytes(int withObject) override;

  HRESULT AddVDrawInformation(vDrawInformation* info, const QOR4x4Matrix& matrix,
                              const QOR3DBoundingSphere& sphere) override;
  HRESULT SetVDrawInformation(unsigned i, vDrawInformation* info) override;
  HRESULT GetVDrawInformation(unsigned i, vDrawInformation*& info) const override;
  void ClearVDrawInformations() override;
  // Answers 1 even before anything is added, and again after a clear.
  unsigned GetNumSubGeom() const override { return 1; }
  vDrawableData* GetIDrawableData() const override { return _data; }
  void SetIDrawableData(vDrawableData* data) override;
  const BatchingParameters* GetBatchingParameters() const override { return nullptr; }
  const QOR4x4Matrix* GetMatrixList() const override;
  // Points into the composite itself, so it is never null, and the next AddVDrawInformation
  // changes what it shows.
  const QOR3DBoundingSphere* GetBoundingElementsList() const override { return &_sphere; }

 protected:
  ~QORCompDrawInformationSingle() override;

 private:
  vDrawInformation* _info = nullptr;
  // Kept apart from _info because a clear always ends that, but this only when it doesn't survive.
  vDrawableData* _data = nullptr;
  QOR3DBoundingSphere _sphere;
};

// The geometries of an assembly.
class QOR_EXPORT QORCompDrawInformationsImpl
    : public QORSGCompositeHost1NoListeners<QORCompDrawInformations, QORSGComposite> {
 public:
  uint32_t GetSizeInBytes(int withObject) override;

  HRESULT AddVDrawInformation(vDrawInformation* info, const QOR4x4Matrix& matrix,
                              const QOR3DBoundingSphere& sphere) override;
  HRESULT SetVDrawInformation(unsigned i, vDrawInformation* info) override;
  HRESULT GetVDrawInformation(unsigned i, vDrawInformation*& info) const override;
  void ClearVDrawInformations() override;
  unsigned GetNumSubGeom() const override { return static_cast<unsigned>(_infos.size()); }
  vDrawableData* GetIDrawableData() const override { return _data; }
  void SetIDrawableData(vDrawableData* data) override;
  const BatchingParameters* GetBatchingParameters() const override { return &_parameters; }
  // Chosen on a non-const object of this class and lets the caller change the parameters. Const
  // access and calls through the interface get the read-only pointer.
  BatchingParameters& GetBatchingParameters() { return _parameters; }
  // Points into the vector, so adding or clearing geometries can invalidate it; the same goes for
  // the spheres.
  const QOR4x4Matrix* GetMatrixList() const override {
    return _matrices.empty() ? nullptr : _matrices.data();
  }
  const QOR3DBoundingSphere* GetBoundingElementsList() const override {
    return _spheres.empty() ? nullptr : _spheres.data();
  }

 protected:
  ~QORCompDrawInformationsImpl() override;

 private:
  // Owned, although the pointers are raw: the destructor ends them. This list and the next two
  // always have the same length.
  std::vector<vDrawInformation*> _infos;
  std::vector<QOR4x4Matrix> _matrices;
  std::vector<QOR3DBoundingSphere> _spheres;
  vDrawableData* _data = nullptr;
  BatchingParameters _parameters;
};
