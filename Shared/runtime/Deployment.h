#pragma once

#include <QByteArray>
#include <QString>
#include <QStringList>

#include <optional>

namespace Velmora {

/// What belongs to an installation and not to the program: addresses, keys, passphrases. It comes from the resource
/// file deployment.json, whose member names are those used here.
struct Deployment {
    /// Base addresses end with a slash, so that relative ones can follow.
    struct Addresses {
        QString Backend, BackendFallback, Blob, BlobBackup, UploadProxy;
        QString MapKRTAPI, MapKRTSITE, MapKRTUI, MapKRTUIAUTH, MapKRTAUTH;
        QString MapQRNAPI, MapQRNAUTH, MapQRNW, MapLBR, MapTRU, MapTRUAUTH, MapCONT, MapFIR, Wex, Do;
        /// Relative to MapFIR.
        QString MapFIRBRIEF;
        /// No address: the pattern that finds a hidden value in the portal's sign-in page.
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

    /// What is shown in the browser.
    struct Pages {
        QString Product, Download, GettingStarted, Help, Privacy, Quarrin, Lumbre;
        /// Of a search engine. The address of a picture follows it.
        QString ImageSearch;

        template <class V>
        void Fields(V& v) {
            v("Product", Product)("Download", Download)("GettingStarted", GettingStarted)("Help", Help);
            v("Privacy", Privacy)("Quarrin", Quarrin)("Lumbre", Lumbre)("ImageSearch", ImageSearch);
        }
    };

    /// How the program makes itself known to one brand's image API.
    struct Client {
        QString ApiKey, ID, Secret;

        template <class V>
        void Fields(V& v) {
            v("ApiKey", ApiKey)("ID", ID)("Secret", Secret);
        }
    };

    struct Keys {
        Client Quarrin, Lumbre;
        /// 16 bytes each, in hexadecimal digits.
        QString TermDataKey, TermDataIV;
        QString ProxySignature;
        /// Who signs updates and video tools: an Ed25519 key in Base64. An empty one trusts nobody, but Read replaces
        /// it by the key of this build.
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
        /// Of the sign-in relay's three steps.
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
    /// SHA-256 digests, in Base64, of the public keys that the product's own backend may have.
    QStringList pins;

    template <class V>
    void Fields(V& v) {
        v("addresses", addresses)("pages", pages)("keys", keys)("passphrases", passphrases)("pins", pins);
    }

    /// Reads deployment.json. Throws Exception when the text is no deployment, or when it has an address that is
    /// neither https nor of this machine.
    static Deployment Read(QByteArrayView json);

    /// The one in force: read from the resources on first use, where it throws if that fails.
    static const Deployment& Current();

    /// Puts another one in force, for tests. None: the resources count again.
    static void SetCurrent(std::optional<Deployment> deployment);
};

} // namespace Velmora
