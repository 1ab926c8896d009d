export { SpaceEditScreen as default } from '@/features/spaces/space-edit-screen';
