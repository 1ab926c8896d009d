import { useState } from 'react';
import { Pressable, Text, View } from 'react-native';
import { appAlert } from '@/store/alert-store';
import { toast } from '@/store/toast';
import { ActionMenu } from '@/ui/action-menu';
import { Backdrop } from '@/ui/backdrop';
import { SheetModal } from '@/ui/bottom-sheet';
import { ConfirmDialog } from '@/ui/confirm-dialog';
import { DetailPopupFrame } from '@/ui/detail-popup-frame';
import { ModalCard } from '@/ui/modal-card';
import { ModalWindow } from '@/ui/modal-window';
import { pressFill } from '@/ui/press-fill';
import { Sheet } from '@/ui/sheet';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';

type Overlay = 'menu' | 'corner' | 'confirm' | 'sheet' | 'dragged' | 'popup' | 'card' | null;

export function OverlaySamples() {
  const styles = useStyles();
  const [open, setOpen] = useState<Overlay>(null);
  const close = () => setOpen(null);
  return (
    <View style={styles.buttons}>
      <OpenButton label="Меню" onPress={() => setOpen('menu')} />
      <OpenButton label="Меню в углу" onPress={() => setOpen('corner')} />
      <OpenButton label="Вопрос" onPress={() => setOpen('confirm')} />
      <OpenButton label="Лист" onPress={() => setOpen('sheet')} />
      <OpenButton label="Лист с ручкой" onPress={() => setOpen('dragged')} />
      <OpenButton label="Карточка" onPress={() => setOpen('popup')} />
      <OpenButton label="Окно" onPress={() => setOpen('card')} />
      <OpenButton label="Уведомление" onPress={() => toast('Сохранено в загрузки')} />
      <OpenButton
        label="Диалог приложения"
        onPress={() =>
          appAlert('Удалить чат?', 'Переписка исчезнет на всех устройствах.', [
            { text: 'Отмена', style: 'cancel' },
            { text: 'Удалить', style: 'destructive' },
          ])
        }
      />
      <OpenButton
        label="Диалог с выбором"
        onPress={() =>
          appAlert(
            'Удалить сообщение?',
            undefined,
            [
              { text: 'У меня', style: 'destructive' },
              { text: 'У всех', style: 'destructive' },
              { text: 'Отмена', style: 'cancel' },
            ],
            { cancelBelow: true, checkbox: { label: 'Больше не спрашивать' } },
          )
        }
      />

      <ModalWindow
        label="Образец"
        visible={open === 'menu' || open === 'corner' || open === 'confirm' || open === 'popup'}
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
        {open === 'corner' ? (
          <ActionMenu
            items={[{ icon: 'edit-2', label: 'Изменить', onPress: close }]}
            onClose={close}
            topOffset={69}
            rightOffset={12}
            transparentBackdrop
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
            <OpenButton label="Закрыть" onPress={close} />
          </DetailPopupFrame>
        ) : null}
      </ModalWindow>

      <SheetModal visible={open === 'sheet'} onRequestClose={close}>
        <Backdrop style={styles.outside} onPress={close} />
        <View style={styles.sheet}>
          <Text style={styles.title}>Лист снизу</Text>
          <OpenButton label="Готово" onPress={close} />
        </View>
      </SheetModal>
      {open === 'dragged' ? (
        <Sheet isFloating title="Потяните вниз" onClosed={close}>
          <Text style={styles.text}>Или нажмите рядом.</Text>
        </Sheet>
      ) : null}
      <ModalCard visible={open === 'card'} onRequestClose={close} onPressOutside={close}>
        <Text style={styles.title}>Окно посередине</Text>
        <OpenButton label="Готово" onPress={close} />
      </ModalCard>
    </View>
  );
}

function OpenButton({ label, onPress }: { label: string; onPress: () => void }) {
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
  sheet: {
    gap: 16,
    padding: 20,
    paddingBottom: 36,
    borderTopLeftRadius: 20,
    borderTopRightRadius: 20,
    backgroundColor: colors.surface,
  },
  title: { color: colors.text, fontSize: 17, fontWeight: '600' },
  text: { color: colors.textSecondary, fontSize: 15, textAlign: 'center' },
}));
