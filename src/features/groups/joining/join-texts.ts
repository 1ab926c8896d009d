export const FAILED = { channel: 'Не удалось подписаться на канал', group: 'Не удалось вступить в группу' };

/** Nobody was invited into what is open. */
export const GONE = { channel: 'Этого канала больше нет', group: 'Этой группы больше нет' };

/** Invitations know two forms only, also beside 2. */
export const memberCountText = (count: number) => `${count} ${count === 1 ? 'участник' : 'участников'}`;
