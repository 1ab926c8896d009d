import qrcode from 'qrcode-generator';

// The library's default encoding loses non-Latin letters.
qrcode.stringToBytes = (text) => [...new TextEncoder().encode(text)];

export interface QrModules {
  /** Number of modules along one side. */
  side: number;
  dark: { x: number; y: number }[];
}

/** Returns the smallest code for the text. A logo covers modules, so it needs the highest correction. */
export function encodeQrCode(text: string, withLogo: boolean): QrModules {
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
