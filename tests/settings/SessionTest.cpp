#include "settings/Session.h"

#include "runtime/AppEvent.h"
#include "support/TestWorld.h"

namespace Velmora {

namespace {

class SessionTest : public TestWorld {
protected:
    static Session ReadBack(const QByteArray& block, Session into = {}) {
        BinaryReader from(block, PersistID::Make(2));
        into.UnpersistData(from);
        EXPECT_EQ(from.BytesLeft(), 0);
        return into;
    }
};

} // namespace

TEST_F(SessionTest, EachUseOfACommandIsCounted) {
    Session session;
    session.IncUIEvent(UIEvent::ReleaseHelp);
    session.UIEvents[0] = std::numeric_limits<quint32>::max();
    session.IncUIEvent(UIEvent::GoToBatches);
    EXPECT_EQ(session.UIEvents[155], 1);
    EXPECT_EQ(session.UIEvents[0], std::numeric_limits<quint32>::max());
    for (const int number : {156, -1})
        session.IncUIEvent(UIEvent(number));
    EXPECT_EQ(CountEvents(AppEvent::UnknownUIEvent), 2);
}

TEST_F(SessionTest, SessionsWithFewerOrMoreCountersCanBeRead) {
    Session session;
    session.IncUIEvent(UIEvent::Upload);
    BinaryWriter to;
    session.PersistData(to);
    EXPECT_EQ(to.Bytes().size(), 642);
    EXPECT_EQ(ReadBack(to.Bytes()), session);

    for (const int count : {11, 201}) {
        BinaryWriter other;
        other.WriteNullableDateTime({});
        other.WriteNullableDateTime({});
        other.WriteUInt16(quint16(count - 1));
        for (int i = 0; i < count; ++i)
            other.WriteUInt32(5);
        const auto read = ReadBack(other.Bytes(), session);
        EXPECT_EQ(std::ranges::count(read.UIEvents, 5u), std::min(count, 156));
        EXPECT_EQ(read.UIEvents[size_t(UIEvent::Upload)], count > 61 ? 5 : 1);
    }
}

TEST_F(SessionTest, TheJsonTextHasAnEndTimeOnlyAfterTheSessionHasEnded) {
    Session session;
    EXPECT_TRUE(session.AsJson().startsWith("{\"UIEvents\":[0,0,"));
    EXPECT_TRUE(session.AsJson().contains("\"StartedOn\""));
    EXPECT_FALSE(session.AsJson().contains("\"StoppedOn\""));
    session.StoppedOn = DateTime::Now();
    EXPECT_TRUE(session.AsJson().contains("\"StoppedOn\""));
}

} // namespace Velmora
