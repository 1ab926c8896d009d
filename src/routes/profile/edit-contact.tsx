export { EditContactScreen as default } from '@/features/people/edit-contact-screen';
