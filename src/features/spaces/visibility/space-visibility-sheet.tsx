import { useState } from 'react';
import { Pressable, ScrollView, useWindowDimensions, View } from 'react-native';
import { KeyboardAvoidingView } from 'react-native-keyboard-controller';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import type { SpaceVisibilityOverview } from '@/api/space-visibility-api';
import type { Space, SpaceVisibilityChange } from '@/model/types/spaces';
import { SheetModal } from '@/ui/bottom-sheet';
import { makeStyles } from '@/ui/theme/make-styles';
import { ConfirmStep } from './confirm-step';
import { EditStep } from './edit-step';
import type { SpaceVisibilityDraft } from './use-space-visibility-draft';

export type SpaceVisibilityTarget = { kind: 'space'; spaceId: string } | { kind: 'device'; deviceId: string };

interface SpaceVisibilitySheetProps {
  /** Null closes the sheet. */
  target: SpaceVisibilityTarget | null;
  overview: SpaceVisibilityOverview;
  spaces: Space[];
  labelFor(space: Space): string;
  draft: SpaceVisibilityDraft;
  onClose(): void;
  onApplied(changes: SpaceVisibilityChange[]): void;
}

/** Chooses which devices show a space, or which spaces a device shows, and has the choice confirmed. */
export function SpaceVisibilitySheet(props: SpaceVisibilitySheetProps) {
  const { target, overview, spaces, labelFor, draft, onClose, onApplied } = props;
  const styles = useStyles();
  const { height } = useWindowDimensions();
  const { bottom } = useSafeAreaInsets();
  const [shown, setShown] = useState<SpaceVisibilityTarget | null>(null);
  const [isConfirming, setConfirming] = useState(false);
  const [codeWord, setCodeWord] = useState('');
  const [deviceId, setDeviceId] = useState<string>();

  // It goes on drawing the last target while it slides away.
  if (target && target !== shown) {
    const { devices } = overview;
    const current = devices.find(({ isCurrent }) => isCurrent) ?? devices[0];
    setShown(target);
    setConfirming(false);
    setCodeWord('');
    setDeviceId(target.kind === 'device' ? target.deviceId : current?.id);
  }

  const space = shown?.kind === 'space' ? spaces.find(({ id }) => id === shown.spaceId) : undefined;
  return (
    <SheetModal
      visible={target !== null}
      onRequestClose={() => (isConfirming ? setConfirming(false) : onClose())}
    >
      <KeyboardAvoidingView behavior="padding" style={styles.window}>
        <Pressable style={styles.outside} accessible={false} tabIndex={-1} onPress={onClose} />
        <View style={[styles.sheet, { maxHeight: height * 0.88 }]} accessibilityViewIsModal>
          <View style={styles.grabber} />
          <ScrollView
            contentContainerStyle={[styles.content, { paddingBottom: bottom + 16 }]}
            keyboardShouldPersistTaps="handled"
          >
            {isConfirming ? (
              <ConfirmStep
                overview={overview}
                spaces={spaces}
                labelFor={labelFor}
                draft={draft}
                codeWord={codeWord}
                onBack={() => setConfirming(false)}
                onApplied={onApplied}
                onClose={onClose}
              />
            ) : (
              <EditStep
                key={shown?.kind === 'space' ? shown.spaceId : shown?.deviceId}
                space={space}
                deviceId={deviceId}
                onChooseDevice={setDeviceId}
                overview={overview}
                spaces={spaces}
                labelFor={labelFor}
                draft={draft}
                codeWord={codeWord}
                onChangeCodeWord={setCodeWord}
                onSave={() => setConfirming(true)}
              />
            )}
          </ScrollView>
        </View>
      </KeyboardAvoidingView>
    </SheetModal>
  );
}

const useStyles = makeStyles((colors) => ({
  window: { flex: 1 },
  outside: { flex: 1 },
  sheet: {
    width: '100%',
    maxWidth: 520,
    alignSelf: 'center',
    flexShrink: 1,
    borderTopLeftRadius: 20,
    borderTopRightRadius: 20,
    backgroundColor: colors.surfaceElevated,
  },
  grabber: {
    width: 40,
    height: 4,
    alignSelf: 'center',
    marginTop: 8,
    borderRadius: 2,
    backgroundColor: colors.border,
  },
  content: { paddingHorizontal: 20, paddingTop: 14 },
}));
