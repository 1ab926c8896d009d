import { useState } from 'react';
import { Pressable, Text, View } from 'react-native';
import type { PhoneCallInstruction } from '@/api/auth-service';
import { formatPhoneInput, phoneDigits } from '@/model/phone';
import { missingRequiredProfileFields, phoneNeedsVerification } from '@/model/profile-rules';
import type { SessionUser } from '@/model/types/session';
import { Card, CardTextInput } from '@/ui/cards';
import { useFreezeLayout } from '@/ui/freeze-layout';
import { hitArea } from '@/ui/hit-area';
import { makeStyles } from '@/ui/theme/make-styles';
import { confirmSignOut } from './confirm-sign-out';
import { FieldHint, FieldSection } from './field-section';
import { PhoneCallVerification } from './phone-call-verification';
import { usePersistedState } from './use-persisted-state';

interface PendingCall {
  phone: string;
  call: PhoneCallInstruction;
}

/** A new number is saved by confirming it, not by the page's save button. */
export function PhoneSection({ user }: { user: SessionUser }) {
  const styles = useStyles();
  const savedPhone = user.phone ?? '';
  const [previousSavedPhone, setPreviousSavedPhone] = useState(savedPhone);
  const [pendingCall, setPendingCall] = usePersistedState<PendingCall | null>('profile-call', null);
  const [phone, setPhone] = useState(() => pendingCall?.phone ?? formatPhoneInput(savedPhone, ''));
  if (previousSavedPhone !== savedPhone) {
    setPreviousSavedPhone(savedPhone);
    setPhone(formatPhoneInput(savedPhone, ''));
  }

  const needsVerification = phoneNeedsVerification(user);
  const isChanged = phoneDigits(phone) !== phoneDigits(savedPhone);
  useFreezeLayout(isChanged);
  const isConfirmed = !needsVerification && savedPhone !== '' && !isChanged;
  const isRequired = needsVerification || missingRequiredProfileFields(user).includes('phone');
  return (
    <FieldSection label="Номер телефона" required={isRequired}>
      <Card invalid={isRequired} confirmed={isConfirmed}>
        <CardTextInput
          placeholder="Не указан"
          keyboardType="phone-pad"
          autoCorrect={false}
          value={phone}
          onChangeText={(text) => setPhone(formatPhoneInput(text, phone))}
          // The account keeps its number until another is confirmed; an empty field would suggest otherwise.
          onBlur={() => {
            if (!phone) setPhone(formatPhoneInput(savedPhone, ''));
          }}
        />
      </Card>
      {isConfirmed ? (
        <FieldHint tone="good">
          Номер подтверждён. Виден по настройке из «Конфиденциальность». Чтобы сменить номер, введите новый и
          подтвердите его звонком.
        </FieldHint>
      ) : (
        <View style={styles.confirmation}>
          <PhoneCallVerification
            phone={phone}
            mode="profile"
            verified={false}
            initialCall={pendingCall?.call}
            onCall={(call) => setPendingCall(call && { phone, call })}
            onVerified={() => setPendingCall(null)} // otherwise the next keystroke would reopen the dialog
          />
        </View>
      )}
      {needsVerification ? (
        <Pressable accessibilityRole="button" {...hitArea(8)} onPress={confirmSignOut}>
          <Text style={styles.signOut}>Выйти из аккаунта</Text>
        </Pressable>
      ) : null}
    </FieldSection>
  );
}

const useStyles = makeStyles((colors) => ({
  confirmation: { marginTop: 12 },
  signOut: { marginTop: 14, color: colors.textSecondary, fontSize: 13, textAlign: 'center' },
}));
