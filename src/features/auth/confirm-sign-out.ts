import { askBefore } from '@/store/alert-store';
import { useAuthStore } from '@/store/auth-store';
import { startAfresh } from './start-afresh';

export function confirmSignOut() {
  askBefore(
    'Выход',
    'Вы точно хотите выйти?\n\nВойти в приложение можно будет снова. Подключить несколько аккаунтов и переключаться между ними пока нельзя: одновременно работает один аккаунт.',
    'Выход',
    signOut,
  );
}

export async function signOut() {
  await useAuthStore.getState().logout();
  startAfresh('/login');
}
