#pragma once

#include "base/QORVizBaseCodeExtension.h"

class QORRep;

// The way to a tool of another library that computes levels of detail. The tool derives from this class and
// registers for the class name "ToolsForLODs"; one instance of it serves the whole process.
class QOR_EXPORT QORVisProtocolComputeLODs : public QORVizBaseCodeExtension {
  QORDeclareClass;

  static constexpr char Protocol[] = "QORVisProtocolComputeLODs";
  static constexpr char ToolName[] = "ToolsForLODs";
  static QORVizBaseCodeExtensionID* ClassID();
  QORVizBaseCodeExtensionID* GetID() const override;

  // What the tool answers; 0 without one.
  static int sDoComputeLODs(QORRep* rep, int count, double* ratios);
  static int sDoCleanLODs(QORRep* rep);

  virtual int DoComputeLODs(QORRep* rep, int count, double* ratios) = 0;
  virtual int DoCleanLODs(QORRep* rep) = 0;

 protected:
  ~QORVisProtocolComputeLODs() override;

 private:
  static QORVisProtocolComputeLODs* GetTool();

  static std::atomic<QORVisProtocolComputeLODs*> _pInstance;
};

// Names the protocol of applications that bring levels of detail up to date; this library asks nobody for it.
class QOR_EXPORT QORProtocolLODUpdate : public QORVizBaseCodeExtension {
  QORDeclareClass;

  static constexpr char Protocol[] = "QORProtocolLODUpdate";
  static QORVizBaseCodeExtensionID* GetProtocolID();
  QORVizBaseCodeExtensionID* GetID() const override;
};
