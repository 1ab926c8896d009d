import type { ReactNode } from 'react';
import { FieldHint } from '@/features/auth/field-section';
import { Card, CardTextInput } from '@/ui/cards';
import { CHANNEL_USERNAME_HINT, CHANNEL_USERNAME_MAX, cleanChannelUsernameInput } from './channel-names';
import type { ChannelUsernameStatus } from './use-channel-username-check';

const ERROR_TEXTS: Partial<Record<ChannelUsernameStatus, string>> = {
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
  availableText?: string | null;
  children?: ReactNode;
}

/** Input for a channel's public name, with the result of the server check. */
export function ChannelNameField({
  name,
  onChange,
  status,
  hint,
  availableText,
  children,
}: ChannelNameFieldProps) {
  const errorText = ERROR_TEXTS[status];
  const isAvailable = status === 'available' && Boolean(availableText);
  const hintText = isAvailable ? availableText : hint;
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
      <FieldHint tone={errorText ? 'bad' : isAvailable ? 'accent' : undefined}>
        {errorText ?? (status === 'checking' ? 'Проверяем…' : hintText)}
      </FieldHint>
      {children}
    </>
  );
}
