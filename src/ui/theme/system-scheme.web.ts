import type { ThemeScheme } from '@/store/theme-store';

const query = window.matchMedia('(prefers-color-scheme: dark)');
/** Only the event updates it: a browser does not report a change to a query that was read after it. */
let isDark = query.matches;
query.addEventListener('change', ({ matches }) => {
  isDark = matches;
});

export const getSystemScheme = (): ThemeScheme => (isDark ? 'dark' : 'light');

export function onSystemSchemeChanged(listener: () => void) {
  query.addEventListener('change', listener);
}
