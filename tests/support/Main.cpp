#include <QCoreApplication>
#include <gmock/gmock.h>

int main(int argc, char** argv) {
    qputenv("TZ", "Europe/Amsterdam");
    const QCoreApplication application(argc, argv);
    testing::InitGoogleMock(&argc, argv);
    return RUN_ALL_TESTS();
}
