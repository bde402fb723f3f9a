// What nearly every file of the desktop includes. Each file still names the headers it uses itself.
#pragma once

#include "Precompiled.h"

#include <QApplication>
#include <QPainter>
#include <QStyledItemDelegate>
#include <QTreeView>
#include <QVBoxLayout>
#include <QWidget>
