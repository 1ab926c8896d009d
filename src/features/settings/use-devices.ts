import { useEffect, useRef, useState } from 'react';
import {
  getThisDeviceId,
  listDeviceSessions,
  revokeDeviceSession,
  revokeOtherDeviceSessions,
} from '@/api/auth-service';
import { serviceAccountKeyRequest } from '@/crypto/account-key';
import { getRevokeLockedMessage } from '@/features/auth/account-errors';
import { usePageQuery } from '@/ui/use-page-query';

const ERROR_SHOWN_MS = 6000;
/** A device that has just signed in appears with a delay. */
const RELOADS_AFTER_CONNECTING_MS = [1500, 4000, 9000];

/** Manages the device sessions of the account. */
export function useDevices() {
  const [error, setError] = useState<string | null>(null);
  const [revokingId, setRevokingId] = useState<string | null>(null);
  const [isRevokingOthers, setRevokingOthers] = useState(false);
  const reloads = useRef<ReturnType<typeof setTimeout>[]>([]);

  const { value, loadError, reload, change } = usePageQuery(
    'devices',
    async () => {
      const [sessions, thisDeviceId] = await Promise.all([listDeviceSessions(), getThisDeviceId()]);
      setError(null);
      return { sessions, thisDeviceId };
    },
    'Не удалось загрузить список устройств',
  );
  const isLoaded = value !== undefined;
  const { sessions = [], thisDeviceId = null } = value ?? {};
  useEffect(() => {
    const timers = reloads.current;
    return () => {
      for (const timer of timers) clearTimeout(timer);
    };
  }, []);

  // A list that has already loaded stays, with a temporary notice that it may be outdated.
  useEffect(() => {
    if (isLoaded && loadError.failure) setError(loadError.failure);
  }, [isLoaded, loadError.failure]);
  useEffect(() => {
    if (!error) return;
    const timer = setTimeout(() => setError(null), ERROR_SHOWN_MS);
    return () => clearTimeout(timer);
  }, [error]);

  const revoke = async (id: string) => {
    if (revokingId) return;
    setRevokingId(id);
    try {
      await revokeDeviceSession(id);
      void serviceAccountKeyRequest(); // if that was the last device with the keys, this one creates new ones
      change((current) => ({
        ...current,
        sessions: current.sessions.filter((session) => session.id !== id),
      }));
    } catch (failure) {
      setError(getRevokeLockedMessage(failure) ?? 'Не удалось завершить сеанс — проверьте соединение');
    } finally {
      setRevokingId(null);
    }
  };

  const revokeOthers = async () => {
    setRevokingOthers(true);
    try {
      await revokeOtherDeviceSessions();
      change((current) => current); // discards a response in flight that still contains them
      void serviceAccountKeyRequest();
      await reload();
    } catch (failure) {
      setError(getRevokeLockedMessage(failure) ?? 'Не удалось завершить сеансы — проверьте соединение');
    } finally {
      setRevokingOthers(false);
    }
  };

  const reloadAfterConnecting = () => {
    for (const delay of RELOADS_AFTER_CONNECTING_MS)
      reloads.current.push(setTimeout(() => void reload(), delay));
  };

  const currentDevice =
    sessions.find((session) => session.isCurrent) ?? sessions.find((session) => session.id === thisDeviceId);
  return {
    isLoaded,
    loadError,
    currentDevice,
    others: sessions.filter((session) => session.id !== currentDevice?.id),
    error,
    clearError: () => setError(null),
    revokingId,
    isRevokingOthers,
    reload,
    revoke,
    revokeOthers,
    reloadAfterConnecting,
  };
}
