#include "catalogue/Refs.h"
#include "runtime/Env.h"

#include <QCoreApplication>
#include <gmock/gmock.h>

int main(int argc, char** argv) {
    qputenv("TZ", "Europe/Amsterdam");
    const QCoreApplication application(argc, argv);
    // The phrases are loaded once, by whichever test needs the first one.
    Velmora::Env::Current().ResourcePath = VELMORA_SOURCE "/MacApp/resources";
    Velmora::Refs::Phrases();
    testing::InitGoogleMock(&argc, argv);
    return RUN_ALL_TESTS();
}
