export { SpaceDetailsScreen as default } from '@/features/spaces/space-details-screen';
