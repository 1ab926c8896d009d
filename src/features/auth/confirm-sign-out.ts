import { appAlert } from '@/store/alert-store';
import { useAuthStore } from '@/store/auth-store';
import { startAfresh } from './start-afresh';

export function confirmSignOut() {
  appAlert(
    'Выход',
    'Вы точно хотите выйти?\n\nВойти в приложение можно будет снова. Подключить несколько аккаунтов и переключаться между ними пока нельзя: одновременно работает один аккаунт.',
    [
      { text: 'Отмена', style: 'cancel' },
      { text: 'Выход', style: 'destructive', onPress: () => void signOut() },
    ],
  );
}

export async function signOut() {
  await useAuthStore.getState().logout();
  startAfresh('/login');
}
