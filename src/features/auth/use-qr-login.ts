import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { type AuthResponse, authService } from '@/api/auth-service';
import { useAuthStore } from '@/store/auth-store';

const POLL_MS = 2000;
/** Expired codes replaced automatically before the user has to request a new one. */
const SILENT_CODES = 4;

export type QrLoginState =
  | { kind: 'loading' }
  | { kind: 'ready'; token: string; expiresAt: number }
  | { kind: 'expired'; error?: string };

/** Shows QR codes, polls until one is confirmed, and signs in. */
export function useQrLogin(onSignedIn: () => void) {
  const [state, setState] = useState<QrLoginState>({ kind: 'loading' });
  const shown = useRef(true);
  const silentCodes = useRef(0);

  const create = async () => {
    setState({ kind: 'loading' });
    try {
      const { token, expiresAt, expiresInMs } = await authService.qrLoginCreate();
      // Prefers the duration: the server's clock may differ from ours.
      const deadline = typeof expiresInMs === 'number' ? Date.now() + expiresInMs : Date.parse(expiresAt);
      if (shown.current) setState({ kind: 'ready', token, expiresAt: deadline });
    } catch {
      if (shown.current) setState({ kind: 'expired', error: 'Не удалось получить QR-код' });
    }
  };

  const refresh = () => {
    silentCodes.current = 0;
    void create();
  };

  const signIn = async (session: AuthResponse) => {
    try {
      await useAuthStore.getState().acceptAuthResponse(session);
      onSignedIn();
    } catch {
      if (shown.current)
        setState({ kind: 'expired', error: 'Не удалось войти. Обновите код и попробуйте снова' });
    }
  };

  const start = useEffectEvent(() => void create());
  useEffect(() => {
    shown.current = true;
    start();
    return () => {
      shown.current = false;
    };
  }, []);

  const token = state.kind === 'ready' ? state.token : null;
  const poll = useEffectEvent(async (polled: { stopped: boolean }) => {
    if (polled.stopped || state.kind !== 'ready') return;
    if (Date.now() >= state.expiresAt) {
      polled.stopped = true;
      silentCodes.current += 1;
      if (silentCodes.current <= SILENT_CODES) void create();
      else setState({ kind: 'expired' });
      return;
    }
    const answer = await authService.qrLoginStatus(state.token).catch(() => null); // the next poll retries
    if (!answer || polled.stopped) return;
    if (answer.status === 'confirmed') {
      polled.stopped = true;
      await signIn(answer as AuthResponse);
    } else if (answer.status === 'expired') {
      polled.stopped = true;
      setState({ kind: 'expired' });
    }
  });
  useEffect(() => {
    if (!token) return;
    const polled = { stopped: false };
    const timer = setInterval(() => void poll(polled), POLL_MS);
    return () => {
      polled.stopped = true;
      clearInterval(timer);
    };
  }, [token]);

  return { state, refresh };
}
