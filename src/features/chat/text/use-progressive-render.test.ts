// @vitest-environment jsdom
import { act, createElement } from 'react';
import { expect, test } from 'vitest';
import { openPage } from '../../../../tests/helpers/page';
import { useTextPieces } from './use-progressive-render';

const { show } = openPage();

const LINES = ['а', 'б', 'в', 'г'].map((letter) => letter.repeat(11_000));

const LongText = ({ text }: { text: string }) =>
  useTextPieces({ text, spans: [] }).map(({ doc, isPlain }) => (isPlain ? '.' : doc.text));

const nextFrame = () => new Promise((done) => requestAnimationFrame(done));

test('a long text renders completely, even if its pieces are short', async () => {
  show(createElement(LongText, { text: LINES.join('\n') }));
  expect(document.body.textContent).toBe(LINES[0]);
  for (const _ of LINES) await act(nextFrame);
  expect(document.body.textContent).toBe(LINES.join(''));
});

test('thousands of hashtags do not each get their own view', async () => {
  show(createElement(LongText, { text: '#a '.repeat(3000) }));
  for (let frame = 0; frame < 20; frame += 1) await act(nextFrame);
  expect(document.body.textContent).toMatch(/^(#a ?){1500,2500}\.+$/);
});
