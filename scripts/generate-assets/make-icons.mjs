// Extracts the icons that the app uses from two icon fonts, which contain thousands and weigh 1.7 MB. The
// output is committed. To add an icon, add its name here and run
//
//   npm install --prefix scripts/generate-assets && node scripts/generate-assets/make-icons.mjs
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import subsetFont from 'subset-font';

const NAMES = {
  Ionicons: `
    call-outline chatbubble-outline checkbox finger-print newspaper-outline people-outline square-outline`,
  MaterialCommunityIcons: `
    android apple application-outline arrow-collapse arrow-top-right at blur brush-outline chat-plus-outline
    check check-all close crop-rotate crosshairs-gps directions dock-left dock-top emoticon-angry-outline
    emoticon-cry-outline emoticon-happy-outline emoticon-neutral-outline eye-outline file-gif-box
    format-text google-play hand-wave-outline head-question-outline heart heart-outline incognito
    keyboard-outline linux map-marker map-marker-outline map-outline microsoft-windows monitor
    monitor-cellphone monitor-off party-popper pencil pin qrcode-scan rotate-left shopping slash-forward-box
    star star-outline sticker-emoji sticker-plus-outline thumb-down-outline thumb-up-outline web`,
};
const root = path.resolve(import.meta.dirname, '../..');
const fonts = path.join(root, 'node_modules/@expo/vector-icons/build/vendor/react-native-vector-icons');
const icons = path.join(root, 'assets/icons');
mkdirSync(icons, { recursive: true });

for (const [set, names] of Object.entries(NAMES)) {
  const all = JSON.parse(readFileSync(path.join(fonts, `glyphmaps/${set}.json`), 'utf8'));
  const glyphs = Object.fromEntries(names.match(/\S+/g).map((name) => [name, all[name]]));
  const letters = String.fromCodePoint(...Object.values(glyphs));
  const font = await subsetFont(readFileSync(path.join(fonts, `Fonts/${set}.ttf`)), letters, {
    targetFormat: 'truetype',
  });
  writeFileSync(path.join(icons, `${set}.ttf`), font);
  writeFileSync(path.join(icons, `${set}.json`), `${JSON.stringify(glyphs, null, 2)}\n`);
}
