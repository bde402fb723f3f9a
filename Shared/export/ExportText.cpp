#include "export/ExportText.h"

#include "runtime/Util.h"

namespace Velmora {

namespace {

/// True if a spreadsheet could run the text as a harmful formula, even if it is in quotes. Some texts come from other
/// people, for example on shared boards. A text that begins with +, - or @ can only do harm if it also calls a function
/// or contains a link. So numbers and user names like @anna aren't changed.
bool IsFormula(QStringView text) {
    const auto isOneOf = [](QStringView set) { return [set](QChar c) { return set.contains(c); }; };
    return text.startsWith('=')
           || (!text.isEmpty() && isOneOf(u"+-@")(text.front()) && std::ranges::any_of(text, isOneOf(u"(|!")));
}

/// Puts a text in quotes. Quotes, semicolons, tabs and line breaks within the text are replaced, because some programs
/// can't read them there.
QString QuoteText(QString text) {
    while (text.startsWith('"'))
        text.remove(0, 1);
    while (text.endsWith('"'))
        text.chop(1);
    text.replace(QStringLiteral("\r\n"), QStringLiteral(" "));
    for (QChar& character : text)
        switch (character.unicode()) {
        case '\t':
        case '\r':
        case '\n':
            character = ' ';
            break;
        case ';':
            character = ',';
            break;
        case '"':
            character = '\'';
            break;
        }
    if (IsFormula(text))
        text.prepend('\'');
    return '"' + text + '"';
}

bool NeedsQuotes(const QString& text, QChar delimiter) {
    return std::ranges::any_of(
        text, [&](QChar c) { return c == delimiter || c == '"' || c == '\t' || c == '\r' || c == '\n'; });
}

QString FormatCellValue(const CellValue& value) {
    if (const auto* text = std::get_if<QString>(&value))
        return *text;
    if (const auto* number = std::get_if<qint32>(&value))
        return QString::number(*number);
    if (const auto* date = std::get_if<DateTime>(&value))
        return Util::GetSmartDateString(*date);
    return {};
}

} // namespace

bool ExportAccess::IsAllowed() const {
    const Admin& account = Dbs::Admin();
    switch (rule_) {
    case Rule::Always:
        return true;
    case Rule::Lumbre:
        return account.DomainIsLUMBRE();
    case Rule::Quarrin:
        return account.DomainIsQUARRIN();
    case Rule::FieldShown:
        return !account.Data().FieldRestrictions.FieldIsNullOrHidden(field_);
    case Rule::V2Imported:
        return account.Data().V2DataImportedOn.has_value();
    }
    return false;
}

QChar GetExportDelimiter() {
    return Dbs::Admin().Data().Export.FileFormat == ExportFormat::Comma ? ',' : '\t';
}

QString FormatExportValue(const ShownValue& value, ExportQuoting quoting, QChar delimiter) {
    const QString text = FormatCellValue(value.ToCellValue());
    return quoting == ExportQuoting::Quoted || NeedsQuotes(text, delimiter) || IsFormula(text) ? QuoteText(text) : text;
}

} // namespace Velmora
