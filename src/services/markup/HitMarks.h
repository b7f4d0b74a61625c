#pragma once

#include "locations/BibleReference.h"

#include <vector>

class CLMSearchLocation;
namespace lm
{
class SearchRuns;
}

/// Marks what a search has found in the texts that the user writes: sections of user books, and notes.

/// Marks what a run has found at the place whose text this is; nothing when there is no such run any more.
QString MarkHits(const QString& html, const CLMSearchLocation& place, const lm::SearchRuns& runs);

/// Marks the words with these numbers, which ascend; lm::HtmlWords counts them.
QString MarkPlainWordHits(const QString& html, const std::vector<std::int32_t>& words);

/// Marks the links that lead into one of the passages.
QString MarkReferenceHits(const QString& html, const std::vector<BCVRange>& passages);

namespace lm
{

struct TextSpan {
    qsizetype begin;
    qsizetype end;
};

/// Marks these parts of a text, which come one after another.
QString markSpans(QStringView html, const std::vector<TextSpan>& spans);

struct MarkedText {
    QString text;
    std::vector<TextSpan> hits;
};

/// What a reader sees of a page of any book, on one line, and where in it the marked words stand.
MarkedText readMarkedText(QStringView html);

} // namespace lm
