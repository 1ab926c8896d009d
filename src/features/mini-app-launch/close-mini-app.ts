import { appAlert } from '@/store/alert-store';
import { selectMiniAppEntry, useMiniAppStore } from '@/store/mini-app-store';

/** Closes a mini app, after confirmation if the page requires it. Returns whether it was closed. */
export async function closeMiniApp(sessionId: string, { skipConfirm = false } = {}): Promise<boolean> {
  const getEntry = () => selectMiniAppEntry(useMiniAppStore.getState(), sessionId);
  const close = () => useMiniAppStore.getState().close(sessionId);
  if (skipConfirm || !getEntry()?.ui.closingConfirmation) {
    close();
    return true;
  }
  return new Promise((resolve) => {
    // The mini app may have closed on its own in the meantime, which dismisses the dialog.
    const finish = () => resolve(getEntry() === null);
    appAlert(
      'Закрыть мини-приложение?',
      'Изменения, которые вы внесли, могут не сохраниться.',
      [
        { text: 'Отмена', style: 'cancel', onPress: finish },
        {
          text: 'Закрыть',
          style: 'destructive',
          onPress() {
            close();
            finish();
          },
        },
      ],
      { alertKey: sessionId, onDismiss: finish },
    );
  });
}
