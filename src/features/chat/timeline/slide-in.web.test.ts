import { expect, test, vi } from 'vitest';
import { slideIn } from './slide-in.web';

vi.stubGlobal('window', { matchMedia: () => ({ matches: false }) });

test.each([
  ['in view', null, 1],
  ['below another page', {}, 0],
])('whether rows %s slide into place', (_where, inert, times) => {
  const layer = { closest: () => inert, animate: vi.fn() };
  slideIn(layer as unknown as HTMLElement, 70);
  expect(layer.animate).toHaveBeenCalledTimes(times);
});
