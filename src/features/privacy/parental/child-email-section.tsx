import { Text, View } from 'react-native';
import { AuthFieldCard, AuthTextField } from '@/features/auth/form-controls';
import { Button } from '@/ui/button';
import { SectionLabel } from '@/ui/section-label';
import { makeStyles } from '@/ui/theme/make-styles';
import { useParentalStyles } from './parental-styles';
import { SmallButton } from './small-button';
import type { ChildEmail } from './use-child-email';

interface ChildEmailSectionProps {
  childEmail: ChildEmail;
  busy: boolean;
  /** The child already has an account, which the code links. */
  isLinking: boolean;
}

export function ChildEmailSection({ childEmail, busy, isLinking }: ChildEmailSectionProps) {
  const styles = useStyles();
  const { hint } = useParentalStyles();
  const hasCodeField = childEmail.isSent && !childEmail.confirmedEmail;
  return (
    <View>
      <SectionLabel accent>{isLinking ? 'Почта ребёнка' : '1. Почта ребёнка'}</SectionLabel>
      <AuthFieldCard>
        <AuthTextField
          icon="mail"
          placeholder="Email ребёнка"
          keyboardType="email-address"
          autoCapitalize="none"
          autoCorrect={false}
          // Not editable during a request: its response applies to the address that was sent.
          editable={!childEmail.confirmedEmail && !busy}
          value={childEmail.email}
          onChangeText={childEmail.changeEmail}
          divider={hasCodeField}
        />
        {hasCodeField ? (
          <AuthTextField
            icon="hash"
            placeholder="Код из письма (6 цифр)"
            keyboardType="number-pad"
            autoComplete="one-time-code"
            value={childEmail.code}
            onChangeText={childEmail.changeCode}
          />
        ) : null}
      </AuthFieldCard>
      {childEmail.confirmedEmail ? (
        <Text style={hint}>Почта подтверждена.</Text>
      ) : (
        <>
          <Text style={hint}>
            {isLinking
              ? 'Код придёт на почту аккаунта ребёнка — так мы убедимся, что ребёнок согласен.'
              : 'Код придёт на почту ребёнка. На эту же почту потом придёт пароль от аккаунта.'}
          </Text>
          <View style={styles.buttons}>
            {childEmail.isSent ? (
              <Button
                label={isLinking ? 'Привязать' : 'Подтвердить'}
                busy={busy}
                disabled={!childEmail.canConfirm}
                onPress={childEmail.confirm}
              />
            ) : null}
            <SendButton childEmail={childEmail} />
          </View>
        </>
      )}
    </View>
  );
}

function SendButton({ childEmail: { isSent, secondsLeft, canSend, send } }: { childEmail: ChildEmail }) {
  const defaultLabel = isSent ? 'Отправить код ещё раз' : 'Отправить код';
  const label = secondsLeft > 0 ? `Отправить ещё раз через ${secondsLeft} с` : defaultLabel;
  return isSent ? (
    <SmallButton label={label} disabled={!canSend} onPress={send} />
  ) : (
    <Button label={label} disabled={!canSend} onPress={send} />
  );
}

const useStyles = makeStyles(() => ({
  buttons: { alignItems: 'center', gap: 10, marginTop: 14 },
}));
