#pragma once

#include "System/QORExport.h"
#include "System/QORSysTypes.h"

class QORMeshFitter;
class QORRefinementLevel;
class QORRep;
class QORVizRefinementLevel;

// The tool that makes finer faces and edges of coarse ones. An implementation derives from it and registers
// with QORZRWDynamic; what it doesn't override answers E_NOTIMPL. Any number of threads refine at once. The
// process has one refiner or one fitter: asking for the other kind ends it, which must wait until none does.
class QOR_EXPORT QORMeshRefiner {
 public:
  // Null when there is no implementation.
  static QORMeshRefiner* GetRefiner();
  // Takes it over and deletes the former one. Null leaves none.
  static void SetRefiner(QORMeshRefiner* refiner);
  // Gives the one that there is the library's options.
  static void InitRefiner();

  virtual ~QORMeshRefiner();
  virtual QORMeshFitter* CastToFitter();

  // Refines to a level. A block that comes back in `data` goes to ReleaseRefinementData afterwards. The first
  // form calls the second, and packs its faces and edges over one vertex buffer.
  virtual HRESULT RefineMesh(unsigned option, unsigned level, const QORVizRefinementLevel& input,
                             QORVizRefinementLevel& output, float& quality, void*& data, QORRep*& rep);
  virtual HRESULT RefineMesh(unsigned option, unsigned level, const QORVizRefinementLevel& input,
                             QORRefinementLevel& output, float& quality, void*& data, QORRep*& rep);
  virtual HRESULT RefineMesh(unsigned option, unsigned level, const QORRefinementLevel& input,
                             QORRefinementLevel& output, float& quality, void*& data, QORRep*& rep);
  virtual void ReleaseRefinementData(void* data) = 0;

  // What the values mean is the implementation's affair.
  virtual HRESULT ActivateQualityCriterion(int on);
  virtual HRESULT SelectQualityCriterion(unsigned criterion);
  virtual HRESULT SetRefOption_MemOptim_NONUniformTess(int on);
  virtual HRESULT SetRefOption_MemOptim_VizVertexBuffer(int on);
  virtual HRESULT SetRefOption_UnflipControlPoints(int on);
  virtual HRESULT SetOutputTraces(int on);
  virtual HRESULT ComputeQuality(unsigned criterion, const QORRefinementLevel& level, float& quality);
  virtual HRESULT ComputeQuality(unsigned criterion, const QORVizRefinementLevel& level, float& quality);

 protected:
  // The tool of that kind, loaded in place of one of the other.
  static QORMeshRefiner* GetTool(bool fitter);

 private:
  static QORMeshRefiner* sRefiner;
};

// A refiner that can also find the coarse UV mesh of a rep.
class QOR_EXPORT QORMeshFitter : public QORMeshRefiner {
 public:
  static QORMeshFitter* GetFitter();
  static void SetFitter(QORMeshFitter* fitter) { SetRefiner(fitter); }

  QORMeshFitter* CastToFitter() override;
  virtual HRESULT SetUVBaseMeshFittingMode(int mode);
  virtual HRESULT CreateUVBaseMesh(const QORRep* source, float accuracy, int option, QORRep*& result);
};
