#include "BcSQLite3DB.h"

#include <sqlite3.h>

void BcSQLite3DB::CloseHandle::operator()(sqlite3* handle) const
{
    (void)sqlite3_close(handle);
}

int BcSQLite3DB::Open(const XpString& path)
{
    return Open(path, SQLITE_OPEN_READONLY);
}

int BcSQLite3DB::OpenInMemory()
{
    return Open(":memory:", SQLITE_OPEN_READWRITE);
}

int BcSQLite3DB::Open(const char* path, int access)
{
    sqlite3* handle = nullptr;
    const int result = sqlite3_open_v2(path, &handle, access | SQLITE_OPEN_NOMUTEX, nullptr);
    m_handle.reset(handle); // the library gives one out even when it fails
    if (result != SQLITE_OK)
        Close();
    return result;
}

std::string BcSQLite3DB::GetFileContent() const
{
    sqlite3_int64 size = 0;
    const std::unique_ptr<unsigned char, void (*)(void*)> bytes(
        m_handle ? sqlite3_serialize(m_handle.get(), "main", &size, 0) : nullptr, sqlite3_free);
    return bytes ? std::string(reinterpret_cast<const char*>(bytes.get()), size_t(size)) : std::string();
}

int BcSQLite3DB::Exec(const char* sql)
{
    if (!m_handle)
        return -1;
    if (sqlite3_exec(m_handle.get(), sql, nullptr, nullptr, nullptr) == SQLITE_OK)
        return sqlite3_changes(m_handle.get());
    Close();
    return -1;
}

void BcSQLite3Statement::Finalize::operator()(sqlite3_stmt* statement) const
{
    (void)sqlite3_finalize(statement);
}

BcSQLite3Statement::BcSQLite3Statement(const BcSQLite3DB& db, const char* sql)
{
    sqlite3_stmt* statement = nullptr;
    if (db.m_handle)
        (void)sqlite3_prepare_v2(db.m_handle.get(), sql, -1, &statement, nullptr);
    m_statement.reset(statement);
}

void BcSQLite3Statement::Bind(int parameter, const XpString& text)
{
    if (m_statement)
        (void)sqlite3_bind_text(m_statement.get(), parameter, text, text.GetLength(), SQLITE_TRANSIENT);
}

bool BcSQLite3Statement::Run()
{
    return m_statement && sqlite3_step(m_statement.get()) == SQLITE_DONE &&
           sqlite3_reset(m_statement.get()) == SQLITE_OK;
}

bool BcSQLite3Statement::Next()
{
    return m_statement && sqlite3_step(m_statement.get()) == SQLITE_ROW;
}

std::string_view BcSQLite3Statement::GetText(int column) const
{
    const auto* text = reinterpret_cast<const char*>(sqlite3_column_text(m_statement.get(), column));
    return {text ? text : "", size_t(sqlite3_column_bytes(m_statement.get(), column))};
}
