export { TopicEditScreen as default } from '@/features/groups/topic-edit-screen';
