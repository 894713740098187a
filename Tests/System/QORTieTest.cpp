/*
 * Checks how an object answers for interfaces that its class does not derive from, and how
 * components are created by name. Register fills a dictionary that pairs each class with an
 * interface and a function making the adaptor or extension. The module runs Register from its
 * table, and Ask then sends queries through that dictionary. The tests compare the kinds of answer
 * by identity and lifetime: a shared adaptor, an extension that keeps data, and one made for each
 * query. SetUpTestSuite must create the module before the first query.
 */
#include <gtest/gtest.h>

#include "System/QORInstantiateComponent.h"
#include "System/QORSysTSBaseUnknown.h"
#include "System/QORSysWeakRef.h"
#include "System/QORTie.h"

namespace {

class IWeighed : public QORBaseUnknown {
  QORDeclareClass;
  virtual int Weight() = 0;
};
QORImplementInterface(IWeighed, "{0F4A7B1C-1111-4000-8000-000000000001}");

class INamed : public QORBaseUnknown {
  QORDeclareClass;
  virtual int Length() = 0;
};
QORImplementInterface(INamed, "{0F4A7B1C-1111-4000-8000-000000000002}");

class IStored : public QORBaseUnknown {
  QORDeclareClass;
  virtual QORBaseUnknown* Where() = 0;
};
QORImplementInterface(IStored, "{0F4A7B1C-1111-4000-8000-000000000003}");

class Product : public QORBaseUnknown {
  QORDeclareClass;
  // The adaptor reads this value, so a Weight of 7 in the tests shows that the call reached the
  // object.
  int weight = 7;
};
QORImplementClass(Product, QORBaseUnknown);

class Screw : public Product {
  QORDeclareClass;
};
QORImplementClass(Screw, Product);

// An object of its own class answers through an adaptor, ...
class TIEIWeighedProduct final : public QORTie<IWeighed, Product> {
 public:
  using QORTie::QORTie;
  int Weight() override { return Implementation()->weight; }
};

// ... a data extension by deriving from the interface, ...
class ProductNames : public INamed {
  QORDeclareClass;
  int Length() override { return length; }
  int length = 0;
};
QORImplementClass(ProductNames, INamed, QORMetaClass::DataExtension, "Product");

// ... a further extension likewise, but made anew each time, ...
class ProductStore : public IStored {
  QORDeclareClass;
  // Returns the object being extended, which lets a test see whom the extension was made for.
  QORBaseUnknown* Where() override { return GetImpl(0); }
};
QORImplementClass(ProductStore, IStored, QORMetaClass::FurtherExtension, "Product");

// ... and a code extension creates the component that it extends.
class ProductCreation : public QORBaseUnknown {
  QORDeclareClass;
  // The new object leaves with the reference it was created with, which the caller takes over.
  HRESULT CreateInstance(void** out) {
    *out = new Screw;
    return S_OK;
  }
};
QORImplementClass(ProductCreation, QORBaseUnknown, QORMetaClass::CodeExtension, "ScrewComponent");

class TIEQORICreateInstanceProductCreation final : public QORTie<QORICreateInstance, ProductCreation> {
 public:
  using QORTie::QORTie;
  HRESULT CreateInstance(void** out) override { return Implementation()->CreateInstance(out); }
};

int registrations = 0;
// Declared early because the functions and the table refer to one another in a circle: TheModule
// needs the table, the table needs Register, and Register returns TheModule().
QOROMModule* TheModule();
QOROMModule* Register() {
  ++registrations;
  QORFillDictionary(Product::MetaObject(), IWeighed::MetaObject(), QORCreateTie<TIEIWeighedProduct>);
  QORFillDictionary(ProductNames::MetaObject(), INamed::MetaObject(), QORCreateBOA<ProductNames>);
  QORFillDictionary(ProductStore::MetaObject(), IStored::MetaObject(), QORCreateBOA<ProductStore>);
  QORFillDictionary(ProductCreation::MetaObject(), QORICreateInstance::MetaObject(),
                    QORCreateTie<TIEQORICreateInstanceProductCreation>);
  return TheModule();
}
// The null entries at the ends are markers and have to be passed over, as there is nothing to call
// in them.
const QORRegistration table[] = {nullptr, Register, nullptr};
QOROMModule* TheModule() {
  // Register calls TheModule again, so the constructor must not run the table itself: entering the
  // initialisation of a local static a second time from within is undefined behaviour.
  static QOROMModule module({&table[0], &table[2]});
  return &module;
}

// Asks the object for T and gives an empty handler if it has no answer. The caller's own reference
// is left as it was, so a test that used new still has to call Release.
template <class T>
QORHandler<T> Ask(QORBaseUnknown* object) {
  return QORHandler<T>(QORBaseUnknown_var(object));
}

struct QORTieTest : testing::Test {
  static void SetUpTestSuite() { TheModule(); }
};

TEST_F(QORTieTest, AdaptorForwardsKeepsItsObjectAndIsShared) {
  auto* const screw = new Screw;
  const QORBaseUnknown_WR alive(screw);
  auto weighed = Ask<IWeighed>(screw);
  // The count stays at 1 however many queries follow, since the table is run once for the process.
  EXPECT_EQ(registrations, 1);
  ASSERT_TRUE(weighed);
  EXPECT_EQ(weighed->Weight(), 7);
  // While weighed holds the adaptor, a second query finds the same one and makes no other.
  EXPECT_EQ(Ask<IWeighed>(screw), weighed);
  EXPECT_EQ(Ask<Product>(weighed.Get()).Get(), screw);
  EXPECT_TRUE(weighed->IsEqual(screw));
  EXPECT_STREQ(weighed->IsA(), "TIEIWeighedProduct");
  // From here on the adaptor alone keeps the screw alive, which the weak reference shows: the
  // object goes when weighed is cleared.
  screw->Release();
  EXPECT_TRUE(alive.Get());
  weighed = nullptr;
  EXPECT_FALSE(alive.Get());
}

TEST_F(QORTieTest, DataExtensionLivesAsLongAsItsObject) {
  auto* const screw = new Screw;
  // The handler is a temporary and is gone after this line. That the next query still finds 5
  // proves that the extension stays with the object.
  static_cast<ProductNames*>(Ask<INamed>(screw).Get())->length = 5;
  auto named = Ask<INamed>(screw);
  EXPECT_EQ(named->Length(), 5);
  EXPECT_EQ(named->GetImpl(), screw);
  EXPECT_EQ(Ask<IWeighed>(named.Get())->Weight(), 7);
  // The count reaches 0 although named is still held: unlike an adaptor, a data extension does not
  // keep its object alive. It outlives the object as long as it is held and then names itself as
  // its implementation.
  EXPECT_EQ(screw->Release(), 0u);
  EXPECT_EQ(named->GetImpl(), named.Get());
}

TEST_F(QORTieTest, FurtherExtensionIsMadeAnew) {
  Product product;
  // Both are held at once, so that their addresses can be compared; an extension already freed
  // might lend its address to the next.
  const auto first = Ask<IStored>(&product), second = Ask<IStored>(&product);
  EXPECT_NE(first, second);
  EXPECT_EQ(second->Where(), &product);
  QORBaseUnknown stranger;
  EXPECT_FALSE(Ask<IStored>(&stranger));
}

TEST_F(QORTieTest, ComponentsAreMadeByName) {
  void* made = nullptr;
  // The name leads to ProductCreation, which makes a Screw. The Screw then answers for IWeighed
  // through the entry of its base class Product.
  ASSERT_EQ(QORInstantiateComponent("ScrewComponent", IWeighed::ClassId(), &made), S_OK);
  EXPECT_EQ(static_cast<IWeighed*>(made)->Weight(), 7);
  EXPECT_EQ(static_cast<IWeighed*>(made)->Release(), 0u);

  // made still holds the pointer released above, so the null afterwards shows that a failure
  // clears the output.
  EXPECT_LT(QORInstantiateComponent("AbsentAddOn", IWeighed::ClassId(), &made), 0);
  EXPECT_EQ(made, nullptr);
  // The cast gives the lambda the return type QORBaseUnknown*, which it would otherwise deduce as
  // Product*.
  QORRegisterComponent("AbsentAddOn", [] { return static_cast<QORBaseUnknown*>(new Product); });
  EXPECT_EQ(QORInstantiateComponent("AbsentAddOn", Product::ClassId(), &made), S_OK);
  static_cast<Product*>(made)->Release();
  QORBaseUnknown* const external = QORCreateExternalObject("AbsentAddOn", nullptr, "AbsentLibrary", nullptr);
  ASSERT_TRUE(external);
  external->Release();
  // A null function takes the registration back, after which the same request yields null again.
  QORRegisterComponent("AbsentAddOn", nullptr);
  EXPECT_EQ(QORCreateExternalObject("AbsentAddOn", nullptr, "AbsentLibrary", nullptr), nullptr);
}

TEST_F(QORTieTest, DictionaryKnowsInterfacesByName) {
  EXPECT_STREQ(QueryDicoIIDNameByIID(IWeighed::ClassId()), "IWeighed");
  Product product;
  auto* const weighed = static_cast<IWeighed*>(product.QueryInterface("IWeighed"));
  ASSERT_TRUE(weighed);
  EXPECT_EQ(weighed->Weight(), 7);
  weighed->Release();

  constexpr IID declared = QORMakeGuid("{27376FC7-0000-4000-8000-000000000000}");
  // Has to come before InitMetaClasses, which makes the name known. Having an identifier alone is
  // not enough.
  EXPECT_EQ(QueryDicoIIDNameByIID(declared), nullptr);
  QORSysTSFillDictionary::InitMetaClasses(
      QORSysTSFindOrCreateMetaObject("IThreadSafe", 3, declared, QORSysTSBaseUnknown::MetaObject()), nullptr);
  EXPECT_STREQ(QueryDicoIIDNameByIID(declared), "IThreadSafe");
}

}  // namespace
