#include "starterlibrary/VerseModule.h"

#include "starterlibrary/PackedBlocks.h"
#include "starterlibrary/TagReader.h"

#include "base/SafeFile.h"

#include <QtEndian>

namespace lm
{

namespace
{

/// Where a text lies: in which unpacked block, and where there.
struct Slot {
    std::uint32_t block = 0;
    std::uint32_t offset = 0;
    std::uint32_t size = 0;
    bool operator==(const Slot&) const = default;
};

std::vector<Slot> readSlots(const QByteArray& table)
{
    constexpr int record = 10;
    std::vector<Slot> slots_;
    for (qsizetype at = 0; at + record <= table.size(); at += record)
        slots_.push_back(
            {readU32(table, at), readU32(table, at + 4), qFromLittleEndian<std::uint16_t>(table.data() + at + 8)});
    // A size has 16 bits; the few longer texts show by the gap to the next one.
    for (std::size_t i = 0; i + 1 < slots_.size(); ++i) {
        const std::uint32_t end = slots_[i].offset + slots_[i].size;
        const Slot& next = slots_[i + 1];
        if (next.block == slots_[i].block && next.offset > end && (next.offset - end) % 0x10000 == 0)
            slots_[i].size = next.offset - slots_[i].offset;
    }
    return slots_;
}

bool hasText(QByteArrayView fragment)
{
    TagReader reader(fragment);
    while (reader.next())
        if (reader.isText() && !reader.text().trimmed().isEmpty())
            return true;
    return false;
}

/// Where the first heading of a book or chapter starts from a place on; the end when there is none.
qsizetype headingFrom(QByteArrayView text, qsizetype from)
{
    const auto find = [&](QByteArrayView mark) {
        const qsizetype at = text.indexOf(mark, from);
        return at < 0 ? text.size() : at;
    };
    return std::min(find("<chapter n="), find("<div canonical=\"true\" osisID="));
}

} // namespace

VerseModule::VerseModule(const QString& folder)
{
    readTestament(folder, "ot");
    readTestament(folder, "nt");
}

void VerseModule::readTestament(const QString& folder, const QString& testament)
{
    const QString base = folder + u'/' + testament;
    const std::size_t firstBlock = m_blocks.size();
    for (QByteArray& block : unpackBlocks(base + ".bzs", 12, base + ".bzz"))
        m_blocks.push_back(std::move(block));

    m_place = {}; // before its first book there are only marks of the file's maker
    Slot last;
    for (const Slot& slot : readSlots(readFile(base + ".bzv"))) {
        const std::size_t block = firstBlock + slot.block;
        const QByteArrayView text =
            block < m_blocks.size() ? part(m_blocks[block], slot.offset, slot.size) : QByteArrayView();
        addPassages(text, slot == last);
        last = slot;
    }
}

void VerseModule::addPassages(QByteArrayView slot, bool continues)
{
    // A heading may follow the marks that open its first paragraph.
    if (const qsizetype heading = headingFrom(slot, 0); heading < slot.size() && !hasText(slot.first(heading)))
        slot = slot.sliced(heading);
    // Nearly always this is one passage, but a whole book has been squeezed into the heading of the next.
    do {
        const qsizetype length = headingFrom(slot, 1);
        TagReader mark(slot);
        const bool marked = headingFrom(slot, 0) == 0 && mark.next();
        if (marked && mark.name() == "div")
            m_place = {.book = mark.attribute("osisID").toByteArray()};
        else if (marked)
            m_place = {.book = m_place.book, .chapter = mark.attribute("n").toByteArray().toInt()};
        else
            ++m_place.verse;
        m_place.text = slot.first(length);
        m_place.continues = continues;
        if (!m_place.book.isEmpty())
            m_passages.push_back(m_place);
        slot = slot.sliced(length);
    } while (!slot.isEmpty());
}

} // namespace lm
