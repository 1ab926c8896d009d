import { useState } from 'react';
import { Keyboard } from 'react-native';
import { authService } from '@/api/auth-service';
import { getParentalErrorMessage, linkExistingChild, requestLinkCode } from '@/api/parental-api';
import { rejectIfAccountChanged } from '@/core/current-account';
import { getAuthErrorMessage, getEmailCooldownSeconds } from '@/features/auth/account-errors';
import { useCountdown } from '@/features/auth/use-countdown';
import { useCodeAddress, usePersistedState } from '@/features/auth/use-persisted-state';
import { CODE_LENGTH, extractCode } from '@/model/account-rules';
import { isEmailAddress } from '@/model/profile-rules';
import type { ParentalChild } from '@/model/types/parental';
import { toast } from '@/store/toast';
import type { RequestRunner } from '@/ui/use-request';
import { recoverOwnChild } from './recover-own-child';

const RESEND_AFTER_SECONDS = 60;

/**
 * Confirms the child's address with a code sent to it. If the child already has an account, the code is the
 * child's consent and links the account; `onLinked` is null for a new account.
 */
export function useChildEmail(request: RequestRunner, onLinked: ((child: ParentalChild) => void) | null) {
  const [code, setCode] = useState('');
  const purpose = onLinked ? 'child-link' : 'child';
  const [codeAddress, setCodeAddress] = useCodeAddress(`${purpose}-code`);
  const [confirmedEmail, setConfirmedEmail] = usePersistedState<string | null>(`${purpose}-email`, null);
  const [secondsLeft, startCountdown] = useCountdown();
  const [email, setEmail] = useState(confirmedEmail ?? codeAddress ?? '');
  const address = email.trim();
  const isSent = codeAddress === address;
  const canSend = isEmailAddress(address) && !request.isBusy && secondsLeft === 0;
  const canConfirm = code.length === CODE_LENGTH && !request.isBusy;

  const changeEmail = (text: string) => {
    setEmail(text);
    setCode('');
    startCountdown(0);
    request.setError(null);
  };

  const handleSendError = (reason: unknown) => {
    const waitSeconds = getEmailCooldownSeconds(reason);
    if (!waitSeconds)
      return getParentalErrorMessage(reason, 'Не удалось отправить код — проверьте соединение');
    startCountdown(waitSeconds);
    setCodeAddress(address); // the code sent earlier is still valid
    return `Письмо уже отправлено — повторно можно через ${waitSeconds} с`;
  };
  const send = () =>
    request.run(async () => {
      if (onLinked) {
        const alreadyLinkedChild = await recoverOwnChild(requestLinkCode(address), address);
        if (alreadyLinkedChild) return onLinked(alreadyLinkedChild);
      } else {
        await rejectIfAccountChanged(authService.requestEmailVerification({ email: address }));
      }
      setCodeAddress(address);
      startCountdown(RESEND_AFTER_SECONDS);
      toast('Код отправлен на почту ребёнка. Если письма нет — загляните в «Спам».');
    }, handleSendError);

  const confirm = () =>
    request.run(
      async () => {
        if (onLinked) return onLinked(await recoverOwnChild(linkExistingChild(address, code), address));
        const { email: verifiedEmail } = await authService.verifyEmail({ email: address, code });
        setConfirmedEmail(verifiedEmail);
        Keyboard.dismiss();
      },
      (reason) => {
        setCode('');
        return onLinked
          ? getParentalErrorMessage(reason, 'Не удалось привязать аккаунт')
          : getAuthErrorMessage(reason, 'verifyEmail');
      },
    );

  return {
    email,
    changeEmail,
    code,
    isSent,
    confirmedEmail,
    secondsLeft,
    canSend,
    canConfirm,
    send,
    confirm,
    changeCode: (text: string) => setCode(extractCode(text)),
    /** Discards the confirmation, which the server no longer accepts: a new code is needed. */
    markExpired() {
      setConfirmedEmail(null);
      setCode('');
      setCodeAddress(null);
    },
  };
}

export type ChildEmail = ReturnType<typeof useChildEmail>;
