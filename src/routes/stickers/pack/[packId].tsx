export { StickerPackScreen as default } from '@/features/emoji/sticker-pack-screen';
