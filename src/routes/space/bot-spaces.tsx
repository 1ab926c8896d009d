export { BotSpacesScreen as default } from '@/features/spaces/bot-spaces-screen';
