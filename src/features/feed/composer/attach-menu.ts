import { Keyboard } from 'react-native';
import { pickFileOfAnyKind, pickImageOrVideo } from '@/features/media/picking/pick-files';
import type { StagedAttachment } from '@/features/media/picking/staged-files';
import { alertError, appAlert } from '@/store/alert-store';
import { useFeedDraftStore } from './feed-draft-store';
import { composerLifecycle, openWindow } from './recording';

/** Opens the menu of what can be attached to a post. */
export function openAttachMenu() {
  const resumeClosing = composerLifecycle.suspendClosing();
  const { stage } = useFeedDraftStore.getState();
  const pickAndStage = async (pick: () => Promise<StagedAttachment[]>) => {
    try {
      stage(await pick());
    } catch (error) {
      alertError('Не удалось прикрепить', error);
    } finally {
      resumeClosing();
    }
  };
  const openPoll = () => {
    openWindow('poll');
    resumeClosing();
  };
  Keyboard.dismiss();
  appAlert(
    'Прикрепить',
    undefined,
    [
      { text: 'Фото или видео', onPress: () => void pickAndStage(pickImageOrVideo) },
      { text: 'Файл', onPress: () => void pickAndStage(pickFileOfAnyKind) },
      { text: 'Опрос', onPress: openPoll },
    ],
    { cancelable: true, onDismiss: resumeClosing },
  );
}
