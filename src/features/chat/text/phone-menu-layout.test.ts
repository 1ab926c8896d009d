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

test.each<['phone' | 'email' | 'link', string, string | null, string?]>([
  ['phone', '+1 (2) 3', 'tel:+123'],
  ['phone', '  +7 900', 'tel:+7900'],
  ['phone', '7+1', 'tel:71'],
  ['email', ' anna@example.com', 'mailto:anna@example.com'],
  ['link', 'www.example.com', 'https://www.example.com', 'https://www.example.com'],
  ['link', 'example.com/a', 'https://example.com/a'],
  ['link', 'intent://scan', null, 'intent://scan'],
])('the %s "%s" opens %s', (kind, phone, address, openUrl) =>
  expect(getUrlToOpen({ kind, phone, openUrl, x: 0, y: 0 })).toBe(address),
);
