import type { RefObject } from 'react';
import { createAccountStore } from '@/core/account-store';

export type PhoneMenuKind = 'phone' | 'email' | 'link';

/** A phone number, email address or link in a text that the user has long-pressed. */
export interface PhoneMenuTarget {
  kind: PhoneMenuKind;
  /** As written in the text, whatever its kind. */
  phone: string;
  /** The address that a link opens. */
  openUrl?: string;
  /** Position of the touch in the window. */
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

/** Sets the view that the menu blurs behind itself. The last call wins. */
export function setPhoneMenuBlurTarget(target: BlurTarget | null) {
  blurTarget = target;
}

export const phoneMenuBlurTarget = () => blurTarget;
