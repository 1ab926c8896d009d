import { expect, test } from 'vitest';
import { settings } from '@/settings';
import { createSolidWebp } from '../../tests/helpers/solid-image';
import {
  attachmentPreviewText,
  encodeAttachmentMessage,
  formatFileSize,
  type MessageAttachment,
} from './contents/attachments';
import { flatButtonIndex, parseBotPayload } from './contents/bot-markup';
import { encodeContactMessage } from './contents/contact';
import { encodeFeedReplyMessage } from './contents/feed-quote';
import { encodeGifLinkMessage, isAllowedGifLinkUrl } from './contents/gif-link';
import { encodeLocationMessage } from './contents/location';
import { encodePollMessage } from './contents/poll';
import { encodeStickerMessage, parseStickerMessage } from './contents/sticker';
import { notificationTexts, type ParsedMessageContent, parseAttachmentMessage } from './message-content';
import { appendQuoteRange } from './quote-range';

const file = (fields: Partial<MessageAttachment> = {}): MessageAttachment => ({
  attachmentId: 'f1',
  keyB64: 'a2V5',
  name: 'file',
  mime: 'application/pdf',
  size: 20,
  plainSize: 10,
  ...fields,
});
const photo = file({ kind: 'image', mime: 'image/jpeg', width: 3, height: 2, waveform: [0.5], gif: true });
const quote = { conversationId: 'c', messageId: 'm', authorId: 'a', snippet: 'post', image: photo };
const poll = {
  question: 'Where?',
  description: null,
  options: [
    { text: 'here', image: photo },
    { text: 'there', hasImage: true },
  ],
  multiple: true,
  showVoters: false,
};
const contact = { name: 'Ann', phones: ['+7 1'], emails: [], userId: 'u1' };
const gifLink = { id: 'g', url: 'https://media.gifs.example/a.gif', width: 4, height: 3, title: 'cat' };
const sticker = {
  id: 's',
  url: `${settings.apiBaseUrl}/stickers/file/s`,
  width: 4,
  height: 3,
  emojis: '👍🏽🎉',
};

test.each<[string, ParsedMessageContent]>([
  [
    encodeAttachmentMessage('[b]hi[/b]', [photo, file()]),
    { caption: '[b]hi[/b]', attachments: [photo, file()] },
  ],
  [encodePollMessage(poll), { caption: '📊 Where?', attachments: [], poll }],
  [encodeFeedReplyMessage('yes', quote), { caption: 'yes', attachments: [], feedQuote: quote }],
  [encodeContactMessage(contact), { caption: '👤 Ann', attachments: [], contact }],
  [encodeGifLinkMessage(gifLink), { caption: '🎞 GIF', attachments: [], gifLink }],
  [encodeStickerMessage(sticker), { caption: '👍 Стикер', attachments: [], sticker }],
  [
    encodeLocationMessage({ latitude: 12.3456789, longitude: -1 }),
    { caption: '📍 Геопозиция', attachments: [], location: { latitude: 12.345679, longitude: -1 } },
  ],
  ['[b]plain[/b]', { caption: '[b]plain[/b]', attachments: [] }],
])('%s is parsed back into its content', (text, content) => {
  expect(parseAttachmentMessage(text)).toEqual(content);
});

test('empty fields are omitted when encoding', () => {
  expect(encodeContactMessage(contact)).toBe(' CONTACT1 {"n":"Ann","p":["+7 1"],"u":"u1"}');
  expect(encodePollMessage({ ...poll, options: [] })).toBe(' POLL1 {"q":"Where?","o":[],"m":1,"n":0}');
});

test.each([
  ' ATT1 no json',
  ' ATT1 null',
  ' POLL1 {"q":"Where?"}',
  ' POLL1 {"q":{"a":1},"o":[]}',
  ' LOC1 {"la":90.0000001,"lo":0}',
  ' LOC1 {"la":null,"lo":0}',
  ' CONTACT1 {"n":" "}',
  ' GIFLINK1 {"u":"http://media.gifs.example/a","w":1,"h":1}',
  ' GIFLINK1 {"u":"https://media.gifs.example/a","w":0,"h":1}',
  ' STICKER1 {"u":"https://elsewhere.example/a","w":1,"h":1}',
  ' FEEDQ1 {"t":"yes","q":{"messageId":5}}',
  ' BOT1 []',
])('%s stays plain text', (text) => {
  expect(parseAttachmentMessage(text)).toEqual({ caption: text, attachments: [] });
});

