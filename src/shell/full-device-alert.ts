import { router } from 'expo-router';
import { setFullDeviceHandler } from '@/storage/full-device';
import { appAlert } from '@/store/alert-store';

setFullDeviceHandler(() =>
  appAlert('На устройстве закончилось место', 'Новые сообщения не сохраняются и могут перестать приходить.', [
    { text: 'Позже', style: 'cancel' },
    { text: 'Память устройства', onPress: () => router.push('/profile/storage') },
  ]),
);
