export { ParentalScreen as default } from '@/features/privacy/parental/parental-page';
