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
    // The codes of the library, 0 for success.
    int Open(const XpString& path);
    int OpenInMemory();
    void Close() { m_handle.reset(); }
    // What a file with this database would hold; empty when there is no memory for it.
    std::string GetFileContent() const;

    // The number of changed rows. -1 when a statement fails, which also closes the connection: so a series of
    // them needs one test at its end.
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

// A statement that is run many times, with values that are never taken for SQL. It goes before its
// connection.
class BcSQLite3Statement
{
public:
    // On a closed connection, or when the text is wrong, it finds no rows.
    BcSQLite3Statement(const BcSQLite3DB& db, const char* sql);

    // Parameters count from 1.
    void Bind(int parameter, const XpString& text);
    // Runs it again, without a result.
    bool Run();
    // Goes to the next row of the result; false at the end.
    bool Next();
    // Columns count from 0. An empty cell is the empty text. It holds until the next row.
    std::string_view GetText(int column) const;

private:
    struct Finalize
    {
        void operator()(sqlite3_stmt* statement) const;
    };

    std::unique_ptr<sqlite3_stmt, Finalize> m_statement;
};
