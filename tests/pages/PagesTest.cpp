#include "pages/PagesTest.h"

#include "shell/NSVLViewController.h"

#include <QAbstractButton>
#include <QJsonArray>
#include <QJsonDocument>

namespace Velmora {

namespace {

QString Quoted(const QString& text) {
    return QString::fromUtf8(QJsonDocument(QJsonArray{text}).toJson(QJsonDocument::Compact)) + "[0]";
}

} // namespace

PagesTest::PagesTest() {
    window_.MakeWebViews();
    for (const auto kind : {WebViews::Pages, WebViews::Charts})
        onFailed_.emplace_back(View(kind).Failed.connect([this](const QString& error) { scriptErrors_ << error; }));
    window_.Window().resize(1440, 900);
    window_.Window().show();
    window_.Activate();
}

PagesTest::~PagesTest() {
    EXPECT_EQ(scriptErrors_.join('\n').toStdString(), "");
}

QWidget& PagesTest::Open(UISection section) {
    window_.GoToUISection(section);
    RunDue();
    return Pane();
}

QWidget& PagesTest::Pane() {
    return *window_.Pane()->View();
}

void PagesTest::ChooseMode(int segment) {
    QTest::mouseClick(Find<QWidget>(Pane(), "mode").findChildren<QAbstractButton*>().at(segment), Qt::LeftButton);
}

WebViewHost& PagesTest::Host(WebViews::Kind kind) {
    return static_cast<WebViewHost&>(Find<QWidget>(Pane(), kind == WebViews::Pages ? "previewPage" : "previewCharts"));
}

QVariant PagesTest::Evaluate(const QString& script, WebViews::Kind kind) {
    const auto result = std::make_shared<std::optional<QVariant>>();
    View(kind).page()->runJavaScript(script, [result](const QVariant& value) { *result = value; });
    RunUntil([&] { return result->has_value(); });
    return result->value_or(QVariant());
}

bool PagesTest::Becomes(const QString& condition, WebViews::Kind kind) {
    return RunUntil([&] { return Host(kind).IsPainted() && Evaluate(condition, kind).toBool(); }, 60);
}

bool PagesTest::Shows(const QString& text) {
    return Becomes("document.body?.innerText.includes(" + Quoted(text) + ')');
}

void PagesTest::Click(const QString& selector) {
    const QVariantList place = Evaluate("{ const it = document.querySelector(" + Quoted(selector)
                                        + "); it.scrollIntoView({block: 'nearest'});"
                                          "const box = it.getClientRects()[0];"
                                          "[box.x + box.width / 2, box.y + box.height / 2] }")
                                   .toList();
    ASSERT_EQ(place.size(), 2) << selector.toStdString();
    QTest::mouseClick(View().focusProxy(), Qt::LeftButton, {}, QPoint(place[0].toInt(), place[1].toInt()));
}

} // namespace Velmora
