import Feather from '@expo/vector-icons/Feather';
import { type ComponentRef, useEffect, useRef, useState } from 'react';
import { Modal, Pressable, Text, TextInput, useWindowDimensions, View } from 'react-native';
import type { BotThread } from '@/model/types/bots';
import { appAlert, askBefore } from '@/store/alert-store';
import type { GlyphName } from '@/ui/glyphs';
import { ModalCard } from '@/ui/modal-card';
import { pressFill } from '@/ui/press-fill';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import type { Point } from './press-place';
import type { BotThreads } from './use-bot-threads';

const MENU_WIDTH = 220;
const EDGE = 8;
const MOST_IN_TITLE = 64;

/** The menu and the dialogs that change a thread. Whoever uses it draws the element. */
export function useBotThreadActions(
  { rename, remove }: Pick<BotThreads, 'rename' | 'remove'>,
  selectedThreadId: string | null,
  select: (threadId: string | null) => void,
  afterDelete?: (threadId: string) => void,
) {
  const [menu, setMenu] = useState<{ thread: BotThread; at: Point } | null>(null);
  const [renamed, setRenamed] = useState<BotThread | null>(null);

  const removeNow = async ({ id }: BotThread) => {
    try {
      await remove(id);
    } catch {
      return appAlert('Не получилось удалить тему');
    }
    if (id === selectedThreadId) select(null);
    afterDelete?.(id);
  };
  const askToRemove = (thread: BotThread) => {
    const message = 'Все сообщения этой темы удалятся у вас и у бота.';
    askBefore(`Удалить тему «${thread.title}»?`, message, 'Удалить', () => removeNow(thread));
  };
  const close = () => setMenu(null);

  const element = (
    <>
      {menu ? (
        <ThreadMenu
          at={menu.at}
          onClose={close}
          onRename={() => {
            close();
            setRenamed(menu.thread);
          }}
          onRemove={() => {
            close();
            askToRemove(menu.thread);
          }}
        />
      ) : null}
      {renamed ? (
        <RenameDialog
          title={renamed.title}
          onSave={(title) => rename(renamed.id, title)}
          onClose={() => setRenamed(null)}
        />
      ) : null}
    </>
  );
  return { openActions: (thread: BotThread, at: Point) => setMenu({ thread, at }), element };
}

interface ThreadMenuProps {
  at: Point;
  onRename(): void;
  onRemove(): void;
  onClose(): void;
}

function ThreadMenu({ at, onRename, onRemove, onClose }: ThreadMenuProps) {
  const styles = useStyles();
  const { width } = useWindowDimensions();
  const left = Math.max(EDGE, Math.min(at.x, width - MENU_WIDTH - EDGE));
  return (
    <Modal
      transparent
      statusBarTranslucent
      navigationBarTranslucent
      animationType="fade"
      onRequestClose={onClose}
    >
      <Pressable style={styles.backdrop} accessibilityLabel="Закрыть меню" tabIndex={-1} onPress={onClose} />
      <View style={[styles.menu, { left, top: at.y }]} role="menu">
        <MenuRow icon="edit-2" label="Переименовать" onPress={onRename} />
        <View style={styles.divider} />
        <MenuRow icon="trash-2" label="Удалить" destructive onPress={onRemove} />
      </View>
    </Modal>
  );
}

interface MenuRowProps {
  icon: GlyphName;
  label: string;
  destructive?: boolean;
  onPress(): void;
}

function MenuRow({ icon, label, destructive, onPress }: MenuRowProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const color = destructive ? colors.danger : colors.text;
  return (
    <Pressable
      style={pressFill(styles.item, colors.fillSubtle)}
      accessibilityRole="menuitem"
      onPress={onPress}
    >
      <Feather name={icon} size={18} color={color} />
      <Text style={[styles.itemText, { color }]}>{label}</Text>
    </Pressable>
  );
}

interface RenameDialogProps {
  title: string;
  onSave(title: string): Promise<unknown>;
  onClose(): void;
}

function RenameDialog({ title, onSave, onClose }: RenameDialogProps) {
  const styles = useStyles();
  const { colors, scheme } = useTheme();
  const [text, setText] = useState(title);
  const [isSaving, setSaving] = useState(false);
  const wanted = text.trim();
  const isReady = wanted !== '' && !isSaving;
  const field = useRef<ComponentRef<typeof TextInput>>(null);
  // Until then the layers below take the focus back.
  const [isShown, setShown] = useState(false);
  useEffect(() => {
    if (isShown) field.current?.focus();
  }, [isShown]);

  const save = async () => {
    if (!isReady) return;
    setSaving(true);
    try {
      await onSave(wanted);
      onClose();
    } catch {
      appAlert('Не получилось', 'Попробуйте ещё раз'); // requests name their failure by a number only
    }
    setSaving(false);
  };
  return (
    <ModalCard style={styles.dialog} onRequestClose={onClose} onShow={() => setShown(true)}>
      <Text style={styles.title} accessibilityRole="header">
        Название темы
      </Text>
      <TextInput
        ref={field}
        style={styles.input}
        value={text}
        onChangeText={setText}
        placeholder="Например: «Покупки на неделю»"
        placeholderTextColor={colors.textSecondary}
        accessibilityLabel="Название темы"
        maxLength={MOST_IN_TITLE}
        returnKeyType="done"
        onSubmitEditing={() => void save()}
        keyboardAppearance={scheme}
        selectionColor={colors.accent}
      />
      <View style={styles.buttons}>
        <Pressable
          style={pressFill(styles.button, colors.fillSubtle)}
          accessibilityRole="button"
          onPress={onClose}
        >
          <Text style={styles.buttonText}>Отмена</Text>
        </Pressable>
        <Pressable
          style={pressFill([styles.button, !isReady && styles.disabled], colors.fillSubtle)}
          accessibilityRole="button"
          disabled={!isReady}
          onPress={() => void save()}
        >
          <Text style={styles.buttonText}>Сохранить</Text>
        </Pressable>
      </View>
    </ModalCard>
  );
}

const useStyles = makeStyles((colors) => ({
  backdrop: { position: 'absolute', top: 0, right: 0, bottom: 0, left: 0, cursor: 'auto' },
  menu: {
    position: 'absolute',
    width: MENU_WIDTH,
    overflow: 'hidden',
    borderRadius: 14,
    backgroundColor: colors.surfaceElevated,
    boxShadow: '0 10px 32px rgba(0,0,0,0.24)',
  },
  item: { flexDirection: 'row', alignItems: 'center', gap: 12, minHeight: 44, paddingHorizontal: 14 },
  itemText: { fontSize: 15, lineHeight: 20, fontWeight: '500' },
  divider: { height: 1, backgroundColor: colors.divider },
  dialog: { maxWidth: 420, gap: 14 },
  title: { color: colors.text, fontSize: 18, lineHeight: 24, fontWeight: '700' },
  input: {
    paddingHorizontal: 14,
    paddingVertical: 11,
    borderWidth: 1,
    borderColor: colors.border,
    borderRadius: 12,
    color: colors.text,
    fontSize: 16,
    outlineWidth: 0,
  },
  buttons: { flexDirection: 'row', justifyContent: 'flex-end', gap: 4 },
  button: { minHeight: 40, justifyContent: 'center', paddingHorizontal: 12, borderRadius: 10 },
  disabled: { opacity: 0.4 },
  buttonText: { color: colors.accent, fontSize: 15, lineHeight: 20, fontWeight: '600' },
}));
