// Users who have nothing in common but the process don't notice one another: what is right for a scene while
// nothing else goes on is also right beside others that do anything else.

#include <random>
#include <thread>

#include "Question.h"

namespace {

constexpr size_t UserCount = 4, QuestionsOfEach = 3;

// These change what belongs to the whole process, or are about threads themselves.
const std::set<std::string> leftOut = {"roads", "settings", "threads", "users"};

const Question users("users", [](const Calls& calls) {
  std::vector<std::string> names;
  for (const auto& [name, ask] : Question::GetAll())
    if (!leftOut.contains(name)) names.push_back(name);
  std::mt19937 random(calls.empty() ? 0 : calls[0].number);
  std::vector<std::string> asked[UserCount];
  for (auto& each : asked)
    while (each.size() < QuestionsOfEach) each.push_back(names[random() % names.size()]);
  // All have an equal scene, each of his own.
  const auto ask = [&](const std::string& name) {
    return Question::GetAll().at(name)(LeaveOutKnown({name}, calls));
  };
  std::vector<std::pair<std::string, Answer>> found[UserCount];
  {
    std::vector<std::jthread> all;
    for (size_t i = 0; i < UserCount; ++i)
      all.emplace_back([&, i] {
        for (const std::string& name : asked[i])
          if (Answer answer = ask(name); !answer.difference.empty()) found[i].emplace_back(name, answer);
      });
  }
  for (const auto& each : found)
    for (const auto& [name, answer] : each)
      if (ask(name).difference.empty())
        return Answer{"beside others, " + name + " finds: " + answer.difference, answer.pictures};
  return Answer();
});

}  // namespace
