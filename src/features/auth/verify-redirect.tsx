import { Redirect, useLocalSearchParams } from 'expo-router';

/** Mailed verification links lead here. */
export function VerifyRedirect() {
  const { token } = useLocalSearchParams<{ token?: string }>();
  return (
    <Redirect href={token ? { pathname: '/onboarding/verify', params: { token } } : '/onboarding/verify'} />
  );
}
