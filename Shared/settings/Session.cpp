/*
 * Counts the commands of one session and writes the counters as JSON or as binary data that can be
 * read back.
 */
#include "settings/Session.h"

#include "base/Json.h"
#include "runtime/AppEvent.h"
#include "runtime/VL.h"

namespace Velmora {

void Session::IncUIEvent(UIEvent event) {
    const auto number = size_t(event);
    if (number >= UIEvents.size()) {
        VL::ReportAppEvent(AppEvent::UnknownUIEvent, nullptr, QStringLiteral("number %1").arg(int(event)));
        return;
    }
    auto& count = UIEvents[number];
    if (count < std::numeric_limits<quint32>::max())
        ++count;
}

QString Session::AsJson() const {
    return QString::fromUtf8(Json::Write(*this));
}

void Session::PersistData(BinaryWriter& to) const {
    to.WriteNullableDateTime(StartedOn);
    to.WriteNullableDateTime(StoppedOn);
    // Stores the last index, not the size: 155 for 156 counters.
    to.WriteUInt16(quint16(UIEvents.size() - 1));
    for (const auto count : UIEvents)
        to.WriteUInt32(count);
}

void Session::UnpersistData(BinaryReader& from) {
    StartedOn = from.ReadNullableDateTime();
    StoppedOn = from.ReadNullableDateTime();
    const size_t last = from.ReadUInt16();
    // Reads each stored count, even if there is no counter for it here, so that the reader ends up
    // behind the session's data.
    for (size_t i = 0; i <= last; ++i) {
        const auto count = from.ReadUInt32();
        if (i < UIEvents.size())
            UIEvents[i] = count;
    }
}

} // namespace Velmora
