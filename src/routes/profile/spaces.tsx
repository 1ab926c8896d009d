export { SpacesScreen as default } from '@/features/spaces/spaces-screen';
