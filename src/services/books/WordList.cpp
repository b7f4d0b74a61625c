/*
 * Fills the table of languages in an order that must stay: greekWords and greekLemmas point to
 * rows 2 and 4, so a new language goes to the end.
 */
#include "books/WordList.h"

const std::array<_sWordListLanguage, 13> wordListLanguages = {{
    {"Unknown Language", -1, -1, ""},
    {"English", 0x0409, 1, "en"},
    {"Greek", 0x0217, 4, "el"},
    {"Hebrew", 0x000D, 5, "he"},
    {"Greek Lemma", 0x8617, 7, ""},
    {"Greek Morphology", 0x8A17, 8, ""},
    {"Aramaic Transliterated", 0x8201, 10, ""},
    {"Greek Transliterated", 0x8217, 11, ""},
    {"Hebrew Transliterated", 0x800D, 12, ""},
    {"French", -1, 2, "fr"},
    {"German", -1, 3, "de"},
    {"Latin", 0x0227, 6, "la"},
    {"Spanish", -1, 9, "es"},
}};
