export { CreateStickerScreen as default } from '@/features/emoji/create-sticker-screen';
