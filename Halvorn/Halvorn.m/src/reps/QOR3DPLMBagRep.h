#pragma once

#include <array>

#include "reps/QOR3DFilterBagRep.h"

// The bag of a product. It names a rendering style for each view mode that a viewpoint can have; renders look
// them up in the QORVisPLMRenderingStyleManager, which lives at least as long as the bag.
class QOR_EXPORT QOR3DPLMBagRep : public QOR3DFilterBagRep {
  QORDeclareClass;

  static QOR3DPLMBagRep* CreateRep();
  QOR3DPLMBagRep(const QOR3DPLMBagRep& source);
  QOR3DPLMBagRep& operator=(const QOR3DPLMBagRep&) = default;

  // The index is below 5; 0 is no style.
  unsigned GetPLMRenderingStyle(unsigned index) override {
    return index < _styles.size() ? _styles[index] : 0;
  }
  void SetPLMRenderingStyle(unsigned index, unsigned style);

 protected:
  QOR3DPLMBagRep();
  ~QOR3DPLMBagRep() override;

  std::span<unsigned> GetStyles() override { return _styles; }

 private:
  std::array<unsigned, 5> _styles{};
};

// One that occurrence graphs leave out with all below it, unless VisNoOccurrenceGraph is 0.
class QOR_EXPORT QOR3DNoOccObsPLMBagRep : public QOR3DPLMBagRep {
  QORDeclareClass;

  static QOR3DNoOccObsPLMBagRep* CreateRep() { return new QOR3DNoOccObsPLMBagRep; }

 protected:
  QOR3DNoOccObsPLMBagRep();
  ~QOR3DNoOccObsPLMBagRep() override;
};

// One whose children are drawn under a tolerance scale of their own.
class QOR_EXPORT QOR3DFilterBagRepWithToleranceScale : public QOR3DPLMBagRep {
  QORDeclareClass;

  static QOR3DFilterBagRepWithToleranceScale* CreateRep();
  QOR3DFilterBagRepWithToleranceScale(const QOR3DFilterBagRepWithToleranceScale&) = default;
  QOR3DFilterBagRepWithToleranceScale& operator=(const QOR3DFilterBagRepWithToleranceScale&) = default;

  HRESULT GetToleranceScale(float& scale) const;
  HRESULT SetToleranceScale(float scale);

  void Draw(QORRender& render, int inside) override;
  void DrawShading(QORRender& render, int inside) override;
  void DrawPath(QORRender& render, int inside, QORRepPath& path) override;
  void Stream(QORStreamer& streamer, int writeTag) override;
  void UnStream(QORStreamer& streamer) override;

 protected:
  QOR3DFilterBagRepWithToleranceScale() = default;
  ~QOR3DFilterBagRepWithToleranceScale() override;

 private:
  float _toleranceScale = 1;
};
