import type { StoreApi, UseBoundStore } from 'zustand';
import { activateInvite, login, startSession } from './beginning';
import { logout } from './ending';
import {
  changePassword,
  confirmEmailChange,
  confirmPhone,
  updateAvatar,
  updateBio,
  updateBirthday,
  updateDiscover,
  updateDisplayName,
  updateNickname,
  updatePhone,
} from './profile';
import { bootstrap } from './restoring';
import { type SessionState, sessionState } from './state';
import { wireSession } from './wiring';

export { warmDeviceRegistration } from './device';
export { onSessionEnding } from './ending';
export { hydrateSessionForHeadless } from './restoring';
export type { SessionStatus } from './state';

const verbs = {
  bootstrap,
  login,
  /** The session that a confirmed QR sign-in hands over. */
  acceptAuthResponse: startSession,
  activateInvite,
  logout,

  changePassword,
  updateNickname,
  updateDisplayName,
  updateAvatar,
  updateBio,
  updateBirthday,
  updatePhone,
  updateDiscover,
  confirmEmailChange,
  confirmPhone,
};

/** Who is signed in, and the one place where a session begins, is renewed and ends. */
export const useAuthStore = sessionState as UseBoundStore<StoreApi<SessionState & typeof verbs>>;
useAuthStore.setState(verbs);
wireSession();
