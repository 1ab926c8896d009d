import { act, createElement } from 'react';
import { createRoot } from 'test-renderer';
import { expect, test, vi } from 'vitest';
import type { MessageRow } from '@/model/types/timeline';
import { justSentClientIds } from '@/store/message-store';
import { useArrivals } from './use-arrivals';

const handlers = { onSent: vi.fn(), onArrival: vi.fn() };
const Arrivals = ({ rows }: { rows: MessageRow[] }) =>
  void useArrivals(rows, /* isDetached */ false, handlers);

const message = (sequence: string | null, clientMessageId: string) =>
  ({ key: clientMessageId, sequence, clientMessageId, isOwn: sequence === null }) as MessageRow;

test('only a message written just now scrolls to the end, not a file that has long been uploading', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  const root = createRoot();
  const show = (...rows: MessageRow[]) => act(async () => root.render(createElement(Arrivals, { rows })));
  const [first, file, text] = [message('1', 'first'), message(null, 'file'), message(null, 'text')];
  await show(first);
  await show(file, first);
  expect(handlers.onSent).not.toHaveBeenCalled();
  justSentClientIds.add('text');
  await show(text, file, first);
  expect(handlers.onSent).toHaveBeenCalledOnce();
  expect(handlers.onArrival).not.toHaveBeenCalled();
});
