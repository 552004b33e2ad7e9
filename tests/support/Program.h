#pragma once

#include "BfConfiguration.h"
#include "BfDocumentController.h"
#include "BfDocumentManager.h"
#include "BfOperationSettings.h"
#include "BfStringsManager.h"
#include "EventLog.h"

// What the program has behind its windows, as far as documents need it. The log stands for the user.
struct Program
{
    Program()
    {
        (void)strings.LoadFromFile(LUVARA_RESOURCES "/Strings.xml");
        notifications.AddObserver(&manager);
        notifications.AddObserver(&controller);
        notifications.AddObserver(&log);
    }
    ~Program() { notifications.Stop(); }

    EventLog log;
    BfOperationSettings settings;
    BfStringsManager strings;
    BfConfiguration configuration;
    BfNotificationManager notifications;
    BfDocumentManager manager;
    BfDocumentController controller;
};
