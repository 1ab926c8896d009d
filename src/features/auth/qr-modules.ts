import qrcode from 'qrcode-generator';

// Its own way loses every letter that is not Latin.
qrcode.stringToBytes = (text) => [...new TextEncoder().encode(text)];

export interface QrModules {
  /** Modules along one side. */
  side: number;
  dark: { x: number; y: number }[];
}

/** The smallest code that holds the text. A logo hides modules, so it needs the strongest correction. */
export function qrModules(text: string, withLogo: boolean): QrModules {
  const code = qrcode(0, withLogo ? 'H' : 'M');
  code.addData(text, 'Byte');
  code.make();
  const side = code.getModuleCount();
  const dark: QrModules['dark'] = [];
  for (let y = 0; y < side; y++) {
    for (let x = 0; x < side; x++) if (code.isDark(y, x)) dark.push({ x, y });
  }
  return { side, dark };
}
