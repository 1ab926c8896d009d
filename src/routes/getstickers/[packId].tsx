export { GetStickersLink as default } from '@/features/emoji/get-stickers-link';
