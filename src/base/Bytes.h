/*
 * Reads and writes little-endian numbers in sequence, whatever the machine's byte order. Reader
 * and writer are called alike, so one io function can list a record's fields for both. The reader
 * only views its bytes, which must outlive it.
 */
#pragma once

#include <QByteArray>
#include <QtEndian>

namespace lm
{

/// Numbers past the end are 0.
class ByteReader
{
public:
    explicit ByteReader(QByteArrayView bytes)
        : m_bytes(bytes)
    {
    }
    void skip(qsizetype count) { m_at += count; }
    template <class... Numbers>
    void operator()(Numbers&... numbers)
    {
        (read(numbers), ...);
    }

private:
    template <class Number>
    void read(Number& number)
    {
        number =
            m_at + qsizetype(sizeof number) <= m_bytes.size() ? qFromLittleEndian<Number>(m_bytes.data() + m_at) : 0;
        // Moves on even after a failed read, so a smaller number that follows can't pick up the
        // leftover bytes.
        m_at += sizeof number;
    }
    QByteArrayView m_bytes;
    qsizetype m_at = 0;
};

template <class Number>
Number numberAt(QByteArrayView bytes, qint64 offset)
{
    Number number = 0;
    ByteReader reader(bytes);
    reader.skip(offset);
    reader(number);
    return number;
}

class ByteWriter
{
public:
    QByteArray bytes;
    void skip(qsizetype count) { bytes.append(count, 0); }
    template <class... Numbers>
    void operator()(const Numbers&... numbers)
    {
        (write(numbers), ...);
    }
    // Takes a copy, so io may ask for a changeable reference.
    template <class Record>
    void record(Record record)
    {
        io(*this, record);
    }

private:
    template <class Number>
    void write(Number number)
    {
        // The argument's type sets the width: a quint16 adds 2 bytes.
        number = qToLittleEndian(number);
        bytes.append(reinterpret_cast<const char*>(&number), sizeof number);
    }
};

} // namespace lm
