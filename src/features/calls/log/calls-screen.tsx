import { router, useFocusEffect } from 'expo-router';
import { useLayoutEffect, useState } from 'react';
import { FlatList, RefreshControl, View } from 'react-native';
import { PhoneVerificationBanner } from '@/features/auth/profile-reminder-banners';
import type { CallMedia, LocalCallRecord } from '@/model/types/calls';
import { onBackOnline } from '@/session/server-events';
import { useCallsStore } from '@/store/calls-store';
import { useIsChatVisible } from '@/store/chat-visibility';
import { useContactsStore } from '@/store/contacts-store';
import { ErrorLine } from '@/ui/error-line';
import { IconButton } from '@/ui/icon-button';
import { ListNotice } from '@/ui/list-notice';
import { ListSearchField, SEARCHABLE_LIST_PROPS } from '@/ui/list-search-field';
import { LoadingPlaceholder } from '@/ui/loading-placeholder';
import { NextPageSpinner } from '@/ui/next-page-spinner';
import { HeaderButton, TabScreenHeader } from '@/ui/screen-header';
import { bottomScrollMarginRef } from '@/ui/scroll-margin';
import { SectionHeading } from '@/ui/section-heading';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { startDirectCall } from '../direct-call';
import { findCalls, getPeerName, groupConsecutive } from './call-log';
import { CallLogRow } from './call-log-row';
import { type CallMenu, CallMenuLayer } from './call-menus';
import { markCallsSeenWhileVisible } from './mark-calls-seen';

export function CallsScreen() {
  const styles = useStyles();
  const isLoading = useCallsStore(({ isLoaded, calls }) => !isLoaded && calls.length === 0);
  useFocusEffect(markCallsSeenWhileVisible);
  if (!isLoading) return <CallLog />;
  return (
    <View style={styles.screen}>
      <TabScreenHeader title="Звонки" />
      <LoadingPlaceholder style={styles.middle} />
    </View>
  );
}

/** Calls of hidden chats are listed only while the folder of hidden chats is open. */
function useVisibleCalls(): LocalCallRecord[] {
  const isChatVisible = useIsChatVisible();
  return useCallsStore((state) => state.calls).filter(({ conversationId }) => isChatVisible(conversationId));
}

function CallLog() {
  const styles = useStyles();
  const hasCalls = useVisibleCalls().length > 0;
  const [query, setQuery] = useState('');
  const [height, setHeight] = useState(0);
  const [menu, setMenu] = useState<CallMenu | null>(null);
  const { error, attempt, callBack } = useCallActions();
  const openRowMenu = (call: LocalCallRecord, pageY: number) => setMenu({ kind: 'row', call, pageY });
  return (
    <View style={styles.screen} onLayout={({ nativeEvent }) => setHeight(nativeEvent.layout.height)}>
      <TabScreenHeader
        title="Звонки"
        right={<HeaderButton icon="more-vertical" label="Меню" onPress={() => setMenu({ kind: 'header' })} />}
      />
      {hasCalls ? (
        <ListSearchField
          value={query}
          onChangeText={setQuery}
          placeholder="Поиск по звонкам"
          onClear={() => setQuery('')}
        />
      ) : null}
      <PhoneVerificationBanner />
      <ErrorLine text={error} style={styles.error} />
      <View style={styles.calls} ref={bottomScrollMarginRef(BUTTON_CLEARANCE)}>
        <CallList query={hasCalls ? query : ''} onPress={callBack} onLongPress={openRowMenu} />
      </View>
      <NewCallButton />
      {menu ? (
        <CallMenuLayer
          menu={menu}
          screenHeight={height}
          onChange={setMenu}
          onCall={callBack}
          attempt={attempt}
        />
      ) : null}
    </View>
  );
}

