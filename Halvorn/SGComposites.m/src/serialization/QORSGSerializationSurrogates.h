/*
 * Declares the surrogates that stream the composites of a scene graph, each bound to one composite
 * class through the template it derives from. A constructor hands the base a fixed Id and the
 * version of the format, and the overridden Write and Read do the work for that class. The two are
 * protected, so outside callers have to come through the base. A surrogate declares no data of its
 * own here; what is streamed comes from the composite, the context and the stream. Rings and
 * hierarchies override further steps besides these two.
 */
#pragma once

#include "composites/QORCompBoundingElement.h"
#include "composites/QORCompHierarchy.h"
#include "composites/QORCompMesh.h"
#include "composites/QORCompPolyhedralFlags.h"
#include "composites/QORCompShading.h"
#include "composites/QORCompTransform.h"
#include "composites/QORSGOptionManager.h"
#include "composites/QORSGProfiler.h"
#include "serialization/QORSGSerializationSurrogate.h"

// The part that all composites share: who owns them.
class QOR_EXPORT QORSGSerializationSurrogateComposite : public QORSGSerializationSurrogate<QORSGComposite> {
 public:
  // Static and constexpr, so it can be had without making a surrogate.
  static constexpr GUID Id = QORMakeGuid("BCF271A1-0CA6-4D67-B36B-6710C56432C3");
  // The number after the Id is the version. When the format of a class changes, it has to rise,
  // and Read needs a test of GetVersion() for the older form, as the mesh has.
  QORSGSerializationSurrogateComposite() : QORSGSerializationSurrogate(Id, 1) {}

 protected:
  HRESULT Write(const ContextPtr& context, const StreamPtr& stream, QORSGComposite& composite) override;
  HRESULT Read(const ContextPtr& context, const StreamPtr& stream, QORSGComposite& composite) override;
};

// A rep has a ring for each context of the scene graph: where the serialization context belongs to one of
// these, its ring is written, whichever ring of the rep was given.
class QOR_EXPORT QORSGSerializationSurrogateRing : public QORSGSerializationSurrogate<QORSGCompositeRing> {
 public:
  static constexpr GUID Id = QORMakeGuid("33092357-266C-47CC-A8BB-86CBFDB80EB1");
  QORSGSerializationSurrogateRing() : QORSGSerializationSurrogate(Id, 1) {}

  HRESULT PreStream(const ContextPtr& context, const CompositePtr& composite, CompositePtr& written) override;

 protected:
  HRESULT Write(const ContextPtr& context, const StreamPtr& stream, QORSGCompositeRing& ring) override;
  HRESULT Read(const ContextPtr& context, const StreamPtr& stream, QORSGCompositeRing& ring) override;
};

// The two public overrides take a list of hierarchies and not a single one, so that links can be
// judged across all that are given.
class QOR_EXPORT QORSGSerializationSurrogateHierarchy : public QORSGSerializationSurrogate<QORCompHierarchy> {
 public:
  static constexpr GUID Id = QORMakeGuid("D57E278A-C166-4A4F-A7D4-ADE1F19E4B7F");
  QORSGSerializationSurrogateHierarchy() : QORSGSerializationSurrogate(Id, 1) {}

  bool AreLinksReadable(const ContextPtr& context, const std::vector<CompositePtr>& hierarchies) override;
  HRESULT CheckLinks(const std::vector<CompositePtr>& hierarchies) override;

 protected:
  HRESULT Write(const ContextPtr& context, const StreamPtr& stream, QORCompHierarchy& hierarchy) override;
  HRESULT Read(const ContextPtr& context, const StreamPtr& stream, QORCompHierarchy& hierarchy) override;
};

// Sixteen floats in one block, 64 bytes, with no count ahead of them: Read must ask for exactly as
// many as Write put out.
class QOR_EXPORT QORSGSerializationSurrogateTransform : public QORSGSerializationSurrogate<QORCompTransform> {
 public:
  static constexpr GUID Id = QORMakeGuid("A5C6A9F0-9530-45B9-A8F9-18D63599ACEC");
  QORSGSerializationSurrogateTransform() : QORSGSerializationSurrogate(Id, 1) {}

 protected:
  HRESULT Write(const ContextPtr& context, const StreamPtr& stream, QORCompTransform& transform) override;
  HRESULT Read(const ContextPtr& context, const StreamPtr& stream, QORCompTransform& transform) override;
};

