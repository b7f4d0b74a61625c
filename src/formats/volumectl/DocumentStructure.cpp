#include "volumectl/DocumentStructure.h"

#include "base/SafeFile.h"
#include "base/XmlData.h"

#include <QDir>
#include <QFileInfo>
#include <QXmlStreamWriter>

namespace
{

/// Empty when there is none, or it is damaged or older than the book.
QByteArray readKept(const QString& path, const QDir& folder)
{
    const QFileInfo kept(path);
    for (const QFileInfo& file : folder.entryInfoList(QDir::Files))
        if (!kept.exists() || file.lastModified() > kept.lastModified())
            return {};
    try {
        const QByteArray xml = lm::readFile(path);
        return CLMXMLData().LoadXml(xml) ? xml : QByteArray();
    } catch (const lm::FileError&) {
        return {};
    }
}

/// A section and those that follow it on its level, up to the end: damaged books seem to have sections in several
/// places, and endlessly many of them.
void writeSections(QXmlStreamWriter& xml, const DIRIDocument& book, int first, int end)
{
    for (auto section = book.SectionByKey(first); section && section->key < end;
         section = book.SectionByKey(section->next)) {
        xml.writeStartElement("section");
        xml.writeAttribute("name", section->name);
        xml.writeAttribute("key", QString::number(section->block));
        xml.writeAttribute("sectionkey", QString::number(section->key));
        xml.writeAttribute("level", QString::number(section->level));
        writeSections(xml, book, section->child, section->next >= 0 ? std::min(section->next, end) : end);
        xml.writeEndElement();
    }
}

} // namespace

void lm::startBook(QXmlStreamWriter& xml, const DIRISummaryInfo& about, const QString& location)
{
    xml.writeStartElement("book");
    xml.writeAttribute("location", location);
    xml.writeAttribute("id", QString::number(about.bookId));
    xml.writeAttribute("name", about.title);
    xml.writeAttribute("caption", about.title);
    xml.writeAttribute("type", "local");
}

QByteArray DocumentStructure(const DIRIDocument& book)
{
    const QDir folder(book.Folder());
    const QString path = folder.filePath("vsections.xml");
    if (QByteArray kept = readKept(path, folder); !kept.isEmpty())
        return kept;

    QByteArray bytes;
    QXmlStreamWriter xml(&bytes);
    xml.writeStartDocument();
    xml.writeStartElement("DiriBook");
    lm::startBook(xml, book.SummaryInfo(), book.SummaryInfo().location);
    writeSections(xml, book, 0, book.SectionCount());
    xml.writeEndDocument();
    try {
        lm::writeFile(path, bytes);
    } catch (const lm::FileError&) {
        // On a disc they are made each time.
    }
    return bytes;
}
