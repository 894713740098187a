#pragma once

#include "Engine/QORPathElement.h"

// What application objects tell their viewers through the model events.
class QOR_EXPORT QORModelNotification : public QORBaseUnknown {
  QORDeclareClass;
  // A copy with one reference, for receivers that keep it.
  virtual QORModelNotification* Clone() const = 0;
};

// Something happened to one object, which must live until the notification is delivered.
class QOR_EXPORT QORModelEntityNotification : public QORModelNotification {
  QORDeclareClass;
  explicit QORModelEntityNotification(QORBaseUnknown* sender) : m_sender(sender) {}
  QORBaseUnknown* GetSender() const { return m_sender; }

 private:
  QORBaseUnknown* m_sender;
};

// An object changed; what changed is told by the derived classes.
class QOR_EXPORT QORModify : public QORModelEntityNotification {
  QORDeclareClass;
  QORModify(QORBaseUnknown* sender, const IID& id, int kind)
      : QORModelEntityNotification(sender), m_id(id), m_kind(kind) {}
  QORModelNotification* Clone() const override;

  const IID& GetIdentifier() const { return m_id; }
  int GetKind() const { return m_kind; }

 private:
  IID m_id;
  int m_kind;
};

// What an interface of an object holds changed; the extension is what answers it.
class QOR_EXPORT QORModifyAttribut : public QORModelEntityNotification {
  QORDeclareClass;
  QORModifyAttribut(QORBaseUnknown* sender, QORBaseUnknown* extension, const IID& interfaceId, int type,
                    const QORPathElement& path)
      : QORModelEntityNotification(sender),
        m_extension(extension),
        m_interfaceId(interfaceId),
        m_type(type),
        m_path(path) {}
  QORModelNotification* Clone() const override;

  QORBaseUnknown* GetExtension() const { return m_extension; }
  const IID& GetInterfaceIdentifier() const { return m_interfaceId; }
  int GetType() const { return m_type; }
  const QORPathElement& GetPath() const { return m_path; }

 private:
  QORBaseUnknown* m_extension;
  IID m_interfaceId;
  int m_type;
  QORPathElement m_path;
};

// Answered by objects whose changes viewers follow.
class QOR_EXPORT QORIModelEvents : public QORBaseUnknown {
  QORDeclareClass;
  virtual void Dispatch(QORModelNotification&) = 0;
};
