import { useThemeStore } from '@/store/theme-store';
import { onSystemSchemeChanged } from './system-scheme';
import { getPalette, getScheme, paletteFor } from './use-theme';

/**
 * Styles what the browser draws itself: scroll bars and form controls, the background behind the page, its
 * bar on phones, and the focus ring. With forced colours, selected items get one of the system's colours. The
 * endless transition keeps the browser from colouring fields that it has filled in.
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

function applyPageColors() {
  const { background, accent } = getPalette();
  const page = document.documentElement.style;
  page.colorScheme = getScheme();
  page.backgroundColor = background;
  page.setProperty('--accent', accent);
  barColor.content = background;
  saveBackgrounds();
}

/** Stores the backgrounds for the page's own script, which paints them before the app has loaded. */
function saveBackgrounds() {
  const backgrounds = { light: paletteFor('light').background, dark: paletteFor('dark').background };
  try {
    localStorage.setItem('kestrup:grounds', JSON.stringify(backgrounds));
  } catch {
    // Storage is blocked or full: the page starts in the colours of the classic theme.
  }
}

applyPageColors();
useThemeStore.subscribe((state, previous) => {
  if (state.mode !== previous.mode || state.colorTheme !== previous.colorTheme) applyPageColors();
});
onSystemSchemeChanged(applyPageColors);
