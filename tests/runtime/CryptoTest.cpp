#include "runtime/Crypto.h"

#include "base/Exception.h"

#include <gtest/gtest.h>

namespace Velmora {

namespace {

TEST(Crypto, ATextCanOnlyBeDecryptedWithItsPassphrase) {
    for (const QString text : {"", "0123456789abcdef", "Grüße, 写真", "a"}) {
        const QString cipher = Crypto::EncryptAesToString("passphrase", text);
        // The text is encrypted in blocks of 16 bytes and always padded. One block is 24 characters in Base64, and two
        // blocks are 44.
        EXPECT_EQ(cipher.size(), text.toUtf8().size() < 16 ? 24 : 44);
        EXPECT_EQ(Crypto::DecryptAesString("passphrase", cipher), text);
    }
    EXPECT_EQ(Crypto::DecryptAesString("passphrase", ""), "");
    const QString cipher = Crypto::EncryptAesToString("passphrase", "text");
    EXPECT_THROW(Crypto::DecryptAesString("another", cipher), Exception);
    EXPECT_THROW(Crypto::DecryptAesString("passphrase", cipher.mid(4)), Exception) << "An incomplete text was accepted";
    EXPECT_THROW(Crypto::DecryptAesString("passphrase", "no Base64!"), Exception);
}

TEST(Crypto, TheResultIsTheSameAsThatOfOpenSSL) {
    // This is the result of: echo -n text | openssl enc -aes-256-cbc -K KEY -iv IV -a
    // KEY is the SHA-256 digest of "passphrase", and IV is its first half.
    EXPECT_EQ(Crypto::EncryptAesToString("passphrase", "text"), "vwGbNPrOcOJnv8nCsT5L7A==");
}

} // namespace

} // namespace Velmora
