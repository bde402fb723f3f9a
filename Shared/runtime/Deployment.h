#pragma once

#include <QByteArray>
#include <QString>
#include <QStringList>

#include <optional>

namespace Velmora {

/// The addresses, keys and passphrases that this installation of the program uses. They are read from the resource file
/// deployment.json, where they have the same names.
struct Deployment {
    /// Base addresses end with a slash, so that relative addresses can be appended to them.
    struct Addresses {
        QString Backend, BackendFallback, Blob, BlobBackup, UploadProxy;
        QString MapKRTAPI, MapKRTSITE, MapKRTUI, MapKRTUIAUTH, MapKRTAUTH;
        QString MapQRNAPI, MapQRNAUTH, MapQRNW, MapLBR, MapTRU, MapTRUAUTH, MapCONT, MapFIR, Wex, Do;
        /// This address is relative to MapFIR.
        QString MapFIRBRIEF;
        /// This is no address, but a regular expression. It finds a hidden value in the portal's sign-in page.
        QString MapKRTAUTHPTRN;

        template <class V>
        void Fields(V& v) {
            v("Backend", Backend)("BackendFallback", BackendFallback)("Blob", Blob)("BlobBackup", BlobBackup);
            v("UploadProxy", UploadProxy)("MapKRTAPI", MapKRTAPI)("MapKRTSITE", MapKRTSITE)("MapKRTUI", MapKRTUI);
            v("MapKRTUIAUTH", MapKRTUIAUTH)("MapKRTAUTH", MapKRTAUTH)("MapQRNAPI", MapQRNAPI);
            v("MapQRNAUTH", MapQRNAUTH)("MapQRNW", MapQRNW)("MapLBR", MapLBR)("MapTRU", MapTRU);
            v("MapTRUAUTH", MapTRUAUTH)("MapCONT", MapCONT)("MapFIR", MapFIR)("Wex", Wex)("Do", Do);
            v("MapFIRBRIEF", MapFIRBRIEF)("MapKRTAUTHPTRN", MapKRTAUTHPTRN);
        }
    };

    /// Web pages that the program opens in the browser.
    struct Pages {
        QString Product, Download, GettingStarted, Help, Privacy, Quarrin, Lumbre;
        /// A search engine. The address of a picture is appended.
        QString ImageSearch;

        template <class V>
        void Fields(V& v) {
            v("Product", Product)("Download", Download)("GettingStarted", GettingStarted)("Help", Help);
            v("Privacy", Privacy)("Quarrin", Quarrin)("Lumbre", Lumbre)("ImageSearch", ImageSearch);
        }
    };

    /// The program's own credentials for the image API of one of the agency's two sites.
    struct Client {
        QString ApiKey, ID, Secret;

        template <class V>
        void Fields(V& v) {
            v("ApiKey", ApiKey)("ID", ID)("Secret", Secret);
        }
    };

    struct Keys {
        Client Quarrin, Lumbre;
        /// The key and the initialisation vector of vocabulary files: 16 bytes each, in hexadecimal digits.
        QString TermDataKey, TermDataIV;
        QString ProxySignature;
        /// The public key that checks the signature of updates and video tools: Ed25519, in Base64. If it is empty in
        /// deployment.json, Read replaces it with the key of this build.
        QString UpdatePublicKey;
        QString FallbackUser, FallbackPassword;

        template <class V>
        void Fields(V& v) {
            v("Quarrin", Quarrin)("Lumbre", Lumbre)("TermDataKey", TermDataKey)("TermDataIV", TermDataIV);
            v("ProxySignature", ProxySignature)("UpdatePublicKey", UpdatePublicKey);
            v("FallbackUser", FallbackUser)("FallbackPassword", FallbackPassword);
        }
    };

    struct Passphrases {
        QString UserName, Password, Handle, Event, Proxy;
        /// Our backend signs the user in at the agency's portal, in three steps: it gets the sign-in page, gets a
        /// token, and renews the token. Each request and each answer has its own passphrase.
        QString PageRequest, PageAnswer, TokenRequest, TokenAnswer, RenewRequest, RenewAnswer;

        template <class V>
        void Fields(V& v) {
            v("UserName", UserName)("Password", Password)("Handle", Handle)("Event", Event)("Proxy", Proxy);
            v("PageRequest", PageRequest)("PageAnswer", PageAnswer)("TokenRequest", TokenRequest);
            v("TokenAnswer", TokenAnswer)("RenewRequest", RenewRequest)("RenewAnswer", RenewAnswer);
        }
    };

    Addresses addresses;
    Pages pages;
    Keys keys;
    Passphrases passphrases;
    /// SHA-256 digests of public keys, in Base64. If there are any, the program only talks to a backend with one of
    /// these keys.
    QStringList pins;

    template <class V>
    void Fields(V& v) {
        v("addresses", addresses)("pages", pages)("keys", keys)("passphrases", passphrases)("pins", pins);
    }

    /// Reads deployment.json. Throws Exception if the text is invalid, or if an address is neither https nor on this
    /// computer.
    static Deployment Read(QByteArrayView json);

    /// Returns the current deployment. The first call reads it from the resources, and throws an exception if that
    /// fails.
    static const Deployment& Current();

    /// Replaces the deployment in a test. Without a value, the one from the resources is used again.
    static void SetCurrent(std::optional<Deployment> deployment);
};

} // namespace Velmora
