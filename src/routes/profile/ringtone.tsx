export { RingtoneScreen as default } from '@/features/settings/notifications/ringtone-screen';
