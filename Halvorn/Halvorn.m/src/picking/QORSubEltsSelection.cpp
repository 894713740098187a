/*
 * Turns a render that picks reps into one that gives a path per numbered sub-element. Each new
 * number first closes the sub-element before it through EndSubElement, which adds a path if it
 * counts as selected and then clears the gathered _places; the end of a rep closes the last one.
 * Below a rep marked by BeginStopSubEltsPicking, numbers are passed over and the places flow into
 * one sum. After the traversal, Draw can have the new hits checked for being seen.
 */
#include "picking/QORSubEltsSelection.h"

#include "graph/QORRep.h"
#include "picking/QORPickPathList.h"
#include "picking/QORSubEltsVisibility.h"

template <class Base>
QORSubEltsSelection<Base>::QORSubEltsSelection(const QORSupport& support, float x, float y, float dx,
                                               float dy, QORPickPathList& hits, bool looksForHidden)
    : Base(support, x, y, dx, dy, hits), _looksForHidden(looksForHidden) {
  // Bounds enclose the sub-elements of a rep together, so they tell too little about a single one.
  this->_verdict.trustsBounds = false;
  this->_verdict.mayIgnoreNoPickFlag = true;
}

template <class Base>
void QORSubEltsSelection<Base>::Draw(list<QORViewpoint>& viewpoints, int stereoMode, float stereoValue) {
  // The list may hold earlier paths: with 3 before and 5 after, isSeen has 2 entries, and entry 0
  // is for path 3.
  const int first = this->_pickPathList.GetPathCount();
  Base::Draw(viewpoints, stereoMode, stereoValue);
  const list<QORPickPath>& hits = this->_pickPathList.GetPickPathList();
  if (!_looksForHidden || hits.Size() <= first) return;
  const auto [x, dx, y, dy] = this->_pickWindow;
  const std::vector<bool> isSeen = QORFindSeenPaths(
      *this->_support, viewpoints, {hits.begin() + first, hits.end()}, {x - dx, y - dy, x + dx, y + dy});
  // Empty means that no support could be made for the check; then the hits stay as they are.
  if (!isSeen.empty()) KeepVisible(first, isSeen);
}

// Of the sub-element under visit, or of what a rep draws without numbers.
template <class Base>
void QORSubEltsSelection<Base>::EndSubElement() {
  if (_isStopped) return;
  if (this->IsSelected()) this->AddPickPath();
  this->_places = 0;
}

template <class Base>
int QORSubEltsSelection<Base>::DrawRepresentation(QORRep& rep, int mode, void*& data) {
  // Inside a whole rep, what its earlier parts gathered is set aside and merged back, whatever the
  // base does to _places.
  const unsigned places = _isStopped ? this->_places : 0;
  const int result = Base::DrawRepresentation(rep, mode, data);
  this->_places |= places;
  return result;
}

template <class Base>
int QORSubEltsSelection<Base>::EndDrawRepresentation(QORRep& rep, void*& data) {
  // Has to come first, since EndSubElement does nothing while _isStopped is set.
  EndStopSubEltsPicking(rep);
  EndSubElement();
  // The base gets zero here, so that places gathered for a whole rep further up don't count for
  // this one.
  const unsigned places = std::exchange(this->_places, 0);
  const int result = Base::EndDrawRepresentation(rep, data);
  this->_places = places;
  return result;
}

// Numbers.

template <class Base>
bool QORSubEltsSelection<Base>::IsPickable(const QORGraphicAttributeSet& attributes) {
  // Before the path gets the attributes of the next one. What has no number is one with what follows.
  if (this->_current_path->HasSubElement()) EndSubElement();
  return QORPickingRender::IsPickable(attributes);
}

template <class Base>
int QORSubEltsSelection<Base>::IsDrawable(const list<int>& subElements) {
  // The base isn't told the number, so the path stays at the whole rep.
  if (_isStopped) return 1;
  EndSubElement();
  return Base::IsDrawable(subElements);
}

template <class Base>
int QORSubEltsSelection<Base>::IsDrawable(int subElement) {
  if (_isStopped) return 1;
  EndSubElement();
  return Base::IsDrawable(subElement);
}

// Reps that are selected as a whole. The path stays at them, whatever lies below.

template <class Base>
void QORSubEltsSelection<Base>::BeginStopSubEltsPicking(const QORRep& rep) {
  // The first request holds until its own rep ends; one for a rep nested in it is ignored.
  if (!_stopRep) _stopRep = &rep;
}

template <class Base>
void QORSubEltsSelection<Base>::EndStopSubEltsPicking(const QORRep& rep) {
  if (&rep != _stopRep) return;
  _stopRep = nullptr;
  if (std::exchange(_isStopped, false)) EndSubElement();
}

template <class Base>
int QORSubEltsSelection<Base>::Enter(const QORRep& rep, auto&& isDrawable) {
  if (_isStopped) return 1;
  const int drawable = isDrawable();
  // A rep that isn't drawable doesn't start the stop, so no path is closed for it later.
  _isStopped = drawable && &rep == _stopRep;
  return drawable;
}

template <class Base>
int QORSubEltsSelection<Base>::IsDrawable(const QORGraphicAttributeSet& attributes,
                                          const QOR3DBoundingSphere& sphere, const QORRep& rep,
                                          QORGraphicMaterial* material) {
  return Enter(rep, [&] { return Base::IsDrawable(attributes, sphere, rep, material); });
}

template <class Base>
int QORSubEltsSelection<Base>::IsDrawable(const QORGraphicAttributeSet& attributes,
                                          const QOR2DBoundingBox& box, const QORRep& rep) {
  return Enter(rep, [&] { return Base::IsDrawable(attributes, box, rep); });
}

template <class Base>
void QORSubEltsSelection<Base>::PushReference() {
  if (_isStopped)
    QORRepRender::PushReference();
  else
    Base::PushReference();
}

template <class Base>
void QORSubEltsSelection<Base>::PopReference() {
  if (_isStopped)
    QORRepRender::PopReference();
  else
    Base::PopReference();
}

// The bodies live in this file, so another base needs a line here and an extern one in the header.
template class QORSubEltsSelection<QORPickingInsideRender>;
template class QORSubEltsSelection<QORPickingNoOutsideRender>;
