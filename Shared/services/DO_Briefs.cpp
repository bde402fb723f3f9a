#include "services/DO_Briefs.h"

namespace Velmora {

namespace {

struct BriefsByKey {
    std::optional<QMap<QString, FIR_Brief>> briefsById;

    template <class V>
    void Fields(V& v) {
        v("briefsById", briefsById);
    }
};

} // namespace

template <>
DO_Briefs Json::Read<DO_Briefs>(QByteArrayView text) {
    auto byKey = Json::Read<BriefsByKey>(text).briefsById;
    if (!byKey)
        return {};
    const auto inOrder = nlohmann::ordered_json::parse(text.begin(), text.end());
    std::vector<FIR_Brief> briefs;
    for (const auto& member : inOrder.at("briefsById").items())
        briefs.push_back(byKey->take(QString::fromStdString(member.key())));
    return {std::move(briefs)};
}

} // namespace Velmora
