#include "runtime/Crypto.h"

#include "base/Exception.h"

#include <gtest/gtest.h>

namespace Velmora {

namespace {

TEST(Crypto, AnEncryptedTextCanBeDecryptedWithItsPassphrase) {
    for (const QString text : {"", "a", "0123456789abcdef", "Grüße, 写真"})
        EXPECT_EQ(Crypto::DecryptAesString("passphrase", Crypto::EncryptAesToString("passphrase", text)), text);
}

TEST(Crypto, AnEncryptedTextHidesTheExactLengthOfTheText) {
    // The text is filled up to blocks of 16 bytes, with at least one more byte. In Base64, one block has 24 characters,
    // and two blocks have 44.
    constexpr int OneBlock = 24, TwoBlocks = 44;
    const auto getEncryptedSize = [](const QString& text) {
        return Crypto::EncryptAesToString("passphrase", text).size();
    };
    EXPECT_EQ(getEncryptedSize(""), OneBlock);
    EXPECT_EQ(getEncryptedSize("0123456789abcde"), OneBlock);
    EXPECT_EQ(getEncryptedSize("0123456789abcdef"), TwoBlocks);
}

TEST(Crypto, AnEncryptedTextCannotBeDecryptedWithAnotherPassphraseOrWithoutItsBeginning) {
    const QString encrypted = Crypto::EncryptAesToString("passphrase", "text");
    EXPECT_THROW(Crypto::DecryptAesString("another", encrypted), Exception);
    EXPECT_THROW(Crypto::DecryptAesString("passphrase", encrypted.mid(4)), Exception);
    EXPECT_THROW(Crypto::DecryptAesString("passphrase", "no Base64!"), Exception);
}

TEST(Crypto, AnEmptyTextNeedsNoDecryption) {
    // The settings have an empty text if no password is stored.
    EXPECT_EQ(Crypto::DecryptAesString("passphrase", ""), "");
}

TEST(Crypto, TheResultIsTheSameAsThatOfOpenSSL) {
    // This is the result of: echo -n text | openssl enc -aes-256-cbc -K KEY -iv IV -a
    // KEY is the SHA-256 digest of "passphrase", and IV is its first half.
    EXPECT_EQ(Crypto::EncryptAesToString("passphrase", "text"), "vwGbNPrOcOJnv8nCsT5L7A==");
}

} // namespace

} // namespace Velmora
