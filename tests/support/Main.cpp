#include "catalogue/Refs.h"
#include "runtime/Env.h"

#include <QCoreApplication>
#include <gmock/gmock.h>
#include <openssl/crypto.h>

/// What the sanitizers' runtime asks for at the end.
extern "C" const char* __lsan_default_suppressions() {
    // Nobody waits for an event, so the last one may still be on its way to the backend.
    return "leak:VL::SendAppEvent\n"
           // What a large deletion leaves is freed five seconds later.
           "leak:FreeMemoryLater\n";
}

int main(int argc, char** argv) {
    qputenv("TZ", "Europe/Amsterdam");
    // At the exit it forgets what threads that are just ending have yet to free, which would count as leaked.
    OPENSSL_init_crypto(OPENSSL_INIT_NO_ATEXIT, nullptr);
    const QCoreApplication application(argc, argv);
    // The phrases are loaded once, by whichever test needs the first one.
    Velmora::Env::Current().ResourcePath = VELMORA_SOURCE "/MacApp/resources";
    Velmora::Refs::Phrases();
    testing::InitGoogleMock(&argc, argv);
    return RUN_ALL_TESTS();
}
