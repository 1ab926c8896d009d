import { Keyboard } from 'react-native';
import { pickFileOfAnyKind, pickImageOrVideo } from '@/features/media/picking/sources';
import type { StagedAttachment } from '@/features/media/picking/staged';
import { alertOfFailure, appAlert } from '@/store/alert-store';
import { openComposers, openWindow } from './recording';
import { useWrittenStore } from './written';

/** Opens the menu of what can be attached to a post. */
export function openAttachMenu() {
  const comeBack = openComposers.goInFront();
  const { stage } = useWrittenStore.getState();
  const stageFrom = async (pick: () => Promise<StagedAttachment[]>) => {
    try {
      stage(await pick());
    } catch (error) {
      alertOfFailure('Не удалось прикрепить', error);
    } finally {
      comeBack();
    }
  };
  const openPoll = () => {
    openWindow('poll');
    comeBack();
  };
  Keyboard.dismiss();
  appAlert(
    'Прикрепить',
    undefined,
    [
      { text: 'Фото или видео', onPress: () => void stageFrom(pickImageOrVideo) },
      { text: 'Файл', onPress: () => void stageFrom(pickFileOfAnyKind) },
      { text: 'Опрос', onPress: openPoll },
    ],
    { cancelable: true, onDismiss: comeBack },
  );
}
