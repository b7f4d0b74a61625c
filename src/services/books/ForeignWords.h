#pragma once

#include "books/Book.h"
#include "library/Library.h"

class CLMBookCache;

/// Greek and Hebrew words as they stand in a text. Dictionaries have them by their first form, or by a number.

/// By which dictionaries have a Greek word that stands so in the New Testament; empty for any other.
QString FindLemma(const QString& word, LMLibrary::CLibrary& library, CLMBookCache& books);
/// The number of the entry of Strong's dictionaries whose word it is, in any spelling; empty where there is none.
QString FindStrongsNumber(const QString& word, const CLMBook& book);
