import { router, Stack, useIsFocused, useLocalSearchParams, useNavigation } from 'expo-router';
import { useEffect, useState } from 'react';
import { View } from 'react-native';
import { rejectIfAccountChanged } from '@/core/current-account';
import { consumeShareTarget, moveAppToBack } from '@/platform/share-intent';
import { failureMessage } from '@/store/failure-message';
import { type SentToChats, sendToChats } from '@/store/send-to-chats';
import { useSpacesStore } from '@/store/spaces-store';
import { useBackPress } from '@/ui/back-press';
import { BottomNavScrim } from '@/ui/bottom-sheet';
import { PhoneScreenHeader } from '@/ui/screen-header';
import { makeStyles } from '@/ui/theme/make-styles';
import { useRequest } from '@/ui/use-request';
import { ChatPickerList } from './sharing/chat-picker-list';
import { consumePendingShare } from './sharing/pending-share';
import { SendBar } from './sharing/send-bar';
import { SharedFiles } from './sharing/shared-files';
import { createSharedMessages } from './sharing/shared-messages';
import { useChatPicker } from './sharing/use-chat-picker';

/** Returns to the app that shared the content. */
function leave() {
  router.dismissTo('/chats');
  void moveAppToBack();
}

/** Sends content shared by another app to the chosen chats. */
export function ShareScreen() {
  const styles = useStyles();
  const params = useLocalSearchParams<{ text?: string }>();
  const [share] = useState(() => (params.text ? null : consumePendingShare()));
  const items = share?.items ?? [];
  const [text, setText] = useState(params.text ?? share?.text ?? '');
  /** Lets a second attempt skip what the first one has sent. */
  const [sent] = useState<SentToChats>(() => new Map());
  const picker = useChatPicker('Отправить в чат');
  const { isBusy, error, run } = useRequest();
  const navigation = useNavigation();
  useBackPress(useIsFocused(), leave);
  const { preselect } = picker;
  useEffect(() => void consumeShareTarget().then(preselect), [preselect]);

  const confirmShare = () =>
    run(
      async () => {
        // The decoy PIN closes this screen, and the messages are sent afterwards.
        const [failure] = await rejectIfAccountChanged(
          sendToChats(picker.chosenChats, createSharedMessages(text.trim(), items), sent),
        );
        if (failure) throw failure.error;
        if (!navigation.isFocused()) return; // the user has left meanwhile
        useSpacesStore.getState().setActiveSpace(picker.spaceId);
        leave();
      },
      (reason) => failureMessage(reason, 'Не удалось отправить — попробуйте ещё раз'),
    );

  return (
    <View style={styles.screen}>
      <Stack.Screen options={{ header: () => <PhoneScreenHeader title={picker.title} onBack={leave} /> }} />
      <ChatPickerList
        picker={picker}
        busy={isBusy}
        error={error}
        emptyText="Нет чатов для отправки"
        keepsKeyboard
      />
      {picker.chosenChats.length > 0 ? (
        <SendBar
          text={text}
          onChangeText={setText}
          placeholder={items.length > 0 ? 'Добавить подпись…' : 'Сообщение'}
          busy={isBusy}
          disabled={items.length === 0 && !text.trim()}
          onSend={() => void confirmShare()}
        >
          {items.length > 0 ? <SharedFiles items={items} /> : null}
        </SendBar>
      ) : null}
      <BottomNavScrim />
    </View>
  );
}

const useStyles = makeStyles((colors) => ({ screen: { flex: 1, backgroundColor: colors.surface } }));
