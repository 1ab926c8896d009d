import type { ReactNode } from 'react';
import { FieldHint } from '@/features/auth/account-field';
import { Card, CardTextInput } from '@/ui/cards';
import { CHANNEL_USERNAME_HINT, CHANNEL_USERNAME_MAX, cleanChannelUsernameInput } from './channel-names';
import type { ChannelUsernameStatus } from './use-channel-username-check';

const PROBLEMS: Partial<Record<ChannelUsernameStatus, string>> = {
  invalid: CHANNEL_USERNAME_HINT,
  taken: 'Этот ник уже занят',
  error: 'Не удалось проверить ник — проверьте подключение',
};

interface ChannelNameFieldProps {
  name: string;
  onChange(name: string): void;
  status: ChannelUsernameStatus;
  /** Shown below the field when there is no message about the name. */
  hint: string;
  /** Shown when the name is available; without it the hint stays. */
  freeText?: string | null;
  children?: ReactNode;
}

/** Input for a channel's public name, with the result of the server check. */
export function ChannelNameField({
  name,
  onChange,
  status,
  hint,
  freeText,
  children,
}: ChannelNameFieldProps) {
  const problem = PROBLEMS[status];
  const isFree = status === 'available' && Boolean(freeText);
  return (
    <>
      <Card invalid={status === 'invalid' || status === 'taken'}>
        <CardTextInput
          placeholder="Ник канала"
          value={name}
          onChangeText={(text) => onChange(cleanChannelUsernameInput(text))}
          maxLength={CHANNEL_USERNAME_MAX}
          autoCapitalize="none"
          autoCorrect={false}
        />
      </Card>
      <FieldHint tone={problem ? 'bad' : isFree ? 'accent' : undefined}>
        {problem ?? (status === 'checking' ? 'Проверяем…' : isFree ? freeText : hint)}
      </FieldHint>
      {children}
    </>
  );
}
