import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { type AuthResponse, authService } from '@/api/auth-service';
import { useAuthStore } from '@/store/auth-store';

const POLL_MS = 2000;
/** Expired codes replaced automatically before the user has to request a new one. */
const MAX_AUTO_REFRESHES = 4;

export type QrLoginState =
  | { kind: 'loading' }
  | { kind: 'ready'; token: string; expiresAt: number }
  | { kind: 'expired'; error?: string };

/** Shows QR codes, polls until one is confirmed, and signs in. */
export function useQrLogin(onSignedIn: () => void) {
  const [state, setState] = useState<QrLoginState>({ kind: 'loading' });
  const isMounted = useRef(true);
  const autoRefreshes = useRef(0);

  const createCode = async () => {
    setState({ kind: 'loading' });
    try {
      const { token, expiresAt, expiresInMs } = await authService.qrLoginCreate();
      // Prefers the duration: the server's clock may differ from ours.
      const deadline = typeof expiresInMs === 'number' ? Date.now() + expiresInMs : Date.parse(expiresAt);
      if (isMounted.current) setState({ kind: 'ready', token, expiresAt: deadline });
    } catch {
      if (isMounted.current) setState({ kind: 'expired', error: 'Не удалось получить QR-код' });
    }
  };

  const refresh = () => {
    autoRefreshes.current = 0;
    void createCode();
  };

  const signIn = async (session: AuthResponse) => {
    try {
      await useAuthStore.getState().acceptAuthResponse(session);
      onSignedIn();
    } catch {
      if (isMounted.current)
        setState({ kind: 'expired', error: 'Не удалось войти. Обновите код и попробуйте снова' });
    }
  };

  const start = useEffectEvent(() => void createCode());
  useEffect(() => {
    isMounted.current = true;
    start();
    return () => {
      isMounted.current = false;
    };
  }, []);

  const token = state.kind === 'ready' ? state.token : null;
  const poll = useEffectEvent(async (polling: { stopped: boolean }) => {
    if (polling.stopped || state.kind !== 'ready') return;
    if (Date.now() >= state.expiresAt) {
      polling.stopped = true;
      autoRefreshes.current += 1;
      if (autoRefreshes.current <= MAX_AUTO_REFRESHES) void createCode();
      else setState({ kind: 'expired' });
      return;
    }
    const response = await authService.qrLoginStatus(state.token).catch(() => null); // the next poll retries
    if (!response || polling.stopped) return;
    if (response.status === 'confirmed') {
      polling.stopped = true;
      await signIn(response as AuthResponse);
    } else if (response.status === 'expired') {
      polling.stopped = true;
      setState({ kind: 'expired' });
    }
  });
  useEffect(() => {
    if (!token) return;
    const polling = { stopped: false };
    const timer = setInterval(() => void poll(polling), POLL_MS);
    return () => {
      polling.stopped = true;
      clearInterval(timer);
    };
  }, [token]);

  return { state, refresh };
}
