#pragma once

#include <vector>

#include "Engine/QORModelEvents.h"
#include "System/QORHandler.h"
#include "System/list.h"
#include "materials/QORMaterialApplication.h"

// An application object tells its viewers that the material changes, on some of its sub-elements or, without
// any, on all of it. Lists are taken up to their first null.
class QOR_EXPORT QORModifyVisMaterial : public QORModify {
  QORDeclareClass;

  // Senders and receivers may agree on others.
  enum ActionToDo : int32_t { DefaultAction = 1 };

  QORModifyVisMaterial(QORBaseUnknown* object, const QORMaterialApplication& application,
                       const list<QORBaseUnknown>& subElements, ActionToDo action);
  QORModifyVisMaterial(QORBaseUnknown* object, QORGraphicMaterial* material,
                       const list<QORBaseUnknown>& subElements, uint32_t inheritance, uint32_t layer,
                       ActionToDo action);
  // These three have no layer, and the default action.
  QORModifyVisMaterial(QORBaseUnknown* object, QORGraphicMaterial* material,
                       const list<QORBaseUnknown>& subElements, uint32_t inheritance);
  QORModifyVisMaterial(QORBaseUnknown* object, QORGraphicMaterial* material, QORBaseUnknown* subElement,
                       uint32_t inheritance);
  QORModifyVisMaterial(QORBaseUnknown* object, QORGraphicMaterial* material, uint32_t inheritance);
  QORModelNotification* Clone() const override;

  const QORMaterialApplication& GetMaterialApplication() const { return _application; }
  QORGraphicMaterial* GetMaterial() const { return _application.GetGraphicMaterial(); }
  uint32_t GetInheritance() const { return _application.GetMaterialInheritance(); }
  uint32_t GetLayer() const { return _application.GetLayer(); }
  ActionToDo GetActionToDo() const { return _action; }

  uint32_t GetSubElementSize() const { return static_cast<uint32_t>(_subElements.size()); }
  // Null beyond the last.
  QORBaseUnknown* GetSubElement(uint32_t index) const {
    return index < _subElements.size() ? _subElements[index].Get() : nullptr;
  }

 private:
  QORMaterialApplication _application;
  std::vector<QORHandler<QORBaseUnknown>> _subElements;
  ActionToDo _action;
};
