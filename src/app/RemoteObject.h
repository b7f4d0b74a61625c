#pragma once

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusObjectPath>
#include <QDialog>
#include <QVariant>

#include <functional>
#include <map>

namespace lm
{

/// Refuses a call; its text tells the caller why.
class RemoteError : public std::runtime_error
{
public:
    RemoteError(QDBusError::ErrorType type, const char* text)
        : std::runtime_error(text)
        , type(type)
    {
    }
    const QDBusError::ErrorType type;
};

/// What another program asks. It may be answered later, when the user has closed a dialog.
class RemoteCall
{
public:
    RemoteCall(QDBusMessage message, QDBusConnection connection)
        : m_message(std::move(message))
        , m_connection(std::move(connection))
    {
    }

    const QDBusMessage& message() const { return m_message; }
    QString caller() const { return m_message.service(); }
    /// They have the types that the interface says.
    QString text(int argument) const { return m_message.arguments().at(argument).toString(); }
    int number(int argument) const { return m_message.arguments().at(argument).toInt(); }

    void answer(const QVariantList& values = {}) const { m_connection.send(m_message.createReply(values)); }
    void refuse(const RemoteError& error) const
    {
        m_connection.send(m_message.createErrorReply(error.type, QString::fromUtf8(error.what())));
    }

private:
    QDBusMessage m_message;
    QDBusConnection m_connection;
};

/// Something that other programs call. Its methods throw RemoteError; names and types are those of its interface.
class RemoteObject
{
public:
    struct Property {
        std::function<QVariant()> get = {};
        std::function<void(const QVariant&)> set = {};
    };

    explicit RemoteObject(QString interfaceName)
        : interfaceName(std::move(interfaceName))
    {
    }
    virtual ~RemoteObject() = default;
    RemoteObject(const RemoteObject&) = delete;
    RemoteObject& operator=(const RemoteObject&) = delete;

    const QString interfaceName;
    std::map<QString, Property> properties;

    /// Answers at once, or keeps the call and answers later.
    void call(const QString& method, const RemoteCall& call) const { m_methods.at(method)(call); }

protected:
    /// Answers with what `work` returns.
    void addMethod(const QString& name, std::function<QVariantList(const RemoteCall&)> work)
    {
        m_methods[name] = [work = std::move(work)](const RemoteCall& call) { call.answer(work(call)); };
    }
    /// `work` answers itself.
    void addLateMethod(const QString& name, std::function<void(const RemoteCall&)> work)
    {
        m_methods[name] = std::move(work);
    }

private:
    std::map<QString, std::function<void(const RemoteCall&)>> m_methods;
};

} // namespace lm
