export { OpenMiniAppFromLinkScreen as default } from '@/features/bots/open-mini-app-screen';
