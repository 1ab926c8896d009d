import { askBefore } from '@/store/alert-store';
import { useAuthStore } from '@/store/auth-store';
import { startAfresh } from './start-afresh';

export const SIGN_OUT_TEXTS = {
  title: 'Выход',
  message:
    'Вы точно хотите выйти?\n\nВойти в приложение можно будет снова. Подключить несколько аккаунтов и переключаться между ними пока нельзя: одновременно работает один аккаунт.',
  confirmLabel: 'Выход',
};

export function confirmSignOut() {
  const { title, message, confirmLabel } = SIGN_OUT_TEXTS;
  askBefore(title, message, confirmLabel, signOut);
}

export async function signOut() {
  await useAuthStore.getState().logout();
  startAfresh('/login');
}
