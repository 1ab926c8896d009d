import { useEffect, useEffectEvent, useRef, useState } from 'react';
import {
  type DeviceSession,
  getThisDeviceId,
  listDeviceSessions,
  revokeDeviceSession,
  revokeOtherDeviceSessions,
} from '@/api/auth-service';
import { serviceAccountKeyRequest } from '@/crypto/account-key';
import { getRevokeLockedMessage } from '@/features/auth/account-errors';
import { createFreshAnswers } from '@/tools/fresh-answers';

const ERROR_SHOWN_MS = 6000;
/** A device that was just signed in shows up with a delay. */
const RELOADS_AFTER_CONNECTING_MS = [1500, 4000, 9000];

/** The sessions of the account and what can be done with them. */
export function useDevices() {
  const [sessions, setSessions] = useState<DeviceSession[] | null>(null);
  const [ownId, setOwnId] = useState<string | null>(null);
  const [error, setError] = useState<string | null>(null);
  const [revokingId, setRevokingId] = useState<string | null>(null);
  const [endingOthers, setEndingOthers] = useState(false);
  const [lists] = useState(createFreshAnswers);
  const reloads = useRef<ReturnType<typeof setTimeout>[]>([]);

  const load = async () => {
    try {
      await lists.ask(
        () => Promise.all([listDeviceSessions(), getThisDeviceId()]),
        ([list, id]) => {
          setSessions(list);
          setOwnId(id);
          setError(null);
        },
      );
    } catch {
      setError('Не удалось загрузить список устройств');
    }
  };
  const loadAtStart = useEffectEvent(() => void load());
  useEffect(() => {
    const timers = reloads.current;
    loadAtStart();
    return () => {
      for (const timer of timers) clearTimeout(timer);
    };
  }, []);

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
      lists.outdate();
      void serviceAccountKeyRequest(); // if that was the last one with the keys, this one makes new ones
      setSessions((list) => list?.filter((session) => session.id !== id) ?? null);
    } catch (failure) {
      setError(getRevokeLockedMessage(failure) ?? 'Не удалось завершить сеанс — проверьте соединение');
    } finally {
      setRevokingId(null);
    }
  };

  const revokeOthers = async () => {
    setEndingOthers(true);
    try {
      await revokeOtherDeviceSessions();
      lists.outdate();
      void serviceAccountKeyRequest();
      await load();
    } catch (failure) {
      setError(getRevokeLockedMessage(failure) ?? 'Не удалось завершить сеансы — проверьте соединение');
    } finally {
      setEndingOthers(false);
    }
  };

  const reloadAfterConnecting = () => {
    for (const delay of RELOADS_AFTER_CONNECTING_MS)
      reloads.current.push(setTimeout(() => void load(), delay));
  };

  const own =
    sessions?.find((session) => session.isCurrent) ?? sessions?.find((session) => session.id === ownId);
  return {
    isLoaded: sessions !== null,
    own,
    others: sessions?.filter((session) => session.id !== own?.id) ?? [],
    error,
    clearError: () => setError(null),
    revokingId,
    endingOthers,
    load,
    revoke,
    revokeOthers,
    reloadAfterConnecting,
  };
}
