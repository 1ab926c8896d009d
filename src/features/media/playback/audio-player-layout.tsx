import { type ReactNode, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { wakeAudioOutput } from '@/platform/audio-output';
import { useAudioPlaybackStore } from '@/store/audio-playback-store';
import { lazyComponent } from '@/ui/lazy-component';

const Host = lazyComponent(() => import('./audio-player-host').then((file) => file.AudioPlayerHost));
const PlaylistSheet = lazyComponent(() => import('./playlist-sheet').then((file) => file.AudioPlaylistSheet));

/** Loads the player in advance; otherwise playback would start late the first time. */
export function prepareAudioPlayer() {
  void Host.fetch();
  wakeAudioOutput();
}

/** Renders the app's only player next to the screens, which never re-render because of it. */
export function AudioPlayerLayout({ children }: { children: ReactNode }) {
  return (
    <View style={styles.fill}>
      <Player />
      <View style={styles.fill}>{children}</View>
      <Playlist />
    </View>
  );
}

/** Mounted when audio is first played, and from then on. */
function Player() {
  const hasSession = useAudioPlaybackStore((state) => state.session !== null);
  const [isMounted, setMounted] = useState(false);
  if (hasSession && !isMounted) setMounted(true);
  return isMounted ? <Host /> : null;
}

function Playlist() {
  const isOpen = useAudioPlaybackStore((state) => state.playlistOpen);
  return isOpen ? <PlaylistSheet /> : null;
}

const styles = StyleSheet.create({ fill: { flex: 1 } });
