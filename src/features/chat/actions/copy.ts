import { formatCopyTimestamp } from '@/model/people';
import type { ConversationDetail } from '@/model/types/chats';
import type { MessageRow } from '@/model/types/timeline';
import { setClipboard } from '@/platform/clipboard';
import { useAuthStore } from '@/store/auth-store';
import type { ChatPeople, ChatView } from '../contract';
import { authorLabel } from '../text/reply-quote';
import { plainTextOf } from '../text/row-text';
import { closeMessageMenu } from './open-menu';

export async function copyText(view: ChatView, text: string): Promise<void> {
  if (!text) return;
  closeMessageMenu(view);
  await setClipboard(text).catch(() => {
    view.store.setState({ errorLine: 'Не удалось скопировать' });
  });
}

/** By the name that finds a person, else by the one he is shown with. */
function copiedAuthor(row: MessageRow, detail: ConversationDetail | null, people: ChatPeople): string {
  const own = useAuthStore.getState().user;
  const users = [own, detail?.participant, ...(detail?.members ?? []).map(({ user }) => user)];
  const username = users.find((user) => user?.id === row.senderId)?.username;
  return username ? `@${username}` : authorLabel(row, detail, people);
}

/** Several messages are copied as a record: when, who and what, in their order. */
export async function copySelection(view: ChatView, rows: MessageRow[]): Promise<void> {
  const { detail, people } = view.store.getState();
  const oldestFirst = [...rows].sort((a, b) => Number(BigInt(a.sequence ?? 0) - BigInt(b.sequence ?? 0)));
  const blocks = oldestFirst
    .filter(plainTextOf)
    .map(
      (row) =>
        `${formatCopyTimestamp(row.createdAt)} ${copiedAuthor(row, detail, people)}: ${plainTextOf(row)}`,
    );
  if (blocks.length === 0) return;
  await copyText(view, rows.length === 1 && rows[0] ? plainTextOf(rows[0]) : blocks.join('\n\n'));
  view.store.setState({ selectedIds: null });
}
