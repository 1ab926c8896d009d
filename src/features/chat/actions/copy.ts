import { formatCopyTimestamp } from '@/model/times';
import type { ConversationDetail } from '@/model/types/chats';
import type { MessageRow } from '@/model/types/timeline';
import { setClipboard } from '@/platform/clipboard';
import { useAuthStore } from '@/store/auth-store';
import { openTranscriptText } from '@/store/transcription-store';
import type { ChatPeople, ChatView } from '../chat-view';
import { getAuthorLabel } from '../rows/reply-quote';
import { plainTextOf } from '../rows/row-text';
import { closeMessageMenu } from './open-menu';

/** Returns the text of a message, or else the expanded transcripts of its voice messages. */
export const getTextOrTranscript = (row: MessageRow): string =>
  plainTextOf(row) || openTranscriptText(row.attachments);

/** Returns false if there was nothing to copy, or copying failed. */
export async function copyText(view: ChatView, text: string): Promise<boolean> {
  if (!text) return false;
  closeMessageMenu(view);
  try {
    await setClipboard(text);
    return true;
  } catch {
    view.store.setState({ errorLine: 'Не удалось скопировать' });
    return false;
  }
}

/** Returns the author's username, or else the displayed name. */
function formatAuthor(row: MessageRow, detail: ConversationDetail | null, people: ChatPeople): string {
  const ownUser = useAuthStore.getState().user;
  const users = [ownUser, detail?.participant, ...(detail?.members ?? []).map(({ user }) => user)];
  const username = users.find((user) => user?.id === row.senderId)?.username;
  return username ? `@${username}` : getAuthorLabel(row, detail, people);
}

/** Formats several messages as a log with time, author and text, oldest first. */
function formatLog(view: ChatView, rows: MessageRow[]): string {
  const { detail, people } = view.store.getState();
  const oldestFirst = [...rows].sort((a, b) => Number(BigInt(a.sequence ?? 0) - BigInt(b.sequence ?? 0)));
  return oldestFirst
    .filter(plainTextOf)
    .map(
      (row) =>
        `${formatCopyTimestamp(row.createdAt)} ${formatAuthor(row, detail, people)}: ${plainTextOf(row)}`,
    )
    .join('\n\n');
}

export async function copySelection(view: ChatView, rows: MessageRow[]): Promise<void> {
  const [firstRow] = rows;
  const text = firstRow && rows.length === 1 ? getTextOrTranscript(firstRow) : formatLog(view, rows);
  if (await copyText(view, text)) view.store.setState({ selectedIds: null });
}
