export { ParentalAddScreen as default } from '@/features/privacy/parental/parental-add-screen';
