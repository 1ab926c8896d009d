import { Text, View } from 'react-native';
import { AuthFieldCard, AuthTextField } from '@/features/auth/form-controls';
import { Button } from '@/ui/button';
import { SectionLabel } from '@/ui/section-label';
import { makeStyles } from '@/ui/theme/make-styles';
import { useParentalStyles } from './parental-styles';
import { SmallButton } from './small-button';
import type { ChildEmail } from './use-child-email';

interface ChildEmailSectionProps {
  field: ChildEmail;
  busy: boolean;
  isLinking: boolean;
}

export function ChildEmailSection({ field, busy, isLinking }: ChildEmailSectionProps) {
  const styles = useStyles();
  const { hint } = useParentalStyles();
  const hasCodeField = field.isSent && !field.confirmed;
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
          // Locked during a request, which confirms the address it was sent with.
          editable={!field.confirmed && !busy}
          value={field.email}
          onChangeText={field.change}
          divider={hasCodeField}
        />
        {hasCodeField ? (
          <AuthTextField
            icon="hash"
            placeholder="Код из письма (6 цифр)"
            keyboardType="number-pad"
            autoComplete="one-time-code"
            value={field.code}
            onChangeText={field.changeCode}
          />
        ) : null}
      </AuthFieldCard>
      {field.confirmed ? (
        <Text style={hint}>Почта подтверждена.</Text>
      ) : (
        <>
          <Text style={hint}>
            {isLinking
              ? 'Код придёт на почту аккаунта ребёнка — так мы убедимся, что ребёнок согласен.'
              : 'Код придёт на почту ребёнка. На эту же почту потом придёт пароль от аккаунта.'}
          </Text>
          <View style={styles.buttons}>
            {field.isSent ? (
              <Button
                label={isLinking ? 'Привязать' : 'Подтвердить'}
                busy={busy}
                disabled={!field.canConfirm}
                onPress={field.confirm}
              />
            ) : null}
            <SendButton field={field} />
          </View>
        </>
      )}
    </View>
  );
}

function SendButton({ field: { isSent, secondsLeft, canSend, send } }: { field: ChildEmail }) {
  const label =
    secondsLeft > 0
      ? `Отправить ещё раз через ${secondsLeft} с`
      : isSent
        ? 'Отправить код ещё раз'
        : 'Отправить код';
  return isSent ? (
    <SmallButton label={label} disabled={!canSend} onPress={send} />
  ) : (
    <Button label={label} disabled={!canSend} onPress={send} />
  );
}

const useStyles = makeStyles(() => ({
  buttons: { alignItems: 'center', gap: 10, marginTop: 14 },
}));
