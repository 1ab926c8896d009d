export { RingtoneScreen as default } from '@/features/settings/ringtone-screen';
