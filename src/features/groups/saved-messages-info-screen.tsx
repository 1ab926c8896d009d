import { useLocalSearchParams } from 'expo-router';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { ChatRowMenuLayer } from '@/features/chat-actions/chat-row-menu';
import { useChatRowMenu } from '@/features/chat-actions/use-chat-row-menu';
import { SharedMediaScroll } from '@/features/shared-media/shared-media-scroll';
import { useAuthStore } from '@/store/auth-store';
import { useConversationListStore } from '@/store/conversation-list-store';
import { Avatar } from '@/ui/avatar';
import { useGoBackIfFocused } from '@/ui/back-button';
import { DetailPopupFrame } from '@/ui/detail-popup-frame';
import { HeaderButton, PhoneScreenHeader } from '@/ui/screen-header';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { useDetailPopupLayout } from '@/ui/wide-layout';

const TITLE = 'Избранное';

/** Info page of the user's saved messages. */
export function SavedMessagesInfoScreen() {
  const styles = useStyles();
  const { colors } = useTheme();
  const { top, bottom } = useSafeAreaInsets();
  const { chatId } = useLocalSearchParams<{ chatId: string }>();
  const isPopup = useDetailPopupLayout();
  const chat = useConversationListStore(({ conversations }) =>
    conversations.find(({ conversationId }) => conversationId === chatId),
  );
  const ownName = useAuthStore(({ user }) => user?.displayName?.trim() || user?.username);
  const menu = useChatRowMenu();
  const button = chat ? (
    <HeaderButton icon="more-vertical" label="Меню" onPress={() => menu.open(chat, top + 64)} />
  ) : null;
  const isListed = chat !== undefined;
  const wasListed = useRef(isListed);
  const goBack = useEffectEvent(useGoBackIfFocused());
  useEffect(() => {
    if (wasListed.current && !isListed) goBack(); // archived or hidden on this screen
    wasListed.current = isListed;
  }, [isListed]);
  const [groupStateVersion] = useState(chat?.groupStateVersion ?? null);
  return (
    <DetailPopupFrame title={TITLE} headerRight={button}>
      <View style={styles.screen}>
        {isPopup ? null : <PhoneScreenHeader title={TITLE} right={button} />}
        <SharedMediaScroll
          context={{ conversationId: chatId, conversationType: 'group', groupStateVersion, peerUserId: null }}
          senderName={() => ownName}
          contentStyle={{ paddingBottom: bottom + 16 }}
          header={
            <View style={styles.head}>
              <Avatar size={96} name={TITLE} icon="bookmark" color={colors.notificationIcon} />
              <Text style={styles.title}>{TITLE}</Text>
              <Text style={styles.text}>Сообщения, которые вы сохранили для себя</Text>
            </View>
          }
        />
        <ChatRowMenuLayer menu={menu} folder="main" />
      </View>
    </DetailPopupFrame>
  );
}

const useStyles = makeStyles((colors) => ({
  screen: { flex: 1, backgroundColor: colors.background },
  head: { alignItems: 'center', gap: 6, padding: 24 },
  title: { marginTop: 6, color: colors.text, fontSize: 22, lineHeight: 28, fontWeight: '700' },
  text: { color: colors.textSecondary, fontSize: 14, lineHeight: 20, textAlign: 'center' },
}));
