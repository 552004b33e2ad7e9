#include "FileFilter.h"

#include "Texts.h"

#include <QStringList>

QString MakeFileFilter(const char* name, std::initializer_list<XpFileType> types)
{
    QStringList patterns;
    for (const XpFileType type : types)
        for (const XpString& extension : XpGetExtensions(type))
            patterns << u'*' + ToQString(extension);
    return QStringLiteral("%1 (%2)").arg(GetText(name), patterns.join(u' '));
}
