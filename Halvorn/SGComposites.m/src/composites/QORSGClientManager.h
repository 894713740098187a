#pragma once

#include <vector>

#include "System/QORUnicodeString.h"
#include "composites/QORSGCompositeHost.h"

class QORCompSerializationContext;

// Serves the requests that another program drops as files into a directory, with the operator manager of
// context 0. A request is a composite stream: the text "QORSGOperatorManager::Clash", the references of two
// composites and the parameters lie between its header and its blocks. The result gets the same name in
// another directory. It is a stream with an array of rings, each with a mesh and its transform.
//
// Files whose names end with "__" are still being written, and are left alone by both sides.
class QOR_EXPORT QORSGClientManager : public QORSGComposite {
 public:
  static constexpr QORTraitRawInfo Trait() {
    return {"24E85A81-970C-4E8D-9C72-1AB2F0AA510E", QORTraitRawInfo::Manager};
  }

  // Serves and deletes the requests that are there; files that can't be served stay, and are reported once.
  // Fails only when the directory can't be listed.
  virtual HRESULT ProcessClientJobs() = 0;
};

class QOR_EXPORT QORSGClientManagerDefaultImpl
    : public QORSGCompositeHost1<QORSGClientManager, QORSGComposite> {
 public:
  QORSGClientManagerDefaultImpl(const QORUnicodeString& jobDirectory, const QORUnicodeString& resultDirectory)
      : _jobDirectory(jobDirectory), _resultDirectory(resultDirectory) {}

  HRESULT ProcessClientJobs() override;

 private:
  using ContextPtr = QORCompositeTPtr<QORCompSerializationContext>;

  HRESULT Serve(const QORUnicodeString& name);
  // Leaves the context on the request, behind the name of its method.
  static HRESULT RetrieveMethodID(const ContextPtr& context, const QORUnicodeString& path,
                                  QORUnicodeString& method);

  const QORUnicodeString _jobDirectory;
  const QORUnicodeString _resultDirectory;
  std::vector<QORUnicodeString> _refused;  // those that are still there
};
