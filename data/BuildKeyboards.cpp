// Writes "KeyBoardDialog.xml", from which the on-screen keyboard takes its keys.
#include "base/SafeFile.h"

#include <QStringList>
#include <QXmlStreamWriter>

#include <iostream>
#include <map>

namespace
{

constexpr int firstKey = 1068;
constexpr int keysInRow = 13;

using Rows = std::vector<QStringList>;

/// By the names of layout and state.
std::map<QString, std::map<QString, Rows>> readKeyboards(const QString& path)
{
    std::map<QString, std::map<QString, Rows>> keyboards;
    // Points into the map, whose entries stay where they are when others are added. It is null
    // until the first heading.
    Rows* rows = nullptr;
    for (const QString& line : QString::fromUtf8(lm::readFile(path)).split(u'\n')) {
        const QStringList words = line.split(u' ', Qt::SkipEmptyParts);
        // A row whose first key is # needs a blank in front, or it is skipped as a remark.
        if (words.isEmpty() || line.startsWith(u'#'))
            continue;
        // A heading is "= LAYOUT STATE". If the same one comes again, its rows go on behind those
        // already read, and four remains the limit for both together.
        if (line.startsWith(u"= "))
            rows = &keyboards[words.at(1)][words.at(2)];
        else if (!rows || rows->size() == 4 || words.size() > keysInRow)
            throw std::runtime_error("no row of keys: " + line.toStdString());
        else
            rows->push_back(words);
    }
    return keyboards;
}

void writeKeys(QXmlStreamWriter& xml, const Rows& rows)
{
    for (std::size_t row = 0; row < rows.size(); ++row) {
        for (qsizetype i = 0; i < rows[row].size(); ++i) {
            const QString& key = rows[row][i];
            xml.writeStartElement(QStringLiteral("Key"));
            // The number depends on the place alone: the third key of the second row gets 1068 + 1
            // * 13 + 2 = 1083. A short row leaves numbers unused instead of shifting the rows
            // below, which is why no row may have more than 13 keys.
            xml.writeAttribute(QStringLiteral("Id"), QString::number(firstKey + row * keysInRow + i));
            xml.writeAttribute(QStringLiteral("lt"), key.last(1)); // without the dotted circle
            xml.writeAttribute(QStringLiteral("Cpt"), key);
            xml.writeEndElement();
        }
    }
}

} // namespace

int main(int argc, char** argv)
try {
    if (argc != 3)
        throw std::runtime_error("call with SOURCE XMLFILE");
    QByteArray text;
    QXmlStreamWriter xml(&text);
    xml.setAutoFormatting(true);
    xml.writeStartDocument();
    xml.writeStartElement(QStringLiteral("Keyboard"));
    // Layouts and states come sorted by name, not in the order of the source. Their names become
    // elements, so they must be valid XML names.
    for (const auto& [layout, states] : readKeyboards(QString::fromLocal8Bit(argv[1]))) {
        xml.writeStartElement(layout);
        for (const auto& [state, rows] : states) {
            xml.writeStartElement(state);
            writeKeys(xml, rows);
            xml.writeEndElement();
        }
        xml.writeEndElement();
    }
    // Also closes the Keyboard element, which is still open here.
    xml.writeEndDocument();
    // Comes last, so that an error in the source is thrown before the XML file is touched.
    lm::writeFile(QString::fromLocal8Bit(argv[2]), text);
    return 0;
} catch (const std::exception& error) {
    std::cerr << argv[0] << ": " << error.what() << '\n';
    return 1;
}
