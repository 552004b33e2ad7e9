#pragma once

#include "XpString.h"

#include <memory>
#include <string>
#include <string_view>

struct sqlite3;
struct sqlite3_stmt;

// An SQLite database: an existing file that is only read, or a new one in memory, whose content can become a
// file. For one thread at a time.
class BcSQLite3DB
{
public:
    // Both return the codes of the SQLite library, 0 for success.
    int Open(const XpString& path);
    int OpenInMemory();
    void Close() { m_handle.reset(); }
    // What a file with this database would hold; empty when it is closed, or there is no memory for that.
    std::string GetFileContent() const;

    // Returns the number of rows that were changed last; -1 when the statement fails, which also closes the
    // connection: so a series of statements needs only one test at its end.
    int Exec(const char* sql);

private:
    friend class BcSQLite3Statement;
    struct CloseHandle
    {
        void operator()(sqlite3* handle) const;
    };

    int Open(const char* path, int access);

    std::unique_ptr<sqlite3, CloseHandle> m_handle;
};

// A statement that can be run many times, with values that are never taken for SQL. It must be destroyed
// before its database is closed.
class BcSQLite3Statement
{
public:
    // On a closed connection, or when the text is wrong, it finds no rows.
    BcSQLite3Statement(const BcSQLite3DB& db, const char* sql);

    // Parameters count from 1.
    void Bind(int parameter, const XpString& text);
    // Runs a statement that has no result. It may be run again.
    bool Run();
    // Goes to the next row of the result; false at the end or after an error.
    bool Next();
    // Columns count from 0. An empty cell gives an empty text. The text is valid until Next is called again
    // or the statement is destroyed.
    std::string_view GetText(int column) const;

private:
    struct Finalize
    {
        void operator()(sqlite3_stmt* statement) const;
    };

    std::unique_ptr<sqlite3_stmt, Finalize> m_statement;
};
