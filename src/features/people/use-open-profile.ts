import { useRouter } from 'expo-router';

export function useOpenProfile() {
  const router = useRouter();
  return (userId: string) => router.push({ pathname: '/profile/[userId]', params: { userId } });
}
