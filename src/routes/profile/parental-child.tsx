export { ParentalChildScreen as default } from '@/features/privacy/parental-child-screen';
