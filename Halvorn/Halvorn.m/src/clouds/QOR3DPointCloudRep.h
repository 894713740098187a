#pragma once

#include <memory>

#include "Math/QORMathBox.h"
#include "System/QORHolder.h"
#include "clouds/OOCPCPickingHelper.h"
#include "clouds/OOCPointData.h"
#include "reps/QOR3DRep.h"

class OOCPointCloudVisuProxy;
class QOR3DPointCloudRender;
class QOR3DPointCloudRepImpl;
class QOR3DViewpoint;
class QORCullingRender;
class QORPointCloudEffect;
class QORSupport;
class QORViewer;

// A cloud with more points than memory holds. An engine of the host has them, and loads what each view needs;
// the rep draws it. Until all is there the host answers two messages on its main thread:
// "OOCPointCloudVisitMsg" by drawing its viewers again and "OOCPointCloudTraverseMsg" by Traverse.
class QOR_EXPORT QOR3DPointCloudRep : public QOR3DRep {
  QORDeclareClass;

  // What the last pick has left in the cloud.
  enum FrustumType : int { NoFrustum = 0, SelectionFrustum = 1, PickedFrustum = 2 };
  // What gives the points their colours.
  enum Rendering : int {
    ColorRendering = 0,
    ScalarFieldRendering = 1,
    PaletteRendering = 2,
    CollisionRendering = 3,
    HillshadeRendering = 4,
    DynamicHillshadeRendering = 5,
    ClassificationRendering = 6,
    HideAndColorRendering = 7
  };

  // The effects, and the data of the points that they need.
  struct ColorEffect {
    bool dynamicHillshade = false;
  };
  struct ScalarFieldEffect {
    std::string dataName;
    oocpc::visu::Type dataType = oocpc::visu::TypeNative;
    float min = 0, max = 1;
    bool dynamicHillshade = false;
  };
  struct PaletteEffect {
    struct Entry {
      float min, max;
      unsigned char color[3];
    };
    std::string dataName;
    oocpc::visu::Type dataType = oocpc::visu::TypeNative;
    bool dynamicHillshade = false;
    bool withColor = false;  // for points outside the ranges
    std::vector<Entry> entries;
  };
  struct CollisionEffect {
    std::string dataName;
    float min = 0, max = 0;
    bool computesClash = false;
  };
  struct HillshadeEffect {};
  struct DynamicHillshadeEffect {};
  struct ClassificationEffect {};
  struct HideAndColorEffect {};

  // The engine outlives the rep. A movable cloud follows the view in each frame, others between frames. It
  // shows nothing until it has an effect.
  static QOR3DPointCloudRep* CreateRep(OOCPointCloudVisuProxy& proxy, bool isMovable);
  // One without points, as files bring clouds back.
  static QOR3DPointCloudRep* CreateRep();

  // Both answer S_FALSE, and change nothing, when it is the current one; E_FAIL for effects that the cloud
  // doesn't have. A mode alone brings no range of values, so that a scalar field shows one grey, and no
  // palette: give these by an effect that is built here, or later by SetParameterFloat and
  // QORModify3DPointCloudRep::AddPaletteElement.
  HRESULT SetRenderingEffect(Rendering mode, const char* dataName, oocpc::visu::Type type);
  // Takes it over, in any case. One with another palette or range is another one.
  virtual HRESULT SetEffect(QORPointCloudEffect* effect);
  // The caller owns them; null where there is none.
  virtual QORPointCloudEffect* BuildEffect(const ColorEffect& description);
  virtual QORPointCloudEffect* BuildEffect(const ScalarFieldEffect& description);
  virtual QORPointCloudEffect* BuildEffect(const PaletteEffect& description);
  virtual QORPointCloudEffect* BuildEffect(const CollisionEffect& description);
  virtual QORPointCloudEffect* BuildEffect(const HillshadeEffect& description);
  virtual QORPointCloudEffect* BuildEffect(const DynamicHillshadeEffect& description);
  virtual QORPointCloudEffect* BuildEffect(const ClassificationEffect& description);
  virtual QORPointCloudEffect* BuildEffect(const HideAndColorEffect& description);
  // For the next rendering effect.
  virtual void ToggleDynamicHillshade(bool on) { _dynamicHillshade = on; }
  // Of the current effect: "u_ScalarMinValue" and "u_ScalarMaxValue" are the range of a scalar field. Names
  // that it doesn't know are kept, and show nothing.
  HRESULT SetParameterFloat(const char* name, float value);
  void SetGraphicMaterial(QORGraphicMaterial* material) override;
  // A material from above colours the points.
  virtual void CheckEffectColorOverride(QORRender& render);

  // Highlight and selection; planes look inwards.
  virtual void ResetHighlight();
  virtual void FrustumQuery(const float planes[6][4]);
  void SetSelectionFrustum(const double (&planes)[6][4]);
  void GetSelectionFrustum(double (&planes)[6][4]) const;
  void SetFrustumType(FrustumType type) { _frustumType = type; }
  FrustumType GetFrustumType() const { return _frustumType; }
  // Takes it over.
  void SetOOCPCPickingHelper(OOCPCPickingHelper* helper) { _pickingHelper.reset(helper); }
  OOCPCPickingHelper* GetOOCPCPickingHelper() const { return _pickingHelper.get(); }

  // The engine.
  OOCPointCloudVisuProxy* GetPointCloudProxy() const;
  QOR3DPointCloudRepImpl* GetImplementation() const { return _impl.get(); }
  // Of QOR3DPointCloudRepImpl::LoadingBits.
  int Loading() const;
  HRESULT BuildLOD(bool on);
  void Traverse(QOR3DViewpoint& viewpoint, QORSupport* support);
  virtual void StartLoadingAnimation(QORViewer* viewer);
  void StopLoadingAnimation();

  // Empty without points.
  virtual QORMathBox GetBoundingBox() const;
  void ComputeBoundingElement(int show) override;
  void DrawShading(QORRender& render, int inside) override;
  // The points stay with their engine.
  void Stream(QORStreamer& streamer, int writeTag) override;
  void UnStream(QORStreamer& streamer) override;

 protected:
  QOR3DPointCloudRep();
  // Takes over the render.
  QOR3DPointCloudRep(OOCPointCloudVisuProxy& proxy, QOR3DPointCloudRender* render, bool isMovable);
  ~QOR3DPointCloudRep() override;

  virtual bool IsDrawnBy(const QORCullingRender& render) const;
  virtual void DrawInFrame(QORCullingRender& render);
  QORPointCloudEffect* GetEffect() const;

 private:
  bool HasPoints() const;
  void ApplyEffectMaterial();

  std::shared_ptr<QOR3DPointCloudRepImpl> _impl;  // null without an engine
  std::unique_ptr<OOCPCPickingHelper> _pickingHelper;
  FrustumType _frustumType = NoFrustum;
  double _selection[6][4] = {};
  bool _dynamicHillshade = false;
  QORHolder<QORGraphicMaterial> _effectMaterial;  // by which the rep tells that it has an effect
};
