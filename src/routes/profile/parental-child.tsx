export { ParentalChildScreen as default } from '@/features/privacy/parental/parental-child-screen';
