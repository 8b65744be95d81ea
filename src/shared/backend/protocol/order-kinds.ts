/** What a user can order, in the words of the reply. The service's schema and the application's parser share them. */
export const ORDER_KINDS = [
  'create',
  'edit',
  'move',
  'run',
  'close',
  'remind',
  'repeat',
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