test('wrong values from other clients do not reach the screens', () => {
  const sent = {
    c: ' ',
    a: [null, 'x', { attachmentId: 'f' }, { ...file(), name: 5, size: '7', kind: {}, waveform: 'x' }],
  };
  expect(parseAttachmentMessage(` ATT1 ${JSON.stringify(sent)}`)).toEqual({
    caption: null,
    attachments: [file({ name: '', size: 7 })],
  });
  expect(parseAttachmentMessage(` ATT1 ${JSON.stringify({ c: 'x', a: file() })}`).attachments).toEqual([
    file(),
  ]);
  expect(
    parseAttachmentMessage(' POLL1 {"q":"?","o":[null,{"t":3,"i":"x"},{"t":"b"}],"m":"1"}').poll,
  ).toEqual({
    question: '?',
    description: null,
    options: [{ text: '' }, { text: 'b' }],
    multiple: false,
    showVoters: false,
  });
});

const many = (entry: unknown) => Array(300).fill(entry);
const longText = 'word '.repeat(300);

test.each<[string, object, (content: ParsedMessageContent) => ArrayLike<unknown> | null | undefined, number]>(
  [
    ['ATT1', { a: many(file()) }, ({ attachments }) => attachments, 100],
    ['ATT1', { a: file({ waveform: many(1) }) }, ({ attachments }) => attachments[0]?.waveform, 200],
    ['POLL1', { q: '?', o: many({ t: 'a' }) }, ({ poll }) => poll?.options, 100],
    ['CONTACT1', { n: 'Ann', p: many(0).map((_, n) => `+7 ${n}`) }, ({ contact }) => contact?.phones, 100],
    ['CONTACT1', { n: 'Ann', e: many(0).map((_, n) => `${n}@a.ru`) }, ({ contact }) => contact?.emails, 100],
    ['BOT1', { ik: many([{ t: 'A', d: 'a' }]) }, ({ bot }) => bot?.inline, 100],
    ['BOT1', { ik: [many({ t: 'A', d: 'a' })] }, ({ bot }) => bot?.inline?.[0], 20],
    ['BOT1', { rk: { k: [many('A')] } }, ({ bot }) => bot?.reply?.rows[0], 20],
    ['ATT1', { a: file({ name: longText }) }, ({ attachments }) => attachments[0]?.name, 1000],
    ['POLL1', { q: longText, o: [] }, ({ poll }) => poll?.question, 1000],
    ['POLL1', { q: '?', d: longText, o: [] }, ({ poll }) => poll?.description, 1000],
    ['POLL1', { q: '?', o: [{ t: longText }] }, ({ poll }) => poll?.options[0]?.text, 1000],
    ['CONTACT1', { n: longText }, ({ contact }) => contact?.name, 1000],
    ['LOC1', { la: 1, lo: 1, a: longText }, ({ location }) => location?.address, 1000],
    ['ATT1', { a: file({ audioTitle: longText }) }, ({ attachments }) => attachments[0]?.audioTitle, 1000],
    ['ATT1', { a: file({ audioArtist: longText }) }, ({ attachments }) => attachments[0]?.audioArtist, 1000],
    ['CONTACT1', { n: 'Ann', o: longText }, ({ contact }) => contact?.organization, 1000],
    ['CONTACT1', { n: 'Ann', p: [longText] }, ({ contact }) => contact?.phones[0], 1000],
    ['BOT1', { ik: [[{ t: longText, d: 'a' }]] }, ({ bot }) => bot?.inline?.[0]?.[0]?.text, 1000],
    ['BOT1', { rk: { k: [[longText]] } }, ({ bot }) => bot?.reply?.rows[0]?.[0]?.text, 1000],
  ],
)('an endless list or label in %s is truncated', (tag, content, getValue, length) => {
  expect(getValue(parseAttachmentMessage(` ${tag} ${JSON.stringify(content)}`))).toHaveLength(length);
});

test.each<[Partial<MessageAttachment>, Partial<MessageAttachment>]>([
  [{ width: -1, height: 1e9 }, {}],
  [{ width: 3, height: 0 }, {}],
  [{ width: 1e-320, height: 1e-320 }, {}],
  [
    { size: 1e15, plainSize: -5 },
    { size: 0, plainSize: 0 },
  ],
  [{ durationSeconds: 1e300 }, {}],
  [{ audioTitle: '\u202Exe.gnos' }, { audioTitle: 'xe.gnos' }],
  [{ name: 'report\u202Efdp.exe' }, { name: 'reportfdp.exe' }],
  [{ name: '\u2066report\u2069.pdf' }, { name: 'report.pdf' }],
])('a file with %o is displayed as one with %o', (sent, shown) => {
  expect(parseAttachmentMessage(encodeAttachmentMessage('', [file(sent)])).attachments).toEqual([
    file(shown),
  ]);
});

