#pragma once

class QORRep;
class VisMaterialApplication;

// What may be merged into batches. That is a list of what is allowed: parts that show nothing but their
// primitives, and bags that only place and dress what is in them, each of one exact class and without a
// setting that draws it in another way. A class comes onto the list once random scenes with it look the same.
namespace MergeRules {

// Why the bag with all that is in it can't be merged; null when it can. Of parts that also stand elsewhere a
// batch has copies, which not every caller wants.
const char* RefuseContent(QORRep& bag, bool mayCopy);
// Whether textures lie by the place of the geometry in its own frame, which a moved part has no more.
bool IsProjected(const VisMaterialApplication* application);
// Whether an operator computes the texture coordinates, which happens when a part is drawn by itself.
bool HasOperator(const VisMaterialApplication* application);

}  // namespace MergeRules
