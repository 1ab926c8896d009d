// @vitest-environment jsdom
import { act, createElement } from 'react';
import { expect, test } from 'vitest';
import { openPage } from '../../../../tests/helpers/page';
import { useTextPieces } from './use-frames';

const { show } = openPage();

const LINES = ['а', 'б', 'в', 'г'].map((letter) => letter.repeat(11_000));

const LongText = () => useTextPieces({ text: LINES.join('\n'), spans: [] }).map(({ text }) => text);

test('a long text is drawn to its end, also where its pieces are short', async () => {
  show(createElement(LongText));
  expect(document.body.textContent).toBe(LINES[0]);
  const nextFrame = () => new Promise((done) => requestAnimationFrame(done));
  for (const _ of LINES) await act(nextFrame);
  expect(document.body.textContent).toBe(LINES.join(''));
});
