import { BlurView } from 'expo-blur';
import type { ComponentRef, RefObject } from 'react';
import { StyleSheet, Text, useWindowDimensions, View } from 'react-native';
import { openAppLink } from '@/features/navigation/open-app-link';
import { setClipboard } from '@/platform/clipboard';
import { openUrl } from '@/platform/links';
import {
  type PhoneMenuKind,
  type PhoneMenuTarget,
  phoneMenuBlurTarget,
  usePhoneMenuStore,
} from '@/store/phone-menu-store';
import { toast } from '@/store/toast';
import { ActionMenuRow } from '@/ui/action-menu';
import type { GlyphName } from '@/ui/glyphs';
import { Layer } from '@/ui/layer';
import { ModalWindow } from '@/ui/modal-window';
import { makeStyles } from '@/ui/theme/make-styles';
import {
  CARD_PADDING,
  CARD_WIDTH,
  CHIP_HEIGHT,
  getUrlToOpen,
  ITEM_HEIGHT,
  layoutPhoneMenu,
  MARGIN,
} from './phone-menu-layout';

interface KindTexts {
  icon: GlyphName;
  open: string;
  copied: string;
  openError: string;
}

const TEXTS: Record<PhoneMenuKind, KindTexts> = {
  phone: {
    icon: 'phone',
    open: 'Позвонить',
    copied: 'Номер скопирован',
    openError: 'Не удалось начать звонок',
  },
  email: {
    icon: 'mail',
    open: 'Написать',
    copied: 'Адрес скопирован',
    openError: 'Не удалось открыть почту',
  },
  link: {
    icon: 'external-link',
    open: 'Открыть',
    copied: 'Ссылка скопирована',
    openError: 'Не удалось открыть ссылку',
  },
};

/** The context menu of a phone number, email address or link in a text, on top of every screen. */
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
    <ModalWindow label={menu.phone.trim()} animationType="fade" onRequestClose={close}>
      <Layer onLeave={close} backdropLabel="Закрыть меню" backdropOpacity={0}>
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
          <ActionMenuRow
            style={styles.item}
            icon="copy"
            label="Скопировать"
            onPress={() => void copy(menu)}
          />
          <ActionMenuRow style={styles.item} icon={icon} label={open} onPress={() => void openTarget(menu)} />
        </View>
      </Layer>
    </ModalWindow>
  );
}

async function copy({ kind, phone }: PhoneMenuTarget) {
  usePhoneMenuStore.getState().close();
  try {
    await setClipboard(phone.trim());
    toast(TEXTS[kind].copied);
  } catch {
    toast('Не удалось скопировать');
  }
}

async function openTarget(menu: PhoneMenuTarget) {
  usePhoneMenuStore.getState().close();
  if (menu.kind === 'link' && openAppLink(menu.openUrl ?? menu.phone)) return;
  const address = getUrlToOpen(menu);
  const showError = () => toast(TEXTS[menu.kind].openError);
  if (address) await openUrl(address).catch(showError);
  else showError();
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
    color: colors.onAccent,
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
  item: { height: ITEM_HEIGHT },
}));
