#include "Look.h"
#include "ScratchFolder.h"

#include <QApplication>
#include <gtest/gtest.h>

#include <sys/stat.h>

// Tests of views run without a display, unless another platform is asked for, in the look of the program and
// with settings and a run-time folder of their own.
int main(int argc, char** argv)
{
    if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", "offscreen");
    qputenv("CUPS_SERVER", "/dev/null"); // no printers
    const ScratchFolder folder;
    chmod(folder.GetPath(), 0700);
    for (const char* name : {"XDG_CONFIG_HOME", "XDG_RUNTIME_DIR"})
        qputenv(name, folder.GetPath().GetString());
    qputenv("LUVARA_RESOURCES", LUVARA_RESOURCES);
    testing::InitGoogleTest(&argc, argv);
    QApplication application(argc, argv);
    Look::SetUp(application);
    return RUN_ALL_TESTS();
}
