import { Text, View } from 'react-native';
import { AuthFieldCard, AuthTextField } from '@/features/auth/form-controls';
import { PhoneCallVerification } from '@/features/auth/phone-call-verification';
import { REGISTRATION_FIELDS } from '@/features/auth/registration-fields';
import { Button } from '@/ui/button';
import { SectionLabel } from '@/ui/section-label';
import { makeStyles } from '@/ui/theme/make-styles';
import { useParentalStyles } from './parental-styles';
import type { ChildField, ChildRegistrationForm } from './use-child-registration';

interface SectionsProps {
  form: ChildRegistrationForm;
  isEmailConfirmed: boolean;
  busy: boolean;
}

/**
 * Each section unlocks the next one: the phone once the address is confirmed, the profile once the phone is.
 */
export function ChildRegistrationSections({ form, isEmailConfirmed, busy }: SectionsProps) {
  const styles = useStyles();
  const { disabled, hint } = useParentalStyles();
  return (
    <>
      <View style={!isEmailConfirmed && disabled}>
        <SectionLabel accent>2. Телефон ребёнка</SectionLabel>
        <AuthFieldCard>
          <Field form={form} name="phone" placeholder="Телефон ребёнка" editable={isEmailConfirmed} />
        </AuthFieldCard>
        <Text style={hint}>
          {isEmailConfirmed
            ? 'Для подтверждения позвоните с телефона ребёнка на номер, который появится ниже.'
            : 'Сначала подтвердите почту ребёнка.'}
        </Text>
        {isEmailConfirmed && form.isPhonePlausible ? (
          <View style={styles.call}>
            <PhoneCallVerification
              phone={form.values.phone}
              mode="registration"
              isChild
              verified={form.isPhoneVerified}
              onVerified={form.confirmPhone}
              initialCall={form.call}
              onCall={form.setCall}
            />
          </View>
        ) : null}
      </View>
      <View style={!form.isPhoneVerified && disabled}>
        <SectionLabel accent>3. Профиль ребёнка</SectionLabel>
        <AuthFieldCard>
          <Field form={form} name="username" editable={form.isPhoneVerified} divider />
          <Field form={form} name="firstName" editable={form.isPhoneVerified} divider />
          <Field form={form} name="lastName" editable={form.isPhoneVerified} divider />
          <Field form={form} name="birthday" editable={form.isPhoneVerified} />
        </AuthFieldCard>
      </View>
      <View>
        <Button
          label="Зарегистрировать"
          busy={busy && isEmailConfirmed}
          disabled={!form.canRegister}
          onPress={form.register}
        />
        <Text style={hint}>
          Пароль сгенерируется автоматически и придёт ребёнку на почту — сменить его можно в Профиль →
          Безопасность.
        </Text>
      </View>
    </>
  );
}

interface FieldProps {
  form: ChildRegistrationForm;
  name: ChildField;
  placeholder?: string;
  editable: boolean;
  divider?: boolean;
}

function Field({ form, name, placeholder, editable, divider }: FieldProps) {
  // Without autocompletion, which would insert the parent's data.
  const { format: _format, autoComplete: _autoComplete, ...settings } = REGISTRATION_FIELDS[name];
  return (
    <AuthTextField
      {...settings}
      placeholder={placeholder ?? settings.placeholder}
      autoComplete="off"
      editable={editable}
      divider={divider}
      value={form.values[name]}
      error={form.errors[name]}
      onChangeText={(text) => form.change(name, text)}
    />
  );
}

const useStyles = makeStyles(() => ({ call: { marginTop: 14 } }));
