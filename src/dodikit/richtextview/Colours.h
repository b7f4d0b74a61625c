#pragma once

#include <QColor>

#include <array>
#include <optional>

namespace lm::rich
{

/// For all that a text doesn't colour itself.
struct Colours {
    QColor text = Qt::black;
    QColor ground = Qt::white;
    QColor hitText = Qt::white;
    QColor hitGround = QColor(0, 0, 128);
    std::array<QColor, 6> links{QColor(128, 0, 0), QColor(128, 0, 0), QColor(128, 0, 0),
                                QColor(128, 0, 0), QColor(0, 128, 0), Qt::black}; ///< by their types
    std::optional<QColor> red;                                                    ///< for text in pure red

    static Colours ofPaper()
    {
        Colours colours;
        colours.links.fill(Qt::black);
        return colours;
    }
};

} // namespace lm::rich
