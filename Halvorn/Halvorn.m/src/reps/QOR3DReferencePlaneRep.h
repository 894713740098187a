/*
 * Declares the rep of a reference plane, whose state is one properties object held by its
 * primitive. Each setter of a single value replaces that object as a whole, so several values are
 * best changed with one SetReferencePlaneProperties, which sends a single notice. Reps come from
 * CreateRep, as the constructor is protected.
 */
#pragma once

#include "Engine/QOR3DReferencePlaneProperties.h"
#include "reps/QOR3DLeafRep.h"

class QOR3DReferencePlaneGP;

// SetSizeMode compares only with the first value, so any other counts as fixed size.
enum QOR3DReferencePlaneSizeMode : int { QORReferencePlaneZoomable = 1, QORReferencePlaneFixedSize = 2 };

// A named construction plane of a model: a rectangle, or a symbol that keeps its size on the screen.
class QOR_EXPORT QOR3DReferencePlaneRep : public QOR3DLeafRep {
  QORDeclareClass;

  static QOR3DReferencePlaneRep* CreateRep(const QOR3DReferencePlaneProperties& properties = {});
  static QOR3DReferencePlaneRep* CreateRep(const QORMathPointf& origin, const QORMathDirectionf& first,
                                           float width, const QORMathDirectionf& second, float height,
                                           QOR3DReferencePlaneSizeMode mode);

  void GetReferencePlaneProperties(QOR3DReferencePlaneProperties& properties) const {
    properties = GetProperties();
  }
  void SetReferencePlaneProperties(const QOR3DReferencePlaneProperties& properties);
  void GetDimensions(QORMathPointf& origin, float& width, float& height) const {
    GetProperties().GetDimensions(origin, width, height);
  }
  void SetDimensions(const QORMathPointf& origin, float width, float height);
  // Goes through the same comparison as the other setters: a plane that already has these values
  // sends no notice.
  void ResetDimensions() { SetDimensions({}, 0, 0); }
  void GetDirections(QORMathDirectionf& first, QORMathDirectionf& second) const {
    GetProperties().GetDirections(first, second);
  }
  void SetDirections(const QORMathDirectionf& first, const QORMathDirectionf& second);
  QORUnicodeString GetLabel() const { return GetProperties().GetLabel(); }
  void SetLabel(const QORUnicodeString& label);
  QOR3DReferencePlaneSizeMode GetSizeMode() const;
  void SetSizeMode(QOR3DReferencePlaneSizeMode mode);
  // A new rep, the caller's, that shows the same with ordinary primitives.
  QOR3DRep* GetFallbackRep() const;

  void DrawShading(QORRender& render, int inside) override;
  using QOR3DRep::DrawPath;
  // A rectangle; symbols have no size.
  void ListGeometry(QORRepGeometry& geometry) override;
  vDrawInformation* GetDrawInformation() override;
  void Stream(QORStreamer& streamer, int writeTag) override;
  void UnStream(QORStreamer& streamer) override;

 protected:
  explicit QOR3DReferencePlaneRep(const QOR3DReferencePlaneProperties& properties = {});
  ~QOR3DReferencePlaneRep() override;

 private:
  // Const, yet it gives a primitive that can be changed; whoever does so has to renew the bounds
  // and tell the change.
  QOR3DReferencePlaneGP& GetPlane() const;
  const QOR3DReferencePlaneProperties& GetProperties() const;
  // A template defined in the .cpp file, so it can be used only there.
  void Change(auto change);
  void UpdateBoundingElement();
  void FollowSetting();
  bool DrawCompiled(QORRender& render);
};
