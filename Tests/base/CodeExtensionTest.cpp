/*
 * Checks two ways to attach an implementation to a class from outside. In the first, a
 * registration object ties a class name and a protocol name to a factory for as long as it lives.
 * In the second, a dictionary holds one shared record per class and interface, and the
 * implementation is fetched from a library through the catalogue. Both search from the class of
 * the object up through its bases, which is why the small class trees are declared here.
 */
#include <gtest/gtest.h>

#include "base/QORVizBaseCodeExtension.h"
#include "base/QORVizBaseCodeExtensionID.h"
#include "base/QORVizStaticCodeExtension.h"
#include "graph/QORRep.h"

namespace {

// Counts what it extends. Made by the registrations below.
class Counter : public QORVizBaseCodeExtension {
 public:
  Counter() { ++alive; }
  ~Counter() override { --alive; }
  QORVizBaseCodeExtensionID* GetID() const override { return id; }
  using QORVizBaseCodeExtension::GetImpl;

  static QORVizBaseCodeExtension* Create() { return new Counter; }

  static inline int alive = 0;
  // Stays null until a test points it at its registration.
  static inline QORVizBaseCodeExtensionID* id = nullptr;
};

class Base : public QORBaseUnknown {
  QORDeclareClass;
};
QORImplementClass(Base, QORBaseUnknown);
class Derived : public Base {
  QORDeclareClass;
};
QORImplementClass(Derived, Base);

// Stands for the interface of an extension, and for its implementation.
class Drawable : public QORBaseUnknown {
  QORDeclareClass;
};
QORImplementClass(Drawable, QORBaseUnknown);
// Registered below as the entry point of a library. It goes there as a void*, so the compiler
// can't check its signature against the call.
Drawable* MakeDrawable() {
  return new Drawable;
}

class Rep : public QORRep {
  QORDeclareClass;
};
QORImplementClass(Rep, QORRep);
class Child : public Rep {
  QORDeclareClass;
};
QORImplementClass(Child, Rep);

}  // namespace

TEST(QORVizBaseCodeExtension, FoundFromTheClassUpwards) {
  // Has neither class nor factory and serves only to name the protocol being looked for.
  QORVizBaseCodeExtensionID protocol(nullptr, nullptr, "Counting", nullptr);
  Derived object;
  EXPECT_EQ(QORVizBaseCodeExtension::GetExt(&protocol, &object), nullptr);
  QORVizBaseCodeExtensionID first("Counter", "Base", "Counting", &Counter::Create);
  {
    // The later registration hides the earlier one for the same pair, and its end at the brace
    // uncovers the earlier one again.
    QORVizBaseCodeExtensionID newer("Newer", "Base", "Counting", &Counter::Create);
    EXPECT_EQ(QORVizBaseCodeExtensionID::RetrieveID("Base", "Counting"), &newer);
  }
  EXPECT_EQ(QORVizBaseCodeExtensionID::RetrieveID("Base", "Counting"), &first);
  // RetrieveID wants the exact class; the walk from Derived up to Base is done by GetExt.
  EXPECT_EQ(QORVizBaseCodeExtensionID::RetrieveID("Derived", "Counting"), nullptr);
  QORVizBaseCodeExtension* const extension = QORVizBaseCodeExtension::GetExt(&protocol, &object);
  ASSERT_TRUE(extension);
  EXPECT_EQ(static_cast<Counter*>(extension)->GetImpl(), static_cast<QORBaseUnknown*>(&object));
  extension->Release();
  EXPECT_EQ(Counter::alive, 0);
}

TEST(QORVizBaseCodeExtension, OnOneThreadInstancesEndWithTheirRegistration) {
  const int shared = QORVizBaseCodeExtension::GetCodeExtensionUseMultiPro();
  // Brings the shared count down to 0, the state of a single thread, and the last line restores
  // it.
  QORVizBaseCodeExtension::IncrementUseMultiPro(-shared);
  {
    QORVizBaseCodeExtensionID id("Counter", "Base", "Counting", &Counter::Create);
    Counter::id = &id;
    // In this state Release doesn't end the instance: the next GetInstance adds no second one, and
    // it dies with the registration at the brace.
    id.GetInstance()->Release();
    id.GetInstance();
    EXPECT_EQ(Counter::alive, 1);
  }
  EXPECT_EQ(Counter::alive, 0);
  QORVizBaseCodeExtension::IncrementUseMultiPro(shared);
}

TEST(QORVizStaticCodeExtension, OneDrawableAClass) {
  using Dictionary = QORVizStaticCodeExtensionDictionary;
  Rep* const rep = new Rep;
  Child* const child = new Child;
  std::shared_ptr<Drawable> drawable, again;
  RetrievevIDrawable(drawable, rep);
  EXPECT_FALSE(drawable);

  const auto record = std::make_shared<QORVizStaticCodeExtension<Drawable>>("Rep", "Drawable");
  Dictionary::RegisterStaticCodeExtension(record, Rep::MetaObject(), Drawable::MetaObject());
  // A record without a catalogue entry is an error that ends the program. The death test runs in a
  // child process, so the state here isn't affected.
  EXPECT_DEATH(RetrievevIDrawable(drawable, rep), "AssertionFailed:false");
  QORRegisterCatalogEntry("Rep", "Drawable", "DrawableTest");
  RetrievevIDrawable(drawable, rep);
  EXPECT_FALSE(drawable);  // the library doesn't have it yet
  // The name is put together from the interface and the class of the record. That the next call
  // succeeds shows that the earlier miss wasn't remembered.
  QORRegisterEntryPoint("DrawableTest", "RetrieveDrawableForRep", reinterpret_cast<void*>(&MakeDrawable));
  RetrievevIDrawable(drawable, rep);
  // Child has no record of its own and shares the one instance made for Rep.
  RetrievevIDrawable(again, child);
  EXPECT_TRUE(drawable);
  EXPECT_EQ(drawable, again);

  // Unregistering walks up as well: asked for Child, it removes and returns the record of Rep.
  EXPECT_EQ(Dictionary::UnregisterStaticCodeExtension(Child::MetaObject(), Drawable::MetaObject()), record);
  EXPECT_FALSE(Dictionary::GetStaticCodeExtension(Child::MetaObject(), Drawable::MetaObject()));
  rep->Destroy();
  child->Destroy();
}
