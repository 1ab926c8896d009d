import { StyleSheet, View } from 'react-native';
import { RemoteAudioSink } from '@/platform/remote-audio-sink';
import { useAppLockStore } from '@/store/app-lock-store';
import { useCallStore } from '@/store/call-store';
import { TopLayer } from '@/ui/top-layer';
import { CallFloatingWindow } from './call-floating-window';
import { CallMinimizedBar } from './call-minimized-bar';
import { CallOverlay } from './call-overlay';

/**
 * The call above every screen, from the first ring to its end. Its sound continues behind the app lock and
 * while minimised.
 */
export function LiveCallLayer() {
  const stream = useCallStore((state) => state.remoteStream);
  const isLocked = useAppLockStore((state) => state.locked);
  return (
    <>
      <RemoteAudioSink stream={stream} />
      <View style={styles.layer}>
        <CallOverlay />
        {isLocked ? null : (
          <TopLayer>
            <CallMinimizedBar />
            <CallFloatingWindow />
          </TopLayer>
        )}
      </View>
    </>
  );
}

const styles = StyleSheet.create({
  // A separate stacking context: the z-indexes inside count only here.
  layer: { ...StyleSheet.absoluteFill, zIndex: 0, pointerEvents: 'box-none' },
});
