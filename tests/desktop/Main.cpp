#include "appkit/NSApplication.h"
#include "appkit/Theme.h"

#include <gmock/gmock.h>

int main(int argc, char** argv) {
    Velmora::NSApplication application(argc, argv);
    Velmora::Theme::Install();
    testing::InitGoogleMock(&argc, argv);
    return RUN_ALL_TESTS();
}
