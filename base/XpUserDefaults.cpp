#include "XpUserDefaults.h"

#include "XpPathText.h"
#include "XpProcessLock.h"
#include "XpPropertyList.h"
#include "XpStandardFolders.h"

#include <cstdlib>

XpUserDefaults::XpUserDefaults(const XpString& path) : m_path(path), m_values(std::make_unique<XpIniDict>())
{
    // Without a file the program starts with its defaults.
    (void)XpReadPropertyList(m_path, XpPropertyListKeys::Plain, *m_values);
}

XpUserDefaults& XpUserDefaults::GetStandard()
{
    // Never destroyed: the application object closes its key while the program ends.
    static XpUserDefaults& standard =
        *new XpUserDefaults(XpJoinPath(XpGetPreferencePath(true), "Defaults.xml"));
    return standard;
}

bool XpUserDefaults::Exists(const XpString& key) const
{
    const std::lock_guard lock(m_mutex);
    return m_values->GetChild(key.GetView()) != nullptr;
}

bool XpUserDefaults::Get(const XpString& key, int* value) const
{
    const std::lock_guard lock(m_mutex);
    const XpIniElement* element = m_values->GetChild(key.GetView());
    if (!element)
        return false;
    bool truth = false;
    int64_t number = 0;
    XpString text;
    if (element->GetValue(&truth) == XpOK)
        *value = truth;
    else if (element->GetValue(&number) == XpOK)
        *value = int(number);
    else
        *value = element->GetValue(&text) == XpOK ? std::atoi(text) : 0;
    return true;
}

bool XpUserDefaults::Get(const XpString& key, XpString* value) const
{
    const std::lock_guard lock(m_mutex);
    const XpIniElement* element = m_values->GetChild(key.GetView());
    return element && element->GetValue(value) == XpOK;
}

void XpUserDefaults::Set(const XpString& key, XpIniNodeType type, uint64_t value)
{
    const std::lock_guard lock(m_mutex);
    (void)m_values->RemoveChild(key.GetView());
    (void)m_values->AddChild(key.GetView(), type, value);
    m_changed.insert(key);
}

XpResult XpUserDefaults::Synchronize()
{
    const std::lock_guard lock(m_mutex);
    if (m_changed.empty())
        return XpOK;
    XpProcessLock others("Defaults");
    (void)others.Lock(true); // where there can be no lock, the last writer wins
    auto merged = std::make_unique<XpIniDict>();
    const XpResult read = XpReadPropertyList(m_path, XpPropertyListKeys::Plain, *merged);
    if (read == XpOK) {
        for (const XpString& key : m_changed)
            merged->TakeChild(key, *m_values);
        m_values = std::move(merged);
    } else if (read != XpErrFileNotFound && read != XpErrIniLoad) {
        return read; // the file may hold values that could not be read now
    }                // a file that is lost or damaged gets all that is known here
    const XpResult written =
        read == XpErrIniLoad ? m_values->SaveOverDamagedFile(m_path) : m_values->SaveToFile(m_path);
    if (written == XpOK)
        m_changed.clear();
    return written;
}
