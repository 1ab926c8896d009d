// @vitest-environment jsdom
import { createElement } from 'react';
import { expect, test, vi } from 'vitest';
import { openPage } from '../../tests/helpers/page';
import { ModalWindow } from './modal-window.web';

const { show } = openPage();

test('a window slides in, unless the user prefers reduced motion', () => {
  const animate = vi.fn(() => ({ cancel() {} }));
  Object.assign(HTMLElement.prototype, { animate });
  const children = 'Камера';
  const open = (prefersReducedMotion: boolean) => {
    vi.stubGlobal('matchMedia', () => ({ matches: prefersReducedMotion }));
    show();
    show(createElement(ModalWindow, { label: null, animationType: 'slide', onRequestClose() {}, children }));
  };
  open(true);
  expect(animate).not.toHaveBeenCalled();
  open(false);
  expect(animate).toHaveBeenCalledOnce();
});
