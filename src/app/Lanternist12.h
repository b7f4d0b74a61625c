#pragma once

#include <QObject>

/// What other programs can ask this one for: the object "/Lanternist12" that CLMServer::Application() names.
class CLanternist12 : public QObject
{
    Q_OBJECT
    Q_CLASSINFO("D-Bus Interface", "lanternist.ILanternist12")
    Q_PROPERTY(QString Name READ name SCRIPTABLE true)
    Q_PROPERTY(QString Version READ version SCRIPTABLE true)
    // By their ids; 0 when the library has none.
    Q_PROPERTY(int DefaultBibleID READ defaultBible SCRIPTABLE true)
    Q_PROPERTY(int DefaultDictionaryID READ defaultDictionary SCRIPTABLE true)
    Q_PROPERTY(int DefaultTopicalID READ defaultTopicalBook SCRIPTABLE true)
    /// The translations whose verses the program knows, each followed by ";".
    Q_PROPERTY(QString TranslationList READ translationList SCRIPTABLE true)

public:
    using QObject::QObject;

    QString name() const;
    QString version() const;
    int defaultBible() const;
    int defaultDictionary() const;
    int defaultTopicalBook() const;
    QString translationList() const;
};
