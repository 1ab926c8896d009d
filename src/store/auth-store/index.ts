import type { StoreApi, UseBoundStore } from 'zustand';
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
import { bootstrap } from './restore-session';
import { activateInvite, login, startSession } from './sign-in';
import { logout } from './sign-out';
import { type SessionState, sessionState } from './state';
import { wireSession } from './wiring';

export { warmDeviceRegistration } from './device';
export { hydrateSessionForHeadless } from './restore-session';
export { onSessionEnding } from './sign-out';
export type { SessionStatus } from './state';

const storeActions = {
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
export const useAuthStore = sessionState as UseBoundStore<StoreApi<SessionState & typeof storeActions>>;
useAuthStore.setState(storeActions);
wireSession();
