import { StyleSheet, View } from 'react-native';
import { useAudioPlaybackStore } from '@/store/audio-playback-store';
import { lazyComponent } from '@/ui/lazy-component';

const AudioStrip = lazyComponent(() => import('./audio-strip').then((file) => file.AudioStrip));

const HEIGHT = 60;

const useHasSession = () => useAudioPlaybackStore((state) => state.session !== null);

/** Floats over its parent's content, so that nothing moves when playback starts. */
export function AudioOverlayStrip({ top }: { top: number }) {
  if (!useHasSession()) return null;
  return (
    <View style={[styles.strip, styles.overlay, { top }]}>
      <AudioStrip />
    </View>
  );
}

/** Returns the height covered by the floating strip. */
export const useAudioStripHeight = () => (useHasSession() ? HEIGHT : 0);

/** The strip as a row of the layout, instead of floating. */
export function AudioChatsStrip() {
  if (!useHasSession()) return null;
  return (
    <View style={styles.strip}>
      <AudioStrip />
    </View>
  );
}

const styles = StyleSheet.create({
  strip: { height: HEIGHT },
  overlay: { position: 'absolute', left: 0, right: 0, zIndex: 30 },
});
