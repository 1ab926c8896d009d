export { StorageScreen as default } from '@/features/settings/storage/storage-page';
