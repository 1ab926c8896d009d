export { CallsScreen as default } from '@/features/calls/log/calls-screen';
