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
  /** Starts the session from a confirmed QR sign-in. */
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

/** The signed-in user, and the only place where a session starts, is refreshed and ends. */
export const useAuthStore = sessionState as UseBoundStore<StoreApi<SessionState & typeof verbs>>;
useAuthStore.setState(verbs);
wireSession();
