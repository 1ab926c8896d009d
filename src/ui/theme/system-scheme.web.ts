import type { ThemeScheme } from '@/store/theme-store';

const query = window.matchMedia('(prefers-color-scheme: dark)');
/** Only the event writes it: to a query that was asked after the change, a browser does not tell the change any more. */
let isDark = query.matches;
query.addEventListener('change', ({ matches }) => {
  isDark = matches;
});

export const getSystemScheme = (): ThemeScheme => (isDark ? 'dark' : 'light');

export function onSystemSchemeChanged(changed: () => void) {
  query.addEventListener('change', changed);
}
