import { type ComponentRef, useEffect, useRef, useState } from 'react';
import { Text, TextInput, View } from 'react-native';
import { AccountChangedError } from '@/core/current-account';
import type { BotThread } from '@/model/types/bots';
import { appAlert, confirmAction } from '@/store/alert-store';
import { ActionMenu } from '@/ui/action-menu';
import { Button } from '@/ui/button';
import { ModalCard } from '@/ui/modal-card';
import { ModalWindow } from '@/ui/modal-window';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import type { BotThreads } from './use-bot-threads';
import type { Point } from './use-measure-in-window';

const MENU_WIDTH = 220;
const MAX_TITLE_LENGTH = 64;

/** Provides the menu and dialogs for renaming or deleting a thread. The caller renders `element`. */
export function useBotThreadActions(
  { rename, remove }: Pick<BotThreads, 'rename' | 'remove'>,
  selectedThreadId: string | null,
  select: (threadId: string | null) => void,
  onDeleted?: (threadId: string) => void,
) {
  const [menu, setMenu] = useState<{ thread: BotThread; at: Point } | null>(null);
  const [threadToRename, setThreadToRename] = useState<BotThread | null>(null);

  const deleteThread = async ({ id }: BotThread) => {
    try {
      await remove(id);
    } catch (error) {
      if (error instanceof AccountChangedError) return;
      return appAlert('Не получилось удалить тему');
    }
    if (id === selectedThreadId) select(null);
    onDeleted?.(id);
  };
  const confirmDelete = (thread: BotThread) => {
    const message = 'Все сообщения этой темы удалятся у вас и у бота.';
    confirmAction(`Удалить тему «${thread.title}»?`, message, 'Удалить', () => deleteThread(thread));
  };
  const close = () => setMenu(null);

  const element = (
    <>
      {menu ? (
        <ModalWindow label={menu.thread.title} animationType="fade" onRequestClose={close}>
          <ActionMenu
            at={menu.at}
            width={MENU_WIDTH}
            transparentBackdrop
            onClose={close}
            items={[
              { icon: 'edit-2', label: 'Переименовать', onPress: () => setThreadToRename(menu.thread) },
              {
                icon: 'trash-2',
                label: 'Удалить',
                destructive: true,
                hasSeparator: true,
                onPress: () => confirmDelete(menu.thread),
              },
            ]}
          />
        </ModalWindow>
      ) : null}
      {threadToRename ? (
        <RenameDialog
          title={threadToRename.title}
          onSave={(title) => rename(threadToRename.id, title)}
          onClose={() => setThreadToRename(null)}
        />
      ) : null}
    </>
  );
  return { openActions: (thread: BotThread, at: Point) => setMenu({ thread, at }), element };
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
  const newTitle = text.trim();
  const isReady = newTitle !== '' && !isSaving;
  const field = useRef<ComponentRef<typeof TextInput>>(null);
  // Focuses the field only once the dialog is shown: until then, the layers below take the focus back.
  const [isShown, setShown] = useState(false);
  useEffect(() => {
    if (isShown) field.current?.focus();
  }, [isShown]);

  const save = async () => {
    if (!isReady) return;
    setSaving(true);
    try {
      await onSave(newTitle);
      onClose();
    } catch (error) {
      if (error instanceof AccountChangedError) return;
      appAlert('Не получилось', 'Попробуйте ещё раз'); // failed requests carry only a status code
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
        maxLength={MAX_TITLE_LENGTH}
        returnKeyType="done"
        onSubmitEditing={() => void save()}
        keyboardAppearance={scheme}
        selectionColor={colors.accent}
      />
      <View style={styles.buttons}>
        <Button variant="quiet" small label="Отмена" onPress={onClose} />
        <Button variant="quiet" small label="Сохранить" disabled={!isReady} onPress={() => void save()} />
      </View>
    </ModalCard>
  );
}

const useStyles = makeStyles((colors) => ({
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
}));
