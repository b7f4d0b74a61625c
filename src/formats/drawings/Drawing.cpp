#include "drawings/Drawing.h"

#include "base/Bytes.h"

#include <QCache>
#include <QCoreApplication>
#include <QCryptographicHash>
#include <QMutex>
#include <QProcess>
#include <QXmlStreamReader>

#include <numeric>

namespace lm
{

namespace
{

constexpr qsizetype largestDrawing = 32 << 20;
constexpr qsizetype remembered = 16 << 20;
constexpr int twipsInInch = 1440, twipsInPixel = 15;
constexpr double largestSide = 4096;

bool isBareWmf(QByteArrayView file)
{
    return file.startsWith(QByteArrayView("\1\0\x09\0", 4)) || file.startsWith(QByteArrayView("\2\0\x09\0", 4));
}

/// Beside the program that asks, one folder up from a test, or where systems keep such helpers.
QString converter()
{
    const QDir program(QCoreApplication::applicationDirPath());
    for (const char* folder : {"", "../", "../libexec/lanternist/"}) {
        const QString path = program.filePath(QLatin1String(folder) + QStringLiteral("lm-drawing"));
        if (QFileInfo(path).isExecutable())
            return path;
    }
    return {};
}

/// In rich text it stands without the header that tells its size, and with that its proportions.
QByteArray withSize(const QByteArray& wmf, QSize twips)
{
    const auto side = [](int length) { return quint16(std::min(length, 0x7FFF)); };
    const std::array<quint16, 10> numbers = {0xCDD7,     0x9AC6, 0, 0, 0, side(twips.width()), side(twips.height()),
                                             twipsInInch};
    ByteWriter header;
    for (const quint16 number : numbers)
        header(number);
    header(std::accumulate(numbers.begin(), numbers.end(), quint16(), std::bit_xor<quint16>()));
    return header.bytes + wmf;
}

/// Empty for what is damaged; nothing when time is up.
std::optional<QByteArray> convert(const QByteArray& drawing, const QDeadlineTimer& time)
{
    QProcess process;
    process.setStandardErrorFile(QProcess::nullDevice());
    process.start(converter(), {});
    process.write(drawing);
    process.closeWriteChannel();
    if (!process.waitForFinished(int(time.remainingTime()))) {
        process.kill();
        process.waitForFinished();
        return {};
    }
    const bool isDrawn = process.exitStatus() == QProcess::NormalExit && process.exitCode() == 0;
    return isDrawn ? process.readAllStandardOutput() : QByteArray();
}

/// Control characters out of texts, which no XML may have.
QString readable(const QByteArray& svg)
{
    QString text = QString::fromUtf8(svg);
    for (QChar& c : text) {
        if (c < u' ' && c != u'\n' && c != u'\t')
            c = u' ';
    }
    return text;
}

/// Its root gets the names and the frame without which browsers don't show it, or cut it off instead of making it
/// smaller, and white paper: black lines are to be seen on dark pages, too.
QByteArray framed(const QString& svg, QSizeF wanted)
{
    QXmlStreamReader xml(svg);
    xml.setNamespaceProcessing(false);
    if (!xml.readNextStartElement())
        return {};
    const auto side = [&](const char* name) { return xml.attributes().value(QLatin1String(name)).toDouble(); };
    const QSizeF own(side("width"), side("height"));
    QSizeF shown = wanted.isEmpty() ? own : wanted;
    if (!(own.width() > 0 && own.height() > 0))
        return {};
    if (std::max(shown.width(), shown.height()) > largestSide)
        shown.scale(largestSide, largestSide, Qt::KeepAspectRatio);
    const QString root = QStringLiteral("<svg xmlns=\"http://www.w3.org/2000/svg\" "
                                        "xmlns:xlink=\"http://www.w3.org/1999/xlink\" "
                                        "xmlns:sodipodi=\"http://sodipodi.sourceforge.net/DTD/sodipodi-0.dtd\" "
                                        "width=\"%1\" height=\"%2\" viewBox=\"0 0 %3 %4\" preserveAspectRatio=\"none\">"
                                        "<rect width=\"%3\" height=\"%4\" fill=\"white\"/>")
                             .arg(shown.width())
                             .arg(shown.height())
                             .arg(own.width())
                             .arg(own.height());
    const QString page = root + svg.sliced(xml.characterOffset());
    QXmlStreamReader whole(page);
    while (!whole.atEnd())
        whole.readNext();
    return whole.hasError() ? QByteArray() : page.toUtf8();
}

} // namespace

bool isDrawing(QByteArrayView file)
{
    return isBareWmf(file) || file.startsWith("\xD7\xCD\xC6\x9A") ||
           (file.size() > 44 && file.startsWith(QByteArrayView("\1\0\0\0", 4)) && file.sliced(40, 4) == " EMF");
}

QByteArray drawingToSvg(const QByteArray& drawing, QSize wanted, const QDeadlineTimer& time)
{
    if (drawing.size() > largestDrawing || time.hasExpired())
        return {};
    const QByteArray file = isBareWmf(drawing) && !wanted.isEmpty() ? withSize(drawing, wanted) : drawing;

    // A page is made anew with every change of its look.
    static QMutex mutex;
    static QCache<QByteArray, QByteArray> drawn(remembered);
    const QByteArray key = QCryptographicHash::hash(file, QCryptographicHash::Sha1) +
                           QByteArray::number(wanted.width()) + 'x' + QByteArray::number(wanted.height());
    {
        const QMutexLocker lock(&mutex);
        if (const QByteArray* const svg = drawn.object(key))
            return *svg;
    }
    const std::optional<QByteArray> converted = convert(file, time);
    if (!converted)
        return {};
    const QByteArray svg = framed(readable(*converted), QSizeF(wanted) / twipsInPixel);
    const QMutexLocker lock(&mutex);
    drawn.insert(key, new QByteArray(svg), svg.size() + key.size());
    return svg;
}

} // namespace lm
