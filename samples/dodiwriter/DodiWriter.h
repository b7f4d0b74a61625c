#pragma once

#include "markupconv/RichPage.h"

#include <array>

namespace lm
{

class DodiWriter
{
public:
    struct About {
        quint16 publisher = 0, book = 0;
        quint8 edition = 1;
        QByteArray syncType;
        QString title, translation, author, copyright;
    };
    explicit DodiWriter(const About& about);
    void beginPage(); ///< a block of text of its own
    void beginSection(int level, const QString& name, std::array<quint16, 3> verse = {}, const QString& syncKey = {});
    void beginGlossaryEntry(const QString& name);
    void text(const QString& text, const Run& style = {});
    void greekWord(const QString& form, const QString& lemma, const QByteArray& tag);
    void link(int type, const QString& target, const QString& text);
    void picture(const QByteArray& png);
    void newParagraph();
    void write(const QString& folder) const; ///< throws std::length_error for what doesn't fit the format
};

} // namespace lm
