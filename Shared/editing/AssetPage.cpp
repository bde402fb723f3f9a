/*
 * Turns a pasted page address into a site, a media type and an ID, and fetches that asset's
 * keywords. ParseAddress() works on the text alone and sends no request, so a result doesn't prove
 * that the asset exists. FetchKeywordsAsync() finds that out and throws if the answer is empty.
 */
#include "editing/AssetPage.h"

#include "catalogue/KeywordText.h"
#include "runtime/AppEvent.h"
#include "runtime/Deployment.h"
#include "runtime/VL.h"
#include "services/QRNCmd.h"

#include <QRegularExpression>

namespace Velmora {

namespace {

std::optional<AssetPage> ParsePageAddress(const QString& address) {
    const auto& sites = Deployment::Current().pages;
    const bool isOnLumbre = address.startsWith(sites.Lumbre);
    if (!isOnLumbre && !address.startsWith(sites.Quarrin))
        return {};
    // Lumbre's own addresses contain the asset's ID as in "photo/asset-lb123-page". In Quarrin's addresses, and in
    // links to Lumbre that this program makes, the ID is the last part, as in "photo/123".
    static const QRegularExpression lumbreID(QStringLiteral("-lb([0-9]+)-[^-]*$"));
    // The ID must come before any question mark, so "photo/123?from=/9" gives 123.
    static const QRegularExpression lastSegment(QStringLiteral("^[^?]*/([0-9]+)(?:\\?.*)?$"));
    static const QRegularExpression video(QStringLiteral("/(?:videos?|footage|clips?|films?|motion)/|[?&]media=2\\b"));
    // Lumbre's addresses under "assets/" have the ID as their last part, so they are read like
    // Quarrin's.
    const bool hasLumbreID = isOnLumbre && !address.startsWith(sites.Lumbre + "assets/");
    bool isNumber = false;
    // Without a match, the captured text is empty and the conversion fails. It also fails for a
    // number beyond 64 bits, so one check covers both.
    const qint64 id = (hasLumbreID ? lumbreID : lastSegment).match(address).captured(1).toLongLong(&isNumber);
    if (!isNumber)
        return {};
    // Formatting the number again drops leading zeros, so "photo/00123" and "photo/123" give equal
    // pages.
    return AssetPage{isOnLumbre, address.contains(video), QString::number(id)};
}

} // namespace

std::optional<AssetPage> AssetPage::ParseAddress(const QString& text) {
    try {
        return ParsePageAddress(text.trimmed());
    } catch (...) {
        // Any failure is reported and then treated like text that isn't an address, so callers get
        // no exception for what the user pasted.
        VL::ReportAppEvent(AppEvent::KeywordEntryFailed, std::current_exception(), text.trimmed());
        return {};
    }
}

Task<QStringList> AssetPage::FetchKeywordsAsync(AssetPage page) {
    const QStringList ids{page.ID};
    const QRN_Assets answer =
        co_await QRNCmd::GetAssetsByIDAsync(page.IsOnLumbre ? QRNKey::SecondBrand : QRNKey::Agency, page.IsVideo, ids,
                                            QRNCmd::FieldsKeywords, KeywordText::Language(), {});
    const auto assets = answer.assets(page.IsVideo);
    if (!assets || assets->empty())
        throw Exception(QStringLiteral("There is no asset ") + page.ID);
    QStringList texts;
    // An asset without keywords gives an empty list, not an exception. Keywords without a text are
    // left out.
    for (const QRN_keyword& keyword : assets->front()->keywords)
        if (keyword.text)
            texts << *keyword.text;
    co_return texts;
}

} // namespace Velmora
