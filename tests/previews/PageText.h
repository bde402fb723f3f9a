#pragma once

#include "previews/Html.h"

#include <QRegularExpression>

#include <string>

namespace Velmora {

/// Returns the text that the user reads on a page, with a bar between the elements: "Width|6000|Height|4000".
inline std::string GetPageText(const Html& page) {
    static const QRegularExpression inlineSpans(R"re(<span class="(fine|label)">([^<]*)</span>)re");
    static const QRegularExpression tags(R"((\s*<[^>]*>\s*)+)");
    return QString(page.ToString()).replace(inlineSpans, R"(\2)").replace(tags, "|").toStdString();
}

/// Returns the addresses of all links on a page, in their order.
inline std::vector<std::string> GetLinkTargets(const Html& page) {
    std::vector<std::string> targets;
    for (const auto& match : QRegularExpression(R"re( href="([^"]*)")re").globalMatch(page.ToString()))
        targets.push_back(match.captured(1).toStdString());
    return targets;
}

} // namespace Velmora
