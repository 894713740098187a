#pragma once

#include "render/QORRepRender.h"

// The base of a render that treats sections, volumes, spheres and curves alike: `Render` gets the letter of
// each in BeginCut and EndCut, which may be private. `Base` then hears of it, too. Whoever makes a render
// instantiates these hooks: a BeginCut that needs the letter itself is a template, instantiated in the source
// of the render.
template <class Render, class Base>
class QOR_EXPORT QORCutReceiver : public Base {
 public:
  using Base::Base;

  void AddClippingSections(l_QORVisClippingSectionsFilter* letter) override {
    Get().BeginCut(letter);
    Base::AddClippingSections(letter);
  }
  void RemoveClippingSections(l_QORVisClippingSectionsFilter* letter) override {
    Get().EndCut(letter);
    Base::RemoveClippingSections(letter);
  }
  void AddClippingVolumes(l_QORVisClippingVolumesFilter* letter) override {
    Get().BeginCut(letter);
    Base::AddClippingVolumes(letter);
  }
  void RemoveClippingVolumes(l_QORVisClippingVolumesFilter* letter) override {
    Get().EndCut(letter);
    Base::RemoveClippingVolumes(letter);
  }
  void AddClippingSpheres(l_QORVisClippingSphereFilter* letter) override {
    Get().BeginCut(letter);
    Base::AddClippingSpheres(letter);
  }
  void RemoveClippingSpheres(l_QORVisClippingSphereFilter* letter) override {
    Get().EndCut(letter);
    Base::RemoveClippingSpheres(letter);
  }
  using Base::AddCurveClipping;
  using Base::RemoveCurveClipping;
  void AddCurveClipping(l_QORVisCurveClippingFilter* letter) override {
    Get().BeginCut(letter);
    Base::AddCurveClipping(letter);
  }
  void RemoveCurveClipping(l_QORVisCurveClippingFilter* letter) override {
    Get().EndCut(letter);
    Base::RemoveCurveClipping(letter);
  }

 private:
  Render& Get() { return static_cast<Render&>(*this); }
};
