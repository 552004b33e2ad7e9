#include "XpMultiLockOne.h"

XpMultiLockOne::XpMultiLockOne(bool unlockOnDestroy, XpComboSyncObject* first, XpComboSyncObject* second,
                               XpSemaphore* semaphore, int seconds)
    : m_objects{first, second}, m_unlockOnDestroy(unlockOnDestroy)
{
    // Listening begins before the first try, so no signal is lost between a try and the wait.
    for (XpComboSyncObject* object : m_objects)
        object->AddListener(semaphore);
    do {
        if (first->TryLock() == XpOK)
            m_index = 0;
        else if (second->TryLock() == XpOK)
            m_index = 1;
    } while (m_index < 0 && semaphore->LockTimeout(seconds) == XpOK);
    for (XpComboSyncObject* object : m_objects)
        object->RemoveListener(semaphore);
}

XpMultiLockOne::~XpMultiLockOne()
{
    if (m_unlockOnDestroy && m_index >= 0)
        (void)m_objects[m_index]->Unlock();
}
