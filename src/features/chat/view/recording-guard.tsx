import { View } from 'react-native';
import { Backdrop } from '@/ui/backdrop';
import { ConfirmDialog } from '@/ui/confirm-dialog';
import { seeThrough } from '@/ui/layer-mark';
import { useUnsavedGuard } from '@/ui/unsaved-guard';
import { useChatState, useChatView } from '../chat-view';
import { confirmDiscardRecording } from '../confirm-discard-recording';

/** While a voice message is being recorded, a tap on the messages asks whether to discard it. */
export function RecordingCover({ top }: { top: number }) {
  const view = useChatView();
  const isRecording = useChatState((state) => state.isRecording);
  const bottom = useChatState((state) => state.composerHeight);
  useUnsavedGuard(isRecording, (leave) => confirmDiscardRecording(view, leave));
  if (!isRecording) return null;
  return (
    <View style={{ position: 'absolute', top, right: 0, bottom, left: 0, zIndex: 20 }} {...seeThrough}>
      <Backdrop
        label="Прекратить запись"
        onPress={() => view.store.setState({ discardRequest: { onDiscard() {} } })}
      />
    </View>
  );
}

export function DiscardRecordingDialog() {
  const view = useChatView();
  const request = useChatState((state) => state.discardRequest);
  if (!request) return null;
  const close = () => view.store.setState({ discardRequest: null });
  return (
    <ConfirmDialog
      title="Отмена голосового сообщения"
      message="Вы точно хотите прекратить запись и сбросить записанное сообщение?"
      cancelLabel="Продолжить"
      confirmLabel="Сбросить"
      destructive
      onCancel={close}
      onConfirm={() => {
        close();
        view.composer?.discardRecording();
        request.onDiscard();
      }}
    />
  );
}
