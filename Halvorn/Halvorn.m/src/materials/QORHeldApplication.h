#pragma once

#include "materials/QORMaterialApplication.h"

// An application that hosts get from what holds it. The holder hears of their edits as of its own.
class QORHeldApplication final : public QORMaterialApplication {
 public:
  // `isOther` says that another material may show now, and not only another use of the same.
  using Tell = void (*)(void* holder, bool isOther);

  QORHeldApplication(const QORMaterialApplication& source, Tell tell, void* holder);
  ~QORHeldApplication() override;

 private:
  struct Implementation;
};
