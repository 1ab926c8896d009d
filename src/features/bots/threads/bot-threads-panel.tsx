import Feather from '@expo/vector-icons/Feather';
import { type ReactNode, useState } from 'react';
import { FlatList, Pressable, Text, useWindowDimensions, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { TopicIcon } from '@/features/groups/topics/topic-icon';
import type { ByThread } from '@/features/groups/topics/topic-order';
import { formatClockTime } from '@/model/times';
import { contextMenuProps } from '@/ui/context-menu-props';
import { CountBadge } from '@/ui/count-badge';
import { IconButton } from '@/ui/icon-button';
import { ListNotice } from '@/ui/list-notice';
import { ListSearchField, SEARCHABLE_LIST_PROPS } from '@/ui/list-search-field';
import { ModalWindow } from '@/ui/modal-window';
import { pressFade, pressFill } from '@/ui/press-fill';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { getPanelRows, type LastMessage, type PanelRow } from './panel-rows';
import type { ThreadViewProps } from './thread-view-props';
import { useMeasureInWindow } from './use-measure-in-window';

const MAX_WIDTH = 380;
/** Offset from the left and bottom edges of the row. */
const MENU_INSET = { x: 16, y: 8 };

interface BotThreadsPanelProps extends ThreadViewProps {
  visible: boolean;
  onClose(): void;
  botName: string;
  onNewTopic?(): void;
  lastMessages: ByThread<LastMessage>;
  /** Searchable texts by thread, newest first. */
  threadTexts: ByThread<readonly string[]>;
  onOpenMenu?(): void;
  /** Rendered above the panel. */
  overlay: ReactNode;
}

/** Panel with a bot's threads and their last messages, at the right edge of the window. */
export function BotThreadsPanel(props: BotThreadsPanelProps) {
  const { visible, onClose, onNewTopic, unread, selectedThreadId, overlay } = props;
  const styles = useStyles();
  const { colors } = useTheme();
  const { width } = useWindowDimensions();
  const { top, bottom } = useSafeAreaInsets();
  const [search, setSearch] = useState('');
  const totalUnread = Object.values(unread).reduce((sum, count) => sum + count, 0);
  const closeAndRun = (action: () => void) => () => {
    onClose();
    action();
  };
  return (
    <ModalWindow label={null} animationType="fade" visible={visible} onRequestClose={onClose}>
      <Pressable style={styles.backdrop} accessible={false} tabIndex={-1} onPress={onClose} />
      <View
        style={[
          styles.panel,
          { width: Math.min(MAX_WIDTH, 0.86 * width), paddingTop: top + 8, paddingBottom: bottom },
        ]}
      >
        <PanelHeader {...props} />
        <ListSearchField
          value={search}
          onChangeText={setSearch}
          placeholder="Поиск по темам и сообщениям"
          onClear={() => setSearch('')}
        />
        <FlatList
          style={styles.list}
          contentContainerStyle={styles.rows}
          {...SEARCHABLE_LIST_PROPS}
          data={getPanelRows(props.threads, props.lastMessages, props.threadTexts, search)}
          keyExtractor={({ thread }) => thread?.id ?? ''}
          ListEmptyComponent={<ListNotice>Ничего не нашли</ListNotice>}
          renderItem={({ item }) => (
            <ThreadRow
              row={item}
              unread={item.thread ? (unread[item.thread.id] ?? 0) : totalUnread}
              isSelected={selectedThreadId === (item.thread?.id ?? null)}
              onPress={closeAndRun(() => props.onSelect(item.thread?.id ?? null))}
              onThreadLongPress={props.onThreadLongPress}
            />
          )}
        />
        {onNewTopic ? (
          <Pressable
            style={pressFade([styles.create, { bottom: bottom + 20 }])}
            accessibilityRole="button"
            onPress={closeAndRun(onNewTopic)}
          >
            <Feather name="edit-2" size={16} color={colors.onAccent} />
            <Text style={styles.createText}>Новая тема</Text>
          </Pressable>
        ) : null}
      </View>
      {overlay}
    </ModalWindow>
  );
}

function PanelHeader({ botName, onOpenMenu, onClose }: BotThreadsPanelProps) {
  const styles = useStyles();
  const openMenu = () => {
    onClose();
    onOpenMenu?.();
  };
  return (
    <View style={styles.header}>
      <View style={styles.texts}>
        <Text style={styles.name} numberOfLines={1} accessibilityRole="header">
          {botName}
        </Text>
        <Text style={styles.preview}>Темы</Text>
      </View>
      {onOpenMenu ? (
        <IconButton icon="more-vertical" size={22} hitSlop={10} label="Меню" onPress={openMenu} />
      ) : null}
      <IconButton icon="x" size={22} hitSlop={10} label="Закрыть" onPress={onClose} />
    </View>
  );
}

interface ThreadRowProps extends Pick<ThreadViewProps, 'onThreadLongPress'> {
  row: PanelRow;
  unread: number;
  isSelected: boolean;
  onPress(): void;
}

function ThreadRow({ row, unread, isSelected, onPress, onThreadLongPress }: ThreadRowProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const { ref, measure } = useMeasureInWindow();
  const { thread, lastMessage, snippet } = row;
  const openMenu = thread
    ? () =>
        measure(({ x, y, height }) =>
          onThreadLongPress(thread, { x: x + MENU_INSET.x, y: y + height - MENU_INSET.y }),
        )
    : undefined;
  return (
    <View ref={ref} collapsable={false} style={styles.rowContainer}>
      <Pressable
        style={pressFill([styles.row, isSelected && styles.chosen], colors.fillSubtle)}
        accessibilityRole="button"
        onPress={onPress}
        {...contextMenuProps(openMenu)}
      >
        {thread ? (
          <TopicIcon topic={thread} size={26} />
        ) : (
          <Feather name="message-square" size={26} color={colors.accent} />
        )}
        <View style={styles.texts}>
          <View style={styles.line}>
            <Text style={styles.title} numberOfLines={1}>
              {thread?.title ?? 'Все сообщения'}
            </Text>
            {lastMessage ? (
              <Text style={styles.time}>{formatClockTime(new Date(lastMessage.at).toISOString())}</Text>
            ) : null}
          </View>
          <View style={styles.line}>
            <Text style={[styles.preview, styles.grows]} numberOfLines={1}>
              {snippet ?? lastMessage?.text ?? 'Нет сообщений'}
            </Text>
            {unread > 0 ? <CountBadge count={unread} /> : null}
          </View>
        </View>
      </Pressable>
      {openMenu ? (
        <IconButton
          icon="more-horizontal"
          size={18}
          color={colors.textSecondary}
          hitSlop={8}
          style={styles.more}
          label="Действия с темой"
          onPress={openMenu}
        />
      ) : null}
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  backdrop: {
    position: 'absolute',
    top: 0,
    right: 0,
    bottom: 0,
    left: 0,
    backgroundColor: 'rgba(0,0,0,0.45)',
    cursor: 'auto',
  },
  panel: { position: 'absolute', top: 0, right: 0, bottom: 0, backgroundColor: colors.surface },
  header: { flexDirection: 'row', alignItems: 'center', gap: 16, paddingHorizontal: 16, paddingVertical: 6 },
  name: { color: colors.text, fontSize: 18, lineHeight: 24, fontWeight: '700' },
  list: { flex: 1, marginTop: 8 },
  /** Lets the last thread scroll clear of the button. */
  rows: { paddingBottom: 84 },
  rowContainer: { flexDirection: 'row', alignItems: 'center' },
  row: {
    flex: 1,
    minWidth: 0,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    paddingLeft: 16,
    paddingRight: 48,
    paddingVertical: 10,
  },
  chosen: { backgroundColor: colors.fillSubtle },
  texts: { flex: 1, minWidth: 0 },
  line: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  title: { flex: 1, color: colors.text, fontSize: 15, lineHeight: 20, fontWeight: '600' },
  time: { color: colors.textSecondary, fontSize: 12, lineHeight: 16 },
  preview: { color: colors.textSecondary, fontSize: 13, lineHeight: 18 },
  grows: { flex: 1 },
  more: { position: 'absolute', right: 16 },
  create: {
    position: 'absolute',
    alignSelf: 'center',
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    height: 46,
    paddingHorizontal: 20,
    borderRadius: 23,
    backgroundColor: colors.accent,
    boxShadow: '0 4px 14px rgba(0,0,0,0.3)',
  },
  createText: { color: colors.onAccent, fontSize: 15, fontWeight: '600' },
}));
