import { Redirect, useLocalSearchParams } from 'expo-router';

/** Target of the verification links in emails. */
export function VerifyRedirect() {
  const { token } = useLocalSearchParams<{ token?: string }>();
  return (
    <Redirect href={token ? { pathname: '/onboarding/verify', params: { token } } : '/onboarding/verify'} />
  );
}
