#pragma once

#include "volumectl/DiriDocument.h"

/// What a search has found, as it is told to other programs.
struct SearchAnswer {
    struct Word {
        QString text;
        QString type; ///< "word", "lemma", "morpho", "translit" or "reference"
    };
    std::vector<int> sections = {};
    std::vector<Word> words = {};
};
/// Version 9 has neither the book's folder nor the names above a section's own.
QByteArray ResultDocument(const DIRIDocument& book, const QString& query, const SearchAnswer& answer, bool isVersion9);
