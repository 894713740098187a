#pragma once

#include <memory>
#include <optional>

#include "SoftDrawQueue.h"
#include "SoftEngine.h"
#include "SoftEnvironment.h"
#include "SoftGeometry.h"
#include "SoftLineDrawing.h"
#include "SoftRaster.h"
#include "SoftRecords.h"
#include "SoftTracedPictures.h"
#include "drawinfo/QORVisGPUStorageManager.h"
#include "support/QORSupport.h"

// A support that draws into a picture in memory.
class SoftSupport : public QORSupport {
 public:
  static constexpr int MaxSize = 16384;
  // Makes a larger picture as large as it can be, with a report.
  static void FitSize(int& width, int& height);

  // Draws like the source, at this size; SetWidthAndHeight changes it with the next frame.
  SoftSupport(const QORSupport& source, int width, int height);

  SoftRaster& GetRaster() { return _raster; }
  SoftGeometry& GetGeometry() { return _geometry; }
  SoftDrawQueue& GetQueue() { return _queue; }
  SoftRecords::LargeFaces& GetLargeFaces() { return _largeFaces; }
  SoftEnvironment& GetEnvironment() { return _environment; }
  SoftLineDrawing& GetLineDrawing() { return _lineDrawing; }
  // Null while the library draws everything by display lists.
  SoftEngine* GetEngine() const { return _engine.get(); }
  // As the raster has it.
  uint32_t GetBackground() const;
  // Those that the host has put into the table of line types, whose lengths are millimetres.
  bool HasOwnDashes() const;
  std::optional<SoftRaster::LineStyle> FindOwnDashes(int lineType) const;

  // Lays what a ray tracer made of the next main viewpoint of the frame over what was drawn of it; false when
  // there is nothing.
  bool ComposeTracedPicture(const SoftRaster::Rectangle& area) { return _traced.ComposeNext(area); }

  static bool DrawsFeature(QORDrawFeature feature);
  bool HasDrawFeature(QORDrawFeature feature) const override { return DrawsFeature(feature); }
  bool MakesLineDrawings() const override { return true; }
  QORRender* CreateCullingRender() override;
  QORDrawRender* CreateDrawingRender() override;
  bool DrawsExactColors() const override { return true; }
  void DrawWithDefaultRender(list<QORViewpoint>& viewpoints) override;
  // The rectangle counts from the lower left corner. Without an image it makes one, which the caller owns.
  QORPixelImage* GrabPixelImage(int x, int y, int width, int height, QORPixelImage* image,
                                int option) override;
  // The same for depths, from 0 near to 1 far and outside, as R_f or in an array that the caller frees.
  QORPixelImage* GrabPixelZImage(int x, int y, int width, int height, QORPixelImage* image) override;
  float* ReadZBuffer(int x, int y, int width, int height) override;
  // The texture takes on the size of what it gets. Null becomes a new one.
  void GrabIVisTexture(IVisTexturePtr& texture) override;
  void GrabIVisTexture(int x, int y, int width, int height, IVisTexturePtr& texture) override;

 protected:
  void _PerformDraw(QORViewpoint* viewpoint, short flag, short forceSprites) override;

 private:
  void FitRaster(int margin);
  void GiveUpPicture();
  QORVisGPUStorageManager& GetStorages();

  std::unique_ptr<QORVisGPUStorageManager> _storages;  // once draw information was wanted
  std::unique_ptr<SoftEngine> _engine;
  SoftRaster _raster;
  SoftGeometry _geometry;  // here so that its storage lasts from frame to frame
  SoftDrawQueue _queue{_raster, _geometry};
  SoftRecords::LargeFaces _largeFaces;
  SoftEnvironment _environment{*this, _raster};
  SoftLineDrawing _lineDrawing{_raster};  // as well
  SoftTracedPictures _traced{*this, _raster};
};