// Version 1 had no indices of normals.
class QOR_EXPORT QORSGSerializationSurrogateMesh : public QORSGSerializationSurrogate<QORCompMesh> {
 public:
  static constexpr GUID Id = QORMakeGuid("1C6D4F72-4EAA-416D-A9BE-53EB7CFA7076");
  // What version 2 adds comes after all that version 1 has, so both versions share the first part
  // of Write and Read.
  QORSGSerializationSurrogateMesh() : QORSGSerializationSurrogate(Id, 2) {}

 protected:
  HRESULT Write(const ContextPtr& context, const StreamPtr& stream, QORCompMesh& mesh) override;
  HRESULT Read(const ContextPtr& context, const StreamPtr& stream, QORCompMesh& mesh) override;
};

// Only the diffuse colour passes through the stream. Read sets nothing else of the shading.
class QOR_EXPORT QORSGSerializationSurrogateShading : public QORSGSerializationSurrogate<QORCompShading> {
 public:
  static constexpr GUID Id = QORMakeGuid("1FC9AFB4-F972-4BB0-BD8D-6F74CC993530");
  QORSGSerializationSurrogateShading() : QORSGSerializationSurrogate(Id, 1) {}

 protected:
  HRESULT Write(const ContextPtr& context, const StreamPtr& stream, QORCompShading& shading) override;
  HRESULT Read(const ContextPtr& context, const StreamPtr& stream, QORCompShading& shading) override;
};

// A centre and one half size are stored, so a box with uneven sides doesn't come back as it was:
// half sizes of 1, 2 and 3 are stored as 3, which then holds for each axis.
class QOR_EXPORT QORSGSerializationSurrogateBoundingElement
    : public QORSGSerializationSurrogate<QORCompBoundingElement> {
 public:
  static constexpr GUID Id = QORMakeGuid("6C6247B2-2272-4F88-BB12-9B97EAE0BC2B");
  QORSGSerializationSurrogateBoundingElement() : QORSGSerializationSurrogate(Id, 1) {}

 protected:
  HRESULT Write(const ContextPtr& context, const StreamPtr& stream, QORCompBoundingElement& element) override;
  HRESULT Read(const ContextPtr& context, const StreamPtr& stream, QORCompBoundingElement& element) override;
};

// Two values of type uint8_t, the origin flag of the rep before the topology flag. They have the
// same type, so a swapped order would go unnoticed when reading.
class QOR_EXPORT QORSGSerializationSurrogatePolyhedralFlags
    : public QORSGSerializationSurrogate<QORCompPolyhedralFlags> {
 public:
  static constexpr GUID Id = QORMakeGuid("941077AE-8FAE-4D4B-B4BC-1DBB1E9553DC");
  QORSGSerializationSurrogatePolyhedralFlags() : QORSGSerializationSurrogate(Id, 1) {}

 protected:
  HRESULT Write(const ContextPtr& context, const StreamPtr& stream, QORCompPolyhedralFlags& flags) override;
  HRESULT Read(const ContextPtr& context, const StreamPtr& stream, QORCompPolyhedralFlags& flags) override;
};

// Options are stored by name, with a float as value. Read sets just those that the stream names
// and leaves the others of the manager alone, so it doesn't reset them.
class QOR_EXPORT QORSGSerializationSurrogateOption : public QORSGSerializationSurrogate<QORSGOptionManager> {
 public:
  static constexpr GUID Id = QORMakeGuid("4D8D4379-ABB8-41E2-A7E2-ECEBF7384330");
  QORSGSerializationSurrogateOption() : QORSGSerializationSurrogate(Id, 1) {}

 protected:
  HRESULT Write(const ContextPtr& context, const StreamPtr& stream, QORSGOptionManager& manager) override;
  HRESULT Read(const ContextPtr& context, const StreamPtr& stream, QORSGOptionManager& manager) override;
};

// The text form is the one of the options, and nothing in the lines tells the two apart.
class QOR_EXPORT QORSGSerializationSurrogateProfiler : public QORSGSerializationSurrogate<QORSGProfiler> {
 public:
  static constexpr GUID Id = QORMakeGuid("3FA9585D-FA39-467D-8367-7BAE62004B99");
  QORSGSerializationSurrogateProfiler() : QORSGSerializationSurrogate(Id, 1) {}

 protected:
  HRESULT Write(const ContextPtr& context, const StreamPtr& stream, QORSGProfiler& profiler) override;
  HRESULT Read(const ContextPtr& context, const StreamPtr& stream, QORSGProfiler& profiler) override;
};
