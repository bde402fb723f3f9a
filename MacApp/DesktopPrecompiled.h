// The precompiled header of MacApp/. Each file still includes all headers that it uses.
#pragma once

#include "Precompiled.h"

#include <QApplication>
#include <QPainter>
#include <QStyledItemDelegate>
#include <QTreeView>
#include <QVBoxLayout>
#include <QWidget>