/** Returns the actions on the log, and the error of the last one. */
function useCallActions() {
  const [error, setError] = useState<string | null>(null);
  const attempt = (failure: string, action: () => Promise<unknown>) => {
    setError(null);
    action().catch(() => setError(failure));
  };
  const callBack = (call: LocalCallRecord, media: CallMedia = call.media) => {
    const { peerUserId: id, peerAvatarUrl: avatarUri, conversationId } = call;
    const name = getPeerName(call, useContactsStore.getState().contactsById[id]?.displayAlias);
    attempt('Не удалось начать звонок', () =>
      startDirectCall({ id, name, avatarUri }, media, { conversationId }),
    );
  };
  return { error, attempt, callBack };
}

const MIN_RESULTS = 12;

/**
 * Loads older calls while a search has found too few. After a failure, it tries again when the device is back
 * online.
 */
function useLoadOlderCalls(isEnabled: boolean) {
  const nextCursor = useCallsStore((state) => state.nextCursor);
  // Runs before painting; otherwise the empty state would flash between two pages.
  useLayoutEffect(() => {
    if (!isEnabled || !nextCursor) return;
    const load = () => void useCallsStore.getState().loadMore();
    load();
    return onBackOnline(load);
  }, [isEnabled, nextCursor]);
}

interface CallListProps {
  query: string;
  onPress(call: LocalCallRecord): void;
  onLongPress(call: LocalCallRecord, pageY: number): void;
}

function CallList({ query, onPress, onLongPress }: CallListProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const calls = useVisibleCalls();
  const { isRefreshing, isLoadingMore, nextCursor, refresh, loadMore } = useCallsStore();
  const contactsById = useContactsStore((state) => state.contactsById);
  const entries = groupConsecutive(findCalls(calls, query, contactsById));
  useLoadOlderCalls(query.trim() !== '' && entries.length < MIN_RESULTS);
  if (entries.length === 0) {
    // Older calls that could not be loaded may match the search.
    const idleStatus = query.trim() && nextCursor ? 'error' : 'success';
    return (
      <ListNotice status={isLoadingMore ? 'loading' : idleStatus} style={styles.middle}>
        {calls.length > 0
          ? 'Ничего не нашли'
          : 'Здесь появятся ваши звонки. Нажмите кнопку внизу, чтобы позвонить кому-то из контактов.'}
      </ListNotice>
    );
  }
  return (
    <FlatList
      data={entries}
      keyExtractor={({ call }) => call.callId}
      {...SEARCHABLE_LIST_PROPS}
      contentContainerStyle={styles.list}
      refreshControl={
        <RefreshControl
          refreshing={isRefreshing}
          onRefresh={() => void refresh()}
          tintColor={colors.accent}
          colors={[colors.accent]}
        />
      }
      onEndReachedThreshold={0.4}
      onEndReached={() => void loadMore()}
      ListHeaderComponent={<SectionHeading text="Недавние" />}
      ListFooterComponent={nextCursor ? <NextPageSpinner isLoading={isLoadingMore} /> : undefined}
      renderItem={({ item }) => (
        <CallLogRow
          entry={item}
          alias={contactsById[item.call.peerUserId]?.displayAlias}
          onPress={onPress}
          onLongPress={onLongPress}
        />
      )}
    />
  );
}

function NewCallButton() {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <IconButton
      icon="phone-call"
      size={23}
      color={colors.onAccent}
      style={styles.newCall}
      label="Новый звонок"
      onPress={() => router.push('/calls/new')}
    />
  );
}

const BUTTON_SIZE = 56;
const BUTTON_GAP = 16;
const BUTTON_CLEARANCE = BUTTON_SIZE + 2 * BUTTON_GAP;

const useStyles = makeStyles((colors) => ({
  screen: { flex: 1, backgroundColor: colors.surface },
  middle: { margin: 'auto' },
  error: { paddingHorizontal: 16, paddingTop: 8 },
  calls: { flex: 1 },
  list: { paddingBottom: BUTTON_CLEARANCE },
  newCall: {
    position: 'absolute',
    right: BUTTON_GAP,
    bottom: BUTTON_GAP,
    width: BUTTON_SIZE,
    height: BUTTON_SIZE,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: BUTTON_SIZE / 2,
    backgroundColor: colors.accent,
    boxShadow: '0 4px 14px rgba(0,0,0,0.28)',
  },
}));
