#pragma once

#include "richtextview/Look.h"

#include <QDeadlineTimer>
#include <QTextDocument>

#include <span>

namespace lm::rich
{

/// A rich text as it is shown and printed. Qt lays it out; borders of paragraphs and the dots before page numbers,
/// which it doesn't know, are drawn over it.
class TextPage : public QTextDocument
{
public:
    /// The text outlives its page. Pictures are made smaller when they don't fit.
    TextPage(const Document& text, const Colours& colours, qreal zoom, QSizeF largestPicture = {});

    int toPage(qsizetype letter) const;
    qsizetype toText(int position) const;
    const Link* linkOf(const QString& anchor) const;

    void draw(QPainter& painter, const QRectF& clip) const;
    /// What Qt leaves out.
    void drawExtras(QPainter& painter, const QRectF& clip) const;

private:
    struct Paragraph {
        Part text;
        QChar mark; ///< that ends it; none at the end of the text
    };
    struct Row {
        TableRow look;
        std::vector<std::vector<Paragraph>> cells;
    };
    using Paragraphs = std::vector<Paragraph>;
    struct Stretch {
        int page = 0;
        qsizetype text = 0;
        qsizetype length = 0;
    };

    Paragraphs paragraphs() const;
    const ParaFormat& formatAt(qsizetype letter) const { return m_text.paragraphs.at(letter).format; }
    bool isInTable(const Paragraph& paragraph) const;
    std::vector<Row> rows(Paragraphs::const_iterator& at, Paragraphs::const_iterator end) const;

    void addParagraph(QTextCursor& cursor, const Paragraph& paragraph);
    void addRun(QTextCursor& cursor, Part part, const QTextCharFormat& format);
    void addPicture(QTextCursor& cursor, const Picture& picture);
    void addTable(QTextCursor& cursor, std::span<const Row> rows);

    void drawBorders(QPainter& painter, const QTextBlock& block, const ParaFormat& format, QPointF origin) const;
    void drawLeaders(QPainter& painter, const QTextBlock& block, const ParaFormat& format, QPointF origin) const;

    const Document& m_text;
    const Look m_look;
    const QSizeF m_largestPicture;
    const QDeadlineTimer m_drawingTime; ///< for all of them
    std::vector<Stretch> m_stretches;
};

} // namespace lm::rich
