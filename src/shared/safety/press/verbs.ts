/**
 * English verbs that pay, delete, send or publish, on a button as well as in an ask.
 * `press-effect.ts` and `asks/offer-risk.ts` add what only a label or only a sentence says.
 */
export const VERBS = {
  money: [
    'buy',
    'pay',
    'purchase',
    'donate',
    'subscribe',
    'reserve',
    'refund',
    'issue refund',
    'issue a refund',
    'withdraw',
  ],
  delete: ['remove', 'clear', 'discard', 'purge', 'wipe', 'reset', 'destroy', 'revoke'],
  send: ['send', 'submit'],
  publish: ['publish', 'tweet', 'repost', 'retweet', 'deploy', 'approve'],
} as const
