/** What a user can order, in the words of the reply. The service's schema and the application's parser share them. */
export const ORDER_KINDS = [
  'create',
  'edit',
  'move',
  'run',
  'close',
  'remind',
  'repeat',
  'job',
  'work',
  'instruct',
  'send',
  'submit',
  'keep',
  'private',
  'copy',
  'apply',
  'undo',
  'public',
] as const
export type OrderKind = (typeof ORDER_KINDS)[number]

/** Where a user can have a text sent without naming the site. "here" is the page in front. */
export const SEND_PLACES = [
  'search',
  'map',
  'stay',
  'translate',
  'assistant',
  'message',
  'post',
  'document',
  'calendar',
  'issue',
  'meeting',
  'here',
] as const
export type SendPlace = (typeof SEND_PLACES)[number]
