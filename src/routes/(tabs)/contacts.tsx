export { ContactsScreen as default } from '@/features/people/contacts-screen';
