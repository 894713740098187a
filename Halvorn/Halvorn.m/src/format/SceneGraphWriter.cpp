#include "format/SceneGraphWriter.h"

#include "format/QORProtocolDmuStream.h"
#include "format/QORQMVSetting.h"
#include "format/SceneGraphRecords.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QOR3DCustomRep.h"

using namespace SceneGraphRecords;

SceneGraphWriter::SceneGraphWriter(QORQMVContainer& container, QORStreamer& streamer)
    : _container(container), _streamer(&streamer) {}

SceneGraphWriter::~SceneGraphWriter() {
  for (const auto& [meta, form] : _forms) {
    if (form.extension) form.extension->Release();
  }
}

bool SceneGraphWriter::Write(QORRep& root) {
  const uint64_t occurrences = Write(root, 0);
  return occurrences != 0 && occurrences <= MaxOccurrences;
}

uint64_t SceneGraphWriter::Write(QORRep& rep, int depth) {
  if (depth == MaxDepth || _streamer->IsCorrupted()) return 0;
  const bool isShared = rep.GetNbParents() > 1;
  if (isShared) {
    const auto known = _known.find(&rep);
    if (known != _known.end()) {
      _streamer->WriteUChar(KnownRep);
      _streamer->WriteLong(static_cast<int>(known->second.number));
      return known->second.occurrences;
    }
  }

  if (_streamer->GetLength() > FullStream)
    _streamer = &_container.CreateStreamer(GetStreamName(_streamCount++).c_str(), _streamer);
  const uint32_t number = _recordCount++;
  const list<QORRep>* const children = rep.GetChildren();
  const int childCount = children ? children->Size() : 0;
  if (!WriteRecord(rep, childCount)) return 0;

  uint64_t occurrences = 1;
  for (int i = 0; i < childCount; ++i) {
    const uint64_t below = Write(*(*children)[i], depth + 1);
    if (below == 0) return 0;
    occurrences = std::min(occurrences + below, MaxOccurrences + 1);
  }
  if (isShared) _known.emplace(&rep, Known{number, occurrences});
  return occurrences;
}

bool SceneGraphWriter::WriteRecord(QORRep& rep, int childCount) {
  // An empty bag keeps the place of what is left out: other files count children.
  QORRep* const written = IsLeftOut(rep) ? QOR3DBagRep::CreateRep() : &rep;
  const Form& form = GetForm(*written);
  if (form.extension) {
    _streamer->WriteUChar(form.code);
    _streamer->WriteUInt(static_cast<unsigned>(childCount));
    const int part = _streamer->BeginPart();
    form.extension->Bind(written);
    form.extension->Stream(*_streamer);
    _streamer->EndPart(part);
  }
  if (written != &rep) written->Destroy();
  return form.extension != nullptr;
}

const SceneGraphWriter::Form& SceneGraphWriter::GetForm(const QORRep& rep) {
  Form& form = _forms[rep.GetMetaObject()];
  if (!form.extension) {
    form.extension = static_cast<QORProtocolDmuStream*>(
        QORVizBaseCodeExtension::GetExt(QORProtocolDmuStream::GetProtocolID(), const_cast<QORRep*>(&rep)));
    if (form.extension) form.code = QORStreamerClassNames::GetCode(form.extension->GetStreamedClass());
  }
  return form;
}

bool SceneGraphWriter::IsLeftOut(const QORRep& rep) const {
  const QORQMVSetting* const settings = _streamer->GetQMVSettings();
  return settings && settings->Has(QORQMVSetting::No3DCustomReps) &&
         rep.GetMetaObject()->IsAKindOf(QOR3DCustomRep::MetaObject());
}
