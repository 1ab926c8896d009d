import type Feather from '@expo/vector-icons/Feather';
import type { ComponentProps } from 'react';
import type { MessageRow } from '@/model/types/timeline';
import { canReply, canWrite } from '../actions/can-write';
import { copyText, getTextOrTranscript } from '../actions/copy';
import { confirmDelete } from '../actions/delete';
import { closeDiscussion, markCommentsRead, openDiscussion } from '../actions/discussion';
import { isInFeed, toggleInFeed } from '../actions/feed';
import { forwardMessage } from '../actions/forward';
import { canEditUnsent, getMessagePermissions } from '../actions/message-permissions';
import { cancelMessage, editUnsentMessage } from '../actions/pending';
import { isPinned, togglePin } from '../actions/pin';
import { handleStopPoll } from '../actions/poll';
import { beginEdit, beginReply } from '../actions/reply-edit';
import { reportMessage } from '../actions/report';
import { canCopyImage, copyMessageImage, saveFiles } from '../actions/save';
import { SAVE_DESTINATIONS } from '../actions/save-destinations';
import { enterSelection } from '../actions/select';
import type { ChatView } from '../chat-view';

export interface MenuItem {
  icon: ComponentProps<typeof Feather>['name'];
  label: string;
  destructive?: boolean;
  onPress(): void;
}

/** Opens the list of readers beside the items. The card that displays the list sets `onPress`. */
export const READERS_ITEM: MenuItem = { icon: 'eye', label: 'Кто прочитал', onPress: () => {} };

interface MenuContext {
  selectedText: string | null;
  hasReaders: boolean;
}

/** Returns the actions for a message, in the order of the menu. */
export function getMenuItems(
  view: ChatView,
  row: MessageRow,
  { selectedText, hasReaders }: MenuContext,
): MenuItem[] {
  if (!row.messageId) return getUnsentItems(view, row);
  const { detail } = view.store.getState();
  const can = getMessagePermissions(row, detail);
  const text = selectedText ?? getTextOrTranscript(row);
  const items: (MenuItem | false)[] = [
    canReply(view, row) && {
      icon: 'corner-up-left',
      label: selectedText ? 'Ответить с цитатой' : 'Ответить',
      onPress: () => beginReply(view, row, selectedText),
    },
    can.forward && {
      icon: 'corner-up-right',
      label: 'Переслать',
      onPress: () => forwardMessage(view, row),
    },
    { icon: 'check-square', label: 'Выбрать', onPress: () => enterSelection(view, row) },
    ...getSaveItems(view, row),
    canCopyImage(row) && {
      icon: 'copy',
      label: 'Копировать картинку',
      onPress: () => void copyMessageImage(view, row),
    },
    can.stopPoll && {
      icon: 'slash',
      label: 'Остановить опрос',
      onPress: () => handleStopPoll(view, row),
    },
    text !== '' &&
      can.copy &&
      createCopyItem(view, text, selectedText ? 'Копировать выделенное' : 'Копировать'),
    can.pin && {
      icon: 'bookmark',
      label: isPinned(view, row) ? 'Открепить' : 'Закрепить',
      onPress: () => void togglePin(view, row),
    },
    can.addToFeed && {
      icon: 'rss',
      label: isInFeed(row) ? 'Убрать из ленты' : 'В ленту',
      onPress: () => void toggleInFeed(view, row),
    },
    hasReaders && READERS_ITEM,
    can.edit && canWrite(view) && { icon: 'edit-2', label: 'Изменить', onPress: () => beginEdit(view, row) },
    can.closeComments && {
      icon: 'message-circle',
      label: 'Закрыть комментарии',
      destructive: true,
      onPress: () => closeDiscussion(view, row),
    },
    can.openComments &&
      !can.closeComments && {
        icon: 'message-circle',
        label: 'Открыть комментарии',
        onPress: () => void openDiscussion(view, row),
      },
    Boolean(row.discussionUnreadCount) && {
      icon: 'check-circle',
      label: 'Отметить прочитанным',
      onPress: () => markCommentsRead(view, row),
    },
    can.report && { icon: 'alert-circle', label: 'Пожаловаться', onPress: () => reportMessage(view, row) },
    can.delete && {
      icon: 'trash-2',
      label: 'Удалить',
      destructive: true,
      onPress: () => confirmDelete(view, row),
    },
  ];
  return items.filter((item) => item !== false);
}

const createCopyItem = (view: ChatView, text: string, label = 'Копировать'): MenuItem => ({
  icon: 'copy',
  label,
  onPress: () => void copyText(view, text),
});

/** Returns an item for each destination that accepts some of the message's files. */
const getSaveItems = (view: ChatView, { attachments }: MessageRow): MenuItem[] =>
  SAVE_DESTINATIONS.flatMap((destination) => {
    const files = attachments.filter(destination.accepts);
    return files.length > 0
      ? {
          icon: 'download',
          label: destination.label,
          onPress: () => void saveFiles(view, destination, files),
        }
      : [];
  });

/** For a message that is being sent, or has failed. */
function getUnsentItems(view: ChatView, row: MessageRow): MenuItem[] {
  const hasFailed = row.sendStatus === 'failed';
  const cancel: MenuItem = {
    icon: hasFailed ? 'trash-2' : 'x-circle',
    label: hasFailed ? 'Удалить' : 'Отменить',
    destructive: true,
    onPress: () => void cancelMessage(view, row),
  };
  if (!canEditUnsent(row)) return [cancel];
  // Users who can no longer write here have no composer for their text to return to.
  if (hasFailed && !canWrite(view)) {
    const text = getTextOrTranscript(row);
    return text ? [createCopyItem(view, text), cancel] : [cancel];
  }
  return [{ icon: 'edit-2', label: 'Изменить', onPress: () => void editUnsentMessage(view, row) }, cancel];
}
