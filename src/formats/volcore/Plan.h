#pragma once

#include <QDate>

#include <vector>

/// The parts of a Bible that a reading plan leads through side by side.
struct RPlanSection {
    int firstBook = 1;
    int lastBook = 84;

    static constexpr RPlanSection wholeBible() { return {1, 84}; }
    static constexpr RPlanSection oldTestament() { return {1, 39}; }
    static constexpr RPlanSection newTestament() { return {58, 84}; }
};

struct RPlanWish {
    enum Duration { Week, Month, ThreeMonths, SixMonths, NineMonths, Year, EighteenMonths };

    std::vector<RPlanSection> sections;
    Duration duration = Year;
    QDate start = QDate::currentDate();
    /// Bit 0 for Sunday to bit 6 for Saturday; 0 for every day.
    unsigned weekdays = 0;
};

struct RPlanData {
    QDate start;
    QDate lastDay;
    /// For each day and section the node where the reading starts, 0 for none. One more row tells where each section
    /// ends.
    std::vector<std::vector<int>> startNodes;

    std::size_t dayCount() const { return startNodes.size() - 1; }
};

/// First and last node of a reading.
struct RPlanTree {
    int first = 0;
    int last = 0;

    bool operator==(const RPlanTree&) const = default;
};
