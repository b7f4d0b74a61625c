#pragma once

class QWidget;

/// Does what only a new user needs, once the first window stands. It happens once for each user.
class CLMFirstRun
{
public:
    explicit CLMFirstRun(QWidget* window);
};
