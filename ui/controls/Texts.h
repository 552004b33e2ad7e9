#pragma once

#include "XpString.h"

#include <QStringList>

#include <utility>

class BcProperties;
class QUrl;

QString ToQString(const XpString& text);
XpString ToXpString(const QString& text);

// Files as other programs name them ("file:///a%20b"). QUrl alone loses names that are no UTF-8.
QUrl ToFileUrl(const XpString& path);
QString GetPathOfFileUrl(const QByteArray& url);

// These return a text that users see, by its key in Strings.xml ("Strings/Cancel"). GetMenuText keeps the "&"
// before the letter that chooses an entry in its menu. The form with a section returns its text "Other" for
// numbers that it doesn't have.
QString GetText(const char* key);
QString GetMenuText(const char* key);
QString GetText(const char* section, int key);
// "1 picture", "24 pictures".
QString GetPictureCount(int count);
// Shutter speed, aperture, exposure bias and sensitivity of a picture, as far as they are known.
QStringList GetExposureTexts(const BcProperties& properties);

// Splits a message into its first sentence, without the full stop, and what follows. Long names in it can
// then break over several lines.
std::pair<QString, QString> SplitMessage(const QString& message);
// Whether a message is the text of that key, with whatever names in it.
bool IsTextOf(const char* key, const XpString& message);
