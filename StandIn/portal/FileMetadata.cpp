/*
 * Extracts the title, keywords and other metadata from a picture or video. It cuts the XMP packet
 * out of the file's bytes without parsing the file format, then walks through its XML. Each
 * attribute or text is assigned to a portal field by the name of its XMP property.
 */
#include "StandIn/portal/FileMetadata.h"

#include <QFile>
#include <QXmlStreamReader>

namespace Velmora {

namespace {

struct Property {
    QStringView name, field;
};

constexpr QStringView Subject = u"dc:subject", ColorMode = u"photoshop:ColorMode";

// ColorMode must stay in this table, because addProperty uses its entry without checking that it
// was found. Subject is absent because it fills the keywords instead.
constexpr Property Properties[] = {
    {u"dc:title", u"headline"},   {u"dc:description", u"caption"},
    {u"dc:rights", u"copyright"}, {u"photoshop:Credit", u"credit_line"},
    {u"photoshop:City", u"city"}, {ColorMode, u"visual_color"},
};

/// Searches only the first and the last megabyte of the file, where XMP packets usually are.
QByteArray FindXmpPacket(const QString& path) {
    constexpr qint64 SearchSize = 1'000'000;
    constexpr QByteArrayView Start = "<x:xmpmeta", End = "</x:xmpmeta>";
    QFile file(path);
    if (!file.open(QFile::ReadOnly))
        return {};
    // For a file of 3,500,000 bytes, the offsets are 0 and 2,500,000. A file of up to 1,000,000
    // bytes gives 0 twice. A packet must lie entirely within one of these ranges.
    for (const qint64 offset : {qint64(0), std::max<qint64>(file.size() - SearchSize, 0)}) {
        file.seek(offset);
        const QByteArray bytes = file.read(SearchSize);
        // The end is searched from the start onwards, so that an earlier closing tag can't match.
        const qsizetype start = bytes.indexOf(Start), end = bytes.indexOf(End, start);
        if (start >= 0 && end >= 0)
            return bytes.sliced(start, end + End.size() - start);
    }
    return {};
}

} // namespace

FileMetadata FileMetadata::ReadFromFile(const QString& path) {
    FileMetadata metadata;
    const auto addProperty = [&](QStringView name, const QString& text) {
        const auto* property = std::ranges::find(Properties, name, &Property::name);
        if (name == Subject)
            metadata.keywords << text;
        else if (name == ColorMode)
            metadata.fields[property->field] = text == "1" ? "Black and white" : "Color";
        // If a text exists in several languages, keep the first one, which is the default.
        else if (property != std::end(Properties) && !metadata.fields.contains(property->field))
            metadata.fields[property->field] = text;
    };
    // Without a packet, the reader stops with an error at once and the metadata stays empty. If
    // the XML breaks off, what was read before is kept.
    QXmlStreamReader xml(FindXmpPacket(path));
    QString element;
    while (!xml.atEnd()) {
        const auto token = xml.readNext();
        const QString name = xml.qualifiedName().toString();
        if (token == QXmlStreamReader::StartElement) {
            // XMP may store simple properties as attributes instead of elements.
            for (const auto& attribute : xml.attributes())
                addProperty(attribute.qualifiedName(), attribute.value().toString());
            // Texts often lie in nested rdf:Alt and rdf:li elements. Skipping these names keeps
            // "dc:title" as the property that the text belongs to.
            if (!name.startsWith("rdf:"))
                element = name;
        } else if (token == QXmlStreamReader::Characters && !xml.isWhitespace()) {
            addProperty(element, xml.text().toString());
        }
    }
    return metadata;
}

} // namespace Velmora
