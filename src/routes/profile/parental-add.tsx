export { ParentalAddScreen as default } from '@/features/privacy/parental-add-screen';