test.each([
  ['gifs:1', 'https://anywhere.example/a', true],
  ['1', 'https://anywhere.example/a', false],
  ['1', 'https://cdn.media.gifs.example/a', true],
  ['1', 'http://media.gifs.example/a', false],
  ['1', `${settings.apiBaseUrl}/stickers/file/1`, true],
  ['1', `${settings.apiBaseUrl}/users/me`, false],
])('a sticker with id %s at %s is accepted: %s', (id, url, accepted) => {
  expect(parseStickerMessage(encodeStickerMessage({ id, url, width: 1, height: 1 })) !== null).toBe(accepted);
});

test('GIF links lead only to the GIF service', () => {
  expect(isAllowedGifLinkUrl('https://static.gifs.example/a')).toBe(true);
  expect(isAllowedGifLinkUrl('https://evilstatic.gifs.example.org/a')).toBe(false);
  expect(isAllowedGifLinkUrl('no address')).toBe(false);
});

test('bot keyboards are parsed without their invalid buttons', () => {
  const payload = {
    t: 'Choose',
    ik: [
      [{ t: 'A', d: 'a' }, { t: 'no action' }, null],
      'x',
      [{ t: 'B', f: 1, x: 'share', m: 1, u: 'https://a' }],
    ],
    rk: { k: [['Yes', { t: 'Me', rc: 1 }], [5]], o: true, p: 'Answer' },
    rm: 'true',
  };
  expect(parseBotPayload(` BOT1 ${JSON.stringify(payload)}`)).toEqual({
    text: 'Choose',
    markup: {
      inline: [
        [{ kind: 'callback', text: 'A', data: 'a' }],
        [{ kind: 'feed_share', text: 'B', shareText: 'share', includeMedia: true }],
      ],
      reply: {
        rows: [
          [
            { text: 'Yes', webApp: null },
            { text: 'Me', webApp: null, requestContact: 'own' },
          ],
        ],
        resize: false,
        oneTime: true,
        placeholder: 'Answer',
      },
      removeReply: false,
    },
  });
  expect(parseBotPayload(' BOT1 {"rk":{"k":[[1]]}}')?.markup.reply).toBeNull();
  expect(
    flatButtonIndex(
      [
        [1, 2, 3],
        [1, 2],
        [1, 2, 3, 4],
      ],
      2,
      1,
    ),
  ).toBe(6);
});

const image = file({ kind: undefined, mime: 'image/png' });

test.each<[string, string | null, MessageAttachment[]]>([
  ['hi', '[b]hi[/b]', [image]],
  ['', ' ', []],
  ['🎵 Аудио', null, [file({ kind: 'file', name: 'song.MP3' })]],
  ['📹 Видеосообщение', null, [file({ kind: 'video_note', mime: 'video/mp4' })]],
  ['🎬 Видео', null, [file({ mime: 'video/mp4' })]],
  ['📎 file', null, [file()]],
  ['🎞 GIF', null, [{ ...image, name: 'gif-1.png' }]],
  ['📷 Фото', null, [image]],
  ['📷 Фото', appendQuoteRange('', { start: 0, length: 4 }), [image]],
  ['📷 2 фото', null, [image, image]],
  ['📎 2 файла', null, [image, file()]],
  ['📎 11 файлов', null, Array(11).fill(file())],
  ['📎 21 файл', null, Array(21).fill(file())],
])('attachments have the preview "%s"', (preview, caption, attachments) => {
  expect(attachmentPreviewText(caption, attachments)).toBe(preview);
});

test.each([
  ['[b]hi[/b]', { body: '[b]hi[/b]' }],
  [encodeAttachmentMessage('', [photo]), { body: 'Прислал файл' }],
  [encodeAttachmentMessage('', [photo, file()]), { body: 'Прислал 2 файла' }],
  [encodeAttachmentMessage('look', [photo]), { body: 'look' }],
  [encodeFeedReplyMessage(' ', quote), { body: '' }],
  [encodeContactMessage(contact), { body: '👤 Ann' }],
  [encodePollMessage(poll), { title: 'Опрос: Where?', body: null }],
])('the notification of %s shows %j', (text, texts) => {
  expect(notificationTexts(text)).toEqual(texts);
});

test.each([
  [1023, '1023 Б'],
  [1536, '2 КБ'],
  [1_572_864, '1.5 МБ'],
])('%d bytes are formatted as %s', (bytes, text) => {
  expect(formatFileSize(bytes)).toBe(text);
});

test('embedded images that are too large are left out', () => {
  const overlong = 'x'.repeat(300_000);
  const [large, small] = [16_384, 200].map((side) => createSolidWebp(side).toString('base64'));
  const sent = encodeAttachmentMessage('', [file({ thumb: large, poster: small, audioCover: overlong })]);
  expect(parseAttachmentMessage(sent).attachments).toEqual([file({ poster: small })]);
});
