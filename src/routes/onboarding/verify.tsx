export { OnboardingVerifyScreen as default } from '@/features/auth/onboarding-verify-screen';
