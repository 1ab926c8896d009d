import { expect, test, vi } from 'vitest';
import { slideIn } from './slide-in.web';

vi.stubGlobal('window', { matchMedia: () => ({ matches: false }) });

test.each([
  ['rows in view slide into place', null, 1],
  ['rows below another page do not slide', {}, 0],
])('%s', (_, inert, times) => {
  const layer = { closest: () => inert, animate: vi.fn() };
  slideIn(layer as unknown as HTMLElement, 70);
  expect(layer.animate).toHaveBeenCalledTimes(times);
});
