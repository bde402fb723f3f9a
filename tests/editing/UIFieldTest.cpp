#include "catalogue/Assets.h"
#include "editing/UITextField.h"
#include "runtime/Dbs.h"
#include "support/TestWorld.h"

namespace Velmora {

namespace {

/// A field without a screen. The real ones are tried with the pane that they are in.
class TypedText final : public ITextBoxVM {
public:
    void Type(const QString& text) {
        text_ = text;
        Changed();
    }

    QString Text() const override { return text_; }

    void SetText(const QString& text) override { text_ = text; }

    void SetSilentText(const QString& text) override { text_ = text; }

    void SetEnabled(bool) override {}

    void SetVisible(bool) override {}

    void SetBackgroundColor(const QString&) override {}

    void SetPlaceholder(const QString&) override {}

private:
    QString text_;
};

using UIFieldTest = TestWorld;

TEST_F(UIFieldTest, AFieldStoresWhatWaitsWhenItIsUnloadedAndNothingAfterItsEnd) {
    const auto asset = Dbs::Assets().AddOrUpdate(std::make_shared<Asset>(), true);
    ManualClock clock;
    TypedText box;
    const auto open = [&] {
        auto field = std::make_unique<UITextField>(FieldDef::Description, FieldControls{box});
        field->OnLoad();
        field->ModelToView(ThrottleReason::OtherItems, std::make_shared<AssetDigest>(AssetDigest::AssetList{asset}));
        return field;
    };
    auto field = open();
    box.Type("A lane.");
    field->OnUnload();
    EXPECT_EQ(asset->Description(), "A lane.");
    field = open();
    box.Type("A lane in autumn.");
    field.reset();
    box.Type("Nobody listens.");
    clock.Advance(5000);
    EXPECT_EQ(asset->Description(), "A lane.");
}

} // namespace

} // namespace Velmora
