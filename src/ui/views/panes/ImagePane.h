#pragma once

#include "views/panes/PassagePane.h"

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
    std::string m_shown; ///< the address of the picture; empty for none
};

namespace lm
{

void addPicturePane(MainWindow& window);

} // namespace lm
