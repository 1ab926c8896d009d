import { beforeEach, expect, test, vi } from 'vitest';
import { stripMarkup } from '@/model/markup';
import { cachePath, documentPath } from '@/platform/files';
import { createShareIntent } from '@/platform/share-intent';
import type { SharedMediaItem, ShareIntentModule } from '@/platform/share-intent-types';
import { consumePendingShare, setShareOpener, stashPendingShare } from './pending-share';
import { createSharedMessages } from './shared-messages';

vi.mock('@/features/media/picking/prepare', () => ({ prepareForSend: async (files: unknown[]) => files }));

const file = (uri: string, fields: Partial<SharedMediaItem> = {}): SharedMediaItem => ({
  uri,
  mimeType: 'image/png',
  name: 'a.png',
  ...fields,
});

beforeEach(() => void consumePendingShare());

test("a share cannot point to the app's own files or to web addresses", async () => {
  const shared = ['content://photos/1', 'content://10@photos/1', cachePath('shared/a.png')].map((uri) =>
    file(uri),
  );
  const forged = [
    documentPath('kestrup.db'),
    cachePath('../files/kestrup.db'),
    cachePath('%2e%2e/files/kestrup.db'),
    'content://app.kestrup.SharingFileProvider/expo_files/kestrup.db',
    'content://0@app.kestrup.SharingFileProvider/expo_files/kestrup.db',
    'content://app%2Ekestrup.SharingFileProvider/expo_files/kestrup.db',
    'https://example.com/a.png',
  ].map((uri) => file(uri));
  const module = { getInitialSharedMedia: async () => [...forged, ...shared] } as ShareIntentModule;
  expect(await createShareIntent(module).consumeInitialSharedMedia()).toEqual(shared);
});

test('without the native module, or when the system refuses, sharing does nothing and does not fail', async () => {
  const refuse = () => {
    throw new Error('refused');
  };
  const refusingModule = {
    setShareTargets: refuse,
    consumeShareTarget: refuse,
  } as unknown as ShareIntentModule;
  for (const share of [createShareIntent(null), createShareIntent(refusingModule)]) {
    await share.setShareTargets([]);
    await share.moveAppToBack();
    expect(await share.consumeShareTarget()).toBeNull();
  }
  expect(await createShareIntent(null).consumeInitialSharedText()).toBeNull();
  expect(await createShareIntent(null).consumeInitialSharedMedia()).toEqual([]);
});

test('a share waits for its screen and is consumed once', () => {
  const open = vi.fn();
  stashPendingShare({ text: 'Раз' });
  const stop = setShareOpener(open);
  expect(open).toHaveBeenCalledTimes(1);
  stashPendingShare({ text: 'Два' });
  expect(open).toHaveBeenCalledTimes(2);
  expect([consumePendingShare()?.text, consumePendingShare()]).toEqual(['Два', null]);
  stop();
  stashPendingShare({ text: 'Три' });
  expect(open).toHaveBeenCalledTimes(2);
});

test('files are sent ten per message, the text with the first, and each keeps its type', async () => {
  const items = Array.from({ length: 11 }, (_, index) => file(`content://${index}`));
  items[10] = file('content://10', { mimeType: 'application/octet-stream', name: 'песня.M4A' });
  const messages = createSharedMessages('[i]Смотри[/i]', items);
  expect(messages.map(({ text }) => stripMarkup(text))).toEqual(['[i]Смотри[/i]', '']);
  const files = await Promise.all(messages.map((message) => message.files?.()));
  expect(files.map((batch) => batch?.length)).toEqual([10, 1]);
  expect(files.map((batch) => batch?.[0]?.kind)).toEqual(['image', 'audio']);
  expect(createSharedMessages('Привет', [])).toEqual([{ text: 'Привет' }]);
});
