#pragma once

#include "BfNotificationCode.h"

#include <QDialog>

#include <utility>
#include <vector>

class BfNotificationWithPrompt;
class QVBoxLayout;

// A message or question to the user, above all other windows of the program. For the main thread; others ask
// with BfAskUser.
//
//     MessageDialogController question(text, BF_PROMPT_CANCEL | BF_PROMPT_YES | BF_PROMPT_ICON_WARNING,
//                                      {{BF_PROMPT_YES, GetText("Messages/DocumentClose/Save")}});
//     if (question._doModal() == BF_PROMPT_YES)
class MessageDialogController : public QDialog
{
    Q_OBJECT

public:
    // What buttons do, in place of "Yes" or "OK".
    using ButtonTexts = std::vector<std::pair<bfPromptFlags, QString>>;

    // The first sentence of the message becomes the heading. The flags are of bfPromptFlags: buttons, and an
    // icon.
    MessageDialogController(const QString& message, int promptFlags, const ButtonTexts& texts = {});

    // Returns the bit of the pressed button. Escape is Cancel, or else No, or else the only button. While the
    // program quits there is no window, and the answer is Cancel.
    int _doModal();

    // Shows a question of the core, with the check box by which the user does without it from now on. Where
    // that was ticked before, the answer comes without a window. The caller passes it on.
    static int Ask(const BfNotificationWithPrompt& prompt);

    bool CanCancel() const { return m_escapeAnswer == BF_PROMPT_CANCEL; }
    void reject() override;

private:
    void AddText(const QString& message);
    QLayout* MakeButtons(int shown, const ButtonTexts& texts);

    QVBoxLayout* m_texts;
    int m_escapeAnswer = 0;
};
