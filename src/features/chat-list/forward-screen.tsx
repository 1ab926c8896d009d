import { Stack, useLocalSearchParams } from 'expo-router';
import { useState } from 'react';
import { View } from 'react-native';
import { rejectIfAccountChanged } from '@/core/current-account';
import { type ForwardRouteParams, getForwardItems } from '@/features/navigation/open-forward';
import { plainMarkup } from '@/model/markup';
import { reasonInBrackets } from '@/session/request-errors';
import { failureMessage } from '@/store/failure-message';
import { type SentToChats, sendToChats } from '@/store/send-to-chats';
import { toast } from '@/store/toast';
import { useGoBackIfFocused } from '@/ui/back-button';
import { BottomNavScrim } from '@/ui/bottom-sheet';
import { DetailPopupFrame } from '@/ui/detail-popup-frame';
import { makeStyles } from '@/ui/theme/make-styles';
import { useUnsavedScreenGuard } from '@/ui/unsaved-guard';
import { useRequest } from '@/ui/use-request';
import { ChatPickerList } from './sharing/chat-picker-list';
import { SendBar } from './sharing/send-bar';
import { useChatPicker } from './sharing/use-chat-picker';

/** Forwards messages to the chosen chats, after an optional caption. */
export function ForwardScreen() {
  const styles = useStyles();
  const goBack = useGoBackIfFocused();
  const params = useLocalSearchParams<ForwardRouteParams>();
  const [items] = useState(() => getForwardItems(params));
  /** Lets a second attempt skip what the first one has sent. */
  const [sent] = useState<SentToChats>(() => new Map());
  const picker = useChatPicker('Переслать');
  const [caption, setCaption] = useState('');
  const { isBusy, error, run } = useRequest();
  useUnsavedScreenGuard(caption.trim() !== '' && !isBusy);

  const confirmForward = () =>
    run(async () => {
      const messages = [{ text: plainMarkup(caption.trim()) }, ...items];
      // The decoy PIN closes this screen, and the messages are sent afterwards.
      const [failure] = await rejectIfAccountChanged(sendToChats(picker.chosenChats, messages, sent));
      if (failure) throw failure.error;
      goBack();
      toast(items.length > 1 ? 'Сообщения пересланы' : 'Сообщение переслано');
    }, failureText);

  return (
    <DetailPopupFrame title={picker.title}>
      <Stack.Screen options={{ title: picker.title }} />
      <View style={styles.screen}>
        <ChatPickerList
          picker={picker}
          busy={isBusy}
          error={items.length > 0 ? error : NOTHING_TO_FORWARD}
          emptyText="Нет чатов для пересылки"
        />
        {picker.chosenChats.length > 0 ? (
          <SendBar
            text={caption}
            onChangeText={setCaption}
            placeholder="Добавить подпись"
            busy={isBusy}
            disabled={items.length === 0}
            onSend={() => void confirmForward()}
          />
        ) : null}
        <BottomNavScrim />
      </View>
    </DetailPopupFrame>
  );
}

/** The selected messages are lost when the page reloads. */
const NOTHING_TO_FORWARD = 'Страница открылась заново. Вернитесь в чат и выберите сообщения ещё раз.';

const failureText = (error: unknown) =>
  failureMessage(error, `Не удалось переслать сообщение${reasonInBrackets(error)}`);

const useStyles = makeStyles((colors) => ({ screen: { flex: 1, backgroundColor: colors.surface } }));
