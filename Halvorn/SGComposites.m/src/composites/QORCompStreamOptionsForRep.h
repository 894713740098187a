#pragma once

#include "composites/QORSGCompositeHost.h"

// Whether a rep may be written into tessellated-geometry files. A rep without this composite may. The
// environment variable "UseStreamOptionsForRep" switches the kind off: then no ring takes it.
class QOR_EXPORT QORCompStreamOptionsForRep : public QORSGComposite {
 public:
  static QORTraitRawInfo Trait();
  static bool GetUseStreamOptionsForRep();

  virtual HRESULT SetAllowStreamingInQMV(bool allow) = 0;
  virtual bool GetAllowStreamingInQMV() const = 0;
};

class QOR_EXPORT QORCompStreamOptionsForRepDefaultImpl
    : public QORSGCompositeHost1NoListeners<QORCompStreamOptionsForRep, QORSGComposite> {
 public:
  HRESULT SetAllowStreamingInQMV(bool allow) override;
  bool GetAllowStreamingInQMV() const override { return _allow; }

 private:
  bool _allow = true;
};

// The options of a rep. Without `create`, E_FAIL means that the rep has no ring for them, and `options` is
// null when the ring has none.
QOR_EXPORT HRESULT GetStreamOptionsForRepFromRep(QORRep* rep,
                                                 QORCompositeTPtr<QORCompStreamOptionsForRep>& options,
                                                 bool create);
