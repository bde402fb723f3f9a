#include "StandIn/portal/FileMetadata.h"

#include <QFile>
#include <QXmlStreamReader>

namespace Velmora {

namespace {

struct Property {
    QStringView name, field;
};

constexpr QStringView Subject = u"dc:subject", ColorMode = u"photoshop:ColorMode";

constexpr Property Properties[] = {
    {u"dc:title", u"headline"},   {u"dc:description", u"caption"},
    {u"dc:rights", u"copyright"}, {u"photoshop:Credit", u"credit_line"},
    {u"photoshop:City", u"city"}, {ColorMode, u"visual_color"},
};

/// It lies near the beginning or the end of a file.
QByteArray FindXmpPacket(const QString& path) {
    constexpr qint64 Stretch = 1'000'000;
    constexpr QByteArrayView Start = "<x:xmpmeta", End = "</x:xmpmeta>";
    QFile file(path);
    if (!file.open(QFile::ReadOnly))
        return {};
    for (const qint64 place : {qint64(0), std::max<qint64>(file.size() - Stretch, 0)}) {
        file.seek(place);
        const QByteArray bytes = file.read(Stretch);
        const qsizetype start = bytes.indexOf(Start), end = bytes.indexOf(End, start);
        if (start >= 0 && end >= 0)
            return bytes.sliced(start, end + End.size() - start);
    }
    return {};
}

} // namespace

FileMetadata FileMetadata::ReadFromFile(const QString& path) {
    FileMetadata found;
    const auto take = [&](QStringView name, const QString& text) {
        const auto* property = std::ranges::find(Properties, name, &Property::name);
        if (name == Subject)
            found.keywords << text;
        else if (name == ColorMode)
            found.fields[property->field] = text == "1" ? "Black and white" : "Color";
        // Of a text in several languages, the first is the usual one.
        else if (property != std::end(Properties) && !found.fields.contains(property->field))
            found.fields[property->field] = text;
    };
    QXmlStreamReader xml(FindXmpPacket(path));
    QString open;
    while (!xml.atEnd()) {
        const auto token = xml.readNext();
        const QString name = xml.qualifiedName().toString();
        if (token == QXmlStreamReader::StartElement) {
            for (const auto& attribute : xml.attributes())
                take(attribute.qualifiedName(), attribute.value().toString());
            if (!name.startsWith("rdf:"))
                open = name;
        } else if (token == QXmlStreamReader::Characters && !xml.isWhitespace()) {
            take(open, xml.text().toString());
        }
    }
    return found;
}

} // namespace Velmora
