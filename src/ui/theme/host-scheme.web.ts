import { useThemeStore } from '@/store/theme-store';
import { onSystemSchemeChanged } from './system-scheme';
import { getPalette, getScheme, paletteFor } from './use-theme';

/**
 * What the browser draws itself: scroll bars and form controls, the ground behind the page, its own bar on phones, the
 * ring around what the keyboard has reached. Where it draws everything in a few colours of its own, what is chosen has
 * one of them.
 */
const RULES = `
:where(:focus-visible) { outline: 2px solid var(--accent); outline-offset: 2px; }
@media (forced-colors: active) {
  [aria-selected=true], [aria-current=true] { background-color: SelectedItem !important; }
}
input:-webkit-autofill { transition: background-color 1000000s; }
`;

const sheet = document.createElement('style');
sheet.textContent = RULES;
document.head.append(sheet);

const barColor =
  document.querySelector<HTMLMetaElement>('meta[name=theme-color]') ?? document.createElement('meta');
barColor.name = 'theme-color';
document.head.append(barColor);

function paintPage() {
  const { background, accent } = getPalette();
  const page = document.documentElement.style;
  page.colorScheme = getScheme();
  page.backgroundColor = background;
  page.setProperty('--accent', accent);
  barColor.content = background;
  keepGrounds();
}

/** For the page's own script, which paints the ground before the app is there. */
function keepGrounds() {
  const grounds = { light: paletteFor('light').background, dark: paletteFor('dark').background };
  try {
    localStorage.setItem('kestrup:grounds', JSON.stringify(grounds));
  } catch {
    // Storage is forbidden or full: the page begins in the colours of the classic theme.
  }
}

paintPage();
useThemeStore.subscribe((state, before) => {
  if (state.mode !== before.mode || state.colorTheme !== before.colorTheme) paintPage();
});
onSystemSchemeChanged(paintPage);
