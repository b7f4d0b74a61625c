#pragma once

#include "views/panes/PassagePane.h"

#include <QDateTime>

class CLMImageViewCtrl;
class CLMMediaLocation;
namespace lm
{
class MainWindow;
}

/// The illustration of the passage that is being read, or the picture of a link.
class CLMImagePane : public lm::PassagePane
{
    Q_OBJECT

public:
    CLMImagePane();

    void OnSync(const CLMLocationPtr& location, bool force) override;

protected:
    void showPassage(const std::shared_ptr<CLMBookLocation>& passage) override;

private:
    void ShowPicture(const CLMMediaLocation& picture, const QString& description);

    void ShowProblem(const QString& description, const QString& problem);

    CLMImageViewCtrl* m_view;
    std::pair<std::string, QDateTime> m_shown; ///< the address of the picture, and when its file was changed
};

namespace lm
{

void addPicturePane(MainWindow& window);

} // namespace lm
