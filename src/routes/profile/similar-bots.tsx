export { SimilarBotsScreen as default } from '@/features/people/similar-bots-screen';
