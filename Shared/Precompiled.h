// What nearly every file includes. Each file still names the headers it uses itself.
#pragma once

#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/VL.h"
#include "store/PersistableRootCollection.h"

#include <QByteArray>
#include <QCoroTask>
#include <QDateTime>
#include <QDir>
#include <QFile>
#include <QHash>
#include <QLocale>
#include <QString>
#include <QStringList>
#include <QUuid>
#include <QVariant>
#include <nlohmann/json.hpp>

#include <algorithm>
#include <compare>
#include <concepts>
#include <exception>
#include <functional>
#include <memory>
#include <optional>
#include <stop_token>
#include <tuple>
#include <vector>
