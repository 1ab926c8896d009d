export interface BotKeyWrap {
  to: string;
  d: string;
  epk: string;
  n: string;
  c: string;
}
export interface KeyV2Header {
  v: 2;
  kv: number;
  kid: string;
  k: string;
  s?: string;
  w?: BotKeyWrap[];
  pv?: string;
}
export interface SealedText {
  f: 'm2' | 'a2';
  v: number;
  kid: string;
  n: string;
  c: string;
}
export declare function parseSealedText(text: string | null | undefined): SealedText | null;
