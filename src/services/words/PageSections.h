#pragma once

#include "locations/BibleReference.h"

#include <QString>

#include <vector>

class CLMBookMap;

/// A page shows several sections of a book one after another, each from its anchor on. Places are offsets into the
/// text.

/// Of the body tag, which has to be one without attributes; else the start of the text.
qsizetype FindBodyStart(QStringView html);

/// The anchor of that name, else a link to it, else the start of the text. With no name (a null text) the body.
qsizetype FindSectionStart(QStringView html, QStringView anchor);

/// The first anchor behind the section's start, else the first link to one, else the end of the text.
qsizetype FindSectionEnd(QStringView html, qsizetype start);

/// A page with this section alone.
QString ExtractSection(QStringView html, QStringView anchor);

namespace lm
{

/// A link to a passage.
struct ReferenceLink {
    BCVRange range;
    qsizetype end = 0; ///< behind the numbers of its address
};

/// The links that name a chapter and verse, in the order of the text.
std::vector<ReferenceLink> referenceLinks(QStringView html);

/// Does the passage have a verse in common with one of the others? These count as CLMBookMap::allBooks, and with a map
/// the passage may count otherwise.
bool haveCommonVerse(const BCVRange& passage, const std::vector<BCVRange>& ranges, const CLMBookMap* map);

} // namespace lm

/// Does a link in the text's first section lead to one of the passages? They are compared as by haveCommonVerse().
bool FindReferenceLinksInText(QStringView html, const std::vector<BCVRange>& ranges, const CLMBookMap* map = nullptr);
