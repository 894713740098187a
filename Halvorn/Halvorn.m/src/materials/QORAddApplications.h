#pragma once

#include "System/list.h"
#include "materials/QORMaterialApplication.h"

// To a rep, a face or a group of faces, in their order: of equal ones, the first that is added stays on top.
void QORAddApplications(const list<QORMaterialApplication>& applications, auto& target) {
  for (int i = applications.Size(); i-- > 0;)
    if (applications[i]) target.AddMaterialApplication(*applications[i]);
}
