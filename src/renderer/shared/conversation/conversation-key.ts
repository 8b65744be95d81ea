import { PAGE_KEYS } from '../../../shared/kept/page-keys.ts'
/** Where page storage keeps the latest asks of an account, with their answers. */
export const conversationKey = (userId: string): string => `${PAGE_KEYS.conversation.at}.${userId}`
