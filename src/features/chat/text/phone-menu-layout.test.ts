import { expect, test } from 'vitest';
import { getUrlToOpen, layoutPhoneMenu } from './phone-menu-layout';

test.each([
  ['at the right edge', [395, 300], { chipTop: 282, cardLeft: 168, cardTop: 326 }],
  ['at the left edge', [50, 300], { chipTop: 282, cardLeft: 12, cardTop: 326 }],
  ['at the bottom', [200, 700], { chipTop: 682, cardLeft: 90, cardTop: 562 }],
  ['at the top', [200, 0], { chipTop: 12, cardLeft: 90, cardTop: 56 }],
] as const)('the menu of a long press %s stays inside the window', (_, [x, y], layout) =>
  expect(layoutPhoneMenu({ x, y }, { width: 400, height: 800 })).toEqual(layout),
);

test.each([
  ['phone', '+1 (2) 3', undefined, 'tel:+123'],
  ['phone', '  +7 900', undefined, 'tel:+7900'],
  ['phone', '7+1', undefined, 'tel:71'],
  ['email', ' anna@example.com', undefined, 'mailto:anna@example.com'],
  ['link', 'www.example.com', 'https://www.example.com', 'https://www.example.com'],
  ['link', 'example.com/a', undefined, 'https://example.com/a'],
  ['link', 'intent://scan', 'intent://scan', null],
] as const)('the %s "%s" with the address %s opens %s', (kind, phone, openUrl, address) =>
  expect(getUrlToOpen({ kind, phone, openUrl, x: 0, y: 0 })).toBe(address),
);
