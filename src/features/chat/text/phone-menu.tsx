import Feather from '@expo/vector-icons/Feather';
import { BlurView } from 'expo-blur';
import type { ComponentProps, ComponentRef, RefObject } from 'react';
import { Modal, Pressable, StyleSheet, Text, useWindowDimensions, View } from 'react-native';
import { setClipboard } from '@/platform/clipboard';
import { openUrl } from '@/platform/links';
import {
  type PhoneMenuKind,
  type PhoneMenuTarget,
  phoneMenuBlurTarget,
  usePhoneMenuStore,
} from '@/store/phone-menu-store';
import { toast } from '@/store/toast';
import { hapticTap } from '@/ui/haptics';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import {
  addressOf,
  CARD_PADDING,
  CARD_WIDTH,
  CHIP_HEIGHT,
  ITEM_HEIGHT,
  layoutPhoneMenu,
  MARGIN,
} from './phone-menu-rules';

type IconName = ComponentProps<typeof Feather>['name'];

interface KindTexts {
  icon: IconName;
  open: string;
  copied: string;
  notOpened: string;
}

const TEXTS: Record<PhoneMenuKind, KindTexts> = {
  phone: {
    icon: 'phone',
    open: 'Позвонить',
    copied: 'Номер скопирован',
    notOpened: 'Не удалось начать звонок',
  },
  email: {
    icon: 'mail',
    open: 'Написать',
    copied: 'Адрес скопирован',
    notOpened: 'Не удалось открыть почту',
  },
  link: {
    icon: 'external-link',
    open: 'Открыть',
    copied: 'Ссылка скопирована',
    notOpened: 'Не удалось открыть ссылку',
  },
};

/** The menu of a number, an address or a link in a text, over every screen. */
export function PhoneContextMenuHost() {
  const menu = usePhoneMenuStore((state) => state.menu);
  return menu ? <OpenMenu menu={menu} /> : null;
}

function OpenMenu({ menu }: { menu: PhoneMenuTarget }) {
  const styles = useStyles();
  const { chipTop, cardLeft, cardTop } = layoutPhoneMenu(menu, useWindowDimensions());
  const blurTarget = phoneMenuBlurTarget() as RefObject<ComponentRef<typeof View> | null> | null;
  const { close } = usePhoneMenuStore.getState();
  const { icon, open } = TEXTS[menu.kind];
  return (
    <Modal
      transparent
      statusBarTranslucent
      navigationBarTranslucent
      animationType="fade"
      onRequestClose={close}
    >
      <Pressable
        style={StyleSheet.absoluteFill}
        accessibilityRole="button"
        accessibilityLabel="Закрыть меню"
        onPress={close}
      />
      {blurTarget ? (
        <BlurView
          style={styles.cover}
          blurTarget={blurTarget}
          blurMethod="dimezisBlurView"
          intensity={80}
          tint="dark"
        />
      ) : null}
      <View style={[styles.cover, { backgroundColor: `rgba(0,0,0,${blurTarget ? 0.35 : 0.6})` }]} />
      <View style={[styles.chip, { top: chipTop }]}>
        <Text style={styles.value} numberOfLines={1}>
          {menu.phone.trim()}
        </Text>
      </View>
      <View style={[styles.card, { left: cardLeft, top: cardTop }]} accessibilityRole="menu">
        <MenuRow icon="copy" label="Скопировать" onPress={() => void copy(menu)} />
        <MenuRow icon={icon} label={open} onPress={() => void follow(menu)} />
      </View>
    </Modal>
  );
}

function MenuRow({ icon, label, onPress }: { icon: IconName; label: string; onPress(): void }) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <Pressable
      accessibilityRole="menuitem"
      style={({ pressed }) => [styles.item, pressed && styles.pressed]}
      onPress={onPress}
    >
      <Feather name={icon} size={20} color={colors.text} />
      <Text style={styles.label}>{label}</Text>
    </Pressable>
  );
}

async function copy({ kind, phone }: PhoneMenuTarget) {
  usePhoneMenuStore.getState().close();
  try {
    await setClipboard(phone.trim());
    hapticTap();
    toast(TEXTS[kind].copied);
  } catch {
    toast('Не удалось скопировать');
  }
}

async function follow(menu: PhoneMenuTarget) {
  usePhoneMenuStore.getState().close();
  const address = addressOf(menu);
  const failed = () => toast(TEXTS[menu.kind].notOpened);
  if (address) await openUrl(address).catch(failed);
  else failed();
}

const useStyles = makeStyles((colors) => ({
  cover: { ...StyleSheet.absoluteFill, pointerEvents: 'none' },
  chip: {
    position: 'absolute',
    left: MARGIN,
    right: MARGIN,
    height: CHIP_HEIGHT,
    alignItems: 'flex-start',
    pointerEvents: 'none',
  },
  value: {
    maxWidth: '100%',
    paddingHorizontal: 10,
    borderRadius: 8,
    overflow: 'hidden',
    backgroundColor: colors.accent,
    color: '#FFFFFF',
    fontSize: 16,
    lineHeight: CHIP_HEIGHT,
    textDecorationLine: 'underline',
  },
  card: {
    position: 'absolute',
    width: CARD_WIDTH,
    paddingVertical: CARD_PADDING,
    borderRadius: 14,
    backgroundColor: colors.surfaceElevated,
  },
  item: { height: ITEM_HEIGHT, flexDirection: 'row', alignItems: 'center', gap: 14, paddingHorizontal: 16 },
  pressed: { backgroundColor: colors.surface },
  label: { color: colors.text, fontSize: 15, fontWeight: '500' },
}));
