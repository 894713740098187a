#pragma once

#include "composites/QORSGComposite.h"

class QOR3DBoundingSphere;
class QORMathPoint;
class QORMathPointf;
class QORSGMsgLoopJobs;

// Runs the scene of a context: hosts implement it and set it there. Also converts between the bounding
// spheres of reps and boxes.
class QOR_EXPORT QORSGManager : public QORSGComposite {
 public:
  static constexpr QORTraitRawInfo Trait() {
    return {"8E2B7B54-60D5-4B0F-8D0C-5C1A9B7E4D21", QORTraitRawInfo::Manager};
  }

  // The three steps by which a context that ends lets go of its manager.
  virtual void BeginContextRelease() = 0;
  // The jobs of the current frame, for composites that want to add some; they are given back afterwards.
  virtual void AcquireMsgLoopJobs(QORSGMsgLoopJobs*& jobs) = 0;
  virtual void ReturnMsgLoopJobs(QORSGMsgLoopJobs* jobs) = 0;
  // Receives what must outlive the manager itself.
  virtual void TakeContextComposite(QORCompositeTPtr<QORSGComposite>& composite) = 0;
  virtual void EndContextRelease(QORSGContext& context) = 0;

  // A box around the sphere and a sphere around the box; modes other than 0 take a mean of the outer and the
  // inner one. An unusable sphere gives a box that is only the origin. Always S_OK.
  static HRESULT ConvertBE(const QOR3DBoundingSphere& sphere, QORMathPoint& min, QORMathPoint& max,
                           unsigned char mode);
  static HRESULT ConvertBE(const QOR3DBoundingSphere& sphere, QORMathPointf& min, QORMathPointf& max,
                           unsigned char mode);
  static HRESULT ConvertBE(const QORMathPoint& min, const QORMathPoint& max, QOR3DBoundingSphere& sphere,
                           unsigned char mode);
  static HRESULT ConvertBE(const QORMathPointf& min, const QORMathPointf& max, QOR3DBoundingSphere& sphere,
                           unsigned char mode);
};
