/*
 * Runs tests against the main window with live web views. Questions about a page go to it as
 * JavaScript through Evaluate, and the waiting functions repeat them until the answer is true.
 * Clicks on page elements are Qt mouse events, sent to positions that the page itself reports.
 * Script errors of both web views gather in one list, and the destructor fails the test if any
 * remain, so a test that provokes errors must clear the list.
 */
#include "pages/PagesTest.h"

#include "catalogue/Assets.h"
#include "dialogs/AboutController.h"
#include "dialogs/AccountSelectController.h"
#include "dialogs/BatchFormController.h"
#include "dialogs/ExportFormController.h"
#include "dialogs/MoveFormController.h"
#include "dialogs/PasteFormController.h"
#include "dialogs/PreferencesController.h"
#include "dialogs/ReleaseFormController.h"
#include "shell/NSVLViewController.h"
#include "submission/Batch.h"
#include "submission/Batches.h"
#include "submission/Release.h"

#include <QAbstractButton>
#include <QJsonArray>
#include <QJsonDocument>

namespace Velmora {

namespace {

// A JSON array is also a JavaScript expression, so the serializer does all the quoting and
// escaping, and the index takes the string out again: a"b becomes ["a\"b"][0].
QString ToScriptString(const QString& text) {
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

QWidget& PagesTest::OpenSection(UISection section) {
    window_.GoToUISection(section);
    ProcessDueEvents();
    return Pane();
}

QWidget& PagesTest::Pane() {
    return *window_.CurrentPane()->View();
}

void PagesTest::ChooseMode(int segment) {
    QTest::mouseClick(Find<QWidget>(Pane(), "mode").findChildren<QAbstractButton*>().at(segment), Qt::LeftButton);
}

void PagesTest::OpenEachDialog(const std::function<void(QWidget& window)>& check) {
    const auto batch = Dbs::Batches().AddOrUpdate(Batch::PrepareBatch(nullptr));
    const auto asset = Dbs::Assets().AddOrUpdate(std::make_shared<Asset>(*batch), false);
    // Each temporary controller lives until its call of `open` ends, so `check` must not keep the
    // window for later.
    const auto open = [&](DialogController&& dialog) {
        dialog.Window().show();
        check(dialog.Window());
    };
    open(AboutController());
    open(AccountSelectController());
    open(BatchFormController(Batch::PrepareBatch(nullptr)));
    open(ExportFormController(ExportItems()));
    open(MoveFormController({asset}));
    open(PasteFormController(asset, {asset}));
    open(PreferencesController({}));
    open(ReleaseFormController(std::make_shared<Release>()));
}

WebViewHost& PagesTest::Host(WebViews::Kind kind) {
    return static_cast<WebViewHost&>(Find<QWidget>(Pane(), kind == WebViews::Pages ? "previewPage" : "previewCharts"));
}

QVariant PagesTest::Evaluate(const QString& script, WebViews::Kind kind) {
    // The callback shares ownership of the result, because it may arrive after RunUntil has given
    // up. The optional tells "no answer yet" from an answer without a value. Without an answer,
    // the caller gets an invalid QVariant, which reads as false or 0.
    const auto result = std::make_shared<std::optional<QVariant>>();
    View(kind).page()->runJavaScript(script, [result](const QVariant& value) { *result = value; });
    RunUntil([&] { return result->has_value(); });
    return result->value_or(QVariant());
}

bool PagesTest::WaitForCondition(const QString& condition, WebViews::Kind kind) {
    // The script runs only once the host is painted. Otherwise, the previous page could fulfill
    // the condition.
    return RunUntil([&] { return Host(kind).IsPainted() && Evaluate(condition, kind).toBool(); }, 60);
}

bool PagesTest::WaitForText(const QString& text) {
    return WaitForCondition("document.body?.innerText.includes(" + ToScriptString(text) + ')');
}

// Collects the text of each rendered element, its quoted `::after` content and the texts that
// ECharts draws. Each pale text is returned once, on its own line. Elements of type `i` are
// skipped, which also leaves out the probe.
std::string PagesTest::FindLowContrastTexts(WebViews::Kind kind) {
    // The probe lets the browser turn a color into numbers. Transparent backgrounds are blended
    // from white at the root down to the element. On white, gray 119 has a contrast of about 4.48
    // and is reported, while gray 118 has 4.54 and passes.
    return Evaluate(R"((() => {
        const probe = document.body.appendChild(document.createElement('i'));
        const parse = color => {
            probe.style.color = color;
            const [red, green, blue, alpha = 1] = getComputedStyle(probe).color.match(/[\d.]+/g).map(Number);
            return {channels: [red, green, blue], alpha};
        };
        const blend = (ground, color) => {
            const {channels, alpha} = parse(color);
            return channels.map((value, i) => value * alpha + ground[i] * (1 - alpha));
        };
        const groundOf = element =>
            element ? blend(groundOf(element.parentElement), getComputedStyle(element).backgroundColor) : [255, 255, 255];
        const luminance = color => {
            const [red, green, blue] =
                color.map(value => value / 255).map(v => v <= 0.04045 ? v / 12.92 : ((v + 0.055) / 1.055) ** 2.4);
            return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
        };
        const contrast = (color, ground) => {
            const [dark, light] = [blend(ground, color), ground].map(luminance).sort((a, b) => a - b);
            return (light + 0.05) / (dark + 0.05);
        };
        const texts = [];
        const add = (text, color, element) => text.trim() && texts.push([text.trim(), color, groundOf(element)]);
        for (const element of document.body.querySelectorAll(':not([aria-disabled], script, i)')) {
            if (!element.getClientRects().length)
                continue;
            const text = [...element.childNodes].filter(node => node.nodeType === Node.TEXT_NODE).map(node => node.data);
            add(text.join(''), getComputedStyle(element).color, element);
            const after = getComputedStyle(element, '::after');
            if (after.content.startsWith('"'))
                add(after.content.slice(1, -1), after.color, element);
            for (const {type, style} of window.echarts?.getInstanceByDom(element)?.getZr().storage.getDisplayList() ?? [])
                if (type === 'tspan')
                    add(style.text, style.fill, element);
        }
        const pale = texts.filter(([, color, ground]) => contrast(color, ground) < 4.5).map(([text]) => text);
        probe.remove();
        return [...new Set(pale)].join('\n');
    })())",
                    kind)
        .toString()
        .toStdString();
}

void PagesTest::Click(const QString& selector) {
    // Scrolling comes first, since the box is measured relative to the visible area. The first box
    // is used because the middle of a link that wraps may lie outside its text. The braces keep
    // the constants local, so that the next click can declare them again.
    const QVariantList position = Evaluate("{ const it = document.querySelector(" + ToScriptString(selector)
                                           + "); it.scrollIntoView({block: 'nearest'});"
                                             "const box = it.getClientRects()[0];"
                                             "[box.x + box.width / 2, box.y + box.height / 2] }")
                                      .toList();
    // If nothing matches, the script throws and the list is empty. The assertion leaves only this
    // function, and the calling test goes on.
    ASSERT_EQ(position.size(), 2) << selector.toStdString();
    // The focus proxy is the child widget that receives the input for the page.
    QTest::mouseClick(View().focusProxy(), Qt::LeftButton, {}, QPoint(position[0].toInt(), position[1].toInt()));
}

} // namespace Velmora
