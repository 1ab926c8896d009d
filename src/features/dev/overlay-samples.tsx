import { useState } from 'react';
import { Modal, Pressable, Text, View } from 'react-native';
import Animated from 'react-native-reanimated';
import { appAlert } from '@/store/alert-store';
import { useMediaToastStore } from '@/store/media-toast-store';
import { ActionMenu } from '@/ui/action-menu';
import { SheetModal } from '@/ui/bottom-sheet';
import { ConfirmDialog } from '@/ui/confirm-dialog';
import { DetailPopupFrame } from '@/ui/detail-popup-frame';
import { pressFill } from '@/ui/press-fill';
import { useSheetDismiss } from '@/ui/sheet-dismiss';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';

type Overlay = 'menu' | 'confirm' | 'sheet' | 'dragged' | 'popup' | null;

export function OverlaySamples() {
  const styles = useStyles();
  const [open, setOpen] = useState<Overlay>(null);
  const close = () => setOpen(null);
  return (
    <View style={styles.buttons}>
      <Opener label="Меню" onPress={() => setOpen('menu')} />
      <Opener label="Вопрос" onPress={() => setOpen('confirm')} />
      <Opener label="Лист" onPress={() => setOpen('sheet')} />
      <Opener label="Лист с ручкой" onPress={() => setOpen('dragged')} />
      <Opener label="Карточка" onPress={() => setOpen('popup')} />
      <Opener
        label="Уведомление"
        onPress={() => useMediaToastStore.getState().show('Сохранено в загрузки')}
      />
      <Opener
        label="Диалог приложения"
        onPress={() =>
          appAlert('Удалить чат?', 'Переписка исчезнет на всех устройствах.', [
            { text: 'Отмена', style: 'cancel' },
            { text: 'Удалить', style: 'destructive' },
          ])
        }
      />

      <Modal
        visible={open === 'menu' || open === 'confirm' || open === 'popup'}
        transparent
        onRequestClose={close}
      >
        {open === 'menu' ? (
          <ActionMenu
            title="Клуб наблюдателей"
            items={[
              { icon: 'bell-off', label: 'Выключить звук', onPress: close },
              { icon: 'archive', label: 'В архив', onPress: close },
              { icon: 'trash-2', label: 'Удалить чат', onPress: close, destructive: true },
            ]}
            footer="Удалённый чат нельзя вернуть"
            onClose={close}
          />
        ) : null}
        {open === 'confirm' ? (
          <ConfirmDialog
            title="Выйти из группы?"
            message="Вернуться можно будет только по приглашению."
            cancelLabel="Отмена"
            confirmLabel="Выйти"
            destructive
            dismissOnBackdrop
            onCancel={close}
            onConfirm={close}
          />
        ) : null}
        {open === 'popup' ? (
          <DetailPopupFrame title="О группе">
            <Opener label="Закрыть" onPress={close} />
          </DetailPopupFrame>
        ) : null}
      </Modal>

      <SheetModal visible={open === 'sheet'} onRequestClose={close}>
        <Pressable style={styles.outside} onPress={close} accessibilityLabel="Закрыть" />
        <View style={styles.sheet}>
          <Text style={styles.title}>Лист снизу</Text>
          <Opener label="Готово" onPress={close} />
        </View>
      </SheetModal>
      <DraggedSheet visible={open === 'dragged'} onClosed={close} />
    </View>
  );
}

function DraggedSheet({ visible, onClosed }: { visible: boolean; onClosed: () => void }) {
  const styles = useStyles();
  const { panHandlers, sheetStyle, backdropStyle, close } = useSheetDismiss(visible, onClosed);
  if (!visible) return null;
  return (
    <Modal transparent onRequestClose={close}>
      <Animated.View style={[styles.backdrop, backdropStyle]} />
      <Pressable style={styles.outside} onPress={close} accessibilityLabel="Закрыть" />
      <Animated.View style={[styles.sheet, sheetStyle]}>
        <View {...panHandlers} style={styles.handleArea}>
          <View style={styles.handle} />
        </View>
        <Text style={styles.title}>Потяните вниз</Text>
      </Animated.View>
    </Modal>
  );
}

function Opener({ label, onPress }: { label: string; onPress: () => void }) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <Pressable
      style={pressFill(styles.button, colors.fillSubtle)}
      onPress={onPress}
      accessibilityRole="button"
    >
      <Text style={styles.label}>{label}</Text>
    </Pressable>
  );
}

const useStyles = makeStyles((colors) => ({
  buttons: { flexDirection: 'row', flexWrap: 'wrap', gap: 10 },
  button: {
    paddingHorizontal: 14,
    paddingVertical: 10,
    borderRadius: 12,
    backgroundColor: colors.surfaceElevated,
  },
  label: { color: colors.accent, fontSize: 15, fontWeight: '600', textAlign: 'center' },
  outside: { flex: 1 },
  backdrop: {
    position: 'absolute',
    top: 0,
    right: 0,
    bottom: 0,
    left: 0,
    backgroundColor: colors.overlayScrim,
    pointerEvents: 'none',
  },
  sheet: {
    gap: 16,
    padding: 20,
    paddingBottom: 36,
    borderTopLeftRadius: 20,
    borderTopRightRadius: 20,
    backgroundColor: colors.surface,
  },
  handleArea: { alignItems: 'center', paddingVertical: 8, marginTop: -12 },
  handle: { width: 36, height: 4, borderRadius: 2, backgroundColor: colors.border },
  title: { color: colors.text, fontSize: 17, fontWeight: '600' },
}));
