#pragma once

#include <QString>

namespace lm
{

/// A file that lies in the user's data folder while the program starts. A start that finds it comes after one that
/// failed, and would fail like that one.
class StartMark
{
public:
    explicit StartMark(const QString& dataFolder);
    /// However the program ends, short of a crash.
    ~StartMark();
    StartMark(const StartMark&) = delete;
    StartMark& operator=(const StartMark&) = delete;

    bool wasThere() const { return m_wasThere; }

private:
    QString m_file;
    bool m_wasThere;
};

} // namespace lm
