import { router } from 'expo-router';
import { setFullDeviceHandler } from '@/storage/full-device';
import { appAlert } from '@/store/alert-store';

setFullDeviceHandler(() =>
  appAlert('На устройстве закончилось место', 'Новые сообщения видны, но не сохраняются.', [
    { text: 'Позже', style: 'cancel' },
    { text: 'Память устройства', onPress: () => router.push('/profile/storage') },
  ]),
);
