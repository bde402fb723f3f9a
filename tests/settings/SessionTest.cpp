#include "settings/Session.h"

#include "runtime/AppEvent.h"
#include "support/TestWorld.h"

namespace Velmora {

namespace {

class SessionTest : public TestWorld {
protected:
    /// Reads a stored session into an existing one.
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
    EXPECT_EQ(session.UIEvents[size_t(UIEvent::ReleaseHelp)], 1);
    EXPECT_EQ(session.UIEvents[0], std::numeric_limits<quint32>::max()) << "a full counter has started again at 0";
    constexpr int FirstUnknownCommand = 156;
    for (const int number : {FirstUnknownCommand, -1})
        session.IncUIEvent(UIEvent(number));
    EXPECT_EQ(CountEvents(AppEvent::UnknownUIEvent), 2);
}

TEST_F(SessionTest, SessionsWithFewerOrMoreCountersCanBeRead) {
    Session session;
    session.IncUIEvent(UIEvent::Upload);
    BinaryWriter to;
    session.PersistData(to);
    constexpr int CounterCount = 156;
    constexpr int DatesAndCounterCount = 2 * 8 + 2;
    EXPECT_EQ(to.Bytes().size(), DatesAndCounterCount + CounterCount * 4);
    EXPECT_EQ(ReadBack(to.Bytes()), session);

    for (const int count : {11, 201}) {
        BinaryWriter stored;
        stored.WriteNullableDateTime({});
        stored.WriteNullableDateTime({});
        stored.WriteUInt16(quint16(count - 1));
        for (int i = 0; i < count; ++i)
            stored.WriteUInt32(5);
        const auto read = ReadBack(stored.Bytes(), session);
        EXPECT_EQ(std::ranges::count(read.UIEvents, 5u), std::min(count, CounterCount));
        const bool hasUploadCounter = count > int(UIEvent::Upload);
        EXPECT_EQ(read.UIEvents[size_t(UIEvent::Upload)], hasUploadCounter ? 5 : 1);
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
