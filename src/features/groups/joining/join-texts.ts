export const JOIN_FAILED_TEXTS = {
  channel: 'Не удалось подписаться на канал',
  group: 'Не удалось вступить в группу',
};

/** Open groups have no invitation that could expire. */
export const GROUP_NOT_FOUND_TEXTS = { channel: 'Этого канала больше нет', group: 'Этой группы больше нет' };

/** Invitations use the same form for all counts except 1, even for 2 to 4. */
export const formatInviteMemberCount = (count: number) =>
  `${count} ${count === 1 ? 'участник' : 'участников'}`;
