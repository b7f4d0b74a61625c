#include "web/LostTexts.h"

#include "base/SafeFile.h"
#include "core/AppPaths.h"
#include "words/HtmlWords.h"

#include <QCryptographicHash>
#include <QFile>
#include <QHash>

namespace
{

/// Names may be longer than those of files.
QString fileFor(const QString& name)
{
    const QByteArray number = QCryptographicHash::hash(name.toUtf8(), QCryptographicHash::Sha1).toHex();
    return CLMAppPaths().GetLostTextsFolder() + u'/' + QString::fromLatin1(number) + ".html";
}

} // namespace

/// At least so many letters, most of them in words that are missing now.
static bool hasLost(const QString& html, const QString& former, qsizetype least)
{
    if (former.size() < least)
        return false;
    QHash<QString, int> left;
    for (const QString& word : lm::countedWords(html))
        ++left[word];
    qsizetype letters = 0, lost = 0;
    for (const QString& word : lm::countedWords(former)) {
        letters += word.size();
        lost += --left[word] < 0 ? word.size() : 0;
    }
    return letters >= least && lost > letters / 2;
}

bool lm::hasLostMost(const QString& html, const QString& former)
{
    constexpr qsizetype fewLetters = 20; // are soon written again
    return hasLost(html, former, fewLetters);
}

bool lm::isOtherText(const QString& html, const QString& former)
{
    return hasLost(html, former, 1);
}

void lm::keepLostText(const QString& name, const QString& former)
{
    try {
        if (findLostText(name) != former)
            writeFile(fileFor(name), former.toUtf8());
    } catch (const FileError&) { // the text itself can't be stored either, and tells of that
    }
}

QString lm::findLostText(const QString& name)
{
    QFile file(fileFor(name));
    return file.open(QIODevice::ReadOnly) ? QString::fromUtf8(file.readAll()) : QString();
}

void lm::forgetLostText(const QString& name)
{
    QFile::remove(fileFor(name));
}
