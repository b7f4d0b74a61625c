#pragma once

#include "base/Record.h"
#include "base/XmlParser.h"

#include <QByteArray>
#include <QString>

#include <charconv>
#include <ranges>
#include <string>
#include <type_traits>
#include <utility>
#include <vector>

typedef struct _xmlNode xmlNode;

/// Records that the user's files hold as XML text (preferences, study views, parallel books): each member is an element
/// of its name. The record's type lists them, see Record.h.
///
///     QByteArray text = lm::writeRecord("Place", place);
///     if (lm::readRecord(text, "Place", place) != lm::RecordState::complete) …
///
/// Members are numbers, bool, enumerations, QString, std::string (UTF-8), pairs, vectors and other records. Where files
/// call them otherwise, a function beside the type says how, for writing and reading alike:
///
///     template <class Archive>
///     void members(Archive& archive, Place& place)
///     {
///         archive("Left", place.left);
///     }
namespace lm
{

/// Stands for a value of any type.
struct Anything {
    template <class T>
    operator T() const;
};

/// How many members a plain struct has: as many as it can be made of.
template <class Record, class... Values>
consteval std::size_t countMembers(Values... values)
{
    if constexpr (requires { Record{values..., Anything()}; })
        return countMembers<Record>(values..., Anything());
    else
        return sizeof...(values);
}

template <class Record>
consteval bool listsAll(std::size_t listed)
{
    if constexpr (!std::is_aggregate_v<Record>)
        return true;
    else if constexpr (requires { Record::notStored; })
        return listed + Record::notStored == countMembers<Record>();
    else
        return listed == countMembers<Record>();
}

/// What LM_RECORD makes of its list: "left, names" and the members themselves.
template <class Archive, class Record, class... Members>
void archiveMembers(Archive& archive, const Record&, QByteArray names, Members&... members)
{
    static_assert(listsAll<Record>(sizeof...(Members)), "LM_RECORD lacks a member, which would not be stored.");
    QByteArrayList list = names.replace(' ', "").split(',');
    (archive(list.takeFirst().constData(), members), ...);
}

template <class Record, class Archive>
concept ListsMembers = requires(Archive& archive, Record& record)
{
    record.listMembers(archive);
};

template <class Archive, ListsMembers<Archive> Record>
void members(Archive& archive, Record& record)
{
    record.listMembers(archive);
}

template <class T>
concept ArchiveNumber = std::is_arithmetic_v<T> || std::is_enum_v<T>;

class ArchiveWriter
{
public:
    explicit ArchiveWriter(const char* record);

    template <class T>
    void operator()(const char* name, const T& value)
    {
        open(name);
        write(value);
        close(name);
    }

    /// The whole text. Nothing can be added behind it.
    QByteArray finish();

private:
    void write(const QString& text) { writeText(text.toUtf8()); }
    void write(const std::string& text) { writeText(text); }
    void write(bool value) { writeText(value ? "1" : "0"); }
    void write(double value) { writeText(QByteArray::number(value, 'g', 17)); }
    template <ArchiveNumber T>
    void write(const T& value)
    {
        writeText(QByteArray::number(static_cast<qint64>(value)));
    }
    template <class A, class B>
    void write(const std::pair<A, B>& pair)
    {
        (*this)("first", pair.first);
        (*this)("second", pair.second);
    }
    template <class T>
    void write(const std::vector<T>& list)
    {
        (*this)("count", list.size());
        for (const T& item : list)
            (*this)("item", item);
    }
    template <class T>
    void write(const T& record)
    {
        // A reader changes the members it is given, a writer does not.
        members(*this, const_cast<T&>(record));
    }

    void open(const char* name);
    void close(const char* name);
    void writeText(QByteArrayView text);

    QByteArray m_text;
    const char* m_record;
    int m_depth = 0;
    bool m_holdsElements = false;
};

class ArchiveReader
{
public:
    ArchiveReader(QByteArrayView text, const char* record);

    /// A member that the text lacks, or holds in damaged form, keeps its value.
    template <class T>
    void operator()(const char* name, T& value)
    {
        if (xmlNode* const element = find(name))
            inside(element, [&] { read(value); });
    }

    bool isEmpty() const { return !m_record; }
    bool isDamaged() const { return m_faults > 0; }

private:
    void read(QString& text) { text = QString::fromUtf8(this->text()); }
    void read(std::string& text) { text = this->text().toStdString(); }
    void read(bool& value)
    {
        int number = value;
        read(number);
        value = number != 0;
    }
    template <ArchiveNumber T>
    void read(T& value)
    {
        if constexpr (std::is_enum_v<T>) {
            auto number = static_cast<std::underlying_type_t<T>>(value);
            read(number);
            value = static_cast<T>(number);
        } else {
            const QByteArray digits = text().trimmed();
            const char* const end = digits.constData() + digits.size();
            T number{};
            const std::from_chars_result result = std::from_chars(digits.constData(), end, number);
            if (result.ec == std::errc() && result.ptr == end)
                value = number;
            else
                ++m_faults;
        }
    }
    template <class A, class B>
    void read(std::pair<A, B>& pair)
    {
        (*this)("first", pair.first);
        (*this)("second", pair.second);
    }
    /// Leaves out the items that are damaged.
    template <class T>
    void read(std::vector<T>& list)
    {
        list.clear();
        for (xmlNode* const element : items()) {
            T item{};
            const int faults = m_faults;
            inside(element, [&] { read(item); });
            if (m_faults == faults)
                list.push_back(std::move(item));
        }
    }
    template <class T>
    void read(T& record)
    {
        members(*this, record);
    }

    template <class Work>
    void inside(xmlNode* element, Work work)
    {
        xmlNode* const outer = std::exchange(m_element, element);
        work();
        m_element = outer;
    }

    xmlNode* find(const char* name) const;
    std::vector<xmlNode*> items() const;
    QByteArray text() const;

    XmlDocument m_document;
    xmlNode* m_record = nullptr;
    xmlNode* m_element = nullptr;
    int m_faults = 0;
};

enum class RecordState {
    complete,
    damaged, ///< What could be read was read.
    unreadable,
};

template <class T>
QByteArray writeRecord(const char* name, const T& record)
{
    ArchiveWriter writer(name);
    members(writer, const_cast<T&>(record));
    return writer.finish();
}

template <class T>
RecordState readRecord(QByteArrayView text, const char* name, T& record)
{
    ArchiveReader reader(text, name);
    if (reader.isEmpty())
        return RecordState::unreadable;
    members(reader, record);
    return reader.isDamaged() ? RecordState::damaged : RecordState::complete;
}

} // namespace lm
