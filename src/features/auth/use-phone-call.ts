import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { authService, type PhoneCallInstruction } from '@/api/auth-service';
import { isPlausiblePhone, phoneDigits } from '@/model/phone';
import { onAppStateChange } from '@/platform/app-state';
import { isRetriableRequestFailure } from '@/session/api-client';
import { getOrCreateDeviceId } from '@/session/secure-vault';
import { useAuthStore } from '@/store/auth-store';
import { getPhoneErrorInfo } from './account-errors';
import { useCountdown } from './use-countdown';

const POLL_MS = 3000;

export interface PhoneCallOptions {
  phone: string;
  mode: 'registration' | 'profile';
  verified: boolean;
  onVerified(): void;
  /** Call requested before the page was reloaded. */
  initialCall?: PhoneCallInstruction | null;
  /** Receives the current call, or null. */
  onCall?(call: PhoneCallInstruction | null): void;
}

/** Requests a number for the user to call, and polls until the call has arrived. */
export function usePhoneCall(options: PhoneCallOptions) {
  const { phone, mode, verified, onVerified } = options;
  const [call, setCall] = useState(options.initialCall ?? null);
  const reportCall = useEffectEvent(() => options.onCall?.(call));
  // biome-ignore lint/correctness/useExhaustiveDependencies: each call is reported once
  useEffect(() => reportCall(), [call]);
  const [isRequesting, setRequesting] = useState(false);
  const [error, setError] = useState<string | null>(null);
  const [isBlocked, setBlocked] = useState(false);
  const [secondsLeft, startCountdown] = useCountdown();
  const [isCheckingNow, setCheckingNow] = useState(false);
  const [isCallMissing, setCallMissing] = useState(false);
  const isCheckRunning = useRef(false);

  const digits = phoneDigits(phone);
  const latestDigits = useRef(digits);
  latestDigits.current = digits;

  // Editing the number invalidates the call requested for the previous number. The countdown and the block
  // stay, because the server may have imposed them on the user or their IP address.
  const [previousDigits, setPreviousDigits] = useState(digits);
  if (previousDigits !== digits) {
    setPreviousDigits(digits);
    setCall(null);
    setError(null);
    setCallMissing(false);
  }

  const canRequest = isPlausiblePhone(phone) && !isRequesting && secondsLeft === 0 && !isBlocked;

  const request = async () => {
    if (!canRequest) return;
    setRequesting(true);
    setError(null);
    try {
      const deviceId = await getOrCreateDeviceId().catch(() => undefined);
      const input = { phone: phone.trim(), deviceId };
      const response = await (mode === 'registration'
        ? authService.requestPhoneCall(input)
        : authService.requestMyPhoneCall(input));
      if (response.nextRetryAfterSeconds === null) setBlocked(true);
      else startCountdown(response.nextRetryAfterSeconds);
      if (latestDigits.current === digits) setCall(response);
    } catch (failure) {
      const info = getPhoneErrorInfo(failure, 'call');
      if (latestDigits.current === digits) setError(info.message);
      if (info.blocked) setBlocked(true);
      if (info.retryAfterSeconds) startCountdown(info.retryAfterSeconds);
    } finally {
      setRequesting(false);
    }
  };

  /** Returns whether the server has confirmed the number, or null if that is unknown. */
  const check = async (): Promise<boolean | null> => {
    if (isCheckRunning.current) return null;
    isCheckRunning.current = true;
    try {
      const confirmed =
        mode === 'registration'
          ? (await authService.verifyPhone({ phone: phone.trim() })).confirmed
          : await useAuthStore.getState().confirmPhone();
      if (latestDigits.current !== digits) return null; // the number was edited in the meantime
      if (confirmed) {
        setCall(null);
        onVerified();
      }
      return confirmed;
    } catch (failure) {
      const isRejected = !isRetriableRequestFailure(failure);
      if (isRejected && latestDigits.current === digits) {
        setCall(null);
        setError(getPhoneErrorInfo(failure, 'verify').message);
      }
      return null;
    } finally {
      isCheckRunning.current = false;
    }
  };

  const checkNow = async () => {
    if (isCheckingNow) return;
    setCheckingNow(true);
    setCallMissing(false);
    const confirmed = await check();
    setCheckingNow(false);
    setCallMissing(confirmed === false);
  };

  const isAwaitingCall = call !== null && !verified;
  const poll = useEffectEvent(() => void check());
  useEffect(() => {
    if (!isAwaitingCall) return;
    const timer = setInterval(poll, POLL_MS);
    const unsubscribe = onAppStateChange((state) => state === 'active' && poll());
    return () => {
      clearInterval(timer);
      unsubscribe();
    };
  }, [isAwaitingCall]);

  return {
    call: isAwaitingCall ? call : null,
    canRequest,
    isRequesting,
    isBlocked,
    secondsLeft,
    error,
    isCheckingNow,
    isCallMissing,
    request,
    checkNow,
    cancel: () => setCall(null),
  };
}
