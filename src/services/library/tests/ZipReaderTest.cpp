/*
 * Builds a small archive with libzip and checks that CZipReader gives back its entries unchanged
 * or not at all. initTestCase runs once and keeps the archive's bytes in m_archive. The damage
 * tests write altered copies of them to a second file, so the good archive stays as it is.
 */
#include "library/ZipReader.h"

#include "base/SafeFile.h"

#include <QTemporaryDir>
#include <QTest>

#include <zip.h>

class ZipReaderTest : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase()
    {
        m_text = QByteArray("In the beginning was the Word. ").repeated(100);
        m_path = m_folder.filePath(QStringLiteral("book.lm"));
        zip_t* archive = zip_open(m_path.toUtf8(), ZIP_CREATE, nullptr);
        // The last 0 of zip_source_buffer leaves the bytes with the caller. libzip reads them only
        // in zip_close, so they must live until then, as the members do.
        const auto add = [&](const char* name, const QByteArray& bytes, int method, int encoding = 0) {
            const auto entry =
                zip_file_add(archive, name, zip_source_buffer(archive, bytes, bytes.size(), 0), encoding);
            zip_set_file_compression(archive, entry, method, 0);
        };
        add("MAPS/Jerusalem.jpg", m_picture, ZIP_CM_STORE);
        add("book.dat", m_text, ZIP_CM_DEFLATE);
        // Byte 0x81 is "ü" in code page 437, and the reader is expected to give the name as
        // "Früh.png".
        add("Fr\x81h.png", m_picture, ZIP_CM_STORE, ZIP_FL_ENC_CP437); // as older systems wrote it
        QCOMPARE(zip_close(archive), 0);
        m_archive = lm::readFile(m_path);
    }

    void entriesComeBackByteForByte()
    {
        CZipReader reader;
        QVERIFY(reader.ReadZipDirectory(m_path));
        QCOMPARE(reader.FindZipEntries().size(), 3u);
        QCOMPARE(reader.FindZipEntries().at(2).name, QStringLiteral("Früh.png"));
        QCOMPARE(reader.FindZipEntries(QStringLiteral("maps/*.JPG")).at(0).name, QStringLiteral("MAPS/Jerusalem.jpg"));
        QCOMPARE(*reader.ExtractZipEntry(0), m_picture);
        QCOMPARE(*reader.ExtractZipEntry(1), m_text);
        QVERIFY(!reader.ExtractZipEntry(-1));
        QVERIFY(!reader.ExtractZipEntry(3));
    }

    void aCommentBehindTheArchiveIsRefused()
    {
        CZipReader reader;
        // One more byte shifts the end record away from the last 22 bytes, where its signature is
        // looked for.
        QVERIFY(!reader.ReadZipDirectory(write(m_archive + 'x')));
        QVERIFY(!reader.ReadZipDirectory(m_folder.filePath(QStringLiteral("missing.lm"))));
    }

    void damageNeverGivesOtherBytes()
    {
        // Each byte is inverted in turn, and the archive is also cut to each shorter length, from
        // 0 on.
        for (qsizetype at = 0; at < m_archive.size(); ++at) {
            QByteArray damaged = m_archive;
            damaged[at] = static_cast<char>(damaged[at] ^ 0xFF);
            check(damaged);
            check(m_archive.left(at));
        }
    }

private:
    QString write(const QByteArray& bytes)
    {
        const QString path = m_folder.filePath(QStringLiteral("damaged.lm"));
        QFile file(path);
        // Opening for writing alone empties the file, so a shorter copy has no rest of the last
        // one behind it.
        file.open(QIODevice::WriteOnly);
        file.write(bytes);
        return path;
    }

    void check(const QByteArray& archive)
    {
        CZipReader reader;
        if (!reader.ReadZipDirectory(write(archive)))
            return;
        for (const ZipEntryInfo& entry : reader.FindZipEntries()) {
            const auto bytes = reader.ExtractZipEntry(entry.index);
            // Refusing damaged data is fine. What does come out must be one of the two contents
            // that were packed.
            QVERIFY(!bytes || *bytes == m_text || *bytes == m_picture);
        }
    }

    QTemporaryDir m_folder;
    QString m_path;
    const QByteArray m_picture = "picture";
    QByteArray m_text;
    QByteArray m_archive;
};

QTEST_GUILESS_MAIN(ZipReaderTest)
#include "ZipReaderTest.moc"
