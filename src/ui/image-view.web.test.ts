// @vitest-environment jsdom
import { act, createElement } from 'react';
import { expect, test } from 'vitest';
import { openPage } from '../../tests/helpers/page';
import { ImageView } from './image-view.web';

const { show } = openPage();

test('an image reports that it has loaded once it can be drawn, and not for the previous image', async () => {
  const decoding = new Map<string, () => void>();
  HTMLImageElement.prototype.decode = function () {
    return new Promise((resolve) => decoding.set(this.src, resolve));
  };
  const loadedUris: string[] = [];
  for (const uri of ['data:a', 'data:b']) {
    show(createElement(ImageView, { uri, onLoad: () => void loadedUris.push(uri) }));
    act(() => void document.querySelector('img')!.dispatchEvent(new Event('load')));
  }
  await act(async () => decoding.get('data:a')!());
  expect(loadedUris).toEqual([]);
  await act(async () => decoding.get('data:b')!());
  expect(loadedUris).toEqual(['data:b']);
});
