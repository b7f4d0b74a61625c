/*
 * Converts book numbers between the ZID count and the program's own. Numbers up to 39 agree, New
 * Testament books differ by the 18 deuterocanonical ones, and those go through one table, whose
 * index plus 40 is the ZID number. On the way to ZID, other forms are first folded into their
 * book, so the way back does not lead to the form.
 */
#include "locations/VersificationBooks.h"

#include <array>

namespace lm
{

namespace
{

constexpr std::uint32_t firstDeuterocanonical = 40;
constexpr std::uint32_t firstOfNewTestament = 58;
constexpr std::uint32_t lastOfZid = 84;
constexpr std::uint32_t matthew = 40;
constexpr std::uint32_t revelation = 66;

/// Tobit to 4 Maccabees, in the order of ZID books.
constexpr std::array<std::uint32_t, 18> deuterocanonical = {69, 70, 95, 72, 73, 74, 75, 76, 77,
                                                            78, 79, 80, 81, 82, 86, 84, 83, 85};

struct OtherForm {
    std::uint32_t form;
    std::uint32_t book;
};
constexpr OtherForm otherForms[] = {{67, 64}, {68, 66}, {71, 95}, {87, 83},  {88, 17},  {89, 27},
                                    {90, 74}, {91, 19}, {92, 19}, {93, 69},  {94, 73},  {96, 79},
                                    {97, 80}, {98, 69}, {99, 73}, {100, 17}, {101, 27}, {102, 19}};

} // namespace

std::uint32_t bookOfZid(std::uint32_t zidBook)
{
    if (zidBook < firstDeuterocanonical)
        return zidBook;
    if (zidBook < firstOfNewTestament)
        return deuterocanonical[zidBook - firstDeuterocanonical];
    // 58 - 18 = 40 and 84 - 18 = 66; from 85 on there is no book.
    return zidBook <= lastOfZid ? zidBook - deuterocanonical.size() : 0;
}

std::uint32_t zidOfBook(std::uint32_t book)
{
    // No book on the right is itself a form on the left, so a number is replaced at most once and
    // the order of the pairs is free.
    for (const OtherForm& other : otherForms) {
        if (other.form == book)
            book = other.book;
    }
    if (book < matthew)
        return book;
    if (book <= revelation)
        return book + deuterocanonical.size();
    const auto place = std::find(deuterocanonical.begin(), deuterocanonical.end(), book);
    return place == deuterocanonical.end() ? 0 : firstDeuterocanonical + (place - deuterocanonical.begin());
}

} // namespace lm
