import { useRouter } from 'expo-router';

/** Leads to somebody's page. */
export function useOpenProfile() {
  const router = useRouter();
  return (userId: string) => router.push({ pathname: '/profile/[userId]', params: { userId } });
}
