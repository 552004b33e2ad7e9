#pragma once

#include <algorithm>
#include <memory>
#include <mutex>
#include <utility>
#include <vector>

namespace quor_velmic {

// Keeps the last few prepared tables of one kind together with the inputs they were made from, so that
// the next request, which mostly differs in one setting, makes only what has changed. Callers only read
// the tables, which live as long as anybody uses them. Any thread may call it; when two ask for the same new
// table at the same time, one makes it and the other waits.
template <class Inputs, class Table>
class VmTableCache
{
public:
    explicit VmTableCache(size_t capacity) : m_capacity(capacity) {}

    // `make(table)` fills a new table. If it throws, nothing is kept.
    template <class Make>
    std::shared_ptr<const Table> Get(const Inputs& inputs, Make&& make)
    {
        const auto entry = FindEntry(inputs);
        const std::scoped_lock lock(entry->making);
        if (!entry->table) {
            auto table = std::make_shared<Table>();
            make(*table);
            entry->table = std::move(table);
        }
        return entry->table;
    }

    void Clear()
    {
        const std::scoped_lock lock(m_mutex);
        m_entries.clear();
    }

private:
    struct Entry
    {
        explicit Entry(const Inputs& newInputs) : inputs(newInputs) {}

        const Inputs inputs;
        std::mutex making; // held while the table is made, never together with m_mutex
        std::shared_ptr<const Table> table;
    };

    std::shared_ptr<Entry> FindEntry(const Inputs& inputs)
    {
        const std::scoped_lock lock(m_mutex);
        auto found = std::find_if(m_entries.begin(), m_entries.end(),
                                  [&](const auto& entry) { return entry->inputs == inputs; });
        if (found == m_entries.end()) {
            if (m_entries.size() >= m_capacity)
                m_entries.pop_back();
            found = m_entries.insert(m_entries.begin(), std::make_shared<Entry>(inputs));
        }
        // The one used last stands first.
        std::rotate(m_entries.begin(), found, found + 1);
        return m_entries.front();
    }

    const size_t m_capacity;
    std::mutex m_mutex; // guards m_entries
    std::vector<std::shared_ptr<Entry>> m_entries;
};

} // namespace quor_velmic
