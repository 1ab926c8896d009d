import type { RefObject } from 'react';
import { createAccountStore } from '@/core/account-store';

export type PhoneMenuKind = 'phone' | 'email' | 'link';

/** A number, an e-mail address or a link in a text, on which somebody has pressed long. */
export interface PhoneMenuTarget {
  kind: PhoneMenuKind;
  /** As it stands in the text, whatever kind it is. */
  phone: string;
  /** Where a link leads to. */
  openUrl?: string;
  /** Of the finger, in the window. */
  x: number;
  y: number;
}

interface PhoneMenuState {
  menu: PhoneMenuTarget | null;
  openFor(kind: PhoneMenuKind, phone: string, x: number, y: number, openUrl?: string): void;
  close(): void;
}

export const usePhoneMenuStore = createAccountStore<PhoneMenuState>((set) => ({
  menu: null,
  openFor: (kind, phone, x, y, openUrl) => set({ menu: { kind, phone, x, y, openUrl } }),
  close: () => set({ menu: null }),
}));

type BlurTarget = RefObject<unknown>;

let blurTarget: BlurTarget | null = null;

/** The view that the menu blurs behind itself. The last call wins. */
export function setPhoneMenuBlurTarget(target: BlurTarget | null) {
  blurTarget = target;
}

export const phoneMenuBlurTarget = () => blurTarget;
