// @vitest-environment jsdom
import { createElement } from 'react';
import { expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import { openPage } from '../../../../tests/helpers/page';
import { type ChatView, ChatViewContext } from '../chat-view';
import { SenderLine } from './sender-line';

vi.mock('@/ui/theme/platform-theme', () => ({}));
vi.mock('../actions/open-sender', () => ({}));

const { show } = openPage();

test('over an image, name and role are white on a dark pill', () => {
  const people = { names: { marina: 'Марина' }, tags: { marina: { text: 'Владелец', color: 'tagOwner' } } };
  const view = { store: createStore(() => ({ people, detail: null })) } as unknown as ChatView;
  const line = createElement(SenderLine, { senderId: 'marina', floating: true });
  show(createElement(ChatViewContext, { value: view }, line));
  const texts = [...document.querySelectorAll('[dir=auto]')];
  expect(texts.map((text) => [text.textContent, getComputedStyle(text).color])).toEqual([
    ['Марина', 'rgb(255, 255, 255)'],
    ['Владелец', 'rgb(255, 255, 255)'],
  ]);
});
