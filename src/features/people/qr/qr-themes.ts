/** Colours of the background, the code and the circle that selects the theme. */
export interface QrTheme {
  key: string;
  top: string;
  bottom: string;
  qr: string;
  swatch: string;
}

const GREYS: QrTheme[] = [
  { key: 'g0', top: '#2C2C2E', bottom: '#0A0A0A', qr: '#111111', swatch: '#1A1A1A' },
  { key: 'g1', top: '#4A4D52', bottom: '#2A2C30', qr: '#2A2C30', swatch: '#3D4045' },
  { key: 'g2', top: '#56606A', bottom: '#333B44', qr: '#333B44', swatch: '#46505A' },
  { key: 'g3', top: '#5F6E8E', bottom: '#3A4766', qr: '#3A4766', swatch: '#4F5C7C' },
  { key: 'g4', top: '#9AA3AE', bottom: '#6B7581', qr: '#4F5863', swatch: '#87909B' },
  { key: 'g5', top: '#B5BAC2', bottom: '#8A9099', qr: '#5C626B', swatch: '#A3A8B0' },
];

const HUES = 42;
const FIRST_HUE = 350;

/** `hue` in degrees, the others in percent. */
function hsl(hue: number, saturation: number, lightness: number): string {
  const light = lightness / 100;
  const amplitude = (saturation / 100) * Math.min(light, 1 - light);
  const channel = (offset: number) => {
    const position = (offset + hue / 30) % 12;
    const value = light - amplitude * Math.max(-1, Math.min(position - 3, 9 - position, 1));
    return Math.round(value * 255)
      .toString(16)
      .padStart(2, '0');
  };
  return `#${channel(0)}${channel(8)}${channel(4)}`;
}

const COLOURS = Array.from({ length: HUES }, (_, index): QrTheme => {
  const hue = Math.round((index * 360) / HUES + FIRST_HUE) % 360;
  return {
    key: `h${index}`,
    top: hsl(hue, 62, 64),
    bottom: hsl((hue + 12) % 360, 58, 50),
    qr: hsl(hue, 62, 40),
    swatch: hsl(hue, 60, 56),
  };
});

export const QR_THEMES: readonly QrTheme[] = [...GREYS, ...COLOURS];

/** The blue of the app. */
export const DEFAULT_QR_THEME_KEY = 'h28';

export const findQrTheme = (key?: string): QrTheme =>
  QR_THEMES.find((theme) => theme.key === key) ??
  QR_THEMES.find((theme) => theme.key === DEFAULT_QR_THEME_KEY)!;
