#include "catalogue/Refs.h"
#include "runtime/Env.h"

#include <QCoreApplication>
#include <gmock/gmock.h>
#include <openssl/crypto.h>

/// The leak sanitizer calls this function to learn which leaks it should ignore.
extern "C" const char* __lsan_default_suppressions() {
    // The last report to the backend may still be on its way when the process exits.
    return "leak:VL::SendAppEvent\n"
           // The program frees the memory of deleted assets only after five seconds.
           "leak:FreeMemoryLater\n";
}

int main(int argc, char** argv) {
    qputenv("TZ", "Europe/Amsterdam");
    // Don't let OpenSSL clean up at exit. Threads that are still ending couldn't free their memory then, which would
    // count as a leak.
    OPENSSL_init_crypto(OPENSSL_INIT_NO_ATEXIT, nullptr);
    const QCoreApplication application(argc, argv);
    // The first use of a phrase loads all phrases, and needs `ResourcePath`. Load them now, since not every test sets
    // that path.
    Velmora::Env::Current().ResourcePath = VELMORA_SOURCE "/MacApp/resources";
    Velmora::Refs::Phrases();
    testing::InitGoogleMock(&argc, argv);
    return RUN_ALL_TESTS();
}
