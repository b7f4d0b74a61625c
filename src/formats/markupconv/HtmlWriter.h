#pragma once

#include "markupconv/Converter.h"
#include "markupconv/PictureFile.h"

namespace lm
{

/// Writes one page as HTML, as the reader wishes it.
class HtmlWriter
{
public:
    explicit HtmlWriter(const PageWish& wish);
    QByteArray write(const RichPage& page);

private:
    using Parts = decltype(Paragraph::parts);

    void write(const Paragraph& paragraph);
    void write(const Table& table);
    void write(const Cell& cell);
    void write(const Link& link);
    void write(const Run& run, bool isLink = false);
    void write(const Picture& stored);
    std::size_t writeAnchor(const Parts& parts, std::size_t index);
    void writeText(const QString& text);
    void writeStyle(const Run& run, bool isLink);
    void writeFace(const QString& face);
    void writeNumber(int number);
    void writeLength(const char* name, int twips);
    void writeColour(const char* name, quint32 colour);

    const PageWish& m_wish;
    const QByteArray m_face; ///< the wished one, ready for a style; empty when there is none
    QByteArray m_out;
    bool m_isLineStart = true; ///< no text since the last break between verses
    const QDeadlineTimer m_drawingTime{longestDrawing};
};

} // namespace lm
