#pragma once

#include "volumesearch/ResultDocument.h"

/// Words of a book, each in the language that its letters tell.
SearchAnswer FindWord(const cDodiBook& book, const QString& word);
/// AND, OR, NOT and XOR may stand between them, in capitals or not; none means OR. A word in a language that the book
/// doesn't have takes no part. Nothing when nothing was found.
std::optional<SearchAnswer> FindWords(const cDodiBook& book, const QString& text);
