/** Where page storage keeps the latest asks of an account, with their answers. */
export const conversationKey = (userId: string): string => `jarn.conversation.${userId}`
