/*
 * Writes the answer of a search as an XML document: the query and the number of sections, then the
 * book with its sections, then the words. Sections are looked up in the book by their keys, and a
 * key without a section is passed over. Version 9 is marked as such and gets shorter names.
 */
#include "volumesearch/ResultDocument.h"

#include "volumectl/DocumentStructure.h"

#include <QXmlStreamWriter>

QByteArray ResultDocument(const DIRIDocument& book, const QString& query, const SearchAnswer& answer, bool isVersion9)
{
    const DIRISummaryInfo& about = book.SummaryInfo();
    QByteArray bytes;
    QXmlStreamWriter xml(&bytes);
    const auto write = [&xml](const char* name, const auto& value) {
        // Numbers have to become text first, while strings go in as they are; the writer escapes
        // characters such as &.
        if constexpr (std::is_integral_v<std::decay_t<decltype(value)>>)
            xml.writeAttribute(QLatin1String(name), QString::number(value));
        else
            xml.writeAttribute(QLatin1String(name), value);
    };
    xml.writeStartDocument();
    xml.writeStartElement("SearchResults");
    if (isVersion9)
        write("version", QStringLiteral("9.0"));
    write("SectionsFound", answer.sections.size());
    xml.writeTextElement("SearchString", query);

    lm::startBook(xml, about, isVersion9 ? QString() : about.location);
    for (const int key : answer.sections) {
        const auto section = book.SectionByKey(key);
        if (!section)
            continue;
        xml.writeEmptyElement("section");
        // The same section is "Grace" in version 9 and "John | 1 | Grace" otherwise.
        write("name", isVersion9 ? section->name : book.GetBook().GetFormattedPathFromKey(key, QStringLiteral(" | ")));
        write("sectionkey", section->key);
        write("key", section->block);
        write("level", section->level);
    }
    xml.writeStartElement("wordlist");
    for (const SearchAnswer::Word& word : answer.words) {
        xml.writeEmptyElement("word");
        write("value", word.text);
        write("type", word.type);
    }
    // This also closes the elements that are still open, such as the word list.
    xml.writeEndDocument();
    return bytes;
}
