import { useRef } from 'react';
import { Pressable, ScrollView, type ScrollViewInstance, StyleSheet, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { getAvatarColor } from '@/model/people';
import { type MiniAppEntry, useMiniAppStore } from '@/store/mini-app-store';
import { Avatar } from '@/ui/avatar';
import { useBackPress } from '@/ui/back-press';
import { Backdrop } from '@/ui/backdrop';
import { IconButton } from '@/ui/icon-button';
import { pressFade } from '@/ui/press-fill';
import { useTheme } from '@/ui/theme/use-theme';
import { getMiniAppColors } from './colors';

const MARGIN = 24;

/** The open mini apps as cards, the most recent one nearest to the bar. */
export function MiniAppSwitcher({ onClose }: { onClose(): void }) {
  const { top, bottom } = useSafeAreaInsets();
  const entries = useMiniAppStore((state) => state.entries);
  const list = useRef<ScrollViewInstance>(null);
  useBackPress(true, onClose);
  return (
    <View style={styles.layer} role="dialog" aria-label="Вкладки" aria-modal>
      <ScrollView
        ref={list}
        contentContainerStyle={[styles.list, { paddingTop: top + MARGIN, paddingBottom: bottom + MARGIN }]}
        onContentSizeChange={() => list.current?.scrollToEnd({ animated: false })}
      >
        <Backdrop label="Закрыть список" onPress={onClose} />
        <Pressable
          style={pressFade(styles.closeAll)}
          onPress={() => useMiniAppStore.getState().closeAll()}
          accessibilityRole="button"
        >
          <Text style={styles.closeAllText}>Закрыть все вкладки</Text>
        </Pressable>
        {entries.map((entry) => (
          <Card key={entry.session.sessionId} entry={entry} onOpen={onClose} />
        ))}
      </ScrollView>
    </View>
  );
}

function Card({ entry, onOpen }: { entry: MiniAppEntry; onOpen(): void }) {
  const colors = getMiniAppColors(entry, useTheme());
  const { sessionId, botUserId, botName, botAvatarUri } = entry.session;
  const open = () => {
    onOpen();
    useMiniAppStore.getState().activate(sessionId);
  };
  return (
    <View style={styles.card}>
      <Pressable
        style={({ pressed }) => [styles.cardArea, pressed && styles.pressed]}
        onPress={open}
        accessibilityRole="button"
        accessibilityLabel={`Открыть ${botName}`}
      >
        <View style={[styles.cardHeader, { backgroundColor: colors.header }]}>
          <Text style={[styles.name, { color: colors.title }]} numberOfLines={1}>
            {botName}
          </Text>
        </View>
        <View style={[styles.cardBody, { backgroundColor: colors.page }]}>
          <Avatar size={56} name={botName} color={getAvatarColor(botUserId)} uri={botAvatarUri} />
        </View>
      </Pressable>
      <IconButton
        icon="x"
        size={22}
        color={colors.title}
        style={styles.cardClose}
        hitSlop={10}
        onPress={() => useMiniAppStore.getState().close(sessionId)}
        label={`Закрыть ${botName}`}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  // Above the mini apps, which are rendered after the bar.
  layer: { ...StyleSheet.absoluteFill, zIndex: 1, backgroundColor: 'rgba(0,0,0,0.75)' },
  list: { flexGrow: 1, justifyContent: 'flex-end', gap: 16, paddingHorizontal: MARGIN },
  closeAll: {
    alignSelf: 'center',
    justifyContent: 'center',
    minHeight: 40,
    paddingHorizontal: 18,
    borderRadius: 20,
    backgroundColor: 'rgba(255,255,255,0.16)',
  },
  closeAllText: { color: '#FFFFFF', fontSize: 15, lineHeight: 20, fontWeight: '600' },
  card: { width: '100%', maxWidth: 640, height: 168, alignSelf: 'center' },
  cardArea: { flex: 1, overflow: 'hidden', borderRadius: 16 },
  pressed: { opacity: 0.85 },
  cardHeader: { height: 52, justifyContent: 'center', paddingRight: 16, paddingLeft: 52 },
  name: { fontSize: 17, lineHeight: 22, fontWeight: '600' },
  cardBody: { flex: 1, alignItems: 'center', justifyContent: 'center' },
  cardClose: { position: 'absolute', top: 15, left: 16, width: 22, height: 22 },
});
