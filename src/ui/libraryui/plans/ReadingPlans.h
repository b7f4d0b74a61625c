#pragma once

#include "userdata/PlanDatabase.h"

class QWidget;

/// Opens the window of the active reading plan, or tells the user to choose one.
void OpenActiveReadingPlan();
/// Makes it the active plan and shows it.
void ActivatePlan(const LMDRP::_sPlan& plan);
/// The history leads back to it.
void RememberPlan(const LMDRP::_sPlan& plan);

/// The active plan's name, first day, Bible and parts of the day.
void ShowActivePlanProperties(QWidget* parent);
