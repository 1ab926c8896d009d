import { type ComponentRef, useRef, useState } from 'react';
import { useWindowDimensions, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { ReactionMenuEmoji } from '@/features/emoji/reactions/menu-emoji';
import { ReactionEmojiPicker } from '@/features/emoji/reactions/reaction-picker';
import { useThemeStore } from '@/store/theme-store';
import { Backdrop } from '@/ui/backdrop';
import { ModalWindow } from '@/ui/modal-window';
import { SettingsSection } from '@/ui/settings-page';
import { SettingsRow } from '@/ui/settings-row';
import { makeStyles } from '@/ui/theme/make-styles';
import { SwitchRow } from '../switch-row';
import { type Box, getPopupPosition, POPUP_HEIGHT } from './popup-position';

/** Settings for the reaction sent by double-tapping a message. */
export function QuickReactionSection() {
  const { quickReactionEnabled, quickReactionEmoji, setSwitch, setQuickReactionEmoji } = useThemeStore();
  const row = useRef<ComponentRef<typeof View>>(null);
  const [anchor, setAnchor] = useState<Box | null>(null);
  const open = () =>
    row.current?.measureInWindow((x, y, width, height) => setAnchor({ x, y, width, height }));
  return (
    <>
      <SettingsSection label="Быстрая реакция">
        <SwitchRow
          icon="zap"
          title="Быстрая реакция"
          hint="Для реакции дважды нажмите на сообщение"
          value={quickReactionEnabled}
          onChange={(isOn) => setSwitch('quickReactionEnabled', isOn)}
        />
        {quickReactionEnabled ? (
          <View ref={row} collapsable={false}>
            <SettingsRow
              title="Выбранная реакция"
              right={<ReactionMenuEmoji emoji={quickReactionEmoji} size={28} textStyle={{ fontSize: 24 }} />}
              onPress={open}
            />
          </View>
        ) : null}
      </SettingsSection>
      <QuickReactionPopup
        anchor={anchor}
        onClose={() => setAnchor(null)}
        onSelect={(emoji) => {
          setQuickReactionEmoji(emoji);
          setAnchor(null);
        }}
      />
    </>
  );
}

interface QuickReactionPopupProps {
  /** Row next to which the popup opens; null while it is closed. */
  anchor: Box | null;
  onClose(): void;
  onSelect(emoji: string): void;
}

function QuickReactionPopup({ anchor, onClose, onSelect }: QuickReactionPopupProps) {
  const styles = useStyles();
  const window = useWindowDimensions();
  const insets = useSafeAreaInsets();
  if (!anchor) return null;
  return (
    <ModalWindow label="Быстрая реакция" animationType="fade" onRequestClose={onClose}>
      <Backdrop onPress={onClose} />
      <View style={[styles.panel, getPopupPosition(anchor, window, insets)]}>
        <ReactionEmojiPicker onSelect={onSelect} />
      </View>
    </ModalWindow>
  );
}

const useStyles = makeStyles((colors) => ({
  panel: {
    position: 'absolute',
    height: POPUP_HEIGHT,
    overflow: 'hidden',
    borderRadius: 16,
    backgroundColor: colors.surfaceElevated,
    boxShadow: '0 8px 28px rgba(0,0,0,0.3)',
  },
}));
