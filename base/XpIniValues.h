#pragma once

#include "XpDateTime.h"
#include "XpIniElement.h"
#include "XpMemoryFile.h"

// The nodes of a settings tree that hold one value each.

class XpIniBool : public XpIniElement
{
public:
    explicit XpIniBool(bool value) : m_value(value) {}

    using XpIniElement::GetValue;
    using XpIniElement::SetValue;
    XpIniNodeType GetIniNodeType() const override { return XpIniNodeBool; }
    XpResult GetValue(bool* value) const override
    {
        *value = m_value;
        return XpOK;
    }
    XpResult SetValue(bool value)
    {
        m_value = value;
        return XpOK;
    }

private:
    bool m_value;
};

class XpIniInt : public XpIniElement
{
public:
    explicit XpIniInt(int64_t value) : m_value(value) {}

    using XpIniElement::GetValue;
    using XpIniElement::SetValue;
    XpIniNodeType GetIniNodeType() const override { return XpIniNodeInt; }
    XpResult GetValue(xpint32* value) const override
    {
        *value = xpint32(m_value);
        return *value == m_value ? XpOK : XpErrIniOverflow;
    }
    XpResult GetValue(int64_t* value) const override
    {
        *value = m_value;
        return XpOK;
    }
    XpResult SetValue(int64_t value) override
    {
        m_value = value;
        return XpOK;
    }

private:
    int64_t m_value;
};

// Files keep it with single precision.
class XpIniReal : public XpIniElement
{
public:
    using XpIniElement::GetValue;
    using XpIniElement::SetValue;
    XpIniNodeType GetIniNodeType() const override { return XpIniNodeReal; }
    XpResult GetValue(double* value) const override
    {
        *value = m_value;
        return XpOK;
    }
    XpResult SetValue(double value) override
    {
        m_value = value;
        return XpOK;
    }

private:
    double m_value = 0;
};

class XpIniString : public XpIniElement
{
public:
    explicit XpIniString(const char* text) : m_value(text) {}

    const XpString& GetText() const { return m_value; }

    using XpIniElement::GetValue;
    using XpIniElement::SetValue;
    XpIniNodeType GetIniNodeType() const override { return XpIniNodeString; }
    XpResult GetValue(XpString* value) const override
    {
        *value = m_value;
        return XpOK;
    }
    XpResult SetValue(const char* value) override
    {
        m_value = value;
        return XpOK;
    }

private:
    XpString m_value;
};

class XpIniDate : public XpIniElement
{
public:
    using XpIniElement::GetValue;
    using XpIniElement::SetValue;
    XpIniNodeType GetIniNodeType() const override { return XpIniNodeDate; }
    XpResult GetValue(XpDateTime* value) const override
    {
        *value = m_value;
        return XpOK;
    }
    XpResult SetValue(const XpDateTime& value)
    {
        m_value = value;
        return XpOK;
    }

private:
    XpDateTime m_value;
};

// A block of bytes.
class XpIniMemChunk : public XpIniElement
{
public:
    using XpIniElement::GetValue;
    using XpIniElement::SetValue;
    XpIniNodeType GetIniNodeType() const override { return XpIniNodeMemChunk; }
    XpResult GetValue(XpMemoryFile* value) const override { return Copy(m_value, *value); }
    XpResult SetValue(XpMemoryFile& value) { return Copy(value, m_value); }

private:
    static XpResult Copy(XpMemoryFile& from, XpMemoryFile& to)
    {
        (void)to.SetLength(0); // fails when `to` has no block yet, and so is empty already
        return from.GetSize() > 0 ? to.Write(from.GetBuffer(), from.GetSize()) : XpOK;
    }

    mutable XpMemoryFile m_value; // because its GetSize and GetBuffer aren't const
};
