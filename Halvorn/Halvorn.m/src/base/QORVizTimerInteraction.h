#pragma once

#include <optional>
#include <string>

#include "System/QORMutex.h"
#include "System/QORSysTimers.h"

// Times a named interaction, such as a rotation or a pick. Any thread may start and stop it.
class QOR_EXPORT QORVizTimerInteraction {
 public:
  virtual ~QORVizTimerInteraction();

  virtual HRESULT StartInteraction(const char* name);
  // Milliseconds since the start or the last stop, never 0: elapsed, and of the process's processor time.
  virtual HRESULT StopInteraction(int32_t& elapsed, int32_t& processor);
  // Null for none.
  const char* GetInteractionName() const;

 protected:
  static QORMutex _InteractionMutex;

 private:
  ZMOSysTimer _timer;
  std::optional<std::string> _name;
};

// The same, which also marks start and stop for a performance monitor. Without a name it can't be stopped.
class QOR_EXPORT QORVizPerfoInteraction : public QORVizTimerInteraction {
 public:
  ~QORVizPerfoInteraction() override;

  HRESULT StartInteraction(const char* name) override;
  HRESULT StopInteraction(int32_t& elapsed, int32_t& processor) override;
  // By the process, in KiB.
  static HRESULT GetMemoryUsed(uint32_t& used);

 private:
  HRESULT MarkStop();
};
