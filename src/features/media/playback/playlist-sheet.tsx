import Feather from '@expo/vector-icons/Feather';
import { useEffect, useState } from 'react';
import { FlatList, StyleSheet, Text, useWindowDimensions, View } from 'react-native';
import Animated, { Easing, useAnimatedStyle, useSharedValue, withTiming } from 'react-native-reanimated';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { scheduleOnRN } from 'react-native-worklets';
import { useAudioPlaybackStore } from '@/store/audio-playback-store';
import { Backdrop } from '@/ui/backdrop';
import { ListNotice } from '@/ui/list-notice';
import { ModalWindow } from '@/ui/modal-window';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { useWideLayout } from '@/ui/wide-layout';
import { Control } from './player-controls';
import { PlayerPanel } from './player-panel';
import { PlaylistRow } from './playlist-row';
import { PlaylistSelectionHeader } from './playlist-selection';

const close = () => useAudioPlaybackStore.getState().setPlaylistOpen(false);

/** The music of a chat, or of a person. The parent renders it while the playlist is open. */
export function AudioPlaylistSheet() {
  const styles = useStyles();
  const isWide = useWideLayout();
  const { height } = useWindowDimensions();
  const { bottom } = useSafeAreaInsets();
  const [selected, setSelected] = useState<ReadonlySet<string>>(new Set());
  const { dimStyle, sheetStyle, slideOut } = useSheetAnimation(isWide, height);
  const playlist = useAudioPlaybackStore((state) => state.playlist);

  const toggle = (attachmentId: string) => {
    const newSelection = new Set(selected);
    if (selected.has(attachmentId)) newSelection.delete(attachmentId);
    else newSelection.add(attachmentId);
    setSelected(newSelection);
  };
  const size = isWide
    ? { maxHeight: Math.max(240, height - 120) }
    : { maxHeight: height * 0.7, paddingBottom: bottom + 8 };
  return (
    <ModalWindow label={null} onRequestClose={slideOut}>
      <Animated.View style={[styles.dim, dimStyle]} />
      <View style={[styles.container, isWide && styles.wideContainer]}>
        <Backdrop onPress={slideOut} />
        <Animated.View style={[styles.sheet, isWide ? styles.card : styles.bottom, size, sheetStyle]}>
          {selected.size > 0 ? (
            <PlaylistSelectionHeader
              selected={selected}
              onClear={() => setSelected(new Set())}
              onLeave={close}
            />
          ) : (
            <Header onClose={slideOut} />
          )}
          <FlatList
            style={styles.list}
            data={playlist}
            keyExtractor={(track) => track.attachmentId}
            ListEmptyComponent={<ListNotice>В этом чате пока нет музыки</ListNotice>}
            renderItem={({ item }) => (
              <PlaylistRow
                track={item}
                isSelected={selected.has(item.attachmentId)}
                isSelecting={selected.size > 0}
                onToggle={() => toggle(item.attachmentId)}
              />
            )}
          />
          <PlayerPanel />
        </Animated.View>
      </View>
    </ModalWindow>
  );
}

function Header({ onClose }: { onClose(): void }) {
  const styles = useStyles();
  const { colors } = useTheme();
  const title = useAudioPlaybackStore((state) => state.playlistTitle);
  return (
    <View style={styles.header}>
      <Text style={styles.title} numberOfLines={1} accessibilityRole="header">
        {title ? `Музыка из чата · ${title}` : 'Музыка из чата'}
      </Text>
      <Control label="Закрыть" onPress={onClose}>
        <Feather name="x" size={22} color={colors.textSecondary} />
      </Control>
    </View>
  );
}

/** Fades a card in, or slides a sheet up from below the window. */
function useSheetAnimation(wide: boolean, windowHeight: number) {
  const progress = useSharedValue(0);
  useEffect(() => {
    progress.set(withTiming(1, { duration: 220, easing: Easing.out(Easing.cubic) }));
  }, [progress]);
  const slideOut = () => {
    const onFinish = (finished?: boolean) => {
      'worklet';
      if (finished) scheduleOnRN(close);
    };
    progress.set(withTiming(0, { duration: 180, easing: Easing.in(Easing.cubic) }, onFinish));
  };
  const dimStyle = useAnimatedStyle(() => ({ opacity: progress.get() }));
  const sheetStyle = useAnimatedStyle(() =>
    wide
      ? { opacity: progress.get(), transform: [{ translateY: 0 }] }
      : { opacity: 1, transform: [{ translateY: windowHeight * (1 - progress.get()) }] },
  );
  return { dimStyle, sheetStyle, slideOut };
}

const useStyles = makeStyles((colors) => ({
  dim: { ...StyleSheet.absoluteFill, backgroundColor: 'rgba(0,0,0,0.45)', pointerEvents: 'none' },
  container: { flex: 1, justifyContent: 'flex-end' },
  wideContainer: { alignItems: 'center', justifyContent: 'center' },
  sheet: { overflow: 'hidden', backgroundColor: colors.surface },
  card: { width: 440, borderRadius: 18 },
  bottom: { borderTopLeftRadius: 18, borderTopRightRadius: 18 },
  header: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    height: 52,
    paddingLeft: 16,
    paddingRight: 10,
  },
  title: { flex: 1, minWidth: 0, color: colors.text, fontSize: 16, fontWeight: '700' },
  list: { flexGrow: 0, flexShrink: 1 },
}));
