import Feather from '@expo/vector-icons/Feather';
import { useState } from 'react';
import { Pressable, Text, View } from 'react-native';
import { canPostInChannel } from '@/features/groups/channel-rights';
import { IconButton } from '@/ui/icon-button';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { goToMessage } from '../actions/go-to-message';
import { unpin, unpinAll } from '../actions/pin';
import { useChatState, useChatView } from '../chat-view';
import { PinnedSheet } from './pinned-sheet';
import { usePins } from './use-pins';

const MAX_BARS = 4;

/** The banner below the header. Each tap scrolls to the displayed message, then shows the next one. */
export function PinnedBanner() {
  const styles = useStyles();
  const { colors } = useTheme();
  const view = useChatView();
  const pins = usePins();
  const canUnpin = useChatState(
    ({ detail }) =>
      detail?.type === 'direct' || (detail?.type === 'group' && canPostInChannel(detail.myRole)),
  );
  const [cursor, setCursor] = useState(0);
  const [isListOpen, setListOpen] = useState(false);
  const activeIndex = cursor % Math.max(1, pins.length);
  const pin = pins[activeIndex];
  if (!pin) return null;

  return (
    <View style={styles.banner}>
      <Pressable
        accessibilityRole="button"
        style={styles.pin}
        onPress={() => {
          goToMessage(view, pin.messageId);
          setCursor((activeIndex + 1) % pins.length);
        }}
      >
        {pins.length > 1 ? (
          <Bars count={pins.length} activeIndex={activeIndex} />
        ) : (
          <Feather name="bookmark" size={18} color={colors.accent} />
        )}
        <View style={styles.texts}>
          <Text style={styles.label} numberOfLines={1}>
            {pins.length > 1
              ? `Закреплённое сообщение ${activeIndex + 1}/${pins.length}`
              : 'Закреплённое сообщение'}
          </Text>
          <Text style={styles.preview} numberOfLines={1}>
            {pin.preview}
          </Text>
        </View>
      </Pressable>
      {pins.length > 1 ? (
        <IconButton
          icon="list"
          color={colors.textSecondary}
          hitSlop={8}
          label="Все закреплённые сообщения"
          onPress={() => setListOpen(true)}
        />
      ) : null}
      {canUnpin ? (
        <IconButton
          icon="x"
          color={colors.textSecondary}
          hitSlop={8}
          label="Открепить"
          onPress={() => void unpin(view, pin.messageId)}
        />
      ) : null}
      <PinnedSheet
        visible={isListOpen}
        pins={pins}
        onClose={() => setListOpen(false)}
        onSelect={(messageId) => {
          setListOpen(false);
          goToMessage(view, messageId);
        }}
        onUnpin={canUnpin ? (messageId) => void unpin(view, messageId) : undefined}
        onUnpinAll={
          canUnpin
            ? async () => {
                if (!(await unpinAll(view))) return;
                setListOpen(false);
                setCursor(0);
              }
            : undefined
        }
      />
    </View>
  );
}

function Bars({ count, activeIndex }: { count: number; activeIndex: number }) {
  const styles = useStyles();
  const bars = Array.from({ length: Math.min(count, MAX_BARS) }, (_, index) => index);
  return (
    <View style={styles.bars} aria-hidden>
      {bars.map((bar) => (
        <View key={bar} style={[styles.bar, bar === activeIndex % MAX_BARS && styles.activeBar]} />
      ))}
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  banner: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 16,
    paddingRight: 16,
    borderBottomWidth: 1,
    borderBottomColor: colors.border,
    backgroundColor: colors.surface,
  },
  pin: {
    flex: 1,
    minWidth: 0,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
    paddingVertical: 7,
    paddingLeft: 16,
  },
  texts: { flex: 1, minWidth: 0 },
  label: { color: colors.accent, fontSize: 12, fontWeight: '600' },
  preview: { marginTop: 1, color: colors.text, fontSize: 14 },
  bars: { width: 3, height: 32, gap: 2 },
  bar: { flex: 1, borderRadius: 1.5, backgroundColor: colors.border },
  activeBar: { backgroundColor: colors.accent },
}));
