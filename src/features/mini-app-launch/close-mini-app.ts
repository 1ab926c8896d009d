import { appAlert } from '@/store/alert-store';
import { selectMiniAppEntry, useMiniAppStore } from '@/store/mini-app-store';

/** Asks first if the page wishes so. The answer tells whether it is closed. */
export async function closeMiniApp(sessionId: string, skipConfirm = false): Promise<boolean> {
  const entry = () => selectMiniAppEntry(useMiniAppStore.getState(), sessionId);
  const close = () => useMiniAppStore.getState().close(sessionId);
  if (skipConfirm || !entry()?.ui.closingConfirmation) {
    close();
    return true;
  }
  return new Promise((answer) => {
    // It may have closed by itself meanwhile, which withdraws the question.
    const end = () => answer(entry() === null);
    appAlert(
      'Закрыть мини-приложение?',
      'Изменения, которые вы внесли, могут не сохраниться.',
      [
        { text: 'Отмена', style: 'cancel', onPress: end },
        {
          text: 'Закрыть',
          style: 'destructive',
          onPress() {
            close();
            end();
          },
        },
      ],
      { asker: sessionId, onDismiss: end },
    );
  });
}
