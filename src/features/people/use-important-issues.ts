import { useFocusEffect } from 'expo-router';
import { useCallback, useEffect, useState } from 'react';
import { missingRequiredProfileFields, phoneNeedsVerification } from '@/model/profile-rules';
import { onAppStateChange } from '@/platform/app-state';
import { getNotificationPermission } from '@/platform/notifications';
import { canUseFullScreenIntent, isNativeMessagePushAvailable } from '@/session/native-push';
import { useAuthStore } from '@/store/auth-store';

export interface ImportantIssue {
  kind: 'phone' | 'phoneVerify' | 'notifications' | 'callScreen';
  title: string;
}

/**
 * What keeps the app from working fully, looked at again whenever the screen or the app comes to the front.
 * Another `version` is a further reason to look.
 */
export function useImportantIssues(version = 0): ImportantIssue[] {
  const user = useAuthStore((state) => state.user);
  const [notificationsOff, setNotificationsOff] = useState(false);
  const [callScreenOff, setCallScreenOff] = useState(false);

  const check = useCallback(() => {
    getNotificationPermission().then(
      (permission) => setNotificationsOff(permission !== 'granted'),
      () => {},
    );
    // Only the phone has such a setting.
    if (isNativeMessagePushAvailable) setCallScreenOff(!canUseFullScreenIntent());
  }, []);
  useFocusEffect(check);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the version is a reason to look again
  useEffect(check, [check, version]);
  useEffect(() => onAppStateChange((state) => state === 'active' && check()), [check]);

  const issues: ImportantIssue[] = [];
  if (user && missingRequiredProfileFields(user).includes('phone')) {
    issues.push({ kind: 'phone', title: 'Укажите номер телефона' });
  } else if (user && phoneNeedsVerification(user)) {
    issues.push({ kind: 'phoneVerify', title: 'Подтвердите номер телефона' });
  }
  if (notificationsOff) issues.push({ kind: 'notifications', title: 'Включите уведомления' });
  if (callScreenOff) issues.push({ kind: 'callScreen', title: 'Разрешите звонок поверх экрана' });
  return issues;
}
