import { stripMarkup } from '@/messaging/markup';
import { formatCopyTimestamp } from '@/messaging/people';
import type { MessageRow } from '@/messaging/types';
import { setClipboard } from '@/platform/clipboard';
import { authorLabel } from '../bubble/reply-quote';
import type { ChatView } from '../contract';
import { stripQuoteRange } from '../sends/quote-range';
import { closeMessageMenu } from './open-menu';

export const copiedText = (row: MessageRow) => stripMarkup(stripQuoteRange(row.renderText ?? ''));

export async function copyText(view: ChatView, text: string): Promise<void> {
  if (!text) return;
  closeMessageMenu(view);
  await setClipboard(text).catch(() => {
    view.store.setState({ errorLine: 'Не удалось скопировать' });
  });
}

/** Several messages are copied as a record: when, who and what, in their order. */
export async function copySelection(view: ChatView, rows: MessageRow[]): Promise<void> {
  const { detail, people } = view.store.getState();
  const oldestFirst = [...rows].sort((a, b) => Number(BigInt(a.sequence ?? 0) - BigInt(b.sequence ?? 0)));
  const blocks = oldestFirst
    .filter(copiedText)
    .map(
      (row) =>
        `${formatCopyTimestamp(row.createdAt)} ${authorLabel(row, detail, people)}: ${copiedText(row)}`,
    );
  if (blocks.length === 0) return;
  await copyText(view, rows.length === 1 && rows[0] ? copiedText(rows[0]) : blocks.join('\n\n'));
  view.store.setState({ selectedIds: null });
}
