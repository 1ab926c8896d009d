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
  /** Under the field while nothing is being said about the name itself. */
  hint: string;
  /** Said of a name that is free; without it the hint stays. */
  freeText?: string | null;
  children?: ReactNode;
}

/** The public name of a channel, with what the server says of it. */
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
