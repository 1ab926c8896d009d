export { StickerPacksScreen as default } from '@/features/emoji/sticker-packs-screen';
