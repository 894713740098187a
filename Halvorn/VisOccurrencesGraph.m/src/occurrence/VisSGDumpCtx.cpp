/*
 * Collects the reps, the occurrences and the links between them as Graphviz text, and writes it
 * out on FlushDump. The reps have to be dumped before the occurrences, since a link is made only
 * to a rep that already has a number. Both draw their numbers from one counter, as they share one
 * graph. FlushDump then empties everything for the next round except the last text written, which
 * it keeps for comparison.
 */
#include "occurrence/VisSGDumpCtx.h"

#include <cstdio>
#include <fstream>
#include <iomanip>
#include <sstream>

#include "occurrence/VisSGOccurrenceGraphObserverBase.h"

namespace {

std::string Text(const auto&... parts) {
  std::ostringstream text;
  // In a locale that groups digits, number 1234 could come out as 1,234 and break the graph.
  text.imbue(std::locale::classic());
  (text << ... << parts);
  return text.str();
}

std::string Edge(uint32_t from, uint32_t to) {
  return Text(from, " -> ", to, ";\n");
}

// For between quotes.
std::string Escaped(std::string_view text) {
  // Only names and labels from outside go through here. The line breaks in the node labels are
  // escapes meant for Graphviz, and doubling their backslash would spoil them.
  std::string escaped;
  for (const char letter : text) {
    if (letter == '"' || letter == '\\') escaped += '\\';
    escaped += letter;
  }
  return escaped;
}

}  // namespace

VisSGDumpCtx* VisSGDumpCtx::CreateDumpCtx(const char* name) {
  auto* const context = new VisSGDumpCtx;
  if (name && *name) context->_name = name;
  return context;
}

void VisSGDumpCtx::DumpRepHierarchy(const Observer& observer, QORRep* rootRep) {
  if (!rootRep) return;
  _reps += "subgraph cluster_Rep { \n";
  DumpRep(observer, *rootRep);
  _reps += "}\n";
}

uint32_t VisSGDumpCtx::DumpRep(const Observer& observer, QORRep& rep) {
  const auto [entry, isNew] = _repIds.try_emplace(&rep, _nextId);
  const uint32_t id = entry->second;
  // A rep with several parents is written once, but gets an edge from each of them.
  if (!isNew) return id;
  ++_nextId;
  const NodesSet* const nodes = observer.GetOccurrencesNodes(rep);
  _reps += Text(id, " [label = \"Ptr : ", &rep, " \\n RefC = ", nodes ? nodes->InstancesCountInt() : -1,
                " \\n Kind = ", Escaped(rep.GetMetaObject()->GetMetaName()), "\" ];\n");
  // A bag that is being emptied still lists children that may have ended; those with occurrences live.
  if (const VisSGOccurrenceNode* const node = nodes ? nodes->FirstOccurrence() : nullptr) {
    node->ForEachAliveSon([&](VisSGOccurrenceNode& son) {
      const uint32_t child = DumpRep(observer, *son.GetSGNode());
      _reps += Edge(id, child);
    });
  }
  return id;
}

void VisSGDumpCtx::DumpOccurenceHierarchy(const Observer& observer) {
  if (!observer.HasRootNode()) return;
  _occurrences += "subgraph cluster_Occurences { \n";
  DumpNode(*observer.GetRootNode());
  _occurrences += "}\n";
}

uint32_t VisSGDumpCtx::DumpNode(const VisSGOccurrenceNode& node) {
  // Counts up before use, while DumpRep counts up after. Three reps take 0 to 2 and leave the
  // counter at 3, so the first occurrence is 4.
  const uint32_t id = ++_nextId;
  _occurrences +=
      Text(id, " [label = \"Rep : ", node.GetSGNode(), " \\n Flags : ", node.GetFlags(), " \" ];\n");
  if (const auto rep = _repIds.find(node.GetSGNode()); rep != _repIds.end()) _links += Edge(id, rep->second);
  node.ForEachAliveSon([&](const VisSGOccurrenceNode& son) {
    const uint32_t sonId = DumpNode(son);
    _occurrences += Edge(id, sonId);
  });
  return id;
}

void VisSGDumpCtx::FlushDump(const char* label) {
  // Neither the label nor the links count as a change.
  if (std::string graphs = _reps + _occurrences; graphs != _lastWritten) {
    std::ofstream(Text(_name, std::setfill('0'), std::setw(4), _fileNumber, ".dot"))
        << "digraph G {\n label = \"" << Escaped(label ? label : "") << "\"\n"
        << graphs << _links << "}\n";
    _lastWritten = std::move(graphs);
  }
  _reps = _occurrences = _links = "";
  _repIds.clear();
  // Numbering restarts so that an unchanged graph gives the same text again, which the comparison
  // above depends on.
  _nextId = 0;
  // Advances even when nothing was written, so a gap between 0006 and 0008 stands for a flush
  // without changes.
  ++_fileNumber;
}
